#pragma once

#include <QPixmap>
#include <QPointer>
#include <QTimer>
#include <QWidget>
#include <optional>

#include "platform/windows/drawing/sheet.h"

/// Shows one page of a drawing, which people zoom and move.
///
/// To draw over the page or to measure on it, make a transparent widget and give it to addLayer. In its
/// paintEvent, pageToCanvas() turns places on the page into its own; moved() tells it to place things anew.
/// Mouse, wheel and key events that it ignores move and zoom the page as if it were not there. Of several
/// layers only the uppermost gets them: one whose tool people take in hand raises itself. Layers are hidden
/// while there is no page.
class DrawingCanvas : public QWidget {
    Q_OBJECT

public:
    using Fit = drawing::Sheet::Fit;

    explicit DrawingCanvas(QWidget* parent = nullptr);

    /// The page that is shown, from 0; -1 while there is none.
    [[nodiscard]] int page() const;
    /// From the page's units to the pixels of this widget, as its layers see them.
    [[nodiscard]] QTransform pageToCanvas() const;
    /// What is in sight of the page, in its units.
    [[nodiscard]] QRectF visiblePart() const;
    /// Lays a widget over the page, as large as the canvas.
    void addLayer(QWidget* layer);

    /// The file that is shown, as people left it. Until it has a picture, that of the file before stays for a
    /// moment: a change without a flicker.
    void setSheet(drawing::Sheet* sheet);
    [[nodiscard]] drawing::Sheet* sheet() const { return m_sheet; }

    void goTo(int page);
    void setFit(Fit fit);
    /// To the pointer when it is over the page, else to the middle.
    void zoom(double factor);
    void setRotation(int degrees);
    [[nodiscard]] int rotation() const { return view().placement.rotation(); }

Q_SIGNALS:
    /// Another page, or it lies elsewhere or in another size.
    void moved();
    void doubleClicked();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    // NOLINTNEXTLINE(clang-analyzer-core.uninitialized.UndefReturn): a sheet has a view of its own
    [[nodiscard]] const drawing::Sheet::View& view() const { return m_sheet ? m_sheet->view : m_none; }
    [[nodiscard]] bool known() const;
    [[nodiscard]] QPointF corner() const;
    void zoomAt(double factor, const QPointF& point);
    void moveBy(const QPointF& way);
    void place();
    void refresh();
    void keepPicture();
    void paintPage(QPainter& painter);

    QPointer<drawing::Sheet> m_sheet;
    drawing::Sheet::View m_none;
    QList<QPointer<QWidget>> m_layers;
    QPixmap m_before;
    QTimer m_beforeLasts;
    double m_density = 1;
    std::optional<QPointF> m_held;  ///< where the mouse has the page
};
