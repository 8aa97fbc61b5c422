#pragma once

#include "program/life/chance.h"

/// What any SQL tool can store in the databases on the share, whatever a column is for: the engine takes a
/// text for a number, letters without end, and rows that lead to themselves.
namespace strange_rows {

struct Column {
    QString file, table, name;
};
/// All columns of the databases in a folder. Each table gets a row about the document, which is told by
/// number, sheet and register, if it has none. Indexes go, since they would keep their columns.
[[nodiscard]] QList<Column> columns(const QString& folder, const QStringList& document);

struct Change {
    QString file, statement;
    [[nodiscard]] std::string told() const;
};
/// Something that nobody thought of. The others are those of the same table.
[[nodiscard]] Change spoil(const Column& column, const QStringList& others, life::Chance& chance);
bool run(const Change& change);

}  // namespace strange_rows
