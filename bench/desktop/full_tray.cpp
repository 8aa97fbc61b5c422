#include "desktop/full_tray.h"

#include "config/state.h"

namespace {

const QString numbers =
    QStringLiteral("WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < %1) ");

const QString filling =
    "INSERT INTO [NEWMAIN] "
    "([DWGNO],[SHEETNO],[REVDESCRIPTION],[TITLE],[ISSUE],[PROJECT],[DRGTYPE],[DATE],[APP],"
    "[EXT],[PARTNO],[USE],[ONLINE],[FILEDESC]) " +
    numbers.arg(99'999) +
    "SELECT printf('P-%06d-B', i), '01', 'B', 'General arrangement of pump house ' || (i % 5000), 'ISSUED', "
    "'PROJECT ' || (i % 300), 'Plan', date('2001-01-01', (i % 8000) || ' days') || ' 08:30:00', 'PDF', "
    "'.PDF', "
    "'', 'NO', 'ONLINE', 'X:\\Projects\\Project\\Documents\\D' || i FROM n";

/// Every fourth document of the register.
const QString listing = "INSERT INTO [DESKTABLE0] ([DWGNO],[SHEETNO],[DBSOURCE],[SELECTED],[DISPLAY]) " +
                        numbers.arg(FullTray::documents - 1) +
                        "SELECT printf('P-%06d-B', i * 4), '01', 'MAIN', -(i % 2), -1 FROM n";

void run(sqlite3* database, const QString& statement) {
    if (sqlite3_exec(database, statement.toUtf8().constData(), nullptr, nullptr, nullptr) != SQLITE_OK)
        throw std::runtime_error(sqlite3_errmsg(database));
}

/// All columns of the table, so that its rows are as long as ours.
QString bareTable(const QString& name, const QList<database::Column>& columns) {
    QStringList parts;
    for (const database::Column& column : columns) parts.append("[" + column.name + "] TEXT COLLATE NOCASE");
    return "CREATE TABLE " + name + " (" + parts.join(", ") + ")";
}

}  // namespace

FullTray::FullTray() {
    database::Connection& ours = m_data.databases.connection("MAIN");
    ours.execute("DELETE FROM [NEWMAIN]");
    ours.execute(filling);
    desktopDb().execute(listing);
    glb_UserDeskSettings.Truncate = documents;

    sqlite3_open(QFile::encodeName(m_folder.filePath("DESK.DB")).constData(), &m_bare);
    run(m_bare, "ATTACH '" + m_folder.filePath("REGISTER.DB") + "' AS [register]");
    run(m_bare, bareTable("[register].[NEWMAIN]", m_data.databases.columns("MAIN", "NEWMAIN")));
    run(m_bare, bareTable("[main].[DESKTABLE0]", m_data.databases.columns("DESKTOP", "DESKTABLE0")));
    run(m_bare, "CREATE INDEX [register].[NUMBER] ON [NEWMAIN] ([DWGNO], [SHEETNO])");
    run(m_bare, "CREATE INDEX [main].[DESK] ON [DESKTABLE0] ([DWGNO], [SHEETNO])");
    run(m_bare, filling);
    run(m_bare, listing);
}

FullTray::~FullTray() {
    sqlite3_close(m_bare);
    glb_UserDeskSettings = {};
}

void FullTray::load(const std::function<void(const QList<TrayRow>&)>& add, const Subitems& subitems) const {
    LoadDesktop(0, columns, Outlines(), subitems, add);
}

int FullTray::read(const std::function<void(const Bare&)>& add) const {
    Bare rows(
        m_bare,
        "SELECT t.[SELECTED], d.[APP], d.[USE], t.[DBSOURCE], d.[DWGNO], d.[SHEETNO], d.[REVDESCRIPTION], "
        "d.[TITLE], "
        "d.[ISSUE], d.[PROJECT], d.[DRGTYPE], d.[DATE], d.[EXT], d.[ONLINE], d.[PARTNO] "
        "FROM [DESKTABLE0] AS t JOIN [NEWMAIN] AS d ON d.[DWGNO] = t.[DWGNO] AND d.[SHEETNO] = t.[SHEETNO] "
        "WHERE t.[DISPLAY] <> 0 ORDER BY t.[DWGNO]");
    int count = 0;
    for (; rows.step(); ++count) add(rows);
    return count;
}
