#include "platform/drawing/dxf/gradients.h"

#include <QtMath>

#include "platform/drawing/dxf/clipping.h"

namespace drawing::dxf {

namespace {

std::vector<quint32> coloursOf(const Records& hatch) {
    constexpr int colour = 421;
    std::vector<quint32> colours;
    for (const Records::Value& value : hatch.values())
        if (value.code == colour) colours.push_back(Tables::trueColour(hatch.whole(value)));
    return colours;
}

quint32 mixed(quint32 one, quint32 other, double part) {
    const auto mix = [part](int from, int to) { return qRound(from + (to - from) * part); };
    return qRgb(mix(qRed(one), qRed(other)), mix(qGreen(one), qGreen(other)), mix(qBlue(one), qBlue(other)));
}

/// What of an area the first colour leaves: it goes from one side to the other, from both to the middle, or
/// from all around to a point.
class Remainder {
public:
    Remainder(const std::vector<QPointF>& outline, std::string_view kind, double turned)
        : m_along(Affine::turned(turned).along({1, 0})) {
        const auto is = [kind](std::string_view name) { return kind.ends_with(name); };
        m_straight = is("LINEAR");
        m_round = is("SPHERICAL") || is("CURVED");
        for (const QPointF& point : outline) m_box.add(turnedBack(point));
        const bool atEdge = is("HEMISPHERICAL") || is("CURVED");
        m_middle = {(m_box.left + m_box.right) / 2, atEdge ? m_box.top : (m_box.top + m_box.bottom) / 2};
        for (const QPointF& point : outline) m_radius = qMax(m_radius, length(turnedBack(point) - m_middle));
    }

    void cutAt(std::vector<QPointF>& area, double part) const {
        if (m_round) return cutAround(area, m_radius * (1 - part));
        const double passed = (m_box.right - m_box.left) * part / (m_straight ? 1 : 2);
        cut(area, [&](QPointF p) { return turnedBack(p).x() - m_box.left - passed; });
        if (!m_straight) cut(area, [&](QPointF p) { return m_box.right - passed - turnedBack(p).x(); });
    }

private:
    [[nodiscard]] QPointF turnedBack(QPointF p) const {
        return {QPointF::dotProduct(p, m_along), QPointF::dotProduct(p, left(m_along))};
    }

    void cutAround(std::vector<QPointF>& area, double radius) const {
        constexpr int sides = 32;
        for (int side = 0; side < sides; ++side) {
            const QPointF out = Affine::turned(2 * M_PI * side / sides).along({1, 0});
            cut(area, [&](QPointF p) { return radius - QPointF::dotProduct(turnedBack(p) - m_middle, out); });
        }
    }

    QPointF m_along, m_middle;
    Box m_box;
    double m_radius = 0;
    bool m_straight = false, m_round = false;
};

}  // namespace

void fillWithGradient(const Records& hatch, const std::vector<QPointF>& outline, Pen& pen) {
    std::vector<quint32> colours = coloursOf(hatch);
    const std::string_view kind = hatch.text(470);
    if (kind.starts_with("INV")) std::reverse(colours.begin(), colours.end());
    const Style own = pen.style();
    const auto fill = [&](const std::vector<QPointF>& area, quint32 colour) {
        Style style = own;
        style.colour = colour;
        pen.setStyle(style);
        pen.add(Kind::Area, area);
    };
    if (colours.empty()) return pen.add(Kind::Area, outline);

    // In steps that hardly show. Each covers all that is left.
    constexpr std::size_t most = 24, mostPoints = 20'000;
    const std::size_t steps =
        colours.size() < 2 ? 1 : qBound(std::size_t(1), mostPoints / outline.size(), most);
    const Remainder left(outline, kind, hatch.real(460));
    std::vector<QPointF> area = outline;
    for (std::size_t n = 0; n < steps; ++n) {
        if (n > 0) left.cutAt(area, double(n) / double(steps));
        if (area.size() < 3) break;
        fill(area, steps > 1 ? mixed(colours[0], colours[1], double(n) / double(steps - 1)) : colours[0]);
    }
    pen.setStyle(own);
}

}  // namespace drawing::dxf
