#include "platform/windows/report_pages.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScrollBar>
#include <QWheelEvent>
#include <algorithm>
#include <array>
#include <cmath>

#include "platform/windows/twips.h"

namespace {

constexpr std::array zooms{25, 50, 75, 100, 125, 150, 200, 300, 400};
constexpr int pictureBudget = 128 * 1024;  // KB
constexpr double largestPicture = 12e6;    // pixels; beyond that only what is visible is drawn

}  // namespace

ReportPages::ReportPages(QWidget* parent) : QAbstractScrollArea(parent), m_pictures(pictureBudget) {
    setObjectName("ReportPages");
    setAccessibleName("Report");
    setFocusPolicy(Qt::StrongFocus);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
    viewport()->setBackgroundRole(QPalette::Mid);
}

void ReportPages::setDocument(const report::Document& document) {
    m_pages = std::make_unique<report::Pages>(document);
    m_pictures.clear();
    m_page = -1;
    if (m_fit != Fit::None) applyFit();
    arrange();
    verticalScrollBar()->setValue(0);
    setPage(0);
    viewport()->update();
}

void ReportPages::setPage(int page) {
    if (page == m_page || !m_pages) return;
    m_page = page;
    setAccessibleDescription(m_pages->text(page));
    Q_EMIT pageChanged(page);
}

void ReportPages::goTo(int page) {
    if (!m_pages) return;
    page = std::clamp(page, 0, m_pages->count() - 1);
    verticalScrollBar()->setValue(m_continuous ? page * step() : 0);
    setPage(page);
    viewport()->update();
}

void ReportPages::setContinuous(bool continuous) {
    if (m_continuous == continuous) return;
    const int page = m_page;
    m_continuous = continuous;
    arrange();
    goTo(page);
}

QSize ReportPages::pageSize() const {
    if (!m_pages) return {};
    const QSize paper = m_pages->paper();
    return {twips::toPixels(paper.width() * m_zoom / 100), twips::toPixels(paper.height() * m_zoom / 100)};
}

QRect ReportPages::placeOf(int page) const {
    const QSize size = pageSize();
    const int left = std::max(gap, (viewport()->width() - size.width()) / 2) - horizontalScrollBar()->value();
    const int top = gap + (m_continuous ? page * step() : 0) - verticalScrollBar()->value();
    return {QPoint(left, top), size};
}

void ReportPages::arrange() {
    const QSize size = pageSize();
    const int count = m_pages ? (m_continuous ? m_pages->count() : 1) : 0;
    const auto set = [](QScrollBar* bar, int whole, int visible) {
        bar->setRange(0, std::max(0, whole - visible));
        bar->setPageStep(visible);
        bar->setSingleStep(40);
    };
    set(horizontalScrollBar(), size.width() + 2 * gap, viewport()->width());
    set(verticalScrollBar(), gap + count * step(), viewport()->height());
    viewport()->update();
}

void ReportPages::setZoom(int percent) {
    m_fit = Fit::None;
    applyZoom(percent, viewport()->rect().center());
}

void ReportPages::setFit(Fit fit) {
    m_fit = fit;
    applyFit();
    Q_EMIT zoomChanged();
}

void ReportPages::applyFit() {
    if (!m_pages || m_fit == Fit::None) return;
    const QSizeF paper = QSizeF(m_pages->paper()) / twips::fromPixels(1);
    double scale = (viewport()->width() - 2 * gap) / paper.width();
    if (m_fit == Fit::Page) scale = std::min(scale, (viewport()->height() - 2 * gap) / paper.height());
    const int page = m_page;
    applyZoom(static_cast<int>(std::floor(scale * 100)), viewport()->rect().topLeft());
    if (m_fit == Fit::Page && page >= 0) goTo(page);
}

/// What lies under the fixed point stays there.
void ReportPages::applyZoom(int percent, QPoint fixed) {
    percent = std::clamp(percent, 10, zooms.back());
    if (percent == m_zoom) return Q_EMIT zoomChanged();
    const double before = m_zoom;
    const double x = horizontalScrollBar()->value() + fixed.x();
    const double y = verticalScrollBar()->value() + fixed.y();
    m_zoom = percent;
    m_pictures.clear();
    arrange();
    horizontalScrollBar()->setValue(qRound(x * percent / before) - fixed.x());
    verticalScrollBar()->setValue(qRound(y * percent / before) - fixed.y());
    Q_EMIT zoomChanged();
}

void ReportPages::zoomIn() {
    const auto* next = std::upper_bound(zooms.begin(), zooms.end(), m_zoom);
    if (next != zooms.end()) setZoom(*next);
}

void ReportPages::zoomOut() {
    const auto* here = std::lower_bound(zooms.begin(), zooms.end(), m_zoom);
    if (here != zooms.begin()) setZoom(*(here - 1));
}

void ReportPages::resizeEvent(QResizeEvent*) {
    if (m_fit != Fit::None) applyFit();
    arrange();
}

void ReportPages::scrollContentsBy(int dx, int dy) {
    viewport()->scroll(dx, dy);
    if (!m_continuous || !m_pages || m_page < 0) return;
    const int middle = verticalScrollBar()->value() + viewport()->height() / 2;
    setPage(std::clamp((middle - gap / 2) / step(), 0, m_pages->count() - 1));
}

bool ReportPages::turnAtEnd(int direction) {
    const QScrollBar* bar = verticalScrollBar();
    if (m_continuous || !m_pages) return false;
    if (bar->value() != (direction > 0 ? bar->maximum() : bar->minimum())) return false;
    const int page = m_page + direction;
    if (page < 0 || page >= m_pages->count()) return false;
    goTo(page);
    if (direction < 0) verticalScrollBar()->setValue(verticalScrollBar()->maximum());
    return true;
}

void ReportPages::keyPressEvent(QKeyEvent* event) {
    const auto act = [this](QAbstractSlider::SliderAction action) {
        verticalScrollBar()->triggerAction(action);
    };
    switch (event->key()) {
        case Qt::Key_PageDown:
        case Qt::Key_Space:
            if (!turnAtEnd(1)) act(QAbstractSlider::SliderPageStepAdd);
            break;
        case Qt::Key_PageUp:
            if (!turnAtEnd(-1)) act(QAbstractSlider::SliderPageStepSub);
            break;
        case Qt::Key_Home:
            goTo(0);
            break;
        case Qt::Key_End:
            if (m_pages) goTo(m_pages->count() - 1);
            break;
        default:
            QAbstractScrollArea::keyPressEvent(event);
    }
}

void ReportPages::wheelEvent(QWheelEvent* event) {
    const int turned = event->angleDelta().y();
    if (event->modifiers() & Qt::ControlModifier) {
        if (turned == 0) return;
        m_fit = Fit::None;
        applyZoom(qRound(m_zoom * std::pow(1.1, turned / 120.0)), event->position().toPoint());
    } else if (turned == 0 || !turnAtEnd(turned < 0 ? 1 : -1)) {
        QAbstractScrollArea::wheelEvent(event);
    }
}

QPixmap ReportPages::picture(int page) {
    if (const QPixmap* known = m_pictures.object(page)) return *known;
    const double sharpness = viewport()->devicePixelRatioF();
    QPixmap made(pageSize() * sharpness);
    made.fill(Qt::white);
    QPainter painter(&made);
    painter.scale(1.0 * made.width() / m_pages->paper().width(),
                  1.0 * made.height() / m_pages->paper().height());
    m_pages->paint(painter, page);
    painter.end();
    made.setDevicePixelRatio(sharpness);
    m_pictures.insert(page, new QPixmap(made), made.width() * made.height() / 256);
    return made;
}

void ReportPages::paintEvent(QPaintEvent* event) {
    if (!m_pages) return;
    QPainter painter(viewport());
    const QSize size = pageSize();
    const double sharpness = viewport()->devicePixelRatioF();
    const bool large = size.width() * sharpness * size.height() * sharpness > largestPicture;
    const int first = m_continuous ? std::max(0, (verticalScrollBar()->value() - gap) / step()) : m_page;
    const int last = m_continuous ? m_pages->count() - 1 : m_page;
    for (int page = first; page <= last; ++page) {
        const QRect place = placeOf(page);
        if (place.top() > event->rect().bottom()) break;
        if (!place.adjusted(-1, -1, 2, 2).intersects(event->rect())) continue;
        painter.setPen(palette().color(QPalette::Dark));
        painter.drawRect(place.adjusted(-1, -1, 0, 0));
        if (!large) {
            painter.drawPixmap(place.topLeft(), picture(page));
            continue;
        }
        painter.save();
        painter.setClipRect(place);
        painter.fillRect(place, Qt::white);
        painter.translate(place.topLeft());
        painter.scale(1.0 * size.width() / m_pages->paper().width(),
                      1.0 * size.height() / m_pages->paper().height());
        m_pages->paint(painter, page);
        painter.restore();
    }
}
