#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

class BorrowedTable;

/// The parts lists of document sheets. Those of archived documents lie in the archive, all others in the
/// parts database.

struct PartsListRow {
    QString partNo, label;
    qint32 quantity = 0;

    /// Such rows outlast an import from the drawing.
    [[nodiscard]] bool addedByHand() const { return label.startsWith("ND", Qt::CaseInsensitive); }
    bool operator==(const PartsListRow&) const = default;
};

/// The order in which people number items: 2 before 10, and A2 before A10.
[[nodiscard]] bool labelComesBefore(const QString& label, const QString& other);

// A database that fails is a Failure here.

/// In the order of their labels. A key without a register is looked for.
[[nodiscard]] QList<PartsListRow> GetPartsListRows(const DocKey& sheet);
/// The same from a table at hand, which may be another data set's.
[[nodiscard]] QList<PartsListRow> GetPartsListRows(const BorrowedTable& lists, const DocKey& sheet);
/// Whether any sheet of the document has a list outside the archive.
[[nodiscard]] bool fnHasPartsList(const QString& number);

enum class ListAction {
    New,
    Del  ///< the row of this label, part and quantity goes, and the person is told
};
/// Changes one row. False when the sheet has no such row.
[[nodiscard]] bool UpdatePartsListRow(const DocKey& sheet, const PartsListRow& row, ListAction action);
/// A row as it was read, and as it is wanted; one that is added was not there, one that goes is not wanted.
struct PartsListChange {
    std::optional<PartsListRow> read, wanted;
};
/// All of them or none. False when somebody has changed one of the rows since they were read.
[[nodiscard]] bool changePartsList(const DocKey& sheet, const QList<PartsListChange>& changes);
/// For a row that somebody has chosen, among others of its part and label. False when it is there no more.
[[nodiscard]] bool setPartsListQuantity(const DocKey& sheet, const PartsListRow& chosen, qint32 quantity);
/// What to say after a change to the list of a sheet whose next revision is under way: that has had a copy
/// since it was made. Empty for others.
[[nodiscard]] QString noteOnNextList(const DocRecord& sheet);
/// Tells it once for each sheet.
void tellOfNextList(const DocRecord& sheet);
/// Deletes all rows but those added by hand.
void ClearSheetPartsList(const DocKey& sheet);

// These report their failure and answer False; inside a transaction they throw it on. Repeating one that
// was broken off doubles no row.

/// Moves a sheet's rows to the archive. None is deleted before all of them are there.
[[nodiscard]] bool ArchivePartsList(const QString& number, const QString& sheet);
[[nodiscard]] bool CopyPartsListToNewRev(const DocKey& document, const DocKey& successor);
/// Deletes a sheet's whole list from the parts database.
[[nodiscard]] bool DeletePartsList(const QString& number, const QString& sheet);
