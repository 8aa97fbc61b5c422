#pragma once

#include <memory>

#include "platform/database/driver.h"
#include "platform/wait/no_events.h"

namespace database {

enum class Kind { File, Server };

/// The rows of a statement, read forward. Columns are named without regard to letter case; a name that the
/// rows don't have is an Error (itemNotFound). A Null reads as an empty text, 0, False or an invalid date.
class Reader {
public:
    explicit Reader(std::unique_ptr<Statement> statement) : m_statement(std::move(statement)) {}

    bool next() { return m_statement->next(); }
    [[nodiscard]] int columns() const { return m_statement->columns(); }
    [[nodiscard]] QString name(int column) const { return m_statement->name(column); }
    [[nodiscard]] QList<Column> description() const { return m_statement->description(); }
    [[nodiscard]] bool has(QStringView name) const { return find(name) >= 0; }
    [[nodiscard]] int column(QStringView name) const;

    [[nodiscard]] bool null(int column) const { return m_statement->null(column); }
    [[nodiscard]] QString text(int column) const;
    [[nodiscard]] qint64 integer(int column) const { return m_statement->integer(column); }
    [[nodiscard]] double number(int column) const { return m_statement->number(column); }
    [[nodiscard]] bool boolean(int column) const { return m_statement->integer(column) != 0; }
    [[nodiscard]] QDateTime date(int column) const { return m_statement->date(column); }
    [[nodiscard]] QVariant value(int column) const;

    [[nodiscard]] bool null(QStringView name) const { return null(column(name)); }
    [[nodiscard]] QString text(QStringView name) const { return text(column(name)); }
    [[nodiscard]] qint64 integer(QStringView name) const { return integer(column(name)); }
    [[nodiscard]] double number(QStringView name) const { return number(column(name)); }
    [[nodiscard]] bool boolean(QStringView name) const { return boolean(column(name)); }
    [[nodiscard]] QDateTime date(QStringView name) const { return date(column(name)); }
    [[nodiscard]] QVariant value(QStringView name) const { return value(column(name)); }

private:
    [[nodiscard]] int find(QStringView name) const;
    std::unique_ptr<Statement> m_statement;
    mutable QStringList m_names;  ///< filled by the first search for a name
    mutable int m_found = -1;     ///< columns are mostly asked for in their order
};

/// One database. It may be created long before it is opened, and closed and opened again.
class Connection {
public:
    explicit Connection(Kind kind);
    ~Connection();
    Connection(const Connection&) = delete;
    Connection& operator=(const Connection&) = delete;

    [[nodiscard]] Kind kind() const { return m_kind; }
    /// A system path (file kind) or a connection string (server kind).
    void open(const QString& source, const QString& user = {}, const QString& password = {});
    /// Opens again what was open last.
    void open();
    void close();
    /// False also when the connection to a server was lost: open() makes a new one.
    [[nodiscard]] bool isOpen() const { return m_open && !m_driver->lost(); }
    [[nodiscard]] const QString& source() const { return m_source; }
    void setDialect(const Dialect& dialect);
    [[nodiscard]] const Dialect& dialect() const { return m_dialect; }
    /// A connection to the same database for another thread, not open yet.
    [[nodiscard]] std::unique_ptr<Connection> another() const;

    /// Runs a statement and gives the number of rows it changed.
    qint64 execute(const QString& statement, const Values& values = {});
    [[nodiscard]] Reader read(const QString& statement, const Values& values = {});
    /// No more than so many rows, the first ones of the statement's order.
    [[nodiscard]] Reader readFirst(int rows, const QString& statement, const Values& values = {});
    /// The first column of the first row; an invalid value when there is no row.
    [[nodiscard]] QVariant value(const QString& statement, const Values& values = {});
    [[nodiscard]] Catalogue catalogue();
    /// Adds one to a counter column and gives the new number: nobody else is given the same one. 0 when the
    /// table has no row.
    [[nodiscard]] qint64 nextNumber(const QString& table, const QString& column);
    /// For another thread than the one that works with this open connection: breaks off the statement that is
    /// running, which ends with an Error.
    void interrupt() { driver().interrupt(); }

    /// A name in brackets; one that could end the brackets is refused.
    [[nodiscard]] static QString quoted(const QString& name);
    /// Several, with commas between them.
    [[nodiscard]] static QString quoted(const QStringList& names);

private:
    friend class Transaction;
    friend class RecordSet;
    [[nodiscard]] Driver& driver();

    Kind m_kind;
    std::unique_ptr<Driver> m_driver;
    QString m_source, m_user, m_password;
    Dialect m_dialect;
    bool m_open = false;
    int m_transactions = 0;  ///< how deep they are nested
    bool m_undone = false;   ///< an inner one was left without commit
};

/// What belongs together: stored as a whole by commit(), undone when the scope is left without it. Inside
/// another transaction it is part of that one: an inner one that was not committed undoes the outer one too.
/// No box, wait or window event may happen before it has ended.
class Transaction {
public:
    explicit Transaction(Connection& connection);
    ~Transaction();
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;
    void commit();

private:
    Connection& m_connection;
    bool m_done = false;
    waits::NoEvents m_noEvents;
};

}  // namespace database
