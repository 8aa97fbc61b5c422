#pragma once

#include <QPointF>
#include <string_view>
#include <vector>

namespace drawing::dxf {

/// Lines side by side of which a hatch is made.
struct PatternLines {
    QPointF base, along, step;  ///< where they begin, a unit along them, and the way to the next one
    std::vector<float> dashes;

    /// How much ink there is on a unit of the ground.
    [[nodiscard]] double ink() const;
};

/// The lines of a pattern that drawings name without describing it, so many times as large and turned by an
/// angle; a unit is what the drawing has for a millimetre of its paper. None for a name that isn't known.
[[nodiscard]] std::vector<PatternLines> namedPattern(std::string_view name, double unit, double radians);

}  // namespace drawing::dxf
