#pragma once

#include "foundation/db_access.h"

/// The deck holds a parapet (P-200, detailed on BR-200-B), which holds a post (P-300, on BR-300-A), which
/// holds the deck again (P-100).
inline void addAssembly() {
    const BorrowedTable parts("PARTS", "PARTSDB"), lists("PARTSLISTBL", "PARTSDB"), documents("NEWMAIN"),
        layouts("PLDEF", "PARTSDB");
    parts->execute("DELETE FROM " + parts.quoted());
    lists->execute("DELETE FROM " + lists.quoted());
    const database::Values catalogue[] = {{"P-100", "Deck", "1000", ""},
                                          {"P-200", "Parapet; a|b", "2.5", ""},
                                          {"P-300", "Post", "10 each", ""},
                                          {"BOLT", "Bolt", "0.1", "EACH"}};
    for (const auto& part : catalogue)
        parts->execute(
            "INSERT INTO " + parts.quoted() + " ([PARTNO],[DESC],[USER1],[UNITCODE]) VALUES (?,?,?,?)", part);
    const database::Values rows[] = {
        {"BR-100-B", "01", "BOLT", "ND", 4}, {"BR-100-B", "01", "p-200", "1", 3},
        {"BR-100-B", "01", "BOLT", "ND", 8}, {"BR-100-B", "01", "LOST", "2", 1},
        {"BR-100-B", "01", "", "3", 1},      {"BR-100-B", "02", "BOLT", "9", 1},
        {"BR-200-B", "01", "P-300", "5", 6}, {"BR-300-A", "01", "P-100", "7", 1}};
    for (const auto& row : rows)
        lists->execute("INSERT INTO " + lists.quoted() +
                           " ([DWGNO],[SHEETNO],[PARTNO],[DWLABEL],[QUANTITY]) VALUES (?,?,?,?,?)",
                       row);
    for (const database::Values& detailed : {database::Values{"P-200", "BR-200-B"}, {"P-300", "BR-300-A"}})
        documents->execute("UPDATE " + documents.quoted() + " SET [PARTNO] = ? WHERE [DWGNO] = ?", detailed);
    const database::Values columns[] = {
        {1, "LABEL", "", 0},    {2, "DESC", "", 0}, {3, "NOFF", "", -1}, {4, "CALC", "NOFF * USER1", -1},
        {5, "DWGNOSHT", "", 0}, {6, "UNIT", "", 0}, {12, "NOFF", "", -1}};
    for (const auto& column : columns)
        layouts->execute(
            "INSERT INTO " + layouts.quoted() +
                " ([NAME],[WIDTH],[LABEL],[COL],[FIELD],[EQUATION],[TOTAL]) VALUES ('COSTS',15,'x',?,?,?,?)",
            column);
}
