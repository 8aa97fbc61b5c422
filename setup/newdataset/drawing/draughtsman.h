#pragma once

#include <QPainter>
#include <QPainterPath>

/// The tints of cut parts.
namespace materials {
inline const QColor concrete(226, 228, 230), brick(238, 216, 206), wood(240, 228, 208), soft(250, 244, 214),
    steel(198, 206, 216);
}

/// Draws as a drawing office does: lines in a few weights, hatching, lettering, dimensions. All measures are
/// millimetres on the sheet, y downwards.
class Draughtsman {
public:
    explicit Draughtsman(QPainter& painter) : m_painter(painter) {}

    // Line weights.
    static constexpr double fine = 0.25, thin = 0.5, medium = 0.9, thick = 1.6;
    enum class Ink { Black, Grey, Blue, Red, Green, Brown };
    enum class Stroke { Solid, Dashed, Chain };

    void pen(double weight, Ink ink = Ink::Black, Stroke stroke = Stroke::Solid);
    void fill(const QColor& colour) { m_painter.setBrush(colour); }
    void noFill() { m_painter.setBrush(Qt::NoBrush); }

    void line(double x1, double y1, double x2, double y2) { m_painter.drawLine(QLineF(x1, y1, x2, y2)); }
    void box(const QRectF& area) { m_painter.drawRect(area); }
    void circle(QPointF centre, double radius) { m_painter.drawEllipse(centre, radius, radius); }
    void shape(const QPolygonF& points) { m_painter.drawPolygon(points); }
    void curve(const QPainterPath& path) { m_painter.drawPath(path); }
    /// A part of a circle; degrees run against the clock from three o'clock.
    void arc(QPointF centre, double radius, double from, double span);
    /// A solid area without an outline.
    void solid(const QPolygonF& points, const QColor& colour);

    enum class Hatch { Diagonal, Cross, Earth, Concrete, Insulation, Timber };
    void hatch(const QPolygonF& area, Hatch kind, double spacing = 3);
    /// A part that is cut open: tinted, hatched and outlined.
    void cut(const QPolygonF& part, const QColor& tint, Hatch kind, double spacing = 4);
    void cut(const QRectF& part, const QColor& tint, Hatch kind, double spacing = 4) {
        cut(QPolygonF({part.topLeft(), part.topRight(), part.bottomRight(), part.bottomLeft()}), tint, kind,
            spacing);
    }
    /// The broken edge at which a drawn part goes on unseen.
    void breakLine(QPointF from, QPointF to);

    enum class Align { Left, Centre, Right };
    /// One line of lettering on its baseline; height is that of a capital letter.
    void text(QPointF at, double height, const QString& words, Align align = Align::Left, double turn = 0,
              bool bold = false);
    [[nodiscard]] static double width(double height, const QString& words, bool bold = false);
    /// Lettering broken into lines; gives the baseline after the last one.
    double lines(QPointF at, double height, double width, const QString& words, double leading = 1.9);

    /// A dimension between two points, drawn beside them. The figure is in the drawing's own measure.
    void dimension(QPointF from, QPointF to, double offset, const QString& figure);
    void north(QPointF centre, double radius);
    /// An arrow from a note to what it speaks of.
    void note(QPointF words, QPointF target, const QString& what, double height = 4);
    void level(QPointF at, const QString& figure);

    [[nodiscard]] QPainter& painter() { return m_painter; }

private:
    QPainter& m_painter;
};
