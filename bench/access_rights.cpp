#include "startup/access_rights.h"
#include "bench.h"
#include "config/state.h"
#include "foundation/user.h"
#include "platform/database/register.h"
#include "startup/result_security.h"
#include "support/data_set.h"

namespace {

constexpr int found = 25'000;

/// Every second sheet has three trustees, each of 50 projects has four.
const QStringList filling = {
    "INSERT INTO [SECURITYTBL] ([DWGNO],[SHEETNO],[PERSON],[TYPE],[exist],[View],[Edit]) "
    "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 37499) "
    "SELECT printf('P-%06d', i / 3 * 2), '01', 'GROUP ' || (i % 3), 'G', -1, -1, -(i % 2) FROM n",
    "INSERT INTO [SECPROJECT] ([PROJECT],[NAME],[TYPE],[exist],[View],[Edit]) "
    "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 199) "
    "SELECT 'PROJECT ' || (i / 4), 'GROUP ' || (i % 4), 'G', -1, -1, 0 FROM n"};
const QString staging =
    "INSERT INTO [TempDesktop] ([DWGNO],[SHEETNO],[DBSOURCE],[PROJECT],[ACCESS]) "
    "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 24999) "
    "SELECT printf('P-%06d', i), '01', 'MAIN', 'PROJECT ' || (i % 50), -1 FROM n";

/// The same tables as the bare library would have them.
class BareRights {
public:
    BareRights() {
        sqlite3_open(":memory:", &m_database);
        const QString text = " TEXT COLLATE NOCASE",
                      rights = ", [exist], [View], [Edit], [issue], [supervise])";
        QStringList statements = {"CREATE TABLE [TempDesktop] ([DWGNO]" + text + ", [SHEETNO]" + text +
                                      ", [DBSOURCE], [PROJECT], [ACCESS])",
                                  "CREATE TABLE [SECURITYTBL] ([DWGNO]" + text + ", [SHEETNO]" + text +
                                      ", [PERSON], [TYPE]" + rights,
                                  "CREATE TABLE [SECPROJECT] ([PROJECT], [NAME], [TYPE]" + rights,
                                  "CREATE INDEX [SHEETS] ON [SECURITYTBL] ([DWGNO], [SHEETNO])"};
        statements += filling;
        statements += staging;
        for (const QString& statement : statements)
            if (sqlite3_exec(m_database, qPrintable(statement), nullptr, nullptr, nullptr) != SQLITE_OK)
                throw std::runtime_error(sqlite3_errmsg(m_database));
    }
    ~BareRights() { sqlite3_close(m_database); }

    qsizetype read() {
        qsizetype size = 0;
        for (const char* statement :
             {"SELECT d.[DWGNO], d.[SHEETNO], d.[DBSOURCE], d.[PROJECT], s.[PERSON], s.[TYPE], s.[exist], "
              "s.[View], s.[Edit], s.[issue], s.[supervise] FROM [TempDesktop] AS d LEFT JOIN [SECURITYTBL] "
              "AS s "
              "ON s.[DWGNO] = d.[DWGNO] AND s.[SHEETNO] = d.[SHEETNO] ORDER BY d.[DWGNO], d.[SHEETNO]",
              "SELECT [PROJECT], [NAME], [TYPE], '', '', '', [exist], [View], [Edit], [issue], [supervise] "
              "FROM [SECPROJECT]"}) {
            Bare rows(m_database, statement);
            while (rows.step()) {
                for (int column = 0; column < 6; ++column) size += rows.text(column).size();
                for (int column = 6; column < 11; ++column) size += sqlite3_column_int(rows.get(), column);
            }
        }
        return size;
    }

private:
    sqlite3* m_database = nullptr;
};

}  // namespace

BENCH("Access rights of 25,000 found documents for a user in five groups", 3) {
    TestDataSet data;
    for (const QString& statement : filling) data.databases.connection("MAIN").execute(statement);
    desktopDb().execute(staging);
    BareRights bare;
    glb_ServerSettings.ProjectSecurity = glb_ServerSettings.DocumentSecurity = true;
    glb_strUserName = "ENGINEER";
    glb_UserGroups = QStringList{"DESIGN", "CHECKERS", "SITE", "GROUP 1", "GROUP 2"};
    return bench::ratio(
        [] {
            if (CheckResultSecurity("TempDesktop") != found) throw std::runtime_error("documents were lost");
        },
        [&] {
            if (bare.read() == 0) throw std::runtime_error("nothing was read");
        });
}
