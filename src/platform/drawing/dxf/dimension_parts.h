#pragma once

#include <QSizeF>

#include "platform/drawing/dxf/arrowheads.h"
#include "platform/drawing/dxf/measures.h"

namespace drawing::dxf {

/// The way of a dimension line, which is an arc to the left if it has a centre.
struct Course {
    QPointF from, direction;
    double span = 0;
    double radius = 0;

    [[nodiscard]] QPointF centre() const { return from + left(direction) * radius; }
    [[nodiscard]] QPointF at(double way) const;
    [[nodiscard]] QPointF along(double way) const;
    /// How far along it something is, and how far to its left.
    [[nodiscard]] double wayOf(QPointF point) const;
    [[nodiscard]] double asideOf(QPointF point) const;
};

/// Draws what all dimensions consist of: a text, lines that leave room for it, arrowheads and extension
/// lines.
class DimensionParts {
public:
    DimensionParts(const Records& record, Pen& pen, const Blocks& blocks);

    /// A point that is measured. The file tells it in the drawing's own measure, not in that of its plane.
    [[nodiscard]] QPointF point(int code) const { return m_fromDrawing(m_record.point(code)); }
    /// The direction that is level for whoever drew it, and another one that he turned by so many degrees.
    [[nodiscard]] QPointF level() const { return m_level; }

    /// Sets the text, which is then placed. False when the file disagrees with what was measured. Where a
    /// file doesn't tell how large texts are, it follows from the length of the line.
    [[nodiscard]] bool write(Measure kind, double measured, double line);
    /// Whether the file tells it.
    [[nodiscard]] bool isChecked() const;
    /// Lines may make room for it.
    void place(QPointF middle, QPointF along, bool onLine = true);
    [[nodiscard]] QPointF textPlace() const { return m_middle; }
    [[nodiscard]] bool hasText() const { return m_size.width() > 0; }
    [[nodiscard]] double textHeight() const { return m_size.height(); }
    /// How far the text reaches in some direction if it runs along another one.
    [[nodiscard]] double reach(QPointF direction, QPointF along) const;
    /// Along a line, or level.
    [[nodiscard]] QPointF textDirection(QPointF line, bool inside) const;
    /// From the line to the middle of the text.
    [[nodiscard]] QPointF beside(QPointF line, QPointF text, QPointF outwards) const;
    /// The same or the opposite direction, so that nobody has to stand on his head.
    [[nodiscard]] QPointF readable(QPointF direction) const;
    /// Where the file has put the middle of the text, and whether a person did that: other places are not
    /// always what the style wants.
    [[nodiscard]] std::optional<QPointF> toldPlace() const;
    [[nodiscard]] bool moved() const;

    // The dimension line, which the text may interrupt. The style may leave out either half.
    void line(const Course& course, double from, double to, bool halves = false);
    void line(QPointF from, QPointF to);
    void arrow(int end, QPointF tip, QPointF direction);
    /// From a point that is measured to the dimension line.
    void extension(int end, QPointF from, QPointF to);
    void centreMark(QPointF centre, double radius);

    [[nodiscard]] const DimensionStyle& style() const { return m_style; }
    /// Between the text and lines.
    [[nodiscard]] double gap() const { return std::abs(m_style.gap) * m_style.scale; }
    /// How much room an arrow takes on its line: a tick takes none.
    [[nodiscard]] double arrowRoom(int end) const;
    [[nodiscard]] double arrowRoom() const { return qMax(arrowRoom(0), arrowRoom(1)); }

private:
    void set(const QString& text);
    [[nodiscard]] bool agrees(Measure kind, double measured, double multiplied) const;
    void use(int colour, int weight);
    /// Whether a point is where the text is.
    [[nodiscard]] bool covers(QPointF point) const;
    void drawPiece(const Course& course, double from, double to);

    const Records& m_record;
    Pen& m_pen;
    DimensionStyle m_style;
    const Style m_look;
    const Affine m_fromDrawing;
    const QPointF m_level;
    const Arrowhead m_arrows[2];
    Content m_text;  ///< around the origin
    QSizeF m_size;
    QPointF m_middle;
    double m_margin = 0;  ///< around the text, where there are no lines
    Affine m_toText;      ///< from the drawing to the text's own measure
};

}  // namespace drawing::dxf
