#pragma once

#include <QImage>

#include "platform/drawing/dxf/geometry.h"

namespace drawing::dxf {

/// Draws thin straight lines into a picture, several times as fast as a painter does: drawings consist of
/// little else. Measures are those of the picture's dots.
class Canvas {
public:
    /// An image has 32 bits a dot and stays where it is. On any other device its painter draws the lines.
    Canvas(QPaintDevice& picture, QPainter* painter);

    /// A line may be far longer than the picture. Upright and level ones are sharp.
    void line(QPointF from, QPointF to, double width, QRgb colour);
    /// Something that is smaller than a dot, which it covers to a part.
    void dot(QPointF at, double part, QRgb colour);

    void setClip(const QRect& clip) { m_clip = clip.intersected(m_picture); }
    [[nodiscard]] const QRect& clip() const { return m_clip; }
    /// The part of a line that can be seen; false when there is none.
    [[nodiscard]] bool clipped(QPointF& from, QPointF& to, double edge) const;

private:
    void blend(int x, int y, quint32 part, QRgb colour);
    void straight(QPointF from, QPointF to, double width, QRgb colour, bool upright);

    QPainter* m_painter;
    quint32* m_dots = nullptr;
    qsizetype m_stride = 0;
    QRect m_picture, m_clip;
};

}  // namespace drawing::dxf
