#include "platform/drawing/dxf/artist.h"

namespace drawing::dxf {

namespace {

/// What a pen draws and leaves out by turns, as it wants it: in its own widths, and first what it draws.
struct Gaps {
    QList<qreal> lengths;
    double before = 0;  ///< of the gap with which the line begins
    double period = 0;

    Gaps(const std::vector<float>& dashes, double scale, double dot) {
        for (const float dash : dashes) {
            const bool drawn = dash >= 0;
            const double part = std::abs(double(dash)) * scale;
            period += part;
            if (lengths.isEmpty() && !drawn)
                before += part;
            else if (drawn == (lengths.size() % 2 == 0))
                lengths.append(part);
            else
                lengths.back() += part;
        }
        if (lengths.size() % 2 != 0) lengths.append(0);
        if (!lengths.isEmpty()) lengths.back() += before;
        for (qsizetype n = 0; n < lengths.size(); n += 2)
            if (const double more = qMin(dot - lengths[n], lengths[n + 1]); more > 0) {
                lengths[n] += more;
                lengths[n + 1] -= more;
            }
    }
};

}  // namespace

void Artist::drawWideDashes(const Shape& shape, const QPointF* points, const Ink& ink) {
    const double width = 2 * halfWidth(points) * m_scale;
    if (width < ink.width) return;  // the line in its middle shows as much
    QPen pen(QColor(ink.colour), qMin(width, 1e5), Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
    Gaps gaps(*ink.dashes, ink.dashScale, ink.width);
    constexpr double finest = 3;
    const bool seen = gaps.period > finest && !gaps.lengths.isEmpty();
    for (qreal& part : gaps.lengths) part /= pen.widthF();
    if (seen) pen.setDashPattern(gaps.lengths);

    // Only what is near the picture: painters know no places that are very far away.
    QList<QPointF> run;
    double start = 0, passed = 0;
    const auto draw = [&] {
        if (run.size() > 1) {
            if (seen)
                pen.setDashOffset(std::fmod(start - gaps.before + gaps.period, gaps.period) / pen.widthF());
            m_painter.setPen(pen);
            m_painter.drawPolyline(run.constData(), int(run.size()));
        }
        run.clear();
    };
    for (std::size_t n = leadOf(Kind::Dashes); n + 1 < shape.count; ++n) {
        const QPointF from = at(points[n]), to = at(points[n + 1]);
        QPointF first = from, last = to;
        const bool any = m_canvas.clipped(first, last, width + 1);
        if (!any || first != from) draw();
        if (any && run.isEmpty()) {
            run.append(first);
            start = passed + length(first - from);
        }
        if (any) run.append(last);
        if (any && last != to) draw();
        passed += length(to - from);
    }
    draw();
}

}  // namespace drawing::dxf
