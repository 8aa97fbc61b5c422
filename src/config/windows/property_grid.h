#pragma once

#include "config/property_sheet.h"
#include "platform/windows/grid.h"

/// Shows a property sheet and lets people fill it in. The window owns the record: it takes each edit over
/// and, where that changes other values too, hands the grid the sheet anew.
///     connect(grid, &PropertyGrid::edited, this, [this](const QString& key, const QString& value) {
///         SetDocValue(m_document, key, value);
///         m_grid->setProperties(documentProperties(m_document, DetailFields::Main));
///     });
/// Enter goes on to the next value that can be edited, unless the window does something else on
/// Grid::entered. Call finishEdit() before acting on the record; setEditable(false) makes the whole grid
/// read-only.
class PropertyGrid : public Grid {
    Q_OBJECT

public:
    enum Column { Label, Value };

    explicit PropertyGrid(const QString& name, QWidget* parent = nullptr);

    /// The current row stays where it is.
    void setProperties(const PropertySheet& sheet);
    /// With what has been entered since.
    [[nodiscard]] const PropertySheet& properties() const { return m_sheet; }
    /// noRow when no row has that key.
    [[nodiscard]] int rowOf(const QString& key) const;
    /// The labels of the required values that are still empty. What is being typed counts.
    [[nodiscard]] QStringList missing() const;
    [[nodiscard]] bool complete() const { return missing().isEmpty(); }

    /// Enters a value as a person does by typing or picking it. False when the row is locked or missing, and
    /// when the text is refused, which the person is told.
    bool enter(const QString& key, const QString& value);

    /// For a window that can't use an entry and has told the person why.
    void refuse(const QString& key);

Q_SIGNALS:
    /// A value has been changed; it comes trimmed, and may be empty.
    void edited(const QString& key, const QString& value);
    /// The value can't have the text, and the row has the one that it had before; or the window has refused
    /// it.
    void rejected(const QString& key);

protected:
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;
    void focusInEvent(QFocusEvent* event) override;

private:
    void prepareEdit(int row, int column, bool& refuse);
    void goOn();
    [[nodiscard]] int nextOpenRow(int after) const;
    void filterKey(const QKeyEvent& key, bool& refuse);
    bool take(int row, const QString& text);
    void showRow(int row);

    PropertySheet m_sheet;
    int m_end = noRow;  ///< the last row that can be edited, when its value has just been entered
};
