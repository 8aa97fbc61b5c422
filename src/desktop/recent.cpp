#include "desktop/recent.h"

#include "config/state.h"
#include "desktop/search/search.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "register/state.h"
#include "register/trays.h"

namespace {

constexpr int recentTray = 3;

QList<FoundDocument> lastUsed(int count) {
    QList<FoundDocument> documents;
    QList<DocKey> taken;
    const BorrowedTable log("LOGTBL", "LOGDB");
    auto row =
        log->read("SELECT [DWGNO],[SHEETNO] FROM " + log.quoted() + " WHERE [USER] = ? ORDER BY [ETIME] DESC",
                  {glb_strUserName.trimmed()});
    while (taken.size() < count && row.next()) {
        const DocKey document{row.text(0).trimmed(), row.text(1).trimmed(), {}};
        if (document.DWGNO.isEmpty() || taken.contains(document)) continue;
        taken.append(document);
        documents.append({document});
    }
    return documents;
}

}  // namespace

bool SearchLastUsedDocs(int count) {
    bool changed = false;
    attempt("SearchLastUsedDocs:", [&] {
        showStatus("Adding Matches to Desktop");
        changed = takeFound(lastUsed(count), Accept::Unasked);
        // What somebody else worked with here is not recent to him who did nothing yet.
        if (!changed && glb_IntCurrentDesktop == recentTray && glb_UserDeskSettings.ReplaceDesktop)
            ClearDeskTray(recentTray);
    });
    return changed;
}
