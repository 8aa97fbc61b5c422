#pragma once

#include "platform/database/driver.h"

namespace database::server {

/// What each make of database server writes in its own way. An engine only makes texts; the server driver
/// runs them. Table and column names were checked by the caller.
class Engine {
public:
    struct Command {
        QString statement;
        Values values = {};
    };
    using Commands = QList<Command>;

    virtual ~Engine() = default;

    /// Gives a new connection the habits that the system relies on.
    [[nodiscard]] virtual Commands greeting(const Dialect& dialect) const = 0;
    /// Selects how many transactions the connection is in.
    [[nodiscard]] virtual QString transactionCount() const = 0;
    /// Tells failures apart that share their general number: ours for one of the server's, or 0.
    [[nodiscard]] virtual int error(int number) const = 0;
    /// What columns of the smallest number type hold, and how True is written to a Boolean.
    [[nodiscard]] virtual Type tinyNumber() const = 0;
    [[nodiscard]] virtual int storedTrue() const = 0;

    /// Selects the names of the tables that can be used without naming their owner.
    [[nodiscard]] virtual QString tables() const = 0;
    /// Selects what the end of a CREATE TABLE says about its texts. Without it, whoever has made the database
    /// decides whether they hold every letter, and whether a letter with an accent is another one.
    [[nodiscard]] virtual QString rulesOfTexts() const { return {}; }
    /// A column as CREATE TABLE describes it. Memo columns and texts without a width are of one type.
    [[nodiscard]] virtual QString definition(const Column& column) const = 0;
    [[nodiscard]] virtual Commands renameColumn(const QString& table, const QString& from,
                                                const QString& to) const = 0;
    [[nodiscard]] virtual Commands dropColumn(const QString& table, const QString& name) const = 0;
    /// Unless there is an index of that name.
    [[nodiscard]] virtual Commands addIndex(const QString& table, const QString& name,
                                            const QStringList& columns) const = 0;
    [[nodiscard]] virtual Commands changeColumn(const QString& table, const Column& column) const = 0;

    /// A statement in which no sign of a pattern but its wildcards is special.
    [[nodiscard]] virtual QString withPlainPatterns(const QString& statement) const { return statement; }
    /// The condition that a column holds exactly one value, letter case included.
    [[nodiscard]] virtual QString exactly(const Column& column) const = 0;
    /// A statement that reads or touches no more than so many rows.
    [[nodiscard]] virtual QString first(int rows, const QString& statement) const = 0;
    /// Adds one to a counter. The last command has the new number; the table is empty when one before it
    /// changes no row.
    [[nodiscard]] virtual Commands draw(const QString& table, const QString& column) const = 0;
    /// An expression for the number that the last INSERT drew for its row.
    [[nodiscard]] virtual QString insertedKey() const = 0;
};

[[nodiscard]] const Engine& sqlServer();
[[nodiscard]] const Engine& mariaDb();

}  // namespace database::server
