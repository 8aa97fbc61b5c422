#pragma once

#include <span>
#include <vector>

#include <functional>
#include "platform/drawing/dxf/geometry.h"

namespace drawing::dxf {

/// An outline, of any form, beyond which nothing is seen.
class Clip {
public:
    using Points = std::vector<QPointF>;
    enum class Side { Inside, Outside, Both };

    explicit Clip(Points outline);

    [[nodiscard]] std::size_t corners() const { return m_outline.size(); }
    [[nodiscard]] const Box& box() const { return m_box; }
    /// Both where the outline comes near.
    [[nodiscard]] Side sideOf(const Box& box) const;
    [[nodiscard]] bool contains(QPointF point) const;
    /// The pieces of a line that are inside. The callback hears beforehand how many edges will be looked at,
    /// which grows with each crossing, and may throw.
    [[nodiscard]] std::vector<Points> line(std::span<const QPointF> points,
                                           const std::function<void(std::size_t)>& work) const;
    /// What is inside of an area, as one outline that is filled by the same rule.
    [[nodiscard]] Points area(std::span<const QPointF> points) const;

private:
    [[nodiscard]] QPointF after(std::size_t corner) const {
        return m_outline[(corner + 1) % m_outline.size()];
    }

    Points m_outline;
    Box m_box;
};

/// All corners of an outline; a rectangle may be told by two.
[[nodiscard]] Clip::Points cornersOf(const Clip::Points& outline);
/// An outline without what another one surrounds. Both may be the same: then it is all that lies around them.
[[nodiscard]] Clip::Points withHole(Clip::Points outline, Clip::Points hole);

/// Leaves out what lies beyond one side of an area. Seen from inside it the outline stays as it was.
template <typename Inside>
void cut(std::vector<QPointF>& outline, Inside inside) {
    std::vector<QPointF> kept;
    kept.reserve(outline.size() + 4);
    for (std::size_t n = 0; n < outline.size(); ++n) {
        const QPointF from = outline[n], to = outline[(n + 1) % outline.size()];
        const double before = inside(from), after = inside(to);
        if (before >= 0) kept.push_back(from);
        if ((before >= 0) != (after >= 0)) kept.push_back(from + (to - from) * (before / (before - after)));
    }
    outline = std::move(kept);
}

}  // namespace drawing::dxf
