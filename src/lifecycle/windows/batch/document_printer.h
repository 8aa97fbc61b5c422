#pragma once

#include <QElapsedTimer>
#include <QPainter>
#include <memory>

#include "lifecycle/batch/plot.h"
#include "platform/drawing/markup/markup.h"
#include "platform/windows/drawing/reading.h"
#include "platform/windows/printed_file.h"

/// Files that are there already under the names of a batch's other prints, when the first one is plot.pdf:
/// plot_2.pdf, and so on.
[[nodiscard]] QStringList earlierPrints(const QString& first, int prints);

/// Prints a document through the viewer's readers, each page turned and scaled to fill the paper. Where the
/// printer writes a PDF file, an existing one is kept and the job gets a numbered name, unless it is one of
/// those that the person has given up. That is then taken from the list.
/// The windows stay alive meanwhile. Once somebody wants to stop, the document has a few seconds to get
/// ready.
class DocumentPrinter : public PrintEngine {
public:
    explicit DocumentPrinter(
        QPrinter& printer, std::function<bool()> stopWanted = [] { return false; },
        QStringList* givenUp = nullptr)
        : m_printer(printer), m_stopWanted(std::move(stopWanted)), m_file(printer), m_givenUp(givenUp) {}
    ~DocumentPrinter() override;

    int open(const QString& file, bool redlines) override;
    void print(int page, const QString& watermark) override;
    void finish() override;

private:
    /// Has something done in the reader's thread. It may go on there after a Failure, so it may hold nothing
    /// of this object.
    void await(const std::function<void(drawing::Document&)>& step);
    [[nodiscard]] drawing::Page pageAt(int page);
    [[nodiscard]] bool isGivenUp();
    void beginSheet();
    void render(int page, const QSizeF& paper);
    /// How much of the paper a line at its foot takes. It is the painter's font from then on.
    [[nodiscard]] double heightOf(const QString& foot, const QSizeF& paper);
    /// Says how large a page is printed; nothing for one in its true size, or whose size isn't known.
    [[nodiscard]] QString scaleOf(const drawing::Page& page, const QSizeF& printed) const;
    void stamp(const QString& text, const QSizeF& paper);

    QPrinter& m_printer;
    const std::function<bool()> m_stopWanted;
    QElapsedTimer m_sinceStop;
    const PrintedFile m_file;
    QStringList* const m_givenUp;
    QPainter m_painter;
    std::unique_ptr<drawing::Reading> m_reading;
    QString m_unreadable;  ///< why the file can't be opened
    QList<drawing::Markup> m_markups;
    int m_pages = 0;
    QImage m_picture;
    int m_pictured = -1;  ///< the page that the picture shows: its copies follow one another
};
