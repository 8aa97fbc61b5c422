#include "desktop/search/personal.h"

#include "config/state.h"
#include "desktop/search/search.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "register/doc_key_list.h"
#include "register/messages.h"
#include "register/state.h"
#include "register/trays.h"

namespace {

QList<FoundDocument> lastUsed(int count) {
    const BorrowedTable log("LOGTBL", "LOGDB");
    const QString statement =
        "SELECT [DWGNO],[SHEETNO] FROM " + log.quoted() + " WHERE [USER] = ? ORDER BY [ETIME] DESC";
    const database::Values user{glb_strUserName.trimmed()};
    int rows = 0;
    const auto take = [&](database::Reader row) {
        QList<FoundDocument> documents;
        QList<DocKey> taken;
        while (taken.size() < count && row.next()) {
            ++rows;
            const DocKey document{row.text(0).trimmed(), row.text(1).trimmed(), {}};
            if (document.DWGNO.isEmpty() || taken.contains(document)) continue;
            taken.append(document);
            documents.append({document});
        }
        return documents;
    };
    // A server would send all that he did in years. The newest hold enough, unless he did much to few.
    constexpr int newest = 1000;
    QList<FoundDocument> documents = take(log->readFirst(newest, statement, user));
    return documents.size() < count && rows == newest ? take(log->read(statement, user)) : documents;
}

void addListed(QList<FoundDocument>& documents, const QString& list) {
    for (const DocKey& document : ParseDocList(list)) documents.append({document});
}

QList<FoundDocument> received() {
    QList<FoundDocument> documents;
    const QString user = glb_strUserName.trimmed();
    const Condition named = columnContains("TO", user);
    const BorrowedTable mail("MAILTBL", "CRVDB");
    auto row = mail->read(
        "SELECT [TO],[Attachment] FROM " + mail.quoted() + " WHERE " + named.text + " ORDER BY [ID]",
        named.values);
    while (row.next())
        if (isAmongRecipients(row.text(0), user)) addListed(documents, row.text(1));
    return documents;
}

QList<FoundDocument> inWorkflow(const QString& person) {
    QList<FoundDocument> documents;
    const BorrowedTable runs("WORKFLOWDOCS", "CRVDB");
    const Condition his = columnIsPadded(person, glb_strUserName);
    auto row = runs->read(
        "SELECT [DOCUMENT] FROM " + runs.quoted() + " WHERE " + his.text + " ORDER BY [SUBMIT]", his.values);
    while (row.next()) addListed(documents, row.text(0));
    return documents;
}

}  // namespace

bool SearchLastUsedDocs(int count) {
    bool changed = false;
    attempt("SearchLastUsedDocs:", [&] {
        showStatus("Adding Matches to Desktop");
        changed = takeFound(lastUsed(count), {.asks = false});
        if (!changed) showStatus("You have not worked with any document yet");
        // What somebody else worked with here is not recent to him who did nothing yet.
        if (changed || glb_IntCurrentDesktop != recentTray || !glb_UserDeskSettings.ReplaceDesktop) return;
        ClearDeskTray(recentTray);
        changed = true;
    });
    return changed;
}

bool LoadMailInTray() {
    bool changed = false;
    attempt("LoadMailInTray:", [&] { changed = takeFound(received()); });
    return changed;
}

bool SearchWorkflowDocs(const QString& mode) {
    bool changed = false;
    attempt("SearchWorkflowDocs:",
            [&] { changed = takeFound(inWorkflow(mode == "IN" ? "WAITING" : "SUBMIT")); });
    return changed;
}
