#include "desktop/search/tray_filling.h"

#include <QScopeGuard>

#include "config/state.h"
#include "desktop/state.h"
#include "foundation/db_access.h"
#include "foundation/rows_of.h"
#include "foundation/status_line.h"
#include "platform/ask/ask.h"
#include "platform/wait/wait.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/result_security.h"

namespace {

/// Stages documents that are not there yet. The windows are drawn again after some thousand.
void put(const QList<FoundDocument>& documents, QSet<QString>& staged) {
    constexpr qsizetype atOnce = 10'000;
    for (qsizetype from = 0; from < documents.size(); from += atOnce) {
        if (from > 0) waits::yield();
        database::Transaction some(desktopDb());
        for (const auto& [document, partNo, project] : documents.mid(from, atOnce)) {
            const QString key = matchKey(document.DWGNO, document.SHEETNO);
            if (staged.contains(key)) continue;
            staged.insert(key);
            desktopDb().execute(
                "INSERT INTO [TempDesktop] "
                "([DWGNO],[SHEETNO],[PARTNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],[ACCESS]) "
                "VALUES (?,?,?,?,?,?,?,?)",
                {document.DWGNO, document.SHEETNO, partNo, document.DBSOURCE, project, false, true, -1});
        }
        some.commit();
    }
}

/// Stages found documents that the person may know of, the first ones if there are more than he wants, and
/// gives their number. People can work in their trays while the rights are checked, so that none of it is one
/// change: undone, it would take theirs along.
qsizetype stage(const QList<FoundDocument>& documents, qsizetype most) {
    showStatus("Checking File Security");
    EmptyDeskTable("TempDesktop");
    QSet<QString> staged;
    qsizetype staying = 0;
    // Each time as many as all times before: mostly the first few are enough.
    for (qsizetype from = 0, to = 0; staying < most && from < documents.size(); from = to) {
        to = std::min(documents.size(), from + std::max(from, most - staying));
        put(documents.sliced(from, to - from), staged);
        staying = CheckResultSecurity("TempDesktop");
    }
    if (staying > most)
        desktopDb().execute(
            "DELETE FROM [TempDesktop] WHERE rowid NOT IN "
            "(SELECT rowid FROM [TempDesktop] ORDER BY rowid LIMIT ?)",
            {most});
    return std::min(staying, most);
}

/// Brings what is staged onto the current tray. Documents that stay there keep their ticks.
void takeStaged(const Manner& manner) {
    const QString tray = '[' + deskTable(manner.tray.value_or(glb_IntCurrentDesktop)) + ']';
    const QString same = tray +
                         " AS [tray] WHERE [tray].[DWGNO] = [TempDesktop].[DWGNO] AND "
                         "[tray].[SHEETNO] = [TempDesktop].[SHEETNO]";
    const QString columns = "[DWGNO],[SHEETNO],[PARTNO],[DBSOURCE],[PROJECT],[DISPLAY],[ACCESS],[SELECTED]";
    database::Transaction whole(desktopDb());
    if (glb_UserDeskSettings.ReplaceDesktop && !manner.keepsTray) {
        // The recent documents come anew each time their tray is shown. Elsewhere people choose among what
        // they have found: a tick of earlier days may be far down in the list, and its document would go
        // along.
        if (glb_IntCurrentDesktop == recentTray)
            desktopDb().execute(
                "UPDATE [TempDesktop] SET [SELECTED] = ? WHERE EXISTS (SELECT 1 FROM " + same +
                    " AND [tray].[DBSOURCE] = [TempDesktop].[DBSOURCE] AND [tray].[SELECTED] <> 0)",
                {true});
        desktopDb().execute("DELETE FROM " + tray);
    }
    // Somebody may have archived a document since it was put there. Found anew, it is in another register.
    desktopDb().execute("DELETE FROM " + tray + " WHERE rowid IN (SELECT [tray].rowid FROM [TempDesktop]," +
                        same + " AND [tray].[DBSOURCE] <> [TempDesktop].[DBSOURCE])");
    desktopDb().execute("INSERT INTO " + tray + " (" + columns + ") SELECT " + columns +
                        " FROM [TempDesktop] WHERE NOT EXISTS (SELECT 1 FROM " + same + ")");
    whole.commit();
}

}  // namespace

bool takeFirst(const QList<FoundDocument>& documents, qsizetype most, const Manner& manner) {
    const bool some = stage(documents, most) > 0 && !glb_blnClosing;
    if (some) takeStaged(manner);
    if (some || glb_blnClosing) return some;
    if (manner.asks)
        (void)ConfirmSearchResults(0);
    else if (manner.tellNone)
        manner.tellNone();
    return false;
}

bool ConfirmSearchResults(qsizetype count) {
    if (count > 0)
        return ask::confirmed(
            QString("Vellumark has found Approx..%1 item(s)\r\nto put on your desktop ! Accept ?")
                .arg(count));
    ask::message(
        "Vellumark was unable to find any items\r\nmatching your search criteria ! \r\nThey may already be "
        "on you desktop list",
        ask::Icon::Information);
    return false;
}

bool takeFound(const QList<FoundDocument>& documents, const Manner& manner) {
    const auto over = qScopeGuard([] { showStatus({}); });
    if (!manner.asks) return takeFirst(documents, documents.size(), manner);
    const qsizetype count = stage(documents, documents.size());
    if (glb_blnClosing || !ConfirmSearchResults(count)) return false;
    takeStaged(manner);
    return true;
}
