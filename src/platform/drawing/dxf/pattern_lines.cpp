#include <algorithm>

#include "platform/drawing/dxf/artist.h"

namespace drawing::dxf {

namespace {

constexpr double finest = 2.5;  // dots between lines that can still be told apart

/// Lines side by side, measured in dots.
struct Lines {
    QPointF base, step, direction;
    double unit = 0, apart = 0;
    double shares = 1;    ///< how often the ink of these lines is in that of their pattern
    double cover = 1;     ///< the part of the ground that thin lines cover
    double perArea = 0;   ///< how many dashes there are on each dot
    bool merged = false;  ///< dashes can't be told apart

    Lines(const QPointF* points, const std::vector<float>* dashes)
        : base(points[0]), step(points[2] - base), direction(points[1] - base), unit(length(direction)) {
        if (!(unit > 0)) return;
        direction /= unit;
        apart = cross(direction, step);
        shares = qMax(1.0, QPointF::dotProduct(direction, points[3] - base) / unit);
        double drawn = 0, period = 0;
        if (dashes)
            for (const float dash : *dashes) {
                period += std::abs(double(dash)) * unit;
                if (dash >= 0) drawn += qMax(1.0, double(dash) * unit);
            }
        const double across = std::abs(apart);
        merged = period > 0 && period < finest && across < 2 * period;
        cover = (period > 0 ? qMin(1.0, drawn / period) : 1) / across;
        perArea = period > 0 ? double(dashes->size()) / period / across : 0;
    }

    [[nodiscard]] bool distinct() const {
        constexpr double densest = 0.8;  // of all the pattern's lines
        return !merged && cover < 1 / finest && cover * shares < densest;
    }
};

}  // namespace

/// Covers an area with lines side by side, as far as both can be seen.
void Artist::drawPattern(const Shape& shape, const QPointF* points, const Ink& ink) {
    const QPointF lead[] = {at(points[0]), at(points[1]), at(points[2]), at(points[3])};
    const Lines lines(lead, ink.dashes);
    const auto& [base, step, direction] = std::tie(lines.base, lines.step, lines.direction);
    const QPointF* outline = points + leadOf(Kind::Pattern);
    const std::size_t corners = shape.count - leadOf(Kind::Pattern);
    // Lines too close together to be told apart are a tint, to which each kind of lines adds its share.
    const auto tint = [&] {
        constexpr double palest = 0.08, darkest = 0.5;
        const double all = qBound(palest, lines.cover * lines.shares * ink.width / 2, darkest);
        QColor colour(ink.colour);
        colour.setAlphaF(float(1 - std::pow(1 - all, 1 / lines.shares)));
        fill(outline, corners, colour, Qt::OddEvenFill);
    };
    if (!lines.distinct()) return tint();

    // The number of the line that a point is on, and how far along the lines it is.
    const auto number = [&](QPointF point) { return cross(direction, point - base) / lines.apart; };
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
    Box box;
    for (std::size_t n = 0; n < corners; ++n) {
        const QPointF from = at(outline[n]), to = at(outline[(n + 1) % corners]);
        box.add(from);
        const double one = number(from), other = number(to);
        const double last = qMin(qMax(one, other), highest + 1);
        for (double line = std::ceil(qMax(qMin(one, other), lowest)); line < last; ++line) {
            crossings.push_back(
                {line, distance(from) + (distance(to) - distance(from)) * (line - one) / (other - one)});
            if (crossings.size() > most) return tint();
        }
    }
    const QRectF covered = QRectF(QPointF(box.left, box.top), QPointF(box.right, box.bottom)) & seen;
    if (covered.width() * covered.height() * lines.perArea * lines.shares > double(most)) return tint();
    std::sort(crossings.begin(), crossings.end());
    Ink own = ink;
    own.dashScale = lines.unit;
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
