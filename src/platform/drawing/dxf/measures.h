#pragma once

#include "platform/drawing/dxf/tables.h"

namespace drawing::dxf {

enum class Measure { Distance, Radius, Diameter, Angle };

/// What a dimension says when it has no text of its own. Angles are in radians; the style's factor has been
/// applied to lengths. It has the codes of a text of several lines.
[[nodiscard]] QString measureText(Measure kind, double measured, const DimensionStyle& style, Tables& tables);

}  // namespace drawing::dxf
