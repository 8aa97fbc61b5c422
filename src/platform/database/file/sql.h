#pragma once

#include <QStringList>

#include "platform/database/driver.h"

/// The system's statements in the words of the database file's engine.
namespace database::file {

/// Dates in # signs and the words True and False, as they are stored, and the columns of a new table in
/// their full definition. A date that the data set's format doesn't allow is an Error (wrongType): it is
/// never read in another order.
[[nodiscard]] QString translated(const QString& statement, const Dialect& dialect);

/// The table that a statement adds to, changes or deletes from; empty for any other statement.
[[nodiscard]] QString target(QStringView statement);

/// How a column is written in CREATE TABLE: with its order of texts, and with conditions that keep out what
/// its type or width does not allow.
[[nodiscard]] QString definition(const Column& column);
/// A column by what its table says of it.
[[nodiscard]] Column declared(const QString& name, QStringView type, bool filled, bool key);

/// CREATE TABLE in its parts.
struct TableText {
    explicit TableText(const QString& statement);
    [[nodiscard]] QString text() const { return before + parts.join(", ") + after; }
    /// The part that defines a column, -1 when there is none.
    [[nodiscard]] int part(QStringView column) const;

    QString before, after;
    QStringList parts;  ///< columns and conditions
};
/// CREATE TABLE with each column that is written as elsewhere, such as "[PARTNO] TEXT(30)", in its full
/// definition.
[[nodiscard]] QString withDefinitions(const QString& createTable);

/// The end of the word, quoted text, quoted name or single sign that begins at a place of a statement.
[[nodiscard]] qsizetype tokenEnd(QStringView statement, qsizetype at);
/// A name as it stands in a statement, without its quotes.
[[nodiscard]] QString unquoted(QStringView name);

}  // namespace database::file
