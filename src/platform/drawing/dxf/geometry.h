#pragma once

#include <QPointF>
#include <cmath>

namespace drawing::dxf {

/// x' = xx x + yx y + dx, y' = xy x + yy y + dy.
struct Affine {
    double xx = 1, xy = 0, yx = 0, yy = 1, dx = 0, dy = 0;

    [[nodiscard]] QPointF operator()(QPointF p) const {
        return {xx * p.x() + yx * p.y() + dx, xy * p.x() + yy * p.y() + dy};
    }
    /// A direction: where it starts doesn't matter.
    [[nodiscard]] QPointF along(QPointF p) const {
        return {xx * p.x() + yx * p.y(), xy * p.x() + yy * p.y()};
    }
    /// This one after the other.
    [[nodiscard]] Affine after(const Affine& first) const {
        const QPointF x = along({first.xx, first.xy}), y = along({first.yx, first.yy});
        const QPointF origin = (*this)({first.dx, first.dy});
        return {x.x(), x.y(), y.x(), y.y(), origin.x(), origin.y()};
    }
    [[nodiscard]] double determinant() const { return xx * yy - xy * yx; }
    [[nodiscard]] Affine inverted() const {
        const double size = determinant();
        const Affine turned{yy / size, -xy / size, -yx / size, xx / size, 0, 0};
        return turned.after(moved({-dx, -dy}));
    }
    [[nodiscard]] double scale() const { return std::sqrt(std::abs(determinant())); }

    [[nodiscard]] static Affine moved(QPointF by) { return {1, 0, 0, 1, by.x(), by.y()}; }
    [[nodiscard]] static Affine scaled(double x, double y) { return {x, 0, 0, y, 0, 0}; }
    [[nodiscard]] static Affine turned(double radians) {
        const double c = std::cos(radians), s = std::sin(radians);
        return {c, s, -s, c, 0, 0};
    }
};

struct Box {
    double left = HUGE_VAL, top = HUGE_VAL, right = -HUGE_VAL, bottom = -HUGE_VAL;

    void add(QPointF p) {
        left = qMin(left, p.x());
        right = qMax(right, p.x());
        top = qMin(top, p.y());
        bottom = qMax(bottom, p.y());
    }
    void add(const Box& other) {
        left = qMin(left, other.left);
        right = qMax(right, other.right);
        top = qMin(top, other.top);
        bottom = qMax(bottom, other.bottom);
    }
    [[nodiscard]] bool empty() const { return !(left <= right && top <= bottom); }
    [[nodiscard]] double width() const { return right - left; }
    [[nodiscard]] double height() const { return bottom - top; }
    [[nodiscard]] bool meets(const Box& other) const {
        return left <= other.right && other.left <= right && top <= other.bottom && other.top <= bottom;
    }
};

[[nodiscard]] inline double length(QPointF v) {
    return std::hypot(v.x(), v.y());
}
[[nodiscard]] inline double cross(QPointF a, QPointF b) {
    return a.x() * b.y() - a.y() * b.x();
}
/// The same angle from 0 on, below a whole turn.
[[nodiscard]] inline double turnTo(double radians) {
    constexpr double whole = 2 * 3.14159265358979323846;
    const double turn = std::fmod(radians, whole);
    return turn < 0 ? turn + whole : turn;
}
/// To the left of a direction, as long as it.
[[nodiscard]] inline QPointF left(QPointF v) {
    return {-v.y(), v.x()};
}

}  // namespace drawing::dxf
