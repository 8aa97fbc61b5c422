#pragma once

#include <QColor>
#include <QImage>
#include <QRectF>
#include <atomic>
#include <optional>

class QPicture;

/// Drawings, pictures and texts, as far as they can be shown. A reader is small: it knows the pages of its
/// format and draws any part of them at any scale. Views decide what is drawn when, in a thread of their own.
namespace drawing {

/// Somebody no longer waits for what is being read or drawn. Readers ask often, and then give up what they
/// do.
class Stop {
public:
    void ask() { m_asked = true; }
    [[nodiscard]] bool asked() const { return m_asked; }

private:
    std::atomic_bool m_asked = false;
};

/// Lengths on a page are in units of its own, from its upper left corner to the right and downwards.
struct Page {
    QSizeF size;
    double perInch = 72;  ///< units; 0 where the file doesn't say how large it is on paper
    QSize pixels{};       ///< of a raster picture, as the file has them; empty for what is drawn with lines
    /// The place on the page from which the drawing itself counts. What is drawn stays where it is from
    /// there, even when the page grows because something was added beside it.
    QPointF origin{};
    /// One line that says what the file holds and the reader doesn't draw; empty when the page is whole.
    /// People build from what they see, so whoever shows or prints the page shows this with it. That a file
    /// is damaged may only be noticed while it is drawn: the page is to be asked for again then.
    QString leftOut{};
    /// The same of what the file holds beside its pages, such as attached files: on paper nobody misses that.
    QString beside{};
    /// Whether people have written or drawn on any page of the file, with a reader of such files.
    bool hasRemarks = false;
    /// Whether these are stamps alone, which many offices put on what they issue.
    bool isOnlyStamped = false;
};

struct Look {
    QColor background = Qt::white;
    bool monochrome = false;  ///< all ink is black
    int rasterScale = 0;      ///< how a raster picture is made smaller: 0 smooth, 1 thin lines stay dark
    bool printed = false;     ///< without what a drawing keeps for the screen, such as guide lines
    bool operator==(const Look&) const = default;
};

/// An open file. It is opened, asked and closed in one thread at a time, which need not be that of the
/// windows. What can't be read is a Failure whose description people understand.
class Document {
public:
    virtual ~Document() = default;
    [[nodiscard]] virtual int pages() const { return 1; }
    [[nodiscard]] virtual Page page(int number) = 0;  ///< from 0
    /// Draws a part of a page, as large as the picture that is given: its background is there already. Once
    /// stopped, it is left half drawn.
    virtual void draw(int page, const QRectF& part, const Look& look, QImage& picture, const Stop& stop) = 0;
    /// The same as lines and letters, as large as the picture's bounding rectangle. False where the reader
    /// has only dots to give.
    [[nodiscard]] virtual bool record(int /*page*/, const QRectF& /*part*/, const Look&, QPicture&) {
        return false;
    }
    /// Where lines begin, end and bend in a part of a page; nothing where the reader doesn't know its lines.
    [[nodiscard]] virtual std::optional<QList<QPointF>> lineEnds(int /*page*/, const QRectF& /*part*/) {
        return {};
    }
};

}  // namespace drawing
