#pragma once

#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

/// A geometric tolerance: rows of framed symbols and values.
void drawTolerance(const Records& record, Pen& pen);

}  // namespace drawing::dxf
