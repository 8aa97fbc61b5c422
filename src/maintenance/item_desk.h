#pragma once

#include "desktop/search/criteria.h"
#include "maintenance/equipment.h"

/// The desk of equipment items: the table DESKMAINT, the rows of its list, and the searches that fill it.

void ClearDeskMaint();
/// Each item lies there once.
void AddToDeskMaint(const QStringList& numbers);
[[nodiscard]] QStringList tickedItems();

/// The list's columns after the desk's own five: the item's number, then those of the layout MAIN1.
class ItemColumns {
public:
    ItemColumns(const QStringList& keys, const QStringList& captions);

    [[nodiscard]] const QStringList& captions() const { return m_captions; }
    /// The table's columns that a row is made from.
    [[nodiscard]] QStringList fields() const;
    /// All cells, parted by tabs. The picture columns hold 1 for an overdue item and for the right to edit,
    /// else 0.
    [[nodiscard]] QString rowText(const EquipmentRecord& item, bool ticked, const QDate& today) const;

private:
    QStringList m_keys, m_captions;
    QList<QString (*)(const EquipmentRecord&)> m_cells;
};
/// Reports its failure, and the list then shows the numbers alone.
[[nodiscard]] ItemColumns subLoadMaintGridCols();

/// Gives the rows some hundred at a time, in the table's order; see ListLoading for what the person is asked.
/// An item that the register doesn't have any more shows its number alone. Reports its failure.
void LoadDeskMaint(const ItemColumns& columns, const QDate& today,
                   const std::function<void(const QStringList& rows)>& add);

// Searches replace what lies on the desk, and say whether they did. One that fails leaves it as it was.

/// Asks how the item's number begins.
bool quickFindItems();
bool QuerySearchMaint(const QList<Criterion>& criteria, const QDate& today);
[[nodiscard]] CriteriaSet itemCriteria();
