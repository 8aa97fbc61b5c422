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

}  // namespace

void fillWithGradient(const Records& hatch, const std::vector<QPointF>& outline, Pen& pen) {
    std::vector<quint32> colours = coloursOf(hatch);
    const std::string_view kind = hatch.text(470);
    const bool straight = kind == "LINEAR";
    if (kind.starts_with("INV")) std::reverse(colours.begin(), colours.end());
    const Style own = pen.style();
    const auto fill = [&](const std::vector<QPointF>& area, quint32 colour) {
        Style style = own;
        style.colour = colour;
        pen.setStyle(style);
        pen.add(Kind::Area, area);
    };
    if (colours.empty()) return pen.add(Kind::Area, outline);

    // In steps that hardly show. Each covers all that is left; most kinds go from both sides to the middle.
    const QPointF along = Affine::turned(hatch.real(460)).along({1, 0});
    const auto place = [along](QPointF p) { return QPointF::dotProduct(p, along); };
    double first = HUGE_VAL, last = -HUGE_VAL;
    for (const QPointF& point : outline) {
        first = qMin(first, place(point));
        last = qMax(last, place(point));
    }
    constexpr std::size_t most = 24, mostPoints = 20'000;
    const std::size_t steps =
        colours.size() < 2 ? 1 : qBound(std::size_t(1), mostPoints / outline.size(), most);
    const double step = (last - first) / double(steps) / (straight ? 1 : 2);
    std::vector<QPointF> area = outline;
    for (std::size_t n = 0; n < steps; ++n) {
        const double passed = step * double(n);
        cut(area, [&](QPointF p) { return place(p) - first - passed; });
        if (!straight) cut(area, [&](QPointF p) { return last - passed - place(p); });
        if (area.size() < 3) break;
        fill(area, steps > 1 ? mixed(colours[0], colours[1], double(n) / double(steps - 1)) : colours[0]);
    }
    pen.setStyle(own);
}

}  // namespace drawing::dxf
