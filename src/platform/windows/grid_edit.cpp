// Editing the cells of a grid.

#include <QComboBox>
#include <QKeyEvent>

#include "platform/windows/grid.h"
#include "platform/windows/grid/editors.h"
#include "platform/windows/grid/model.h"

bool Grid::editCell() {
    return beginEdit(nullptr);
}

bool Grid::beginEdit(QKeyEvent* typed) {
    commitEdit();
    const int row = currentRow();
    const int column = currentColumn();
    if (row == noRow) return false;
    ++m_edits;
    bool refuse = false;
    Q_EMIT beforeEdit(row, column, refuse);
    if (!refuse) Q_EMIT startEdit(row, column, refuse);
    if (typed) m_dateList = false;  // who types a date doesn't look for it in a calendar
    const QModelIndex index = m_model->indexOf(position(row), column);  // a handler may have changed the rows
    if (refuse || !index.isValid()) {
        forgetEdit();
        return false;
    }
    if (tick(row, column) != GridTick::None) {
        setTick(row, column, isTicked(row, column) ? GridTick::Unticked : GridTick::Ticked);
        forgetEdit();
        Q_EMIT afterEdit(row, column);
        return true;
    }
    scrollTo(index);
    edit(index);
    m_editor = indexWidget(index);
    m_edited = index;
    if (m_editor && typed) dynamic_cast<GridEditor&>(*m_editor).type(*typed);
    return m_editor;
}

void Grid::openComboList() {
    auto* list = qobject_cast<QComboBox*>(m_editor);
    if (list && list->isEditable()) list->showPopup();
}

void Grid::forgetEdit() {
    m_comboList.clear();
    m_dateList = false;
    m_editor = nullptr;
}

void Grid::commitEdit() {
    if (m_editor && !m_edited.isValid()) forgetEdit();  // its row is gone
    if (!m_editor) return;
    commitData(m_editor);
    closeEditor(m_editor, QAbstractItemDelegate::NoHint);
}

void Grid::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) {
    if (!editor || editor != m_editor || !m_edited.isValid()) return;
    const int row = m_model->positionOf(m_edited) + m_firstRow;
    const int column = m_edited.column();
    forgetEdit();
    QTableView::closeEditor(editor, QAbstractItemDelegate::NoHint);
    Q_EMIT afterEdit(row, column);
    if (hint == QAbstractItemDelegate::SubmitModelCache) Q_EMIT entered(row, column);
    const bool onwards = hint == QAbstractItemDelegate::EditNextItem;
    if (onwards || hint == QAbstractItemDelegate::EditPreviousItem) editBeside(onwards);
}

/// Tab goes on to the next value that can be edited: in a property sheet the one below, in a list the one
/// beside.
void Grid::editBeside(bool onwards) {
    const CursorAction below = onwards ? MoveDown : MoveUp;
    const CursorAction beside = onwards ? MoveRight : MoveLeft;
    for (;;) {
        const QModelIndex next = moveCursor(hasHeadingRow() ? beside : below, Qt::NoModifier);
        if (!next.isValid() || next == currentIndex()) return;
        moveByUser(By::Key, [&] { setCurrentIndex(next); });
        if (!m_editable || editCell()) return;
    }
}
