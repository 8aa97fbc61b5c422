#include "platform/database/connection.h"
#include "platform/database/file/driver.h"
#include "platform/database/file/rows.h"
#include "platform/database/file/sql.h"
#include "platform/values/values.h"

using namespace database;
using namespace database::file;

namespace {

/// The engine has no table without columns; this one holds the place of the first.
const QString placeholder = QStringLiteral("(no columns)");

/// What existing rows get in a new column that can't be Null.
QString filling(Type type) {
    switch (type) {
        case Type::Text:
        case Type::Memo:
            return QStringLiteral(" DEFAULT ''");
        case Type::Date:
            return " DEFAULT '" + values::format(values::unsetDate(), u"yyyy-mm-dd hh:nn:ss") + "'";
        case Type::Binary:
            return QStringLiteral(" DEFAULT x''");
        default:
            return QStringLiteral(" DEFAULT 0");
    }
}

}  // namespace

QStringList FileDriver::tables() {
    QStringList names;
    Rows rows(
        m_session,
        QStringLiteral("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite~_%' "
                       "ESCAPE '~' ORDER BY name"),
        {});
    while (rows.next()) names.append(rows.text(0));
    return names;
}

QList<Column> FileDriver::columns(const QString& table) {
    // Reading the list of tables makes the engine notice what another program did to them.
    Rows rows(
        m_session,
        QStringLiteral("SELECT c.name, c.type, c.[notnull], c.pk FROM sqlite_master AS t, "
                       "pragma_table_info(t.name) AS c WHERE t.type = 'table' AND t.name = ? COLLATE NOCASE"),
        {table});
    QList<Column> columns;
    while (rows.next()) {
        if (rows.text(0) == placeholder) continue;
        columns.append(declared(rows.text(0), rows.text(1), rows.integer(2) != 0, rows.integer(3) != 0));
    }
    return columns;
}

void FileDriver::createTable(const QString& name, const QList<Column>& columns) {
    QStringList parts;
    for (const Column& column : columns) parts.append(definition(column));
    if (parts.isEmpty()) parts.append(Connection::quoted(placeholder));
    execute("CREATE TABLE " + Connection::quoted(name) + " (" + parts.join(", ") + ")");
}

void FileDriver::addColumn(const QString& table, const Column& column) {
    const bool first = columns(table).isEmpty();
    asOne([&] {
        if (column.autoIncrement) return rebuild(table, column);
        const QString value =
            column.nullable || column.type == Type::Boolean ? QString() : filling(column.type);
        execute("ALTER TABLE " + Connection::quoted(table) + " ADD COLUMN " + definition(column) + value);
        if (first)
            execute("ALTER TABLE " + Connection::quoted(table) + " DROP COLUMN " +
                    Connection::quoted(placeholder));
    });
}

void FileDriver::renameColumn(const QString& table, const QString& from, const QString& to) {
    execute("ALTER TABLE " + Connection::quoted(table) + " RENAME COLUMN " + Connection::quoted(from) +
            " TO " + Connection::quoted(to));
}

void FileDriver::dropColumn(const QString& table, const QString& name) {
    asOne([&] {
        QStringList indexes;
        {
            Rows rows(
                m_session,
                QStringLiteral("SELECT i.name FROM pragma_index_list(?) AS i, pragma_index_info(i.name) AS c "
                               "WHERE i.origin = 'c' AND c.name = ? COLLATE NOCASE"),
                {table, name});
            while (rows.next()) indexes.append(rows.text(0));
        }
        for (const QString& index : std::as_const(indexes))
            execute("DROP INDEX " + Connection::quoted(index));
        const QString change = "ALTER TABLE " + Connection::quoted(table);
        if (columns(table).size() == 1) execute(change + " ADD COLUMN " + Connection::quoted(placeholder));
        execute(change + " DROP COLUMN " + Connection::quoted(name));
    });
}

void FileDriver::setNullable(const QString& table, const QString& name, bool nullable) {
    Column changed = column(table, name);
    if (changed.nullable == nullable || changed.autoIncrement || changed.type == Type::Boolean) return;
    changed.nullable = nullable;
    asOne([&] {
        if (!nullable && value("SELECT 1 FROM " + Connection::quoted(table) + " WHERE " +
                               Connection::quoted(name) + " IS NULL")
                             .isValid())
            throw Error(errors::severalSteps, "Some rows have no value in '" + table + "." + name + "'");
        redefine(table, changed);
    });
}

void FileDriver::addIndex(const QString& table, const QString& name, const QStringList& columns) {
    execute("CREATE INDEX IF NOT EXISTS " + Connection::quoted(name) + " ON " + Connection::quoted(table) +
            " (" + Connection::quoted(columns) + ")");
}

void FileDriver::resizeColumn(const QString& table, const QString& name, int width) {
    Column changed = column(table, name);
    if (changed.type != Type::Text && changed.type != Type::Memo)
        throw Error(errors::wrongType, "'" + table + "." + name + "' holds no texts");
    changed.type = Type::Text;
    changed.width = width;
    asOne([&] {
        const auto longest =
            value("SELECT max(length(" + Connection::quoted(name) + ")) FROM " + Connection::quoted(table));
        if (width > 0 && longest.toInt() > width)
            throw Error(
                errors::general,
                QString("'%1.%2' holds texts of up to %3 characters").arg(table, name, longest.toString()));
        redefine(table, changed);
    });
}

Column FileDriver::column(const QString& table, const QString& name) {
    for (const Column& column : columns(table))
        if (values::same(column.name, name)) return column;
    throw Error(errors::itemNotFound, "The table '" + table + "' has no column '" + name + "'");
}

QString FileDriver::tableText(const QString& table) {
    return value(QStringLiteral("SELECT sql FROM sqlite_master WHERE type = 'table' AND name = ?"), {table})
        .toString();
}

/// Only the definition changes, not what is stored: the caller has made sure that every value keeps to it.
void FileDriver::redefine(const QString& table, const Column& column) {
    const QString preset =
        value(QStringLiteral("SELECT dflt_value FROM pragma_table_info(?) WHERE name = ? COLLATE NOCASE"),
              {table, column.name})
            .toString();
    TableText text(tableText(table));
    const int part = text.part(column.name);
    if (part < 0) throw Error(errors::general, "The definition of '" + table + "' can't be read");
    text.parts[part] = definition(column) + (preset.isEmpty() ? QString() : " DEFAULT " + preset);

    const auto version = value(QStringLiteral("PRAGMA schema_version")).toLongLong();
    execute(QStringLiteral("PRAGMA writable_schema = ON"));
    try {
        execute(QStringLiteral("UPDATE sqlite_master SET sql = ? WHERE type = 'table' AND name = ?"),
                {text.text(), table});
        execute("PRAGMA schema_version = " + QString::number(version + 1));
    } catch (...) {
        execute(QStringLiteral("PRAGMA writable_schema = RESET"));
        throw;
    }
    execute(QStringLiteral("PRAGMA writable_schema = RESET"));
    // Reads the new definition: one that the engine didn't understand would be undone with the transaction.
    (void)value("SELECT count(*) FROM (SELECT * FROM " + Connection::quoted(table) + " LIMIT 1)");
}

/// A column that numbers its rows is the key of the table, which can't be added to one that is there.
void FileDriver::rebuild(const QString& table, const Column& numbered) {
    QStringList names, indexes;
    for (const Column& column : columns(table)) names.append(Connection::quoted(column.name));
    {
        Rows rows(
            m_session,
            QStringLiteral(
                "SELECT sql FROM sqlite_master WHERE type = 'index' AND tbl_name = ? AND sql IS NOT NULL"),
            {table});
        while (rows.next()) indexes.append(rows.text(0));
    }
    TableText text(tableText(table));
    if (names.isEmpty()) text.parts.clear();
    text.parts.append(definition(numbered));
    const QString old = Connection::quoted(table), fresh = Connection::quoted(table + "~new");
    text.before = "CREATE TABLE " + fresh + " (";
    execute(text.text());
    if (!names.isEmpty())
        execute("INSERT INTO " + fresh + " (" + names.join(", ") + ") SELECT " + names.join(", ") + " FROM " +
                old + " ORDER BY rowid");
    execute("DROP TABLE " + old);
    execute("ALTER TABLE " + fresh + " RENAME TO " + old);
    for (const QString& index : std::as_const(indexes)) execute(index);
}
