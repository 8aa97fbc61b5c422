#pragma once

#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

/// An area that is filled, or covered with the lines of a pattern.
void drawHatch(const Records& record, Pen& pen);

}  // namespace drawing::dxf
