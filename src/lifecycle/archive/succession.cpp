#include "lifecycle/archive/succession.h"

#include "config/state.h"
#include "foundation/provided.h"
#include "foundation/read_together.h"
#include "foundation/user.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/gates.h"
#include "lifecycle/joint_transaction.h"
#include "parts/lists.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "register/distribution.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/read.h"
#include "register/references.h"
#include "register/revisions.h"
#include "register/trustees.h"
#include "startup/state.h"

namespace {

/// In the document's own register.
TableQuestion about(const DocKey& document, const QString& table, const QString& prefix = {}) {
    return {table,
            registerKey(document.DBSOURCE),
            {},
            QString("[%1DWGNO] = ? AND [%1SHEETNO] = ?").arg(prefix),
            {document.DWGNO, document.SHEETNO}};
}

void takeOverReferences(const DocKey& from, const DocKey& to) {
    for (const DocKey& reference : ReturnRefs(from)) AddReference(to, reference);
}

}  // namespace

void addRevisionStep(const DocRecord& before, const DocRecord& after, const QString& reason,
                     const QString& changeNotes) {
    const HistoryItem step{fnSafeTrim(before.REVDESCRIPTION),
                           fnSafeTrim(after.REVDESCRIPTION),
                           values::format(clocks::now(), u"dd-mm-yyyy"),
                           glb_strUserName,
                           reason,
                           changeNotes};
    require(AddHistoryItem(GetDocKey(after), step), "The history could not be written");
}

void beginRevision(const DocRecord& before, const DocRecord& made, const QString& reason,
                   const QString& changeNotes) {
    const DocKey from = GetDocKey(before), to = GetDocKey(made);
    require(HistDupe(from, to), "The history could not be copied");
    if (!reason.isEmpty()) addRevisionStep(before, made, reason, changeNotes);
    // Most documents have few of them.
    enum { Trustees, TreeGroups, References };
    const QList<bool> has =
        rowsAreThere({about(from, "SECURITYTBL"), about(from, "TREEGROUP"), about(from, "REFERENCE")});
    if (has[Trustees]) takeOverTrustees(from, to);
    if (has[TreeGroups]) CopyTreeGroups(from, to);
    if (has[References]) takeOverReferences(from, to);
    if (glb_ServerSettings.PartsEnabled)
        require(CopyPartsListToNewRev(from, to), "The parts list could not be copied");
}

void goOnFromArchived(const DocRecord& before, const DocRecord& made) {
    if (isInRegister(before, u"MAIN") || !isInRegister(made, u"MAIN")) return;
    const DocKey to = GetDocKey(made);
    // One that was moved there alone has left them in the main register.
    for (const QString source : {"ARCH", "MAIN"}) {
        const DocKey from{fnSafeTrim(before.DWGNO), fnSafeTrim(before.SHEETNO), source};
        require(HistDupe(from, to), "The history could not be copied");
        takeOverReferences(from, to);
    }
}

void comeInForce(const DocRecord& before, const DocRecord& next, Recipients recipients) {
    const DocKey from = GetDocKey(before), to = GetDocKey(next);
    // An archived document stays in the folders of the main register. One that was moved there alone has left
    // all else there, too.
    const DocKey filed{from.DWGNO, from.SHEETNO, "MAIN"};
    QList<DocKey> places{from};
    if (!isInRegister(before, u"MAIN")) places += filed;
    QList<TableQuestion> asked{about(filed, "FOLDERTBL", "C"), about(to, "DISTRIBUTION")};
    for (const DocKey& place : std::as_const(places))
        asked += {about(place, "FOLDERTBL", "F"), about(place, "TREEGROUP"), about(place, "DISTRIBUTION")};
    const QList<bool> has = rowsAreThere(asked);
    bool hasRecipients = has[1];
    for (qsizetype at = 0, of = 2; at < places.size(); ++at, of += 3) {
        if (has[of])
            require(DupeFolder(places[at], to, fnSafeTrim(next.PROJECT)),
                    "What it holds could not be copied");
        if (has[of + 1]) CopyTreeGroups(places[at], to);
        hasRecipients |= has[of + 2];
    }
    if (has[0]) {
        replaceInFolders(from, to);
        if (auto* publishing = provided<Publishing>(); publishing && glb_blnTesser)
            publishing->staysOffWebSite(from, to);
    }
    if (recipients == Recipients::HandedOn && hasRecipients)
        require(DistDupe(from, to), "The distribution could not be handed on");
    // A draft has none of that, and only the archive may have what was in force before it.
    if (isInRegister(before, u"MAIN") && !isIssued(before)) succeedArchived(next, recipients);
}

void succeedArchived(const DocRecord& next, Recipients recipients) {
    if (const auto last = isIssued(next) ? lastInForce(next) : std::nullopt)
        comeInForce(*last, next, recipients);
}

void recipientsWaitAgain(const DocRecord& document) {
    require(DistDupe(GetDocKey(document), GetDocKey(document)),
            "Those who were sent it before could not be noted");
}
