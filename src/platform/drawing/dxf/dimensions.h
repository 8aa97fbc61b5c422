#pragma once

#include "platform/drawing/dxf/blocks.h"
#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

/// Draws a dimension from what it measures, where no program has drawn it into a block. False when it can't
/// be drawn rightly; then the pen may have drawn a part of it.
[[nodiscard]] bool drawDimension(const Records& record, Pen& pen, const Blocks& blocks);

}  // namespace drawing::dxf
