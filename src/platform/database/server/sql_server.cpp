#include "platform/database/connection.h"
#include "platform/database/server/engine.h"

using namespace database;
using namespace database::server;

namespace {

constexpr int longestText = 4000;  ///< characters; a longer text is kept apart from its row

class SqlServer : public Engine {
public:
    Commands greeting(const Dialect& dialect) const override {
        // Dates inside a statement are read as the data set writes them, not as the login's language does.
        // Who waits longer than half a minute for somebody else's lock is told so.
        const bool dayFirst = dialect.dateFormat.startsWith('D', Qt::CaseInsensitive);
        return {{dayFirst ? "SET DATEFORMAT dmy" : "SET DATEFORMAT mdy"}, {"SET LOCK_TIMEOUT 30000"}};
    }

    QString transactionCount() const override { return QStringLiteral("SELECT @@TRANCOUNT"); }

    int error(int number) const override {
        switch (number) {
            case 515:  // a Null refused
                return errors::severalSteps;
            case 1205:  // gave way to somebody who waited for its own locks
            case 1222:  // waited too long for a lock
                return errors::notWritable;
            case 2601:  // a key that is there already, in an index or a constraint
            case 2627:
                return errors::duplicate;
            default:
                return 0;
        }
    }

    Type tinyNumber() const override { return Type::Integer; }
    int storedTrue() const override { return 1; }

    QString tables() const override {
        return QStringLiteral(
            "SELECT TABLE_NAME FROM INFORMATION_SCHEMA.TABLES"
            " WHERE TABLE_SCHEMA IN (SCHEMA_NAME(), 'dbo') ORDER BY TABLE_NAME");
    }

    QString definition(const Column& column) const override {
        if (column.autoIncrement)
            return Connection::quoted(column.name) + " int IDENTITY(1,1) NOT NULL UNIQUE";
        if (column.type == Type::Boolean) return Connection::quoted(column.name) + " bit NOT NULL DEFAULT 0";
        return plain(column);
    }

    Commands renameColumn(const QString& table, const QString& from, const QString& to) const override {
        return {{"EXEC sp_rename ?, ?, 'COLUMN'",
                 {Connection::quoted(table) + "." + Connection::quoted(from), to}}};
    }

    Commands dropColumn(const QString& table, const QString& name) const override {
        // A column can't go while a default, a key or an index stands on it. Their names are the server's
        // own.
        return {{"DECLARE @table nvarchar(300) = ?, @column nvarchar(128) = ?, @drop nvarchar(max) = N'';"
                 " DECLARE @id int = OBJECT_ID(@table);"
                 " SELECT @drop += N'ALTER TABLE ' + @table + N' DROP CONSTRAINT ' + QUOTENAME(name) + N';'"
                 " FROM sys.default_constraints"
                 " WHERE parent_object_id = @id AND COL_NAME(@id, parent_column_id) = @column;"
                 " SELECT @drop += CASE WHEN i.is_primary_key = 1 OR i.is_unique_constraint = 1"
                 " THEN N'ALTER TABLE ' + @table + N' DROP CONSTRAINT ' + QUOTENAME(i.name)"
                 " ELSE N'DROP INDEX ' + QUOTENAME(i.name) + N' ON ' + @table END + N';'"
                 " FROM sys.indexes i JOIN sys.index_columns c"
                 " ON c.object_id = i.object_id AND c.index_id = i.index_id"
                 " WHERE i.object_id = @id AND COL_NAME(@id, c.column_id) = @column;"
                 " EXEC (@drop)",
                 {Connection::quoted(table), name}},
                {"ALTER TABLE " + Connection::quoted(table) + " DROP COLUMN " + Connection::quoted(name)}};
    }

    Commands addIndex(const QString& table, const QString& name, const QStringList& columns) const override {
        return {{"IF INDEXPROPERTY(OBJECT_ID(?), ?, 'IndexID') IS NULL CREATE INDEX " +
                     Connection::quoted(name) + " ON " + Connection::quoted(table) + " (" +
                     Connection::quoted(columns) + ")",
                 {Connection::quoted(table), name}}};
    }

    Commands changeColumn(const QString& table, const Column& column) const override {
        return {{"ALTER TABLE " + Connection::quoted(table) + " ALTER COLUMN " + plain(column)}};
    }

    QString exactly(const Column& column) const override {
        const QString name = Connection::quoted(column.name);
        switch (column.type) {
            case Type::Text:
                return name + " COLLATE Latin1_General_BIN2 = ?";
            case Type::Memo:  // older databases keep them in a type that can't be compared as it stands
                return "CONVERT(nvarchar(max), " + name + ") COLLATE Latin1_General_BIN2 = ?";
            case Type::Date:  // parts of a second are not read
                return "CONVERT(varchar(19), " + name + ", 120) = CONVERT(varchar(19), ?, 120)";
            default:
                return name + " = ?";
        }
    }

    QString first(int rows, const QString& statement) const override {
        const qsizetype verb = statement.indexOf(' ');
        return statement.left(verb) + " TOP (" + QString::number(rows) + ")" + statement.mid(verb);
    }

    Commands draw(const QString& table, const QString& column) const override {
        const QString name = Connection::quoted(column);
        return {{"UPDATE " + Connection::quoted(table) + " SET " + name + " = ISNULL(" + name +
                 ", 0) + 1 OUTPUT INSERTED." + name}};
    }

    QString insertedKey() const override { return QStringLiteral("@@IDENTITY"); }

private:
    static QString plain(const Column& column) {
        return Connection::quoted(column.name) + " " + type(column) +
               (column.nullable && !column.autoIncrement ? " NULL" : " NOT NULL");
    }

    static QString type(const Column& column) {
        switch (column.type) {
            case Type::Integer:
                return "smallint";
            case Type::Long:
                return "int";
            case Type::Double:
                return "float";
            case Type::Boolean:
                return "bit";
            case Type::Date:
                return "datetime";
            case Type::Binary:
                return "varbinary(max)";
            case Type::Text:
                if (column.width > 0 && column.width <= longestText)
                    return "nvarchar(" + QString::number(column.width) + ")";
                [[fallthrough]];
            case Type::Memo:
                break;
        }
        return "nvarchar(max)";
    }
};

}  // namespace

const Engine& server::sqlServer() {
    static const SqlServer engine;
    return engine;
}
