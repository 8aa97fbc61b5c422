#include "platform/drawing/dxf/clipping.h"

#include <algorithm>

namespace drawing::dxf {

Clip::Clip(Points outline) : m_outline(std::move(outline)) {
    for (const QPointF& point : m_outline) m_box.add(point);
}

Clip::Side Clip::sideOf(const Box& box) const {
    if (!m_box.meets(box)) return Side::Outside;
    for (std::size_t n = 0; n < corners(); ++n) {
        Box edge;
        edge.add(m_outline[n]);
        edge.add(after(n));
        if (edge.meets(box)) return Side::Both;
    }
    return contains({box.left, box.top}) ? Side::Inside : Side::Outside;
}

bool Clip::contains(QPointF point) const {
    bool inside = false;
    for (std::size_t n = 0; n < corners(); ++n) {
        const QPointF from = m_outline[n] - point, to = after(n) - point;
        const double side = cross(from, to);
        // Blocks are often clipped along their own lines.
        constexpr double rounding = 1e-9;
        const double between = -QPointF::dotProduct(from, to);
        if (between >= 0 && std::abs(side) <= rounding * between) return true;
        if ((from.y() > 0) != (to.y() > 0) && (side > 0) == (to.y() > 0)) inside = !inside;
    }
    return inside;
}

std::vector<Clip::Points> Clip::line(std::span<const QPointF> points,
                                     const std::function<void(std::size_t)>& work) const {
    std::vector<Points> pieces;
    bool open = false;
    for (std::size_t n = 0; n + 1 < points.size(); ++n) {
        const QPointF from = points[n], way = points[n + 1] - from;
        std::vector<double> parts{0, 1};
        for (std::size_t edge = 0; edge < corners(); ++edge) {
            const QPointF start = m_outline[edge] - from, along = after(edge) - m_outline[edge];
            const double slant = cross(way, along);
            if (slant == 0) continue;
            const double part = cross(start, along) / slant, ofEdge = cross(start, way) / slant;
            constexpr double rounding = 1e-9;
            if (part > 0 && part < 1 && ofEdge > -rounding && ofEdge < 1 + rounding) parts.push_back(part);
        }
        work((parts.size() - 1) * corners());
        std::sort(parts.begin(), parts.end());
        for (std::size_t part = 0; part + 1 < parts.size(); ++part) {
            const bool inside = contains(from + way * ((parts[part] + parts[part + 1]) / 2));
            if (inside && !open) pieces.push_back({from + way * parts[part]});
            if (inside) pieces.back().push_back(from + way * parts[part + 1]);
            open = inside;
        }
    }
    return pieces;
}

/// The area is cut by each triangle of a fan over the outline. Where the outline turns back, triangles
/// overlap and their pieces, run through the other way round, undo each other.
Clip::Points Clip::area(std::span<const QPointF> points) const {
    Points all;
    for (std::size_t n = 1; n + 1 < corners(); ++n) {
        const QPointF triangle[] = {m_outline[0], m_outline[n], m_outline[n + 1], m_outline[0]};
        const double turn = cross(triangle[1] - triangle[0], triangle[2] - triangle[0]);
        if (turn == 0) continue;
        Points piece(points.begin(), points.end());
        for (int side = 0; side < 3; ++side)
            cut(piece, [&](QPointF p) {
                return cross(triangle[side + 1] - triangle[side], p - triangle[side]) * (turn > 0 ? 1 : -1);
            });
        if (piece.size() < 3) continue;
        if (turn < 0) std::reverse(piece.begin(), piece.end());
        // Pieces hang together by lines that are passed twice.
        all.insert(all.end(), piece.begin(), piece.end());
        all.insert(all.end(), {piece.front(), all.front()});
    }
    return all;
}

Clip::Points cornersOf(const Clip::Points& outline) {
    if (outline.size() != 2) return outline;
    const QPointF one = outline[0], other = outline[1];
    return {one, {other.x(), one.y()}, other, {one.x(), other.y()}};
}

Clip::Points withHole(Clip::Points outline, Clip::Points hole) {
    if (hole.size() < 3) return outline;
    if (outline == hole) {
        const Box inner = Clip(hole).box();
        constexpr double times = 1000;
        const QPointF far(times * inner.width(), times * inner.height());
        outline = cornersOf({QPointF(inner.left, inner.top) - far, QPointF(inner.right, inner.bottom) + far});
    }
    QPointF middle;
    for (const QPointF& corner : hole) middle += corner / double(hole.size());
    if (!Clip(outline).contains(middle)) return outline;  // some outlines go around it already
    const auto turn = [](const Clip::Points& points) {
        double area = 0;
        for (std::size_t n = 0; n < points.size(); ++n)
            area += cross(points[n] - points[0], points[(n + 1) % points.size()] - points[0]);
        return area;
    };
    if (turn(outline) * turn(hole) > 0) std::reverse(hole.begin(), hole.end());
    // Both hang together by a line that is passed twice.
    outline.push_back(QPointF(outline.front()));
    outline.insert(outline.end(), hole.begin(), hole.end());
    outline.push_back(hole.front());
    return outline;
}

}  // namespace drawing::dxf
