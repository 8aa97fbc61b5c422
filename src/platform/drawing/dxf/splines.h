#pragma once

#include "platform/drawing/dxf/records.h"

namespace drawing::dxf {

struct Spline {
    int degree = 3;
    std::vector<double> knots, weights;
    std::vector<QPointF> control, fit;  ///< the curve passes through the latter
    QPointF start, end;                 ///< its directions there, a unit long; null if it is free
};

/// Points along the curve, its ends included, close enough together to look round.
void addSpline(std::vector<QPointF>& points, const Spline& spline);
[[nodiscard]] Spline readSpline(const Records& record);

}  // namespace drawing::dxf
