#include "platform/windows/drawing/canvas.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>

using drawing::Sheet;
using namespace std::chrono_literals;

namespace {

constexpr double wheelStep = 1.25;  // of a notch
constexpr double closest = 2000;    // times as large as the whole page in sight
constexpr double largestPixels = 32;
constexpr double smallestPage = 32;  // pixels
/// How long the picture before stays when the next takes its time.
constexpr auto lasting = 300ms;

}  // namespace

DrawingCanvas::DrawingCanvas(QWidget* parent) : QWidget(parent) {
    setObjectName("DrawingCanvas");
    setAccessibleName("Drawing");
    setFocusPolicy(Qt::StrongFocus);
    setMinimumSize(60, 60);
    m_beforeLasts.setSingleShot(true);
    m_beforeLasts.setInterval(lasting);
    connect(&m_beforeLasts, &QTimer::timeout, this, [this] {
        m_before = {};
        update();
    });
}

int DrawingCanvas::page() const {
    return m_sheet && m_sheet->shows(view().page) ? view().page : -1;
}

/// Whether the page can be placed. Its picture may still be on its way.
bool DrawingCanvas::known() const {
    return m_sheet && m_sheet->page(view().page);
}

void DrawingCanvas::addLayer(QWidget* layer) {
    layer->setParent(this);
    layer->setGeometry(rect());
    layer->setVisible(page() >= 0);
    m_layers.append(layer);
}

void DrawingCanvas::setSheet(Sheet* sheet) {
    if (sheet == m_sheet) return;
    keepPicture();
    if (m_sheet) {
        m_sheet->disconnect(this);
        m_sheet->rest();
    }
    m_sheet = sheet;
    if (sheet) {
        connect(sheet, &Sheet::known, this, [this](int page) {
            if (page == view().page) place();
        });
        connect(sheet, &Sheet::pictured, this, [this](int page) {
            if (page == view().page) refresh();
        });
    }
    place();
}

void DrawingCanvas::goTo(int page) {
    if (!m_sheet || page < 0 || page >= m_sheet->pages() || page == view().page) return;
    keepPicture();
    m_sheet->view.page = page;
    place();
}

/// What is painted now stays until there is something new.
void DrawingCanvas::keepPicture() {
    if (page() < 0 || !isVisible()) return;
    m_before = QPixmap(size() * devicePixelRatioF());
    m_before.setDevicePixelRatio(devicePixelRatioF());
    QPainter painter(&m_before);
    paintPage(painter);
    m_beforeLasts.start();
}

void DrawingCanvas::place() {
    if (m_sheet) m_sheet->fit(size());
    refresh();
}

/// Paints anew what there is, and asks for what is missing.
void DrawingCanvas::refresh() {
    m_density = devicePixelRatioF();
    if (known()) {
        const QPointF pointer = mapFromGlobal(QPointF(QCursor::pos()));
        m_sheet->want({view().page, size(), m_density, view().placement.scale() * m_density, visiblePart(),
                       pageToCanvas().inverted().map(pointer)});
    }
    for (QWidget* layer : m_layers)
        if (layer) layer->setVisible(page() >= 0);
    update();
    Q_EMIT moved();
}

void DrawingCanvas::setFit(Fit fit) {
    if (!m_sheet) return;
    m_sheet->view.fit = fit;
    place();
}

void DrawingCanvas::zoom(double factor) {
    zoomAt(factor, underMouse() ? QPointF(mapFromGlobal(QCursor::pos())) : QRectF(rect()).center());
}

void DrawingCanvas::zoomAt(double factor, const QPointF& point) {
    if (!known()) return;
    const drawing::Page& page = *m_sheet->page(view().page);
    drawing::Placement& placement = m_sheet->view.placement;
    const double whole = m_sheet->fitting(Fit::Page, size());
    const double least = std::min(whole, smallestPage / std::max(page.size.width(), page.size.height()));
    const double most =
        page.pixels.isEmpty() ? closest * whole : largestPixels * page.pixels.width() / page.size.width();
    m_sheet->view.fit = Fit::None;
    placement.zoomTo(std::clamp(placement.scale() * factor, least, most), point);
    refresh();
}

void DrawingCanvas::moveBy(const QPointF& way) {
    if (!known()) return;
    m_sheet->view.fit = Fit::None;
    m_sheet->view.placement.moveBy(way, size());
    refresh();
}

void DrawingCanvas::setRotation(int degrees) {
    if (!m_sheet) return;
    m_sheet->view.placement.setRotation(((degrees % 360) + 360) % 360, size());
    place();
}

/// The page begins at a whole pixel of the screen: pictures then need not be made anew to fit between two.
QPointF DrawingCanvas::corner() const {
    const QPointF exact = view().placement.room().topLeft() * devicePixelRatioF();
    return QPointF(std::round(exact.x()), std::round(exact.y())) / devicePixelRatioF();
}

QTransform DrawingCanvas::pageToCanvas() const {
    const QPointF rounded = corner() - view().placement.room().topLeft();
    return view().placement.toCanvas() * QTransform::fromTranslate(rounded.x(), rounded.y());
}

QRectF DrawingCanvas::visiblePart() const {
    return pageToCanvas().inverted().mapRect(QRectF(rect())).intersected({{}, view().placement.page()});
}

void DrawingCanvas::paintPage(QPainter& painter) {
    const drawing::Placement& placement = view().placement;
    painter.fillRect(rect(), palette().mid());
    painter.setPen(palette().color(QPalette::Dark));
    painter.drawRect(QRectF(corner(), placement.room().size()).adjusted(-1, -1, 0, 0));

    // From here on in pixels of the screen.
    const double density = devicePixelRatioF();
    const double scale = placement.scale() * density;
    const QSizeF page = placement.page() * scale;
    painter.scale(1 / density, 1 / density);
    painter.translate(corner() * density);
    if (rotation() == 90) painter.translate(std::ceil(page.height()), 0);
    if (rotation() == 180) painter.translate(std::ceil(page.width()), std::ceil(page.height()));
    if (rotation() == 270) painter.translate(0, std::ceil(page.width()));
    painter.rotate(rotation());
    m_sheet->paint(painter, view().page, scale, visiblePart());
}

void DrawingCanvas::paintEvent(QPaintEvent*) {
    if (m_density != devicePixelRatioF())
        QMetaObject::invokeMethod(this, &DrawingCanvas::refresh, Qt::QueuedConnection);
    QPainter painter(this);
    if (page() >= 0)
        paintPage(painter);
    else if (!m_before.isNull())
        painter.drawPixmap(0, 0, m_before);
    else
        painter.fillRect(rect(), palette().mid());
}

void DrawingCanvas::resizeEvent(QResizeEvent*) {
    for (QWidget* layer : m_layers)
        if (layer) layer->setGeometry(rect());
    place();
}

void DrawingCanvas::keyPressEvent(QKeyEvent* event) {
    if (event->modifiers() & (Qt::ControlModifier | Qt::AltModifier)) return QWidget::keyPressEvent(event);
    const double step = std::min(width(), height()) / 8.0;
    const bool pages = m_sheet && m_sheet->pages() > 1;
    switch (event->key()) {
        case Qt::Key_Left:
            return moveBy({step, 0});
        case Qt::Key_Right:
            return moveBy({-step, 0});
        case Qt::Key_Up:
            return moveBy({0, step});
        case Qt::Key_Down:
            return moveBy({0, -step});
        case Qt::Key_PageUp:
            return pages ? goTo(view().page - 1) : moveBy({0, 7 * step});
        case Qt::Key_PageDown:
            return pages ? goTo(view().page + 1) : moveBy({0, -7 * step});
        case Qt::Key_Home:
            return goTo(0);
        case Qt::Key_End:
            return goTo(m_sheet ? m_sheet->pages() - 1 : 0);
        case Qt::Key_Plus:
        case Qt::Key_Equal:
            return zoom(wheelStep);
        case Qt::Key_Minus:
            return zoom(1 / wheelStep);
        default:
            QWidget::keyPressEvent(event);
    }
}

void DrawingCanvas::wheelEvent(QWheelEvent* event) {
    constexpr double notch = 120;
    if (event->angleDelta().y() != 0)
        zoomAt(std::pow(wheelStep, event->angleDelta().y() / notch), event->position());
}

void DrawingCanvas::mousePressEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton && event->button() != Qt::MiddleButton) return event->ignore();
    m_held = event->position();
}

void DrawingCanvas::mouseMoveEvent(QMouseEvent* event) {
    // What a layer does with a pressed button, such as writing a text, moves no page.
    if (!m_held || !(event->buttons() & (Qt::LeftButton | Qt::MiddleButton)) || !known()) return;
    setCursor(Qt::ClosedHandCursor);
    moveBy(event->position() - *std::exchange(m_held, event->position()));
}

void DrawingCanvas::mouseReleaseEvent(QMouseEvent*) {
    m_held.reset();
    unsetCursor();
}

void DrawingCanvas::mouseDoubleClickEvent(QMouseEvent* event) {
    m_held = event->position();
    if (event->button() == Qt::LeftButton) Q_EMIT doubleClicked();
}
