#include "platform/drawing/dxf/splines.h"

#include <algorithm>

#include "platform/drawing/dxf/geometry.h"

namespace drawing::dxf {

namespace {

constexpr int highestDegree = 15;
constexpr std::size_t veryLong = 10'000;  // points; such a curve has short pieces

bool sound(const Spline& spline) {
    return spline.degree >= 1 && spline.degree <= highestDegree &&
           spline.control.size() > std::size_t(spline.degree) &&
           spline.knots.size() == spline.control.size() + std::size_t(spline.degree) + 1 &&
           std::is_sorted(spline.knots.begin(), spline.knots.end());
}

/// Evenly apart, with the curve's ends at the first and the last point.
Spline withUsualKnots(Spline spline) {
    const std::size_t degree = std::size_t(spline.degree), spans = spline.control.size() - degree;
    spline.knots.assign(degree, 0);
    for (std::size_t n = 0; n <= spans; ++n) spline.knots.push_back(double(n));
    spline.knots.insert(spline.knots.end(), degree, double(spans));
    return spline;
}

/// The curve's point at a place between two knots, the first of which is given.
QPointF pointAt(const Spline& spline, std::size_t knot, double at) {
    struct {
        double x, y, weight;
    } part[highestDegree + 1];
    const auto degree = std::size_t(spline.degree);
    for (std::size_t n = 0; n <= degree; ++n) {
        const std::size_t control = knot - degree + n;
        const double weight = control < spline.weights.size() ? spline.weights[control] : 1;
        part[n] = {spline.control[control].x() * weight, spline.control[control].y() * weight, weight};
    }
    for (std::size_t level = 1; level <= degree; ++level)
        for (std::size_t n = degree; n >= level; --n) {
            const double from = spline.knots[knot - degree + n], to = spline.knots[knot + 1 + n - level];
            const double share = to > from ? (at - from) / (to - from) : 0;
            part[n].x += (part[n - 1].x - part[n].x) * (1 - share);
            part[n].y += (part[n - 1].y - part[n].y) * (1 - share);
            part[n].weight += (part[n - 1].weight - part[n].weight) * (1 - share);
        }
    const double weight = part[degree].weight != 0 ? part[degree].weight : 1;
    return {part[degree].x / weight, part[degree].y / weight};
}

/// The slopes with which a curve passes through points that are so far apart: it bends without a jerk, and
/// not at all at its ends, unless the directions there are given.
std::vector<QPointF> slopes(const std::vector<QPointF>& points, const std::vector<double>& apart,
                            QPointF start, QPointF end) {
    const std::size_t last = points.size() - 1;
    const auto chord = [&](std::size_t n) { return (points[n + 1] - points[n]) / apart[n]; };
    std::vector<QPointF> slope(points.size());
    std::vector<double> next(points.size());  // how much each slope takes from the next one
    const bool startGiven = !start.isNull(), endGiven = !end.isNull();
    slope[0] = startGiven ? start : chord(0) * 1.5;
    next[0] = startGiven ? 0 : 0.5;
    for (std::size_t n = 1; n < last; ++n) {
        const double before = apart[n], after = apart[n - 1],
                     own = 2 * (before + after) - before * next[n - 1];
        next[n] = after / own;
        slope[n] = ((chord(n - 1) * before + chord(n) * after) * 3 - slope[n - 1] * before) / own;
    }
    slope[last] = endGiven ? end : (chord(last - 1) * 3 - slope[last - 1]) / (2 - next[last - 1]);
    for (std::size_t n = last; n-- > 0;) slope[n] -= slope[n + 1] * next[n];
    return slope;
}

void addThrough(std::vector<QPointF>& points, const Spline& spline) {
    const int pieces = spline.fit.size() > veryLong ? 2 : 16;
    std::vector<QPointF> fit;
    std::vector<double> apart;
    for (const QPointF& point : spline.fit) {
        const double far = fit.empty() ? 0 : length(point - fit.back());
        if (!fit.empty() && !(far > 0)) continue;
        if (!fit.empty()) apart.push_back(far);
        fit.push_back(point);
    }
    points.push_back(fit.front());
    if (fit.size() < 2) return;
    const std::vector<QPointF> slope = slopes(fit, apart, spline.start, spline.end);
    for (std::size_t n = 0; n + 1 < fit.size(); ++n) {
        const QPointF from = fit[n], to = fit[n + 1];
        const QPointF leaving = slope[n] * apart[n], arriving = slope[n + 1] * apart[n];
        for (int piece = 1; piece <= pieces; ++piece) {
            const double t = double(piece) / pieces, t2 = t * t, t3 = t2 * t;
            points.push_back(from * (2 * t3 - 3 * t2 + 1) + leaving * (t3 - 2 * t2 + t) +
                             to * (3 * t2 - 2 * t3) + arriving * (t3 - t2));
        }
    }
}

}  // namespace

void addSpline(std::vector<QPointF>& points, const Spline& spline) {
    if (!sound(spline)) {
        if (!spline.fit.empty()) return addThrough(points, spline);
        if (spline.degree >= 1 && spline.degree <= highestDegree &&
            spline.control.size() > std::size_t(spline.degree))
            return addSpline(points, withUsualKnots(spline));
        points.insert(points.end(), spline.control.begin(), spline.control.end());
        return;
    }
    const auto degree = std::size_t(spline.degree);
    Box box;
    for (const QPointF& point : spline.control) box.add(point);
    constexpr double straight = 2e-5;  // of the whole curve, which people look at much enlarged
    const double bow = qMax(box.width(), box.height()) * straight;
    constexpr int least = 2;  // halvings between two knots
    const int most = spline.control.size() > veryLong ? least : 7;
    std::size_t knot = degree;
    const auto add = [&](const auto& self, double from, double to, QPointF start, QPointF end,
                         int depth) -> void {
        const double middle = (from + to) / 2;
        const QPointF between = degree == 1 || depth >= most ? QPointF() : pointAt(spline, knot, middle);
        if (degree == 1 || depth >= most || (depth >= least && !(length(between - (start + end) / 2) > bow)))
            return points.push_back(end);
        self(self, from, middle, start, between, depth + 1);
        self(self, middle, to, between, end, depth + 1);
    };
    QPointF start = pointAt(spline, degree, spline.knots[degree]);
    points.push_back(start);
    for (; knot < spline.control.size(); ++knot) {
        const double from = spline.knots[knot], to = spline.knots[knot + 1];
        if (!(to > from)) continue;
        const QPointF end = pointAt(spline, knot, to);
        add(add, from, to, start, end, 0);
        start = end;
    }
}

Spline readSpline(const Records& record) {
    Spline spline;
    spline.degree = record.whole(71, 3);
    spline.control = record.points(10);
    spline.fit = record.points(11);
    spline.start = record.point(12);
    spline.end = record.point(13);
    for (const Records::Value& value : record.values()) {
        if (value.code == 40) spline.knots.push_back(record.real(value));
        if (value.code == 41) spline.weights.push_back(record.real(value));
    }
    return spline;
}

}  // namespace drawing::dxf
