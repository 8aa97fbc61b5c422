#include "platform/drawing/dxf/splines.h"

#include <algorithm>

namespace drawing::dxf {

namespace {

constexpr int highestDegree = 15;

bool sound(const Spline& spline) {
    return spline.degree >= 1 && spline.degree <= highestDegree &&
           spline.control.size() > std::size_t(spline.degree) &&
           spline.knots.size() == spline.control.size() + std::size_t(spline.degree) + 1 &&
           std::is_sorted(spline.knots.begin(), spline.knots.end());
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

void addThrough(std::vector<QPointF>& points, const std::vector<QPointF>& fit) {
    constexpr int pieces = 8;
    points.push_back(fit.front());
    for (std::size_t n = 0; n + 1 < fit.size(); ++n) {
        const QPointF from = fit[n], to = fit[n + 1];
        const QPointF leaving = (to - (n > 0 ? fit[n - 1] : from)) / 2;
        const QPointF arriving = ((n + 2 < fit.size() ? fit[n + 2] : to) - from) / 2;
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
        if (!spline.fit.empty()) return addThrough(points, spline.fit);
        points.insert(points.end(), spline.control.begin(), spline.control.end());
        return;
    }
    const auto degree = std::size_t(spline.degree);
    // Very long ones have short pieces.
    const int pieces = degree == 1 ? 1 : int(std::clamp<std::size_t>(100'000 / spline.control.size(), 4, 16));
    const std::size_t last = spline.control.size();
    points.push_back(pointAt(spline, degree, spline.knots[degree]));
    for (std::size_t knot = degree; knot < last; ++knot) {
        const double from = spline.knots[knot], to = spline.knots[knot + 1];
        if (!(to > from)) continue;
        for (int piece = 1; piece <= pieces; ++piece)
            points.push_back(pointAt(spline, knot, from + (to - from) * piece / pieces));
    }
}

Spline readSpline(const Records& record) {
    Spline spline;
    spline.degree = record.whole(71, 3);
    spline.control = record.points(10);
    spline.fit = record.points(11);
    for (const Records::Value& value : record.values()) {
        if (value.code == 40) spline.knots.push_back(record.real(value));
        if (value.code == 41) spline.weights.push_back(record.real(value));
    }
    return spline;
}

}  // namespace drawing::dxf
