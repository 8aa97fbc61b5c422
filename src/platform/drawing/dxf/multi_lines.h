#pragma once

#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

/// Several lines side by side.
void drawMultiLine(const Records& record, Pen& pen);

}  // namespace drawing::dxf
