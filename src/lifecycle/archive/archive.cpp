#include "lifecycle/archive/archive.h"

#include "config/state.h"
#include "docfiles/document_moves.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/archive/unfinished_moves.h"
#include "lifecycle/gates.h"
#include "lifecycle/joint_transaction.h"
#include "parts/catalogue.h"
#include "parts/document_part.h"
#include "parts/lists.h"
#include "register/desk_list.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/operations.h"

namespace {

const QString heading = QStringLiteral("Unable to archive the document\r\n");

/// Gives the number of its tree groups that the archive had already.
int moveRelations(const DocKey& key) {
    const auto& [number, sheet, source] = key;
    // Most documents have few of them.
    enum { Folder, DevHistory, History, Distribution, TreeGroup, References };
    QList<TableQuestion> tables = {
        {"FOLDERTBL", "MAIN", {}, "[FDWGNO] = ? AND [FSHEETNO] = ?", {number, sheet}}};
    for (const char* name : {"DEVHISTORY", "HISTORY", "DISTRIBUTION", "TREEGROUP", "REFERENCE"})
        tables.append({name, "MAIN", {}, "[DWGNO] = ? AND [SHEETNO] = ?", {number, sheet}});
    const QList<bool> has = rowsAreThere(tables);
    require((!has[Folder] || ArchiveFolder(number, sheet)) &&
                (!has[DevHistory] || DevHistArch(number, sheet)) &&
                (!has[History] || HistArch(number, sheet)) &&
                (!glb_ServerSettings.PartsEnabled || ArchivePartsList(number, sheet)),
            "Its history, folder or parts list could not be moved");
    const DocKey archived{number, sheet, "ARCH"};
    if (has[Distribution]) rowsFollow("DISTRIBUTION", {}, key, archived);
    if (has[References]) rowsFollow("REFERENCE", {}, key, archived);
    return has[TreeGroup] ? ArchiveTreeGroup(number, sheet) : 0;
}

/// What a person should know once a document has been archived.
struct Remains {
    int groups = 0;  ///< of the tree, in which the archived document was already
    bool partsList = false;
};

/// Gives the archived record.
DocRecord moveRows(const DocRecord& document, const Archiving& how, const QString& base, Remains& remains) {
    const auto revisions = lockRevisions(document);
    JointTransaction whole(
        {.before = {"ARCH", "SCAN"}, .after = how.relations ? partsDatabase() : QStringList()});
    DocRecord current =
        require(changeDocument(document, document, {"USE", "ISSUE", "FILEDESC", "EXT", "ACTIVEWFID"}));
    const QString there = discardUnfinishedMove(current);
    DocRecord archived = asArchived(current, there.isEmpty() ? base : there);
    archived.NOTES = fnSafeTrim(current.NOTES) + how.addedNote;
    require(fnSaveDoc(archived, SaveMode::New));
    if (how.together) how.together();
    const QString change = objectionOfItsChange(current);  // somebody may have made one just now
    require(change.isEmpty(), change);
    if (how.relations) remains.groups = moveRelations(GetDocKey(current));
    linksFollowToArchive(GetDocKey(current).DWGNO, GetDocKey(current).SHEETNO);
    require(fnSaveDoc(current, SaveMode::Delete));
    remains.partsList = !whole.commit();
    return archived;
}

/// Somebody may archive by hand what another revision has replaced already.
DocKey successorOf(const DocRecord& document, const Archiving& how) {
    if (!how.successor.DWGNO.isEmpty()) return how.successor;
    const auto inForce = otherInForce(document);
    return inForce ? GetDocKey(*inForce) : DocKey();
}

}  // namespace

bool archiveDocument(DocRecord& document, const Archiving& how) {
    bool done = false;
    DocKey successor;
    Remains remains;
    takeBackUnfinishedMoves();
    const auto work = [&] {
        require(isInRegister(document, u"MAIN"), sheetName(document) + " is not in the main register");
        require(!isInUse(document), inUseText(document));
        const QString name = how.fileName.isEmpty() ? storedFileName(document) : how.fileName;
        done = ArchiveDocumentRec(document, name, [&](DocRecord& archived) {
            const auto move = [&] { archived = moveRows(document, how, archived.FILEDESC, remains); };
            successor = successorOf(document, how);
            return movedOrTakenBack(GetDocKey(document), successor,
                                    [&] { return attempt(heading, move, ask::Icon::Exclamation); });
        });
    };
    attempt(heading, work, ask::Icon::Exclamation);
    if (done && !successor.DWGNO.isEmpty()) requestsFollow(GetDocKey(document), successor);
    if (done && remains.partsList)
        ask::message("The parts list of " + sheetName(document) +
                         " could not be moved to the archive with it. Please look whether the revision that "
                         "replaces it has one.",
                     ask::Icon::Exclamation);
    if (const DocKey key = GetDocKey(document); done && remains.groups > 0)
        ask::message("Drawing" + key.DWGNO + " sht. " + key.SHEETNO + " already in node",
                     ask::Icon::Exclamation);
    return done;
}

bool ArchiveDocumentFull(DocRecord& document, Operation request) {
    if (isInRegister(document, u"ARCH")) return false;
    const DocKey key = GetDocKey(document);
    if (!archiveDocument(document, {.together = rightKept(request, document)})) return false;
    if (glb_ServerSettings.PartsEnabled && glb_ServerSettings.MapDwgToPartno)
        attempt("ArchivePart:", [&] {
            if (!isPartOfOtherSheets(key)) (void)ArchivePart(key.DWGNO);  // many drawings have no part
        });
    if (glb_IntCurrentDesktop < recentTray) RefreshDesktopRow(document);
    return true;
}

QString noteOnMissingFile(const DocRecord& document) {
    if (!isFileMissing(document)) return {};
    return sheetName(document) + " was archived without its file, which could not be found";
}
