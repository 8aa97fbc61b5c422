#include <QRegularExpression>

#include "platform/database/connection.h"
#include "platform/database/server/engine.h"
#include "platform/database/server/session.h"

using namespace database;
using namespace database::server;

namespace {

constexpr int longestText = 16383;  ///< characters of up to four bytes that a column with a width can hold

class MariaDb : public Engine {
public:
    Commands greeting(const Dialect&) const override {
        // The first mode reads [bracketed] names. A wide table is allowed; only a row that is too long fails.
        // Of a computer that has gone in the middle of a change the server hears nothing for hours, and keeps
        // others from what it has locked.
        const QString longestRest = QString::number(10 * timeLimit.count());
        return {{"SET SESSION sql_mode = 'MSSQL,STRICT_ALL_TABLES,NO_BACKSLASH_ESCAPES',"
                 " innodb_strict_mode = OFF, innodb_lock_wait_timeout = 20, lock_wait_timeout = 20,"
                 " idle_transaction_timeout = " +
                 longestRest},
                {"SET SESSION TRANSACTION ISOLATION LEVEL READ COMMITTED"}};
    }

    QString transactionCount() const override { return QStringLiteral("SELECT @@in_transaction"); }

    int error(int number) const override {
        switch (number) {
            case 1048:  // a Null refused, or a value missing where Null is refused
            case 1364:
                return errors::severalSteps;
            case 1205:  // waited too long for a lock
            case 1213:  // gave way to somebody who waited for its own locks
                return errors::notWritable;
            case 1062:  // a key that is there already
                return errors::duplicate;
            case 1265:  // a number with something behind it
                return errors::wrongType;
            default:
                return 0;
        }
    }

    Type tinyNumber() const override { return Type::Boolean; }
    int storedTrue() const override { return -1; }

    QString tables() const override {
        // A server that finds tables whatever their letter case keeps the names in small letters.
        return QStringLiteral(
            "SELECT IF(@@lower_case_table_names = 1, UPPER(TABLE_NAME), TABLE_NAME)"
            " FROM INFORMATION_SCHEMA.TABLES WHERE TABLE_SCHEMA = DATABASE() ORDER BY 1");
    }

    QString rulesOfTexts() const override {
        // Columns that are read together must compare alike, so further tables follow those that are there.
        return QStringLiteral(
            "SELECT IFNULL((SELECT ' COLLATE ' || MIN(TABLE_COLLATION) FROM INFORMATION_SCHEMA.TABLES"
            " WHERE TABLE_SCHEMA = DATABASE()),"
            " (SELECT ' COLLATE utf8mb4_uca1400_as_ci' FROM INFORMATION_SCHEMA.COLLATIONS"
            " WHERE COLLATION_NAME = 'uca1400_as_ci'))");
    }

    QString definition(const Column& column) const override {
        const QString name = Connection::quoted(column.name);
        if (column.autoIncrement) return name + " INT NOT NULL AUTO_INCREMENT UNIQUE";
        if (column.type == Type::Boolean) return name + " TINYINT NOT NULL DEFAULT 0";
        return name + " " + type(column) + (column.nullable ? " NULL" : " NOT NULL");
    }

    Commands renameColumn(const QString& table, const QString& from, const QString& to) const override {
        return {{"ALTER TABLE " + Connection::quoted(table) + " RENAME COLUMN " + Connection::quoted(from) +
                 " TO " + Connection::quoted(to)}};
    }

    Commands dropColumn(const QString& table, const QString& name) const override {
        return {{"ALTER TABLE " + Connection::quoted(table) + " DROP COLUMN " + Connection::quoted(name)}};
    }

    Commands addIndex(const QString& table, const QString& name, const QStringList& columns) const override {
        return {{"CREATE INDEX IF NOT EXISTS " + Connection::quoted(name) + " ON " +
                 Connection::quoted(table) + " (" + Connection::quoted(columns) + ")"}};
    }

    Commands changeColumn(const QString& table, const Column& column) const override {
        return {{"ALTER TABLE " + Connection::quoted(table) + " MODIFY COLUMN " + definition(column)}};
    }

    /// A backslash in a pattern would hide the sign behind it, in every mode. No text holds the one here.
    QString withPlainPatterns(const QString& statement) const override {
        static const QRegularExpression pattern(QStringLiteral("\\bLIKE \\?(?!\\s*ESCAPE)"),
                                                QRegularExpression::CaseInsensitiveOption);
        return QString(statement).replace(pattern, QStringLiteral("LIKE ? ESCAPE '\x01'"));
    }

    QString exactly(const Column& column) const override {
        const bool text = column.type == Type::Text || column.type == Type::Memo;
        return (text ? "BINARY " : "") + Connection::quoted(column.name) + " = ?";
    }

    QString first(int rows, const QString& statement) const override {
        return statement + " LIMIT " + QString::number(rows);
    }

    Commands draw(const QString& table, const QString& column) const override {
        const QString name = Connection::quoted(column);
        return {{"UPDATE " + Connection::quoted(table) + " SET " + name + " = LAST_INSERT_ID(IFNULL(" + name +
                 ", 0) + 1)"},
                {"SELECT " + insertedKey()}};
    }

    QString insertedKey() const override { return QStringLiteral("LAST_INSERT_ID()"); }

private:
    static QString type(const Column& column) {
        switch (column.type) {
            case Type::Integer:
                return "SMALLINT";
            case Type::Long:
                return "INT";
            case Type::Double:
                return "DOUBLE";
            case Type::Boolean:
                return "TINYINT";
            case Type::Date:
                return "DATETIME";
            case Type::Binary:
                return "LONGBLOB";
            case Type::Text:
                if (column.width > 0 && column.width <= longestText)
                    return "VARCHAR(" + QString::number(column.width) + ")";
                [[fallthrough]];
            case Type::Memo:
                break;
        }
        return "LONGTEXT";
    }
};

}  // namespace

const Engine& server::mariaDb() {
    static const MariaDb engine;
    return engine;
}
