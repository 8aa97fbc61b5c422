#pragma once

#include <QAbstractScrollArea>
#include <QCache>
#include <QPixmap>
#include <memory>

#include "platform/report/pages.h"

/// The pages of a report on the screen, one below the other or one at a time.
class ReportPages : public QAbstractScrollArea {
    Q_OBJECT

public:
    enum class Fit { None, Width, Page };

    explicit ReportPages(QWidget* parent = nullptr);

    void setDocument(const report::Document& document);
    [[nodiscard]] const report::Pages* pages() const { return m_pages.get(); }

    /// Counted from 0: the page that is shown, or that fills most of the window.
    [[nodiscard]] int page() const { return m_page; }
    void goTo(int page);
    [[nodiscard]] bool continuous() const { return m_continuous; }
    void setContinuous(bool continuous);

    [[nodiscard]] int zoom() const { return m_zoom; }  ///< in percent
    [[nodiscard]] Fit fit() const { return m_fit; }
    void setZoom(int percent);
    void setFit(Fit fit);
    /// To the next of the usual sizes.
    void zoomIn();
    void zoomOut();

Q_SIGNALS:
    void pageChanged(int page);
    void zoomChanged();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;

private:
    [[nodiscard]] QSize pageSize() const;
    [[nodiscard]] int step() const { return pageSize().height() + gap; }
    [[nodiscard]] QRect placeOf(int page) const;
    void applyZoom(int percent, QPoint fixed);
    void applyFit();
    void arrange();
    void setPage(int page);
    /// Page by page, scrolling beyond an end of the page turns it. False when it stays.
    bool turnAtEnd(int direction);
    [[nodiscard]] QPixmap picture(int page);

    static constexpr int gap = 16;

    std::unique_ptr<report::Pages> m_pages;
    QCache<int, QPixmap> m_pictures;
    int m_page = 0;
    int m_zoom = 100;
    Fit m_fit = Fit::None;
    bool m_continuous = true;
};
