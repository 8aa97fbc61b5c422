#pragma once

#include <QHash>
#include <QSet>
#include <memory>
#include <optional>

#include "platform/windows/drawing/pictures_of_pages.h"
#include "platform/windows/drawing/placement.h"
#include "platform/windows/drawing/reading.h"

namespace drawing {

/// What a canvas shows of a page.
struct Wish {
    int page = 0;
    QSizeF canvas{};
    double density = 1;  ///< pixels of the screen for each of the canvas
    double scale = 1;    ///< pixels of the screen for each unit of the page
    QRectF part{};       ///< of the page, in its units; empty while the file waits behind another
    QPointF pointer{};   ///< what lies nearest to this place of the page comes first
};

/// An open file with what has been drawn of it. It draws what its canvas wishes for, the most needed first,
/// and then what may be wanted next.
class Sheet : public QObject {
    Q_OBJECT

public:
    enum class Fit { None, Page, Width };
    /// How people look at the file: kept while another is shown.
    struct View {
        int page = 0;
        Fit fit = Fit::Page;
        Placement placement;
    };

    Sheet(const QString& file, const QString& extension, QObject* parent);
    /// Several files laid over each other.
    Sheet(const QList<ComparedFile>& compared, QObject* parent) : QObject(parent), m_compared(compared) {}

    /// Reads the file. Until then it is only remembered.
    void start();
    [[nodiscard]] bool started() const { return m_reading != nullptr; }
    /// Lets go of the file as soon as the reader can; closed() tells.
    void close();
    /// Waits until nothing of the file is open any more. False when that takes longer.
    bool waitForClosed(std::chrono::milliseconds patience);

    [[nodiscard]] const QString& file() const { return m_file; }
    /// Whether it is this file that is read, alone or with others.
    [[nodiscard]] bool holds(const QString& file) const;
    /// See Reading::ask. Only while there are pages.
    void ask(std::function<void(Document&)> work, std::function<void(const QString& failure)> answer) {
        m_reading->ask(std::move(work), std::move(answer));
    }
    /// Somebody comes back to it: outdated() tells if it has been written to since, and missed() if it has
    /// gone or is there again.
    void lookAgain() {
        if (m_reading) m_reading->lookAgain();
    }
    /// It was no longer there when somebody came back to it.
    [[nodiscard]] bool isMissing() const { return m_missing; }
    /// The file has been written to since: nothing more is drawn of it.
    [[nodiscard]] bool isOutdated() const { return m_outdated; }
    /// The same, and looks now.
    [[nodiscard]] bool isOutdatedNow() const {
        return m_outdated || (m_pages > 0 && m_reading->isOutdated());
    }
    [[nodiscard]] int pages() const { return m_pages; }
    /// Null until it is known: known() tells.
    [[nodiscard]] const Page* page(int number);
    /// Why a page can't be shown; empty when it can.
    [[nodiscard]] QString failure(int page) const { return m_failures.value(page); }
    [[nodiscard]] bool shows(int page) const { return m_pictures.has(page); }

    /// The scale at which the page fits a canvas, and the page laid out like that if people want it to fit.
    [[nodiscard]] double fitting(Fit fit, const QSizeF& canvas) const;
    void fit(const QSizeF& canvas);

    [[nodiscard]] const Look& look() const { return m_look; }
    void setLook(const Look& look);
    void want(const Wish& wish);
    /// Paints a part of a page, in units of the page, for a painter whose units are the page's pixels at a
    /// scale.
    void paint(QPainter& painter, int page, double scale, const QRectF& part);
    /// Keeps no more than a picture of the present page, as long as the file is not shown.
    void rest();

    View view;

Q_SIGNALS:
    void opened();
    void failed(const QString& why);
    void known(int page);
    void pictured(int page);
    void pageFailed(int page);
    void outdated();
    void missed();
    void closed();

private:
    void drawNext();
    void take(const QImage& image, const QString& failure);
    void setPage(int number, const Page& page, const QString& failure);
    [[nodiscard]] Picture picture(int page, double scale, const QRectF& part) const;
    [[nodiscard]] std::optional<Picture> wholePage(int page);
    [[nodiscard]] std::optional<Picture> missing(const QRectF& part) const;
    [[nodiscard]] std::optional<Picture> needed();
    [[nodiscard]] std::optional<Picture> welcome();
    [[nodiscard]] bool stillNeeded(const Picture& drawn) const;

    QString m_file, m_extension;
    QList<ComparedFile> m_compared;
    std::unique_ptr<Reading> m_reading;
    int m_pages = 0;
    QHash<int, Page> m_known;
    QHash<int, QString> m_failures;
    QSet<int> m_asked;
    Look m_look;
    Wish m_wish;
    PicturesOfPages m_pictures;
    std::optional<Picture> m_drawing;
    std::chrono::steady_clock::time_point m_since;
    bool m_quick = true, m_outdated = false, m_missing = false;
    int m_ahead = 0;  ///< pictures drawn that nobody has asked for
};

}  // namespace drawing
