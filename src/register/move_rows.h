#pragma once

#include "foundation/db_access.h"
#include "platform/database/record_set.h"

/// Takes a document's rows out of a table of the main register. The copier is handed each of them and says
/// whether the row is safe elsewhere: one that isn't stays. False when any has stayed.
template <typename Copy>
[[nodiscard]] bool moveRows(const QString& table, const QString& number, const QString& sheet, Copy&& copy) {
    const BorrowedTable from(table, "CRVDB");
    database::RecordSet rows(*from, from.name(), "[DWGNO] = ? AND [SHEETNO] = ?", {number, sheet});
    int row = 0;
    while (row < rows.count()) {
        rows.go(row);
        if (copy(rows))
            rows.remove();
        else
            ++row;
    }
    return row == 0;
}
