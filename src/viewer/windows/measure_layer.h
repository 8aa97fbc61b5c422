#pragma once

#include <QPolygonF>

#include "platform/windows/drawing/canvas.h"

/// Lies over a page and takes the points that people measure between. They snap to the ends of lines unless
/// Shift is held; dragging still moves the page. Points are in units of the page.
class MeasureLayer : public QWidget {
    Q_OBJECT

public:
    /// A line has two points; an outline ends with the right button, a double-click or Enter.
    enum class Shape { None, Line, Outline };

    explicit MeasureLayer(DrawingCanvas& canvas);

    void setShape(Shape shape);
    /// The figure that is written beside what is being measured.
    std::function<QString(const QPolygonF&)> label;

Q_SIGNALS:
    void measured(const QPolygonF& points);
    /// Escape was pressed, and no measurement is left that it could end.
    void escaped();

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    /// Asks the reader where a place of the canvas snaps to. Answers come in the order of the questions.
    void locate(const QPointF& place, bool snaps,
                const std::function<void(const QPointF& point, bool snapped)>& then);
    void followPointer();
    void add(const QPointF& point);
    void finishOutline();
    void forget();
    void paintLabel(QPainter& painter, const QPolygonF& points, const QPointF& beside) const;

    DrawingCanvas& m_canvas;
    Shape m_shape = Shape::None;
    QPointer<drawing::Sheet> m_sheet;  ///< with the page, what the points belong to
    int m_page = -1;
    int m_round = 0;  ///< counts up when the points are dropped, so that late answers are dropped too
    QPolygonF m_points;
    bool m_complete = false;
    QPointF m_pressed, m_pointer;  ///< on the canvas
    bool m_dragged = false, m_snaps = true, m_locating = false;
    std::optional<QPointF> m_next;  ///< the point that a click would add
    bool m_nextSnapped = false;
};
