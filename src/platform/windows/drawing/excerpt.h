#pragma once

#include <QPicture>
#include <QStringList>

#include "platform/drawing/document.h"
#include "platform/drawing/markup/markup.h"

class DrawingCanvas;

namespace drawing {

/// What people see of a page, turned as they see it and as fine as a print, to be copied or saved. What can't
/// be made is a Failure.
class Excerpt {
public:
    /// Lines where the reader has them, else dots; or dots in any case.
    enum class As { Lines, Dots };

    /// Waits for the reader while the windows stay alive. Nothing when no page is in sight, or its file is
    /// closed meanwhile. A large sheet is made coarser, so that it has no more than so many dots.
    [[nodiscard]] static std::optional<Excerpt> of(DrawingCanvas& canvas, As as, double mostDots);

    /// What is drawn over the page, and a line of rich text in its upper left corner.
    QList<Markup> markups;
    QString caption;

    [[nodiscard]] bool hasLines() const { return m_dots.isNull(); }
    [[nodiscard]] QImage image() const;
    [[nodiscard]] QByteArray svg() const;
    [[nodiscard]] QByteArray pdf() const;

private:
    Excerpt(DrawingCanvas& canvas, As as, double mostDots);
    void read(Document& document);
    void readDots(Document& document);
    void paint(QPainter& painter) const;
    void paintCaption(QPainter& painter) const;
    [[nodiscard]] QSize turnedSize() const { return m_rotation % 180 ? m_size.transposed() : m_size; }

    As m_as;
    int m_number, m_rotation;
    Page m_page;
    Look m_look;
    QRectF m_part;
    double m_scale;        ///< dots for each unit of the page
    double m_dotsPerInch;  ///< on paper
    QSize m_size;          ///< in dots, before it is turned
    QImage m_dots;
    QPicture m_lines;
};

}  // namespace drawing
