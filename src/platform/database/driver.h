#pragma once

#include <QDateTime>
#include <QVariant>
#include <memory>

#include "platform/database/catalogue.h"
#include "platform/database/error.h"

namespace database {

using Values = QVariantList;

/// A text as every kind of database keeps it. Some end it at a zero, which may come along with what is
/// pasted.
[[nodiscard]] QString storable(const QString& text);

/// One running statement of a driver: its rows are read forward, one at a time. Numbers and dates come from
/// any column that holds them, texts from any column; text() need not care how a Boolean or a date is shown.
class Statement {
public:
    virtual ~Statement() = default;
    virtual bool next() = 0;
    [[nodiscard]] virtual int columns() const = 0;
    [[nodiscard]] virtual QString name(int column) const = 0;
    [[nodiscard]] virtual Type type(int column) const = 0;
    [[nodiscard]] virtual bool null(int column) const = 0;
    [[nodiscard]] virtual QString text(int column) const = 0;
    [[nodiscard]] virtual qint64 integer(int column) const = 0;
    [[nodiscard]] virtual double number(int column) const = 0;
    [[nodiscard]] virtual QDateTime date(int column) const = 0;
    [[nodiscard]] virtual QByteArray binary(int column) const { return text(column).toUtf8(); }
    /// The columns as their tables define them; what is worked out has a name and a type alone.
    [[nodiscard]] virtual QList<Column> description() const = 0;
    /// Statements without rows: how many rows they changed.
    [[nodiscard]] virtual qint64 affected() const = 0;
};

/// How the statements of a data set are written, where engines and sites differ.
struct Dialect {
    QString wildcard = QStringLiteral("%");             ///< many characters, in LIKE
    QString dateFormat = QStringLiteral("DD/MM/YYYY");  ///< dates written inside a statement
    QString dateDelimiter = QStringLiteral("#");
};

/// What a kind of database must be able to do. Statements have [bracketed] names and ? for each value.
class Driver {
public:
    virtual ~Driver() = default;
    virtual void open(const QString& source, const QString& user, const QString& password) = 0;
    virtual void close() = 0;
    [[nodiscard]] virtual bool lost() const { return false; }
    [[nodiscard]] virtual std::unique_ptr<Statement> run(const QString& statement, const Values& values) = 0;
    /// Called from another thread: the statement that is running fails.
    virtual void interrupt() = 0;
    virtual void begin() = 0;
    virtual void commit() = 0;
    virtual void rollBack() = 0;
    void setDialect(const Dialect& dialect) { m_dialect = dialect; }
    [[nodiscard]] const Dialect& dialect() const { return m_dialect; }

    // The catalogue; table and column names were checked by the caller.
    [[nodiscard]] virtual QStringList tables() = 0;
    [[nodiscard]] virtual QList<Column> columns(const QString& table) = 0;
    virtual void createTable(const QString& name, const QList<Column>& columns) = 0;
    virtual void addColumn(const QString& table, const Column& column) = 0;
    virtual void renameColumn(const QString& table, const QString& from, const QString& to) = 0;
    virtual void dropColumn(const QString& table, const QString& name) = 0;
    virtual void setNullable(const QString& table, const QString& column, bool nullable) = 0;
    /// Nothing happens when there is an index of that name.
    virtual void addIndex(const QString& table, const QString& name, const QStringList& columns) = 0;
    /// Gives a text column another width and keeps every value; an Error where one would not fit, or where
    /// this kind of database leaves widths to its administrator.
    virtual void resizeColumn(const QString& table, const QString& column, int width);

    /// What finds one row of a table again, for RecordSet: an expression such as "rowid" or "[ID]", or empty
    /// where the table has nothing of the kind and a row is found by all its values.
    [[nodiscard]] virtual QString rowKey(const QString& table) = 0;
    /// The key of the row that this connection inserted last; an invalid value where there is none.
    [[nodiscard]] virtual QVariant insertedKey(const QString& table);
    /// The condition that a column still holds exactly the value read from it, letter case included.
    [[nodiscard]] virtual QString unchanged(const Column& column) const;
    /// An UPDATE or DELETE that touches one row at most, however many fit.
    [[nodiscard]] virtual QString onlyOne(const QString& statement) = 0;
    /// A SELECT for no more than so many rows: the first ones of its order.
    [[nodiscard]] virtual QString first(int rows, const QString& statement) = 0;
    /// Adds one to a counter column of a one-row table and gives its new value, in one atomic statement. A
    /// Null counts as 0; 0 comes back when there is no row.
    [[nodiscard]] virtual qint64 draw(const QString& table, const QString& column) = 0;

private:
    Dialect m_dialect;
};

[[nodiscard]] std::unique_ptr<Driver> fileDriver();
[[nodiscard]] std::unique_ptr<Driver> serverDriver();

}  // namespace database
