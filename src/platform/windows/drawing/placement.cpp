#include "platform/windows/drawing/placement.h"

#include <algorithm>

using namespace drawing;

namespace {
constexpr double margin = 8;
constexpr double seen = 48;  ///< of a page that is moved aside
}  // namespace

QTransform Placement::toCanvas() const {
    QTransform made = QTransform::fromTranslate(m_corner.x(), m_corner.y());
    made.scale(m_scale, m_scale);
    if (m_rotation == 90) made.translate(m_page.height(), 0);
    if (m_rotation == 180) made.translate(m_page.width(), m_page.height());
    if (m_rotation == 270) made.translate(0, m_page.width());
    return made.rotate(m_rotation);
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

void Placement::zoomTo(double scale, const QPointF& point) {
    const QRectF page = room();
    const QPointF fixed(std::clamp(point.x(), page.left(), page.right()),
                        std::clamp(point.y(), page.top(), page.bottom()));
    m_corner = fixed + (m_corner - fixed) * (scale / m_scale);
    m_scale = scale;
}

double Placement::fitting(const QSizeF& canvas) const {
    const double high = (canvas.height() - 2 * margin) / turned().height();
    return std::max(std::min(fittingWidth(canvas), high), 1 / std::max(m_page.width(), m_page.height()));
}

double Placement::fittingWidth(const QSizeF& canvas) const {
    return std::max(canvas.width() - 2 * margin, 1.0) / turned().width();
}

void Placement::centre(double scale, const QSizeF& canvas) {
    m_scale = scale;
    const QSizeF size = room().size();
    m_corner = {(canvas.width() - size.width()) / 2, std::max(margin, (canvas.height() - size.height()) / 2)};
}
