#pragma once

#include "platform/database/connection.h"

/// Which database a table lies in, and the one connection to each that everybody shares.

/// Lends the connection of an alias ("MAIN", "ARCH", "LOGDB", ...), opened when it was not, and turns the
/// table's name into the one it has there. wasOpen says whether the caller must leave it open. A word that
/// names no database lends nothing.
void OpenDBTable(QString& table, const QString& alias, database::Connection*& connection, qint16& wasOpen);
/// Gives a connection back that the caller found closed.
void CloseDBTable(database::Connection* connection, const QString& alias);
/// The table's name in the single database that holds all tables; unchanged with a database per alias.
[[nodiscard]] QString MapTableName(const QString& alias, const QString& table);
/// The same for a single database that is not this data set's.
[[nodiscard]] QString singleDatabaseName(const QString& alias, const QString& table);

/// A table borrowed for a scope:
///     BorrowedTable names("NAMESTBL");
///     auto row = names->read("SELECT [Full Name] FROM " + names.quoted() + " WHERE [NAME] = ?", {user});
/// Readers must be gone before it is.
class BorrowedTable {
public:
    explicit BorrowedTable(const QString& table, const QString& alias = {});
    /// A table of another data set, on a connection that the caller keeps open.
    BorrowedTable(const QString& table, database::Connection& connection);
    ~BorrowedTable();
    BorrowedTable(const BorrowedTable&) = delete;
    BorrowedTable& operator=(const BorrowedTable&) = delete;

    [[nodiscard]] const QString& name() const { return m_name; }
    [[nodiscard]] QString quoted() const { return database::Connection::quoted(m_name); }
    database::Connection* operator->() const { return m_connection; }
    database::Connection& operator*() const { return *m_connection; }

private:
    QString m_name, m_alias;
    database::Connection* m_connection = nullptr;
    qint16 m_wasOpen = 0;
};

/// The user's own database (trays, applications, data sets); it stays open for the whole run.
[[nodiscard]] database::Connection& desktopDb();

/// Opens the submission database of a data set of files. A database that refuses ends the program.
void OpenTesser();
void CloseTesser();
