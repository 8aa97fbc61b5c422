#include "platform/database/register.h"

#include <QFile>
#include <stdexcept>

#include "platform/database/data_file.h"
#include "platform/files/files.h"

using namespace database;

namespace {

/// The columns of a register, with those that are filled first.
QList<Column> columns() {
    QList<Column> all = {
        {"DWGNO", Type::Text, 50},   {"SHEETNO", Type::Text, 10}, {"TITLE", Type::Text, 255},
        {"PROJECT", Type::Text, 50}, {"DRAWNBY", Type::Text, 50}, {"APPROVED", Type::Text, 50},
        {"ISSUE", Type::Text, 50},   {"NOTES", Type::Memo},       {"REV", Type::Integer},
        {"ARCHIVE", Type::Boolean},  {"DATE", Type::Date},        {"TIMETAKEN", Type::Double}};
    for (const QString& name : Register::texts()) all.append({name, Type::Text, 100});
    return all;
}

const QStringList indexes = {"CREATE INDEX [NUMBER] ON [NEWMAIN] ([DWGNO], [SHEETNO])"};

const QString filling = QStringLiteral(
    "INSERT INTO [NEWMAIN] ([DWGNO], [SHEETNO], [TITLE], [PROJECT], [DRAWNBY], [APPROVED], [ISSUE], [NOTES], "
    "[REV], "
    "[ARCHIVE], [DATE]) WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 499999) "
    "SELECT printf('P-%03d-%06d', i % 977, i), '1', 'General arrangement of pump house ' || (i % 5000), "
    "'PROJECT ' || (i % 300), 'ENGINEER', 'Approved', char(65 + i % 26), 'UNKNOWN', i % 40, -(i % 2), "
    "date('2001-01-01', (i % 8000) || ' days') || ' 08:30:00' FROM n");

/// The same columns as the bare library would have them: no widths, no types but its own.
QString bareTable() {
    QStringList parts;
    for (const Column& column : columns()) {
        const bool text = column.type == Type::Text || column.type == Type::Memo || column.type == Type::Date;
        parts.append("[" + column.name + "] " + (text ? "TEXT COLLATE NOCASE" : "NUMERIC"));
    }
    return "CREATE TABLE [NEWMAIN] (" + parts.join(", ") + ")";
}

void run(sqlite3* database, const QString& statement) {
    if (sqlite3_exec(database, statement.toUtf8().constData(), nullptr, nullptr, nullptr) != SQLITE_OK)
        throw std::runtime_error(sqlite3_errmsg(database));
}

}  // namespace

QStringList Register::texts() {
    return {"USE",          "DRGNO",    "FILEDESC",       "EXT",
            "PARTNO",       "APP",      "REVDESCRIPTION", "DRAWINGREGISTER",
            "ISSUEBY",      "CUSTOMER", "DRGTYPE",        "DSIZE",
            "MOD1",         "TMPOS",    "SCALE",          "LOCATION",
            "LOCATIONNOTE", "ONLINE",   "DBSOURCE",       "SEEDFILE",
            "VMUSER1",      "VMUSER2",  "VMUSER3",        "VMUSER4",
            "VMUSER5",      "VMUSER6",  "VMUSER7",        "VMUSER8",
            "VMUSER9",      "VMUSER10", "CHECKED",        "VOLUME",
            "ACTIVEWFID"};
}

Register& Register::get() {
    static Register made;
    return made;
}

Register::Register() {
    m_path = files::system(m_folder.filePath("OURS.MDB"));
    createFile(m_path);
    Connection ours(Kind::File);
    ours.open(m_path);
    Transaction whole(ours);
    ours.catalogue().createTable("NEWMAIN", columns());
    ours.execute(filling);
    for (const QString& index : indexes) ours.execute(index);
    whole.commit();

    sqlite3_open(QFile::encodeName(m_folder.filePath("BARE.DB")).constData(), &m_bare);
    // Just as durable as ours, and with the same journal: the one that is safe on a share.
    for (const QString& statement :
         {QStringLiteral("PRAGMA journal_mode = DELETE"), QStringLiteral("PRAGMA synchronous = EXTRA"),
          QStringLiteral("BEGIN"), bareTable(), filling, indexes[0], QStringLiteral("COMMIT")})
        run(m_bare, statement);
}

Register::~Register() {
    sqlite3_close(m_bare);
    releaseFiles();
}

Bare::Bare(sqlite3* database, const QByteArray& text) {
    if (sqlite3_prepare_v2(database, text.constData(), -1, &m_statement, nullptr) != SQLITE_OK)
        throw std::runtime_error(sqlite3_errmsg(database));
}

void Bare::bind(int at, const QString& text) {
    const QByteArray bytes = text.toUtf8();
    sqlite3_bind_text(m_statement, at, bytes.constData(), int(bytes.size()), SQLITE_TRANSIENT);
}

bool Bare::step() {
    const int result = sqlite3_step(m_statement);
    if (result != SQLITE_ROW && result != SQLITE_DONE)
        throw std::runtime_error(sqlite3_errmsg(sqlite3_db_handle(m_statement)));
    return result == SQLITE_ROW;
}
