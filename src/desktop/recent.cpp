#include "desktop/recent.h"

#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/result_security.h"

namespace {

QList<DocKey> lastUsed(int count) {
    QList<DocKey> documents;
    const BorrowedTable log("LOGTBL", "LOGDB");
    auto row =
        log->read("SELECT [DWGNO],[SHEETNO] FROM " + log.quoted() + " WHERE [USER] = ? ORDER BY [ETIME] DESC",
                  {glb_strUserName.trimmed()});
    while (documents.size() < count && row.next()) {
        const DocKey document{row.text(0).trimmed(), row.text(1).trimmed(), {}};
        if (!document.DWGNO.isEmpty() && !documents.contains(document)) documents.append(document);
    }
    return documents;
}

void stage(const QList<DocKey>& documents) {
    database::Transaction whole(desktopDb());
    EmptyDeskTable("TempDesktop");
    for (const DocKey& document : documents)
        desktopDb().execute(
            "INSERT INTO [TempDesktop] ([DWGNO],[SHEETNO],[DISPLAY],[ACCESS]) VALUES (?,?,?,?)",
            {document.DWGNO, document.SHEETNO, true, -1});
    whole.commit();
}

/// Documents that lie in the tray already stay as they are, with their ticks.
void takeStaged(const QString& tray, bool replace) {
    const auto notIn = [](const QString& table, const QString& other) {
        return " WHERE NOT EXISTS (SELECT 1 FROM " + other + " WHERE " + other + ".[DWGNO] = " + table +
               ".[DWGNO] AND " + other + ".[SHEETNO] = " + table + ".[SHEETNO])";
    };
    database::Transaction whole(desktopDb());
    if (replace) desktopDb().execute("DELETE FROM " + tray + notIn(tray, "[TempDesktop]"));
    const QString columns = "[DWGNO],[SHEETNO],[PARTNO],[DBSOURCE],[PROJECT],[DISPLAY],[ACCESS]";
    desktopDb().execute("INSERT INTO " + tray + " (" + columns + ") SELECT DISTINCT " + columns +
                        " FROM [TempDesktop]" + notIn("[TempDesktop]", tray));
    whole.commit();
}

}  // namespace

void SearchLastUsedDocs(int count) {
    attempt("SearchLastUsedDocs:", [&] {
        showStatus("Adding Matches to Desktop");
        stage(lastUsed(count));
        showStatus("Checking File Security");
        CheckResultSecurity("TempDesktop");
        takeStaged('[' + deskTable(glb_IntCurrentDesktop) + ']', glb_UserDeskSettings.ReplaceDesktop);
        showStatus({});
    });
}
