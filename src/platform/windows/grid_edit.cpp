// Editing the cells of a grid.

#include <QKeyEvent>
#include <QLineEdit>
#include <QMetaMethod>
#include <QPlainTextEdit>

#include "platform/ask/ask.h"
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
    // A letter is no answer to a tick: who types there looks for a row.
    if (row == noRow || (typed && tick(row, column) != GridTick::None)) return false;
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
    const auto tell = [this, row, column] { Q_EMIT typing(row, column); };
    // Once the editor has taken the key: a box that comes of it closes the editor.
    constexpr auto afterwards = Qt::QueuedConnection;
    if (auto* line = qobject_cast<QLineEdit*>(m_editor))
        connect(line, &QLineEdit::textEdited, this, tell, afterwards);
    if (auto* lines = qobject_cast<QPlainTextEdit*>(m_editor))
        connect(lines, &QPlainTextEdit::textChanged, this, tell, afterwards);
    if (m_editor && typed) dynamic_cast<GridEditor&>(*m_editor).type(*typed);
    return m_editor;
}

bool Grid::actsOnEnter() const {
    return isSignalConnected(QMetaMethod::fromSignal(&Grid::entered));
}

void Grid::openComboList() {
    if (m_editor) dynamic_cast<GridEditor&>(*m_editor).openList();
}

std::optional<QString> Grid::typedText() const {
    return m_editor ? dynamic_cast<const GridEditor&>(*m_editor).text() : std::nullopt;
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

bool Grid::finishEdit() {
    commitEdit();
    return !std::exchange(m_refused, false);
}

void Grid::setRefused() {
    m_refused = true;
    QTimer::singleShot(0, this, [this] { m_refused = false; });
}

void Grid::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) {
    if (!editor || editor != m_editor || !m_edited.isValid()) return;
    const int row = m_model->positionOf(m_edited) + m_firstRow;
    const int column = m_edited.column();
    const QString objection = hint == QAbstractItemDelegate::RevertModelCache
                                  ? QString()
                                  : dynamic_cast<const GridEditor&>(*editor).objection();
    forgetEdit();
    QTableView::closeEditor(editor, QAbstractItemDelegate::NoHint);
    Q_EMIT afterEdit(row, column);
    if (!objection.isEmpty()) {
        ask::message(objection, ask::Icon::Information);
        setRefused();  // for who asks next: the box has let time pass
        return;
    }
    if (m_refused) return;  // what is typed next corrects it
    if (hint == QAbstractItemDelegate::SubmitModelCache) Q_EMIT entered(row, column);
    const bool onwards = hint == QAbstractItemDelegate::EditNextItem;
    if (onwards || hint == QAbstractItemDelegate::EditPreviousItem) editBeside(onwards);
}

/// Tab goes on to the next value that can be typed: in a property sheet the one below, in a list the one
/// beside.
void Grid::editBeside(bool onwards) {
    const CursorAction below = onwards ? MoveDown : MoveUp;
    const CursorAction beside = onwards ? MoveRight : MoveLeft;
    for (;;) {
        const QModelIndex next = moveCursor(hasHeadingRow() ? beside : below, Qt::NoModifier);
        if (!next.isValid() || next == currentIndex()) return;
        moveByUser(By::Key, [&] { setCurrentIndex(next); });
        if (!m_editable) return;
        // Editing a tick turns it round, which nobody has asked for who passes it.
        if (tick(currentRow(), currentColumn()) == GridTick::None && editCell()) return;
    }
}
