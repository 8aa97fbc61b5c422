#pragma once

#include <functional>

#include "foundation/db_access.h"

/// Reads the rows of a table whose column holds any of many values, some hundred values at a time: a few
/// statements where asking for each value would take thousands. Values may repeat.
///     rowsOf(trustees, "[DWGNO],[PERSON]", "DWGNO", numbers, [&](const database::Reader& row) { ... });
void rowsOf(const BorrowedTable& table, const QString& columns, const QString& column, QStringList values,
            const std::function<void(const database::Reader&)>& visit);

/// Adds many rows with as few statements. The columns are written as in a statement: "[DWGNO],[SHEETNO]".
void addRows(const BorrowedTable& table, const QString& columns, const QList<database::Values>& rows);

/// One text for all spellings that the databases take for the same: what was asked for finds its rows by it.
[[nodiscard]] QString matchKey(const QString& name, const QString& sheet = {});
