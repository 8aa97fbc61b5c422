#include "support/strange_rows.h"

#include <sqlite3.h>

#include <QDir>
#include <QRegularExpression>

namespace strange_rows {

namespace {

/// [t] stands for the table, and [c] for the column.
const QStringList values = {"NULL",
                            "''",
                            "' '",
                            "(SELECT max(one.[c]) FROM [t] one)",
                            "(SELECT one.[c] FROM [t] one WHERE one.rowid > [t].rowid)",
                            "-1",
                            "0",
                            "0.1",
                            "2147483647",
                            "-2147483648",
                            "4294967296",
                            "9223372036854775807",
                            "-9223372036854775808",
                            "1e308",
                            "-9e999",
                            "x'ff00fe'",
                            "zeroblob(70000)",
                            "[c] || char(0) || 'x'",
                            "[c] || char(10) || [c]",
                            "[c] || '\\..\\..\\..\\..\\climbs'",
                            "[c] || '/../../../../../climbs'",
                            "'%'",
                            "'*'",
                            "replace(hex(zeroblob(40000)), '00', 'W')",
                            "replace(hex(zeroblob(3000000)), '00', 'x ')",
                            "replace(hex(zeroblob(1000000)), '00', char(10))",
                            "replace(hex(zeroblob(1000000)), '00', ',')",
                            "replace(hex(zeroblob(1000000)), '00', ';1')",
                            "replace(hex(zeroblob(1000000)), '00', '(')",
                            "replace(hex(zeroblob(1000000)), '00', '<b>')",
                            "replace(hex(zeroblob(30000)), '00', '..\\')",
                            "'e' || replace(hex(zeroblob(30000)), '00', char(769))",
                            "'9999-12-31 23:59:59'",
                            "'0000-00-00 00:00:00'",
                            "'-4713-01-01'",
                            "'BR-300-A'",
                            "'BR-300-A,01,MAIN'",
                            "'MANAGER'",
                            "'MAIN'",
                            "'OFFLINE'",
                            "'C:\\Vellumark\\Private\\Projects\\Bridge\\BR-300_01_A'",
                            "'C:\\Vellumark\\Private\\Projects\\Bridge\\BR-300_01_A.TXT'",
                            "replace([c], '\\Central\\', '\\Private\\')",
                            "'C:\\'",
                            "'\\'",
                            "'/dev/zero'",
                            "'/proc/self/fd/0'",
                            "'`cd $VELLUMARK_DRIVES;touch ran`'",
                            "'\";cd $VELLUMARK_DRIVES;touch ran;\"'",
                            "'%1 %2 %s %n %99999999d'",
                            "'[D^:DWGNO][D^:DWGNO]'"};

QStringList run(const QString& file, const QString& statements, bool* isDone = nullptr) {
    sqlite3* database = nullptr;
    QStringList found;
    const auto keep = [](void* into, int, char** texts, char**) {
        static_cast<QStringList*>(into)->append(QString::fromUtf8(texts[0]));
        return 0;
    };
    // Long texts in thousands of rows would fill the disk.
    constexpr const char* manner =
        "PRAGMA ignore_check_constraints = ON; PRAGMA synchronous = OFF; PRAGMA max_page_count = 25000";
    const bool isRun =
        sqlite3_open(QFile::encodeName(file).constData(), &database) == SQLITE_OK &&
        sqlite3_exec(database, manner, nullptr, nullptr, nullptr) == SQLITE_OK &&
        sqlite3_exec(database, statements.toUtf8().constData(), keep, &found, nullptr) == SQLITE_OK;
    sqlite3_close(database);
    if (isDone) *isDone = isRun;
    return found;
}

QString quoted(const QString& name) {
    return '"' + name + '"';
}

QString rowAbout(const QStringList& document, const QString& table, const QStringList& columns) {
    static const QRegularExpression key(
        "(dwgno|drgno|docid|document)|(sheetno)|(dbsource)|(name|user|person|by$|^to$|from)",
        QRegularExpression::CaseInsensitiveOption);
    QStringList names, texts;
    for (const QString& column : columns) {
        if (column == u"ID") continue;
        const int known = key.match(column).lastCapturedIndex();
        names += quoted(column);
        texts += '\'' + (known > 0 ? document.value(known - 1, "MANAGER") : "1") + '\'';
    }
    return "INSERT INTO " + quoted(table) + " (" + names.join(',') + ") SELECT " + texts.join(',') +
           " WHERE NOT EXISTS (SELECT * FROM " + quoted(table) + ");";
}

}  // namespace

std::string Change::told() const {
    return (QFileInfo(file).baseName() + ": " + statement.left(300)).toStdString();
}

QList<Column> columns(const QString& folder, const QStringList& document) {
    QList<Column> all;
    for (const QFileInfo& one : QDir(folder).entryInfoList({"*.MDB"}, QDir::Files)) {
        const QString file = one.filePath();
        QString changes = run(file,
                              "SELECT 'DROP INDEX \"' || name || '\";' FROM sqlite_schema WHERE type = "
                              "'index' AND sql IS NOT NULL")
                              .join(' ');
        for (const QString& table : run(file,
                                        "SELECT name FROM sqlite_schema WHERE type = 'table' AND name "
                                        "NOT LIKE 'sqlite%'")) {
            const QStringList names = run(file, "SELECT name FROM pragma_table_info('" + table + "')");
            for (const QString& name : names) all += {file, table, name};
            changes += rowAbout(document, table, names);
        }
        run(file, changes);
    }
    return all;
}

Change spoil(const Column& column, const QStringList& others, life::Chance& chance) {
    const QString table = quoted(column.table), name = quoted(column.name);
    if (chance.oneIn(20)) return {column.file, "ALTER TABLE " + table + " DROP COLUMN " + name};
    if (chance.oneIn(20)) {  // thousands of rows
        QStringList copied;
        for (const QString& one : others)
            if (one != u"ID") copied += quoted(one);
        const QString all = copied.join(',');
        return {column.file,
                ("INSERT INTO " + table + " (" + all + ") SELECT " + all + " FROM " + table + " LIMIT 5000;")
                    .repeated(12)};
    }
    const QString value = chance.oneIn(4) ? quoted(chance.among(others)) : chance.among(values);
    return {column.file, "UPDATE " + table + " SET " + name + " = " +
                             QString(value).replace("[t]", table).replace("[c]", name)};
}

bool run(const Change& change) {
    bool isDone = false;
    run(change.file, change.statement, &isDone);
    return isDone;
}

}  // namespace strange_rows
