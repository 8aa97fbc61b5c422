#include "config/windows/property_grid.h"

#include <QKeyEvent>

#include "config/doc_value.h"
#include "config/state.h"
#include "platform/ask/ask.h"
#include "platform/windows/grid/colours.h"

namespace {

constexpr QRgb lockedColour = 0xFFF0F0F0;
constexpr int tallRow = 40;

}  // namespace

PropertyGrid::PropertyGrid(const QString& name, QWidget* parent) : Grid(name, parent) {
    setHeadingRow(false);
    setRowCount(0);
    setColumnCount(2);
    setStretchColumn(Value);
    setEditable(true);
    connect(this, &Grid::cellClicked, this, [this](int row) {
        if (!isEditable() || row == noRow) return;
        setCurrentCell(row, Value);
        editCell();
    });
    connect(this, &Grid::beforeEdit, this, &PropertyGrid::prepareEdit);
    connect(this, &Grid::keyDown, this,
            [this](const QKeyEvent* key, bool& refuse) { filterKey(*key, refuse); });
    connect(this, &Grid::startEdit, this, [this](int row) {
        m_end = noRow;
        setBackColour({row, Value}, glb_UserDeskSettings.EditColour);
    });
    connect(this, &Grid::afterEdit, this, [this](int row) {
        take(row, text(row, Value));
        Q_EMIT typing(row, Value);  // Escape has taken back what was typed
    });
}

void PropertyGrid::setProperties(const PropertySheet& sheet) {
    const GridPause pause(*this);
    const int current = currentRow();
    m_sheet = sheet;
    m_end = noRow;
    setRowCount(int(sheet.size()));
    for (int row = 0; row < rowCount(); ++row) showRow(row);
    fitColumns(Label, Label, 12);
    if (current != noRow && current < rowCount()) setCurrentCell(current, Value);
}

int PropertyGrid::rowOf(const QString& key) const {
    const Property* found = findProperty(m_sheet, key);
    return found ? int(found - m_sheet.constData()) : noRow;
}

bool PropertyGrid::enter(const QString& key, const QString& value) {
    const int row = rowOf(key);
    return row != noRow && isEditable() && !m_sheet.at(row).locked && take(row, value);
}

QStringList PropertyGrid::missing() const {
    PropertySheet sheet = m_sheet;
    if (const auto typed = typedText(); typed && currentRow() >= 0 && currentRow() < sheet.size())
        sheet[currentRow()].value = typed->trimmed();
    return missingProperties(sheet);
}

void PropertyGrid::refuse(const QString& key) {
    Q_EMIT rejected(key);
    setRefused();
}

void PropertyGrid::closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) {
    const int row = currentRow();
    Grid::closeEditor(editor, hint);
    const bool enter = hint == QAbstractItemDelegate::SubmitModelCache && !actsOnEnter();
    if ((!enter && hint != QAbstractItemDelegate::EditNextItem) || currentRow() != row) return;
    if (!finishEdit()) return setRefused();  // to be corrected there
    if (enter) goOn();
    if (currentRow() == row) m_end = row;
}

/// The next editor stays closed: its calendar would take another Enter for a choice.
void PropertyGrid::goOn() {
    const int row = nextOpenRow(currentRow());
    if (row == noRow) return;
    setCurrentCell(row, Value);
    Q_EMIT currentRowChanged(row, By::Key);
}

int PropertyGrid::nextOpenRow(int after) const {
    for (int row = after + 1; row < m_sheet.size(); ++row)
        if (!m_sheet.at(row).locked) return row;
    return noRow;
}

/// Who comes with the keyboard sees where his letters go.
void PropertyGrid::focusInEvent(QFocusEvent* event) {
    Grid::focusInEvent(event);
    const int first = nextOpenRow(noRow);
    if (event->reason() != Qt::MouseFocusReason && isEditable() && currentRow() == noRow && first != noRow)
        setCurrentCell(first, Value);
}

/// Who types on after the last value means another one, and must not replace it. Any other key shows that he
/// has seen where he is.
void PropertyGrid::filterKey(const QKeyEvent& key, bool& refuse) {
    const bool typed =
        (!key.text().isEmpty() && key.text().front().isPrint()) || key.matches(QKeySequence::Paste);
    // The arrow keys may have led to a label, which takes no letter.
    if (currentRow() != noRow && currentColumn() != Value) setCurrentCell(currentRow(), Value);
    if (!typed) m_end = noRow;
    if (typed && m_end != noRow && m_end == currentRow()) refuse = true;
}

void PropertyGrid::prepareEdit(int row, int column, bool& refuse) {
    refuse = column != Value || row >= m_sheet.size() || m_sheet.at(row).locked;
    if (refuse) return;
    const Property property = m_sheet.at(row);
    if (property.choices) {
        QStringList entries = property.choices();
        if (property.alsoTyped && !entries.isEmpty()) entries.prepend(QString());
        setComboList(entries);
    } else if (property.isDate()) {
        setDateList();
    }
}

bool PropertyGrid::take(int row, const QString& text) {
    if (row < 0 || row >= m_sheet.size()) return false;
    const QString key = m_sheet.at(row).key;
    QString value = text.trimmed();
    const bool changed = value != m_sheet.at(row).value;
    // What was pasted is shown and measured as it will be stored.
    if (changed && !m_sheet.at(row).choices) value = withoutHidden(value).trimmed();
    const QString objection = changed ? m_sheet.at(row).objectionTo(value) : QString();
    const bool refused = !objection.isEmpty();
    if (!refused) m_sheet[row].value = value;
    showRow(row);
    if (refused) {
        ask::message(objection, ask::Icon::Exclamation);
        refuse(key);
    } else if (changed) {
        Q_EMIT edited(key, value);
    }
    return !refused;
}

void PropertyGrid::showRow(int row) {
    const Property& property = m_sheet.at(row);
    setRowText(row, QStringList{property.label, property.value});
    setRowHeight(row, property.tall ? tallRow : 0);
    // Whole rows in the full colour would glare. What is still missing gets more of it than what is there.
    const QColor marked = gridcolours::mixed(Qt::white, glb_UserDeskSettings.RequiredColour,
                                             property.value.isEmpty() ? 0.55 : 0.15);
    setBackColour({row, Value}, property.locked     ? QColor(lockedColour)
                                : property.required ? marked
                                                    : QColor());
}
