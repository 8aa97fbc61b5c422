// Rows dragged out of a grid, and what is dropped on it.

#include <QDrag>
#include <QDropEvent>
#include <QHeaderView>
#include <QMetaMethod>
#include <QMimeData>
#include <QPaintEvent>
#include <QPainter>
#include <QUrl>

#include "platform/files/files.h"
#include "platform/windows/grid.h"
#include "platform/windows/grid/colours.h"
#include "platform/windows/grid/delegate.h"
#include "platform/windows/grid/model.h"

namespace {

const QString rowFormat = QStringLiteral("application/x-vellumark-row");
constexpr int widestPicture = 360;

}  // namespace

void Grid::dragRow() {
    if (!currentIndex().isValid()) return;
    auto* drag = new QDrag(this);
    auto* mime = new QMimeData;
    mime->setData(rowFormat, {});
    drag->setMimeData(mime);
    QRect row = visualRect(currentIndex());
    row.setLeft(0);
    row.setWidth(std::min(viewport()->width(), widestPicture));
    drag->setPixmap(viewport()->grab(row));
    drag->exec(Qt::CopyAction);
}

Grid* Grid::draggedFrom(const QDropEvent* event) {
    return event->mimeData()->hasFormat(rowFormat) ? qobject_cast<Grid*>(event->source()) : nullptr;
}

bool Grid::takesDrop(const QDropEvent& event) const {
    if (draggedFrom(&event)) return isSignalConnected(QMetaMethod::fromSignal(&Grid::rowDropped));
    return event.mimeData()->hasUrls() && isSignalConnected(QMetaMethod::fromSignal(&Grid::filesDropped));
}

void Grid::markDrop(int row) {
    const int shown = row == noRow ? -1 : m_model->indexOf(position(row), 0).row();
    if (shown == m_delegate->dropRow) return;
    m_delegate->dropRow = shown;
    viewport()->update();
}

void Grid::dragEnterEvent(QDragEnterEvent* event) {
    event->setAccepted(takesDrop(*event));
}

void Grid::dragMoveEvent(QDragMoveEvent* event) {
    event->setAccepted(takesDrop(*event));
    if (!event->isAccepted()) return;
    markDrop(rowAt(event->position().toPoint()));
    startAutoScroll();
}

void Grid::dragLeaveEvent(QDragLeaveEvent*) {
    stopAutoScroll();
    markDrop(noRow);
}

void Grid::dropEvent(QDropEvent* event) {
    stopAutoScroll();
    markDrop(noRow);
    if (!takesDrop(*event)) return;
    event->setDropAction(Qt::CopyAction);
    event->accept();
    const int row = rowAt(event->position().toPoint());
    if (Grid* from = draggedFrom(event)) {
        Q_EMIT rowDropped(from, row);
        return;
    }
    QStringList paths;
    for (const QUrl& url : event->mimeData()->urls())
        if (url.isLocalFile()) paths.append(files::system(url.toLocalFile()));
    if (!paths.isEmpty()) Q_EMIT filesDropped(paths, row);
}

/// The background behind all rows, and the rows' lines and colours beyond the last column.
void Grid::paintEvent(QPaintEvent* event) {
    if (!m_background.isNull()) {
        QPainter painter(viewport());
        QRect place(QPoint(0, 0), m_background.deviceIndependentSize().toSize());
        place.moveCenter(viewport()->rect().center());
        painter.drawPixmap(place, m_background);
    }
    QTableView::paintEvent(event);
    const int end = horizontalHeader()->length() - horizontalHeader()->offset();
    if (end >= viewport()->width()) return;
    QPainter painter(viewport());
    for (int y = 0; y < viewport()->height();) {
        const int shown = QTableView::rowAt(y);
        if (shown < 0) break;
        const QRect rest(end, rowViewportPosition(shown), viewport()->width() - end,
                         QTableView::rowHeight(shown));
        m_delegate->paintRest(painter, rest, shown);
        y = rest.bottom() + 1;
    }
}
