#include "platform/windows/drawing/canvas.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>

using drawing::Sheet;

DrawingCanvas::DrawingCanvas(QWidget* parent) : QWidget(parent) {
    setObjectName("DrawingCanvas");
    setAccessibleName("Drawing");
    setFocusPolicy(Qt::StrongFocus);
    setMinimumSize(60, 60);
}

int DrawingCanvas::page() const {
    return m_sheet && m_sheet->pages() > 0 ? m_page : -1;
}

void DrawingCanvas::addLayer(QWidget* layer) {
    layer->setParent(this);
    layer->setGeometry(rect());
    layer->show();
    m_layers.append(layer);
}

void DrawingCanvas::setSheet(Sheet* sheet) {
    if (m_sheet) m_sheet->disconnect(this);
    m_sheet = sheet;
    m_page = 0;
    if (sheet) {
        connect(sheet, &Sheet::known, this, [this](int page) {
            if (page == m_page) placePage();
        });
        connect(sheet, &Sheet::pictured, this, [this] { update(); });
        connect(sheet, &Sheet::opened, this, &DrawingCanvas::placePage);
        placePage();
    }
    update();
}

void DrawingCanvas::goTo(int page) {
    if (!m_sheet || page < 0 || page >= m_sheet->pages()) return;
    m_page = page;
    placePage();
}

void DrawingCanvas::placePage() {
    if (!m_sheet || m_sheet->pages() == 0) return;
    const drawing::Page* found = m_sheet->page(m_page);
    if (!found) return;
    m_placement.setPage(found->size);
    if (m_fit == Fit::Page) m_placement.fit(size());
    if (m_fit == Fit::Width) m_placement.fitWidth(size());
    show();
}

/// Draws anew what there is, and asks for what is missing.
void DrawingCanvas::show() {
    update();
    const double density = devicePixelRatioF();
    const QRectF page({}, m_placement.page());
    const QRectF part = m_placement.toCanvas().inverted().mapRect(QRectF(rect())).intersected(page);
    if (m_sheet) m_sheet->want({m_page, part, m_placement.scale() * density, size() * density});
    Q_EMIT moved();
}

void DrawingCanvas::setFit(Fit fit) {
    m_fit = fit;
    placePage();
}

void DrawingCanvas::zoom(double factor) {
    zoomAt(factor, QRectF(rect()).center());
}

void DrawingCanvas::zoomAt(double factor, const QPointF& point) {
    m_fit = Fit::None;
    m_placement.zoom(factor, point);
    show();
}

void DrawingCanvas::setRotation(int degrees) {
    m_placement.setRotation(degrees, size());
    placePage();
}

void DrawingCanvas::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), palette().mid());
    if (page() < 0) return;
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.setTransform(pageToCanvas(), true);
    for (const Sheet::Picture* one : m_sheet->pictures(m_page))
        painter.drawImage(one->piece.part, one->image);
}

void DrawingCanvas::resizeEvent(QResizeEvent*) {
    for (QWidget* layer : m_layers)
        if (layer) layer->setGeometry(rect());
    placePage();
}

void DrawingCanvas::wheelEvent(QWheelEvent* event) {
    if (event->angleDelta().y() != 0)
        zoomAt(std::pow(1.2, event->angleDelta().y() / 120.0), event->position());
}

void DrawingCanvas::mousePressEvent(QMouseEvent* event) {
    m_held = event->position();
    m_dragging = true;
}

void DrawingCanvas::mouseMoveEvent(QMouseEvent* event) {
    if (!m_dragging) return;
    m_fit = Fit::None;
    m_placement.moveBy(event->position() - m_held, size());
    m_held = event->position();
    show();
}

void DrawingCanvas::mouseReleaseEvent(QMouseEvent*) {
    m_dragging = false;
}

void DrawingCanvas::mouseDoubleClickEvent(QMouseEvent*) {
    Q_EMIT doubleClicked();
}
