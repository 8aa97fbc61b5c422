#pragma once

#include <vector>

#include "platform/drawing/dxf/geometry.h"

namespace drawing::dxf {

class Records;

/// A sheet of paper, in the measure of what is drawn on it.
struct PaperFrame {
    Box box;
    double perInch = 0;

    /// Whether all that is drawn lies on it, but for a rounding.
    [[nodiscard]] bool holds(const Box& drawn) const;
};

/// Where the paper of a layout may lie, the likeliest place first; none if its size isn't known.
[[nodiscard]] std::vector<PaperFrame> paperFrames(const Records& layout);

}  // namespace drawing::dxf
