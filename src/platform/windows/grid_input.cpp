// What the user does to a grid with mouse and keyboard.

#include <QApplication>
#include <QContextMenuEvent>
#include <QMetaMethod>
#include <QMouseEvent>

#include "platform/windows/grid.h"
#include "platform/windows/grid/delegate.h"
#include "platform/windows/grid/layout.h"
#include "platform/windows/grid/model.h"

void Grid::moveByUser(By by, const std::function<void()>& event, bool later) {
    const int row = currentRow();
    event();
    if (row == currentRow()) return;
    m_rowUntold = true;
    if (!later) tellRow(by);
}

void Grid::tellRow(By by) {
    const bool untold = std::exchange(m_rowUntold, false);
    const bool searching = isSearching();
    if (untold && currentRow() != noRow) Q_EMIT currentRowChanged(currentRow(), by);
    if (searching) m_typing.start();  // what is typed while a window shows the row goes on with the search
}

// --- mouse

bool Grid::onOpener(QPoint place) const {
    const QModelIndex index = indexAt(place);
    if (!index.isValid() || index.column() != m_model->outlineColumn) return false;
    const QRect opener =
        m_layout->places(visualRect(index), m_model->shownRow(index.row()), index.column()).opener;
    return !opener.isNull() && opener.adjusted(-3, -4, 3, 4).contains(place);
}

bool Grid::openByUser(int row, bool open) {
    if (position(row) < 0 || isRowOpen(row) == open) return false;
    moveByUser(By::Key, [&] { setRowOpen(row, open); });  // no click follows, even when the mouse did it
    if (isRowOpen(row) != open) return false;
    Q_EMIT rowOpened(row, open);
    return true;
}

void Grid::mousePressEvent(QMouseEvent* event) {
    bool refuse = false;
    m_dragArmed = false;
    Q_EMIT beforeMouseDown(event, refuse);
    m_pressed = event->position().toPoint();
    m_pressedCell = QModelIndex();
    m_buttonTaken = refuse || m_dragArmed;
    if (m_buttonTaken) return;
    commitEdit();
    const bool left = event->button() == Qt::LeftButton;
    if (left && onOpener(m_pressed)) {
        m_buttonTaken = true;
        const int row = rowAt(m_pressed);
        openByUser(row, !isRowOpen(row));
        return;
    }
    if (left) m_pressedCell = indexAt(m_pressed);
    m_found = QModelIndex();
    moveByUser(left ? By::Click : By::Menu, [&] { QTableView::mousePressEvent(event); });
}

void Grid::mouseMoveEvent(QMouseEvent* event) {
    const bool moved =
        (event->position().toPoint() - m_pressed).manhattanLength() >= QApplication::startDragDistance();
    if (m_dragArmed && moved) {
        m_dragArmed = false;
        dragRow();
    } else if (!m_buttonTaken && event->buttons() != Qt::NoButton && selectionMode() != SingleSelection) {
        moveByUser(By::Click, [&] { QTableView::mouseMoveEvent(event); });
    }
}

void Grid::mouseReleaseEvent(QMouseEvent* event) {
    m_dragArmed = false;
    if (m_buttonTaken) return;
    QTableView::mouseReleaseEvent(event);
    // The cell that was pressed is the current one, so it is clicked wherever the button is let go.
    const QModelIndex cell = std::exchange(m_pressedCell, QModelIndex());
    if (cell.isValid()) clickCell(m_model->positionOf(cell) + m_firstRow, cell.column());
}

void Grid::mouseDoubleClickEvent(QMouseEvent* event) {
    const QPoint place = event->position().toPoint();
    const int row = rowAt(place);
    const int column = columnAt(place.x());
    if (event->button() != Qt::LeftButton || row == noRow || onOpener(place) || row != currentRow() ||
        tick(row, column) != GridTick::None) {
        mousePressEvent(event);
        return;
    }
    bool refuse = false;
    Q_EMIT beforeMouseDown(event, refuse);
    m_buttonTaken = true;
    if (refuse) return;
    const int edits = m_edits;
    Q_EMIT cellDoubleClicked(row, column);
    if (m_editable && edits == m_edits) editCell();
}

void Grid::clickCell(int row, int column) {
    const int edits = m_edits;
    Q_EMIT cellClicked(row, column);
    if (m_editable && edits == m_edits && tick(row, column) != GridTick::None) editCell();
}

void Grid::contextMenuEvent(QContextMenuEvent* event) {
    if (event->reason() == QContextMenuEvent::Mouse) {
        if (m_buttonTaken) return;
        Q_EMIT menuWanted(rowAt(event->pos()), columnAt(event->pos().x()), event->globalPos());
    } else {
        const QRect cell = cellPlace(currentRow(), currentColumn());
        Q_EMIT menuWanted(currentRow(), currentColumn(),
                          cell.isNull() ? mapToGlobal(QPoint(0, 0)) : cell.bottomLeft());
    }
}

// --- keyboard

void Grid::keyPressEvent(QKeyEvent* event) {
    if (m_editor) {  // a key that the editor left over: only up and down lead out of a field
        const bool goesOn = event->key() == Qt::Key_Up || event->key() == Qt::Key_Down;
        if (!goesOn || !finishEdit()) return;
    }
    const bool plain = !(event->modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
    const bool typed = plain && !event->text().isEmpty() && event->text().front().isPrint();
    if (typed && goesOnSearching(event->text()))
        return moveByUser(By::Key, [&] { keyboardSearch(event->text()); });
    bool refuse = false;
    Q_EMIT keyDown(event, refuse);
    if (refuse) return;
    const int row = currentRow();
    const int column = currentColumn();
    switch (event->key()) {
        case Qt::Key_F2:
            if (m_editable) editCell();
            return;
        case Qt::Key_Return:
        case Qt::Key_Enter:
            if (m_editable && editCell()) return;
            if (row != noRow && isSignalConnected(QMetaMethod::fromSignal(&Grid::cellDoubleClicked)))
                Q_EMIT cellDoubleClicked(row, column);
            else
                event->ignore();  // the window's default button
            return;
        case Qt::Key_Space:
            if (!plain || isSearching()) break;
            if (row != noRow) clickCell(row, column);
            return;
        default:
            break;
    }
    if (event->matches(QKeySequence::Paste) && m_editable && beginEdit(event)) return;
    if (plain && outlineKey(*event)) return;
    // Who has come to a cell by its letters goes on searching: he hasn't chosen to change it.
    if (typed && m_editable && m_found != currentIndex() && beginEdit(event)) return;
    moveByUser(
        By::Key, [&] { QTableView::keyPressEvent(event); }, event->isAutoRepeat());
    if (m_found != currentIndex()) m_found = QModelIndex();
}

/// A letter whose accent was typed before it comes so, and a word that an input method has put together.
void Grid::inputMethodEvent(QInputMethodEvent* event) {
    if (event->commitString().isEmpty()) return;
    QKeyEvent typed(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, event->commitString());
    keyPressEvent(&typed);
}

void Grid::keyReleaseEvent(QKeyEvent* event) {
    QTableView::keyReleaseEvent(event);
    if (!event->isAutoRepeat()) tellRow(By::Key);
}

/// Plus and minus open and close the current row; so do right and left in the outline's own column, where
/// left then goes on to the row that this one belongs to.
bool Grid::outlineKey(const QKeyEvent& event) {
    const int row = currentRow();
    if (row == noRow || !m_model->hasOutline()) return false;
    const GridRow& current = m_model->row(position(row));
    const bool here = currentColumn() == m_model->outlineColumn;
    const int key = event.key();
    const bool more = key == Qt::Key_Plus || (here && key == Qt::Key_Right);
    const bool less = key == Qt::Key_Minus || (here && key == Qt::Key_Left);
    if (current.parent && current.open != more && (more || less)) return openByUser(row, more);
    if (!here || key != Qt::Key_Left || current.depth == 0) return false;
    int above = position(row);
    while (m_model->row(above).depth >= current.depth) --above;
    moveByUser(
        By::Key, [&] { setCurrentCell(above + m_firstRow, m_model->outlineColumn); }, event.isAutoRepeat());
    return true;
}

/// Home and End go to the first and the last row, as in any list; with Ctrl to the first and last column.
QModelIndex Grid::moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) {
    if (action != MoveHome && action != MoveEnd) return QTableView::moveCursor(action, modifiers);
    const QModelIndex end = QTableView::moveCursor(action, modifiers ^ Qt::ControlModifier);
    return modifiers & Qt::ControlModifier ? end : end.siblingAtColumn(std::max(0, currentColumn()));
}

/// Where only one row can be chosen, the current one always is, whatever keys are held.
QItemSelectionModel::SelectionFlags Grid::selectionCommand(const QModelIndex& index,
                                                           const QEvent* event) const {
    if (selectionMode() != SingleSelection) return QTableView::selectionCommand(index, event);
    return index.isValid() ? QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows
                           : QItemSelectionModel::NoUpdate;
}

/// The current column if the row shows a text there, otherwise the first one that does.
int Grid::textColumn(int shown) const {
    const auto showsText = [&](int column) {
        return !isColumnHidden(column) && !m_model->shownText(m_model->shownRow(shown), column).isEmpty();
    };
    if (currentColumn() >= 0 && showsText(currentColumn())) return currentColumn();
    for (int column = 0; column < columnCount(); ++column)
        if (showsText(column)) return column;
    return 0;
}

bool Grid::isSearching() const {
    return m_typing.isValid() && m_typing.elapsed() < QApplication::keyboardInputInterval();
}

/// The first row from that one on whose text begins like that, round the list; -1 when none does. One letter
/// again and again goes on to the next row.
int Grid::findShown(const QString& typed, int first, int column) const {
    const QString beginning = typed.count(typed.front()) == typed.size() ? typed.left(1) : typed;
    const int rows = m_model->rowCount();
    for (int step = 0; step < rows; ++step) {
        const int shown = (first + step) % rows;
        if (m_model->shownRow(shown).text(column).startsWith(beginning, Qt::CaseInsensitive)) return shown;
    }
    return -1;
}

/// Whether a letter, or the blank behind a word, belongs to a text that is being looked for. It is no command
/// then. Who has found his row, and types what no row goes on with, gives one.
bool Grid::goesOnSearching(const QString& typed) const {
    if (!isSearching()) return false;
    const int column = textColumn(std::max(0, currentIndex().row()));
    return findShown(m_typed + typed, 0, column) >= 0 || findShown(m_typed, 0, column) < 0;
}

/// Goes to the next row whose text begins with what is being typed. In a property sheet that would be another
/// value, and the next letters would replace it.
void Grid::keyboardSearch(const QString& typed) {
    if (m_model->rowCount() == 0 || !hasHeadingRow()) return;
    m_typed = isSearching() ? m_typed + typed : typed;
    m_typing.start();
    const bool next = m_typed.count(m_typed.front()) == m_typed.size() && currentIndex().isValid();
    const int current = std::max(0, currentIndex().row());
    const int column = textColumn(current);
    const int shown = findShown(m_typed, current + next, column);
    if (shown < 0) return;
    setCurrentIndex(m_model->index(shown, column));
    m_found = currentIndex();
}

// --- focus

void Grid::focusInEvent(QFocusEvent* event) {
    // The table view would make the first row current here, and a window would take it for the user's choice.
    QAbstractScrollArea::focusInEvent(event);  // NOLINT(bugprone-parent-virtual-call)
    viewport()->update();
}

void Grid::focusOutEvent(QFocusEvent* event) {
    QTableView::focusOutEvent(event);
    tellRow(By::Key);
}

void Grid::changeEvent(QEvent* event) {
    QTableView::changeEvent(event);
    if (event->type() == QEvent::FontChange || event->type() == QEvent::StyleChange) setUsualHeight();
}

// --- places

int Grid::rowAt(QPoint place) const {
    const QModelIndex index = indexAt(place);
    return index.isValid() ? m_model->positionOf(index) + m_firstRow : noRow;
}

QRect Grid::cellPlace(int row, int column) const {
    const QModelIndex index = m_model->indexOf(position(row), column);
    if (!index.isValid()) return {};
    const QRect cell = visualRect(index);
    return {viewport()->mapToGlobal(cell.topLeft()), cell.size()};
}
