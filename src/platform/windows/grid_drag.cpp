// Rows dragged out of a grid, and what is dropped on it.

#include <QDrag>
#include <QDropEvent>
#include <QMetaMethod>
#include <QMimeData>
#include <QUrl>

#include "platform/files/files.h"
#include "platform/windows/grid.h"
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
    // What is dragged out of a web page, a mail for example, has an address and no file.
    return std::ranges::any_of(event.mimeData()->urls(), &QUrl::isLocalFile) &&
           isSignalConnected(QMetaMethod::fromSignal(&Grid::filesDropped));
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
