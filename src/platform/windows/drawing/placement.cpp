#include "platform/windows/drawing/placement.h"

#include <algorithm>

using namespace drawing;

namespace {
constexpr double margin = 8;
constexpr double seen = 48;  ///< of a page that is moved aside
}  // namespace

QTransform Placement::toCanvas() const {
    QTransform made;
    made.translate(m_corner.x(), m_corner.y());
    made.scale(m_scale, m_scale);
    if (m_rotation == 90) made.translate(m_page.height(), 0);
    if (m_rotation == 180) made.translate(m_page.width(), m_page.height());
    if (m_rotation == 270) made.translate(0, m_page.width());
    made.rotate(m_rotation);
    return made;
}

void Placement::setRotation(int degrees, const QSizeF& canvas) {
    const QPointF middle(canvas.width() / 2, canvas.height() / 2);
    const QPointF shown = toCanvas().inverted().map(middle);
    m_rotation = degrees;
    m_corner += middle - toCanvas().map(shown);
}

void Placement::moveBy(const QPointF& way, const QSizeF& canvas) {
    const QSizeF size = room().size();
    const auto within = [](double corner, double length, double whole) {
        const double least = std::min(seen, length);
        return std::clamp(corner, least - length, std::max(least - length, whole - least));
    };
    m_corner = {within(m_corner.x() + way.x(), size.width(), canvas.width()),
                within(m_corner.y() + way.y(), size.height(), canvas.height())};
}

void Placement::zoom(double factor, const QPointF& point) {
    m_scale *= factor;
    m_corner = point + (m_corner - point) * factor;
}

void Placement::fit(const QSizeF& canvas) {
    const QSizeF size = turned();
    m_scale = std::min((canvas.width() - 2 * margin) / size.width(),
                       (canvas.height() - 2 * margin) / size.height());
    m_corner = {(canvas.width() - size.width() * m_scale) / 2,
                (canvas.height() - size.height() * m_scale) / 2};
}

void Placement::fitWidth(const QSizeF& canvas) {
    m_scale = (canvas.width() - 2 * margin) / turned().width();
    m_corner = {margin, std::max(margin, (canvas.height() - turned().height() * m_scale) / 2)};
}
