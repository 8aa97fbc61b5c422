#pragma once

#include <QColor>
#include <QDateTime>
#include <QList>
#include <QPointF>
#include <QRectF>
#include <QString>

class QPainter;

namespace drawing {

struct Page;

/// Something that a person has drawn on a page to say what he thinks of it. It is no part of the drawing.
/// Places and lengths are in units of the page, and places count from its origin.
struct Markup {
    enum class Shape { Line, Box, Cloud, Arrow, Text };

    QString id{};  ///< no other has it
    Shape shape = Shape::Line;
    int page = 0;  ///< from 0
    QPointF from,
        to;  ///< the ends, or two corners; an arrow points to the second. A text begins at the first
    double width = 1;   ///< of the line
    double height = 0;  ///< of a line of text
    int turned = 0;     ///< a text, clockwise in degrees
    QString text{};
    QColor colour = Qt::red;
    int layer = 0;
    QString author{};
    QDateTime drawn{};
    QSizeF pageSize{};  ///< when it was drawn; empty for markups of earlier versions
    int pages = 0;      ///< that the document had then; 0 for markups of earlier versions
};

/// Paints it in the same units. No line is thinner than the last argument, so that it can be seen however
/// small the page is.
void paint(QPainter& painter, const Markup& markup, double thinnest = 0);
/// Drawings are full of lines: letters need a ground of their own, on which they can be read.
[[nodiscard]] QColor groundOf(const QColor& letters);
/// The room it takes, lines included.
[[nodiscard]] QRectF bounds(const Markup& markup);
/// Whether it lies at a place, or no farther away than that.
[[nodiscard]] bool touches(const Markup& markup, const QPointF& place, double distance);

/// The room of a page, as markups count.
[[nodiscard]] QRectF roomOf(const Page& page);
/// As it lies on a page now: on a larger print of the same page it is larger.
[[nodiscard]] Markup placed(Markup markup, const Page& page);
/// Tells people that there are markups whose page has changed, so that they may point elsewhere or can't be
/// seen. Empty when all that were drawn on this page, of so many, are in their places.
[[nodiscard]] QString misplaced(const QList<Markup>& markups, int number, const Page& page, int pages);
/// Whether somebody can have drawn it on a page of this room. What a stranger's file may hold beyond that
/// would take minutes to paint.
[[nodiscard]] bool fits(const Markup& markup, const QRectF& page);
/// Moves it, but not off the page, whose room this is.
[[nodiscard]] Markup moved(Markup markup, const QPointF& way, const QRectF& page);

/// As much as a printer's point (1/72 inch) in units of the page. A page that is larger than paper, such as a
/// building in its true size, is measured as it looks on an A1 sheet.
[[nodiscard]] double pointOf(const Page& page);

}  // namespace drawing
