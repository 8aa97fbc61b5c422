#include <algorithm>

#include "platform/drawing/dxf/artist.h"

namespace drawing::dxf {

/// Covers an area with lines side by side, as far as both can be seen.
void Artist::drawPattern(const Shape& shape, const QPointF* points, const Ink& ink) {
    const QPointF base = at(points[0]), along = at(points[1]) - base, step = at(points[2]) - base;
    const QPointF* outline = points + 3;
    const std::size_t corners = shape.count - 3;
    const double unit = length(along);
    const double apart = unit > 0 ? cross(along, step) / unit : 0;
    const QPointF direction = along / (unit > 0 ? unit : 1);
    constexpr double finest = 2.5;
    // Lines too close together to be told apart are a tint.
    const auto tint = [&] {
        constexpr double palest = 0.08, darkest = 0.5;
        QColor colour(ink.colour);
        colour.setAlphaF(float(qBound(palest, ink.width / (2 * qMax(std::abs(apart), 1e-9)), darkest)));
        fill(outline, corners, colour, Qt::OddEvenFill);
    };
    if (!(std::abs(apart) > finest)) return tint();

    // The number of the line that a point is on, and how far along the lines it is.
    const auto number = [&](QPointF point) { return cross(direction, point - base) / apart; };
    const auto distance = [&](QPointF point) { return QPointF::dotProduct(direction, point - base); };
    double lowest = HUGE_VAL, highest = -HUGE_VAL;
    const QRectF seen(m_canvas.clip());
    for (const QPointF corner : {seen.topLeft(), seen.topRight(), seen.bottomLeft(), seen.bottomRight()}) {
        lowest = qMin(lowest, number(corner));
        highest = qMax(highest, number(corner));
    }
    // Beyond this, one line's number can't be told from the next one's.
    constexpr double countable = 1e15;
    if (!(lowest > -countable && highest < countable)) return tint();
    struct Crossing {
        double line, at;
        bool operator<(const Crossing& other) const {
            return line != other.line ? line < other.line : at < other.at;
        }
    };
    constexpr std::size_t most = 2'000'000;
    std::vector<Crossing> crossings;
    for (std::size_t n = 0; n < corners; ++n) {
        const QPointF from = at(outline[n]), to = at(outline[(n + 1) % corners]);
        const double one = number(from), other = number(to);
        const double last = qMin(qMax(one, other), highest + 1);
        for (double line = std::ceil(qMax(qMin(one, other), lowest)); line < last; ++line)
            crossings.push_back(
                {line, distance(from) + (distance(to) - distance(from)) * (line - one) / (other - one)});
        if (crossings.size() > most) return tint();
    }
    std::sort(crossings.begin(), crossings.end());
    Ink own = ink;
    own.dashScale = unit;
    const double slip = QPointF::dotProduct(direction, step);
    for (std::size_t n = 0; n + 1 < crossings.size() && !m_stop.asked();) {
        const double line = crossings[n].line;
        if (crossings[n + 1].line != line) {
            ++n;
            continue;
        }
        const QPointF start = base + step * line;
        const double from = crossings[n].at - line * slip, to = crossings[n + 1].at - line * slip;
        stroke(start + direction * from, start + direction * to, own, from);
        n += 2;
    }
}

}  // namespace drawing::dxf
