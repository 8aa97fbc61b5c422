#pragma once

#include <QRectF>
#include <QTransform>

namespace drawing {

/// How a page lies on a canvas. The scale is pixels of the canvas for each unit of the page.
class Placement {
public:
    [[nodiscard]] QSizeF page() const { return m_page; }
    [[nodiscard]] double scale() const { return m_scale; }
    /// Clockwise, in degrees: 0, 90, 180 or 270.
    [[nodiscard]] int rotation() const { return m_rotation; }
    /// The room of the page on the canvas, turned as it is.
    [[nodiscard]] QRectF room() const { return {m_corner, turned() * m_scale}; }
    [[nodiscard]] QTransform toCanvas() const;

    void setPage(const QSizeF& size) { m_page = size; }
    /// The middle of the canvas keeps what it shows.
    void setRotation(int degrees, const QSizeF& canvas);
    /// A little of the page always stays in sight.
    void moveBy(const QPointF& way, const QSizeF& canvas);
    /// What lies at the point stays there; beside the page, the nearest place of the page does.
    void zoomTo(double scale, const QPointF& point);

    /// The scale at which the whole page can be seen, and that at which it is as wide as the canvas.
    [[nodiscard]] double fitting(const QSizeF& canvas) const;
    [[nodiscard]] double fittingWidth(const QSizeF& canvas) const;
    /// In the middle, or from its top where it is too high.
    void centre(double scale, const QSizeF& canvas);

private:
    [[nodiscard]] QSizeF turned() const { return m_rotation % 180 ? m_page.transposed() : m_page; }

    QSizeF m_page{1, 1};
    double m_scale = 1;
    int m_rotation = 0;
    QPointF m_corner;
};

}  // namespace drawing
