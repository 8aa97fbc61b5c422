#pragma once

#include <optional>

#include "platform/database/connection.h"

/// The databases of a data set and the one connection to each. Start-up says where they lie; db_access.h
/// lends them.
enum class LogicalDb { Main, Archive, Scan, Parts, Log, Equipment, Submissions, Desktop };

/// In the server kind one database holds the tables of all but the desktop database.
[[nodiscard]] bool singleDatabase();

/// Nothing for a word that names no database. Letter case doesn't matter.
[[nodiscard]] std::optional<LogicalDb> databaseOfAlias(const QString& alias);

/// The file's name, such as "CRVDB.MDB", and the path at which start-up found it.
[[nodiscard]] QString databaseFileName(LogicalDb which);
[[nodiscard]] QString databaseFile(LogicalDb which);
/// A connection to another file is closed.
void setDatabaseFile(LogicalDb which, const QString& path);

/// The connection that serves a database, open or not. It is the same object for the whole run.
[[nodiscard]] database::Connection& connectionTo(LogicalDb which);
/// Opens the connection when it is closed.
database::Connection& openedConnectionTo(LogicalDb which);
/// Closes the connection, unless it stays open for the whole run.
void releaseConnectionTo(LogicalDb which);

/// Closes everything but the submission database, before another program works on the files. Never fails.
/// Lets window events run: a window or a row that was there before may be gone when it returns.
void CloseAllConnections();
