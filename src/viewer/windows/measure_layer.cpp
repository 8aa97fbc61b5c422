#include "viewer/windows/measure_layer.h"

#include <QMouseEvent>
#include <QPainter>

#include "foundation/provided.h"
#include "platform/drawing/snap.h"
#include "startup/services.h"

namespace {

constexpr double shortestDrag = 5;  // pixels
const QColor ink(0, 110, 220);

/// In pixels.
double reach() {
    const auto* preferences = provided<ViewerPreferences>();
    return 2.0 * std::clamp(preferences ? preferences->SnapTypeTolerance : 0, 4, 32);
}

bool snaps(const QMouseEvent& event) {
    return !(event.modifiers() & Qt::ShiftModifier);
}

}  // namespace

MeasureLayer::MeasureLayer(DrawingCanvas& canvas) : m_canvas(canvas) {
    setObjectName("MeasureLayer");
    setAccessibleName("Measurement");
    setCursor(Qt::CrossCursor);
    setMouseTracking(true);
    canvas.addLayer(this);
    setShape(Shape::None);
    connect(&canvas, &DrawingCanvas::moved, this, [this] {
        if (m_sheet != m_canvas.sheet() || m_page != m_canvas.page()) forget();
        update();
    });
}

void MeasureLayer::setShape(Shape shape) {
    m_shape = shape;
    forget();
    const bool inHand = shape != Shape::None;
    setAttribute(Qt::WA_TransparentForMouseEvents, !inHand);
    setFocusPolicy(inHand ? Qt::ClickFocus : Qt::NoFocus);
    if (inHand) {
        raise();
        setFocus();
    } else if (hasFocus()) {
        m_canvas.setFocus();
    }
}

void MeasureLayer::forget() {
    ++m_round;
    m_sheet = m_canvas.sheet();
    m_page = m_canvas.page();
    m_points.clear();
    m_next.reset();
    m_complete = m_locating = false;
    update();
}

void MeasureLayer::locate(const QPointF& place, bool snapping,
                          const std::function<void(const QPointF&, bool)>& then) {
    if (!m_sheet || m_page < 0) return;
    const QPointF exact = m_canvas.pageToCanvas().inverted().map(place);
    const double within = reach() / m_sheet->view.placement.scale();
    const auto found = std::make_shared<std::optional<QPointF>>();
    m_sheet->ask(
        [=, page = m_page](drawing::Document& document) {
            if (snapping) *found = drawing::snap(document, page, exact, within);
        },
        [=, self = QPointer(this), round = m_round](const QString&) {
            if (!self || self->m_round != round) return;
            then(found->value_or(exact), found->has_value());
            self->update();
        });
}

/// One question at a time: the pointer is faster than a reader.
void MeasureLayer::followPointer() {
    if (std::exchange(m_locating, true)) return;
    locate(m_pointer, m_snaps, [this, asked = m_pointer](const QPointF& point, bool snapped) {
        m_locating = false;
        m_next = point;
        m_nextSnapped = snapped;
        if (m_pointer != asked) followPointer();
    });
}

void MeasureLayer::add(const QPointF& point) {
    if (std::exchange(m_complete, false)) m_points.clear();
    if (!m_points.isEmpty() && m_points.last() == point) return;
    m_points.append(point);
    m_complete = m_shape == Shape::Line && m_points.size() == 2;
    if (m_complete) Q_EMIT measured(m_points);
}

/// After the clicks that are still on their way.
void MeasureLayer::finishOutline() {
    locate({}, false, [this](const QPointF&, bool) {
        if (m_shape != Shape::Outline || m_complete || m_points.size() < 3) return;
        m_complete = true;
        Q_EMIT measured(m_points);
    });
}

void MeasureLayer::mousePressEvent(QMouseEvent* event) {
    if (event->button() == Qt::RightButton) return finishOutline();
    m_pressed = event->position();
    m_dragged = false;
    event->ignore();
}

void MeasureLayer::mouseMoveEvent(QMouseEvent* event) {
    if (event->buttons() & (Qt::LeftButton | Qt::MiddleButton)) {
        m_dragged = m_dragged || (event->position() - m_pressed).manhattanLength() >= shortestDrag;
        return event->setAccepted(!m_dragged);
    }
    m_pointer = event->position();
    m_snaps = snaps(*event);
    followPointer();
}

void MeasureLayer::mouseReleaseEvent(QMouseEvent* event) {
    event->ignore();
    if (event->button() != Qt::LeftButton || m_dragged) return;
    locate(m_pressed, snaps(*event), [this](const QPointF& point, bool) { add(point); });
}

void MeasureLayer::mouseDoubleClickEvent(QMouseEvent*) {
    finishOutline();
    m_dragged = true;  // letting go is no further point
}

void MeasureLayer::contextMenuEvent(QContextMenuEvent* event) {
    event->accept();  // the right button ends an outline
}

void MeasureLayer::keyPressEvent(QKeyEvent* event) {
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) return finishOutline();
    if (event->key() != Qt::Key_Escape) return event->ignore();
    if (m_points.isEmpty() || m_complete) return Q_EMIT escaped();
    forget();
}

void MeasureLayer::paintEvent(QPaintEvent*) {
    if (m_shape == Shape::None) return;
    QPolygonF points = m_points;
    if (m_next && !m_complete && !points.isEmpty()) points.append(*m_next);
    const QTransform place = m_canvas.pageToCanvas();
    const QPolygonF shown = place.map(points);
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(ink, 1.5));
    painter.setBrush(QColor(ink.red(), ink.green(), ink.blue(), 40));
    painter.drawPolygon(shown);
    for (const QPointF& point : place.map(m_points)) painter.drawEllipse(point, 3, 3);
    if (m_next && m_nextSnapped) {
        painter.setPen(QPen(QColor(0, 160, 60), 2));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(QRectF(place.map(*m_next) - QPointF(5, 5), QSizeF(10, 10)));
    }
    if (points.size() > (m_shape == Shape::Outline ? 2 : 1)) paintLabel(painter, points, shown.last());
}

void MeasureLayer::paintLabel(QPainter& painter, const QPolygonF& points, const QPointF& beside) const {
    const QString text = label ? label(points) : QString();
    if (text.isEmpty()) return;
    QRectF box(beside + QPointF(12, 12), fontMetrics().size(0, text) + QSize(10, 6));
    box.moveRight(std::min(box.right(), double(width())));
    box.moveBottom(std::min(box.bottom(), double(height())));
    painter.fillRect(box, ink);
    painter.setPen(Qt::white);
    painter.drawText(box, Qt::AlignCenter, text);
}
