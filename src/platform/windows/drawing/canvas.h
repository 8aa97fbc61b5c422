#pragma once

#include <QPointer>
#include <QWidget>

#include "platform/windows/drawing/placement.h"
#include "platform/windows/drawing/sheet.h"

/// Shows one page of a drawing, which people zoom and move.
///
/// To draw over the page or to measure on it, make a transparent widget and give it to addLayer. In its
/// paintEvent, pageToCanvas() turns places on the page into its own; moved() tells it to place things anew.
/// Mouse and key events that it ignores move and zoom the page as if it were not there.
class DrawingCanvas : public QWidget {
    Q_OBJECT

public:
    enum class Fit { None, Page, Width };

    explicit DrawingCanvas(QWidget* parent = nullptr);

    /// The page that is shown, from 0; -1 while there is none.
    [[nodiscard]] int page() const;
    /// From the page's units to the pixels of this widget, as its layers see them.
    [[nodiscard]] QTransform pageToCanvas() const { return m_placement.toCanvas(); }
    /// Lays a widget over the page, as large as the canvas.
    void addLayer(QWidget* layer);

    void setSheet(drawing::Sheet* sheet);
    void goTo(int page);
    void setFit(Fit fit);
    void zoom(double factor);
    void setRotation(int degrees);
    [[nodiscard]] int rotation() const { return m_placement.rotation(); }

Q_SIGNALS:
    /// Another page, or it lies elsewhere or in another size.
    void moved();
    void doubleClicked();

protected:
    void paintEvent(QPaintEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void wheelEvent(QWheelEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    void zoomAt(double factor, const QPointF& point);
    void placePage();
    void show();

    QPointer<drawing::Sheet> m_sheet;
    drawing::Placement m_placement;
    QList<QPointer<QWidget>> m_layers;
    int m_page = 0;
    Fit m_fit = Fit::Page;
    QPointF m_held;
    bool m_dragging = false;
};
