#pragma once

#include "platform/database/catalogue.h"

/// Older data sets lack tables and columns that came later. Whoever needs one asks for it first, and it is
/// added. Databases are named by their alias; the desktop database may be too.

/// Whether the table was there before the call. With create, a missing one is made, still without columns.
bool DoesTableExist(const QString& alias, const QString& table, bool create = false);

/// Whether the column was there before the call. With add, a missing column (and its table) is made and a
/// text column of another width gets the one asked for; width 0 fits any. Text columns take empty texts and
/// Nulls.
///     fnDoesFieldExist("MAIN", "TRANSTBL", {"FAO", database::Type::Text, 255}, true);
bool fnDoesFieldExist(const QString& alias, const QString& table, const database::Column& column, bool add);

/// Adds those that the table lacks. It is asked once for all of them, and the others stay as they are.
void addMissingFields(const QString& alias, const QString& table, const QList<database::Column>& columns);

/// Gives a text column another width and keeps what it holds. A failure goes to the error log.
void fnRedefineFieldSize(const QString& alias, const QString& table, const QString& column, int width);

// These pass over what can't be done.
/// Lets a column be left without a value, or not.
void fnSetFieldProperty(const QString& alias, const QString& table, const QString& column, bool nullable);
void fnRenameField(const QString& alias, const QString& table, const QString& from, const QString& to);
/// True when at least one row has the source's value in the target now.
bool fnCopyColumn(const QString& alias, const QString& table, const QString& source, const QString& target);
