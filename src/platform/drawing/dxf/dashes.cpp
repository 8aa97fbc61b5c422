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

void Artist::stroke(QPointF from, QPointF to, const Ink& ink, double passed) {
    if (!ink.dashes) return drawWhole(from, to, ink);
    double whole = 0;
    for (const float dash : *ink.dashes) whole += std::abs(double(dash)) * ink.dashScale;
    const QPointF start = from;
    // Smaller patterns look like an unbroken line, and so do those that one round dot of the pen covers.
    constexpr double finest = 3;
    double reach = 0;  // of signs that may be seen beside their place
    if (ink.signs)
        for (const Sign& sign : *ink.signs) reach = qMax(reach, sign.reach * ink.dashScale);
    if (!(whole > qMax(finest, ink.width)) || !m_canvas.clipped(from, to, ink.width + 1 + reach))
        return drawWhole(from, to, ink);
    const double size = length(to - from);
    if (!(size > 0)) return drawWhole(from, to, ink);
    const QPointF unit = (to - from) / size;
    double at = -std::fmod(passed + length(from - start), whole);
    if (at > 0) at -= whole;  // the pattern counts from a place further along
    while (at < size)
        for (std::size_t n = 0; n < ink.dashes->size(); ++n) {
            const float dash = (*ink.dashes)[n];
            const double next = at + std::abs(double(dash)) * ink.dashScale;
            if (ink.signs && next >= 0 && next < size) drawSigns(n, from + unit * next, unit, ink);
            if (dash >= 0 && next >= 0 && at < size) {
                const double begin = qMax(0.0, at), end = qMin(size, qMax(next, at + ink.width));
                m_canvas.line(from + unit * begin, from + unit * end, ink.width, ink.colour);
            }
            at = next;
        }
}

Artist::Fit Artist::fitted(const Ink& ink, double all) {
    if (!ink.dashes) return {all, 0, 0};
    double period = 0;
    for (const float dash : *ink.dashes) period += std::abs(double(dash)) * ink.dashScale;
    const double times = std::floor(all / period), first = double(ink.dashes->front()) * ink.dashScale;
    if (!(times >= 1) || !std::isfinite(times)) return {all, all, 0};
    // A pattern of dots begins with one.
    constexpr double dot = 0.01;
    if (first < dot * period) return {all, 0, 0};
    // What doesn't fit lengthens or shortens the dashes at both ends.
    const double end = (all - times * period + first) / 2;
    return {all, qMax(0.0, end - first), first - end};
}

double Artist::dashAtEnd(const Ink& ink, double all) {
    const Fit fit = fitted(ink, all);
    return fit.ends >= all ? all : double(ink.dashes->front()) * ink.dashScale - fit.shift;
}

void Artist::drawPiece(QPointF from, QPointF to, const Ink& ink, double passed, const Fit& fit) {
    const double size = length(to - from);
    if (!ink.dashes || !(size > 0)) return drawWhole(from, to, ink);
    const double begin = qBound(0.0, fit.ends - passed, size),
                 end = qBound(begin, fit.all - fit.ends - passed, size);
    const QPointF first = from + (to - from) * (begin / size), last = from + (to - from) * (end / size);
    if (begin > 0) drawWhole(from, first, ink);
    if (begin < end) stroke(first, last, ink, passed + begin + fit.shift);
    if (end < size) drawWhole(last, to, ink);
}

void Artist::drawSigns(std::size_t dash, QPointF end, QPointF along, const Ink& ink) {
    // Pictures count downwards.
    const auto placed = [&](QPointF unit, QPointF p) {
        return (unit * p.x() + QPointF(unit.y(), -unit.x()) * p.y()) * ink.dashScale;
    };
    for (const Sign& sign : *ink.signs) {
        if (sign.dash != dash) continue;
        const QPointF right = m_window.place.along({1, 0}),
                      unit = sign.upright ? right / length(right) : along;
        const QPointF start = end + placed(along, sign.at);
        if (sign.text) {
            drawText(*sign.text, start, placed(unit, sign.points[0]), placed(unit, sign.points[1]), ink);
            continue;
        }
        for (std::size_t n = 0; n + 1 < sign.points.size(); ++n)
            drawWhole(start + placed(unit, sign.points[n]), start + placed(unit, sign.points[n + 1]), ink);
    }
}

void Artist::drawWideDashes(const Shape& shape, const QPointF* points, const Ink& ink) {
    const double width = 2 * halfWidth(points) * m_scale;
    if (width < ink.width) return;  // the line in its middle shows as much
    const QPen pen(QColor(ink.colour), qMin(width, 1e5), Qt::SolidLine, Qt::FlatCap, Qt::MiterJoin);
    const std::span corners(points + leadOf(Kind::Dashes), points + shape.count);
    if (!ink.dashesByPiece) return drawWideRun(corners, pen, ink);
    for (std::size_t n = 0; n + 1 < corners.size(); ++n) drawWideRun(corners.subspan(n, 2), pen, ink);
    m_painter.setPen(pen);
    joinDashes(corners, width, ink);
}

void Artist::drawWideRun(std::span<const QPointF> corners, const QPen& pen, const Ink& ink) {
    Gaps gaps(*ink.dashes, ink.dashScale, ink.width);
    constexpr double finest = 3;
    const bool seen = gaps.period > finest && !gaps.lengths.isEmpty();
    for (qreal& part : gaps.lengths) part /= pen.widthF();
    QPen dashed = pen;
    if (seen) dashed.setDashPattern(gaps.lengths);

    double all = 0;
    for (std::size_t n = 1; n < corners.size(); ++n) all += length(corners[n] - corners[n - 1]) * m_scale;
    const Fit fit = fitted(ink, all);
    QList<QPointF> run;
    double start = 0;
    const auto draw = [&](QPen& used) {
        if (run.size() > 1) {
            if (used.style() == Qt::CustomDashLine)
                used.setDashOffset(std::fmod(start + fit.shift - gaps.before + 2 * gaps.period, gaps.period) /
                                   used.widthF());
            m_painter.setPen(used);
            m_painter.drawPolyline(run.constData(), int(run.size()));
        }
        run.clear();
    };
    const auto drawPart = [&](double begin, double end, QPen used) {
        double passed = 0;
        for (std::size_t n = 1; n < corners.size() && passed < end; ++n) {
            const QPointF from = at(corners[n - 1]), way = at(corners[n]) - from;
            const double size = length(way), first = qMax(0.0, begin - passed),
                         last = qMin(size, end - passed);
            passed += size;
            if (!(first < last)) continue;
            // Only what is near the picture: painters know no places that are very far away.
            const QPointF near = from + way * (first / size), far = from + way * (last / size);
            QPointF seenFrom = near, seenTo = far;
            const bool any = m_canvas.clipped(seenFrom, seenTo, pen.widthF() + 1);
            if (!any || seenFrom != near) draw(used);
            if (any && run.isEmpty()) {
                run.append(seenFrom);
                start = passed - size + length(seenFrom - from);
            }
            if (any) run.append(seenTo);
            if (any && seenTo != far) draw(used);
        }
        draw(used);
    };
    if (!seen) return drawPart(0, all, pen);
    drawPart(fit.ends, all - fit.ends, dashed);
    // They go over into the next dashes.
    constexpr double over = 1;
    if (fit.ends > 0) drawPart(0, fit.ends + over, pen);
    if (fit.ends > 0) drawPart(all - fit.ends - over, all, pen);
}

/// Two dashes that meet at a corner are one.
void Artist::joinDashes(std::span<const QPointF> corners, double width, const Ink& ink) {
    const auto join = [&](QPointF before, QPointF corner, QPointF after) {
        const auto towards = [&](QPointF end) {
            const double size = length(end - corner);
            return size > 0 ? corner + (end - corner) * (qMin(dashAtEnd(ink, size), width) / size) : corner;
        };
        QPointF from = corner, to = corner;
        if (!m_canvas.clipped(from, to, 2 * width)) return;
        const QPointF joint[] = {towards(before), corner, towards(after)};
        if (joint[0] != corner && joint[2] != corner) m_painter.drawPolyline(joint, 3);
    };
    for (std::size_t n = 1; n + 1 < corners.size(); ++n)
        join(at(corners[n - 1]), at(corners[n]), at(corners[n + 1]));
    if (corners.size() > 3 && corners.front() == corners.back())
        join(at(corners[corners.size() - 2]), at(corners.front()), at(corners[1]));
}

}  // namespace drawing::dxf
