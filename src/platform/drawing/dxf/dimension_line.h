#pragma once

#include "platform/drawing/dxf/dimension_parts.h"

namespace drawing::dxf {

/// Draws the line from one extension line to the other, with its arrows, and puts the text in its place
/// there. Outwards is away from what is measured. The arrow at its start may be that of the second extension
/// line.
void drawDimensionLine(DimensionParts& parts, const Course& course, QPointF outwards, int start = 0);

}  // namespace drawing::dxf
