#include "lifecycle/create/predecessor.h"

#include "config/condition.h"
#include "config/state.h"
#include "docfiles/application_papers.h"
#include "docfiles/document_moves.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/archive/succession.h"
#include "lifecycle/gates.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "parts/side_files.h"
#include "platform/ask/ask.h"
#include "register/add_to_desk.h"
#include "register/change.h"
#include "register/desk_list.h"
#include "register/document_state.h"
#include "register/history.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/trustees.h"
#include "startup/operations.h"

namespace {

using Fate = Predecessor::Fate;

QString named(const DocRecord& document) {
    return "Document " + sheetName(document);
}

bool awaitsSignatures(const DocRecord& document) {
    // Until its first signature an issue note leaves the status as it is. A rejected one waits for a new
    // file.
    auto* workflows = glb_ServerSettings.WORKFLOW && statusOf(document) != Status::Rejected
                          ? provided<WorkflowGates>()
                          : nullptr;
    return workflows &&
           std::ranges::any_of(workflows->notesOf(document), [](const WorkflowGates::Note& note) {
               return note.Type == u"ISN" && !note.Complete;
           });
}

bool archive(DocRecord document, const DocRecord& registered, const std::function<void()>& add) {
    const DocKey key = GetDocKey(document);
    if (!archiveDocument(document, {.together = add, .successor = GetDocKey(registered)})) return false;
    attempt("Import:", [&] {
        replaceOnDesk(key, registered);
        RemoveDeskGridRow(key);
    });
    if (const QString note = noteOnMissingFile(document); !note.isEmpty())
        ask::message(note, ask::Icon::Exclamation);
    return true;
}

bool waitForChange(const DocRecord& document, const DocRecord& registered, const std::function<void()>& add) {
    DocRecord waiting = document;
    // One that was never issued isn't in force, and keeps its status.
    if (statusOf(document) == Status::Issued) waiting.ISSUE = "ISSUED_";
    const auto store = [&] {
        const auto revisions = lockRevisions(document);
        JointTransaction whole({.before = partsDatabase(), .made = GetDocKey(registered)});
        waiting = require(changeDocument(document, waiting, {"ISSUE", "USE"}));
        add();
        whole.commit();
    };
    if (!attempt("Import:", store)) return false;
    attempt("Import:", [&] { RefreshDesktopRow(waiting); });
    return true;
}

/// Its number is free again, as after a change that somebody deletes.
bool recycle(const DocRecord& change, const DocRecord& registered, const std::function<void()>& add) {
    // Opened beforehand: a database that can't be opened says so in a box.
    std::list<BorrowedTable> opened;
    for (const QString& parts : partsDatabase()) opened.emplace_back("PARTSLISTBL", parts);
    if (!SendToRecycle(change, add)) return false;
    attempt("Import:", [&] { itemsFollow(GetDocKey(change), GetDocKey(registered)); });
    return true;
}

bool isRevisionOf(const Original& original) {
    return !original.document.DWGNO.isEmpty() && !original.makerJoins;
}

void goOnFromArchivedList(const DocRecord& archived, const DocRecord& made) {
    if (!glb_ServerSettings.PartsEnabled || !isInRegister(made, u"MAIN")) return;
    // One that was moved there alone has left its list in the parts database.
    for (const QString source : {"ARCH", "MAIN"})
        require(CopyPartsListToNewRev({fnSafeTrim(archived.DWGNO), fnSafeTrim(archived.SHEETNO), source},
                                      GetDocKey(made)),
                "The parts list could not be copied");
    if (bringsPartsList(made, archived)) ClearSheetPartsList(GetDocKey(made));
}

/// Such as P1 for P2, when C1 comes.
QList<DocRecord> draftsBefore(const DocRecord& draft) {
    QList<DocRecord> drafts;
    auto next = previousVersionOf(draft);
    while (next && !isIssued(*next) && !awaitsSignatures(*next) &&
           std::ranges::none_of(drafts, [&](const auto& one) { return one.DWGNO == next->DWGNO; })) {
        drafts += *next;
        next = previousVersionOf(*next);
    }
    return drafts;
}

}  // namespace

DocKey protectedSheetOf(const DocRecord& made) {
    const QString drawing = withoutLegend(fnSafeTrim(made.DWGNO), made.REVDESCRIPTION);
    if (drawing.isEmpty()) return {};
    const Condition begins = columnBeginsWith("DWGNO", drawing);
    QList<DocKey> sheets;
    {
        const BorrowedTable trustees("SECURITYTBL", "CRVDB");
        auto row = trustees->read("SELECT DISTINCT [DWGNO],[SHEETNO] FROM " + trustees.quoted() + " WHERE " +
                                      begins.text + " ORDER BY [DWGNO] DESC,[SHEETNO]",
                                  begins.values);
        while (row.next()) sheets.append({row.text(0).trimmed(), row.text(1).trimmed(), "MAIN"});
    }
    const auto isOfDrawing = [&](const std::optional<DocRecord>& one) {
        return one && values::same(withoutLegend(fnSafeTrim(one->DWGNO), one->REVDESCRIPTION), drawing);
    };
    const auto found = sheets.isEmpty() ? QList<std::optional<DocRecord>>() : findDocuments(sheets);
    const auto sheet = std::ranges::find_if(found, isOfDrawing);
    return sheet == found.end() ? DocKey() : GetDocKey(**sheet);
}

void takeOverTrustees(const Original& original, const DocRecord& made) {
    if (original.document.DWGNO.isEmpty()) return;
    const DocKey& other = original.protectedSheet;
    takeOverTrustees(other.DWGNO.isEmpty() ? original.document : other, GetDocKey(made),
                     original.makerJoins ? glb_strUserName.trimmed() : QString());
}

void takeOverFromApplication(const DocKey& folder, const DocRecord& made) {
    if (folder.DWGNO.isEmpty()) return;
    const auto application = findDocument(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE);
    if (application && !(submissionIdOf(*application) + backOfficeIdOf(*application)).isEmpty())
        takeOverTrustees({.document = folder, .makerJoins = true}, made);
}

QStringList databasesToSucceed(const Original& original) {
    return isRevisionOf(original) ? partsDatabase() : QStringList();
}

void succeedArchived(const Original& original, const DocRecord& made) {
    if (!isRevisionOf(original)) return;
    auto before = lastInForce(made);
    // The number of an old document may not tell that.
    if (!before) before = findDocument(original.document.DWGNO, original.document.SHEETNO, "ARCH");
    if (!before) return;
    goOnFromArchivedList(*before, made);
    goOnFromArchived(*before, made);
    if (isIssued(made)) comeInForce(*before, made);
}

void awaitChange(const DocRecord& change) {
    if (!isUnderChange(change) || fnSafeTrim(change.TMPOS).isEmpty()) return;
    const auto inForce = previousVersionOf(change);
    require(inForce.has_value(), change.TMPOS + ", which it is to replace, isn't there any more");
    if (statusOf(*inForce) != Status::Issued) return;
    DocRecord waiting = *inForce;
    waiting.ISSUE = "ISSUED_";
    require(changeDocument(*inForce, waiting));
}

std::optional<DocRecord> revisionBefore(const std::optional<Predecessor>& predecessor,
                                        const Original& original) {
    if (predecessor) return predecessor->document;
    if (!isRevisionOf(original)) return {};
    return findDocument(original.document.DWGNO, original.document.SHEETNO, original.document.DBSOURCE);
}

bool followsDrafts(const DocRecord& incoming, const std::optional<DocRecord>& changed) {
    // They may have begun as a change to one in force.
    return statusOf(incoming) == Status::Issued && changed && !isIssued(*changed) && !otherInForce(*changed);
}

Operation operationFor(Fate fate) {
    return fate == Fate::Relieved || fate == Fate::ArchivedWithDrafts ? Operation::ReplaceFile
                                                                      : Operation::Supersede;
}

bool mayBeSuperseded(const DocRecord& document, Operation operation) {
    return !refused(objectionTo(operation, document)) &&
           !refused(awaitsSignatures(document) ? sheetName(document) + " is in a workflow" : "");
}

bool isStillReady(const Predecessor& predecessor) {
    const DocRecord& then = predecessor.document;
    const auto now = findDocument(then.DWGNO, then.SHEETNO, "MAIN");
    if (now && refused(objectionToAnother(then, *now))) return false;
    if (now && !mayBeSuperseded(*now, operationFor(predecessor.fate))) return false;
    if (now && now->ISSUE == then.ISSUE && now->DWGFILE == then.DWGFILE &&
        markOfFile(*now) == predecessor.seen)
        return true;
    ask::message(named(then) + " has been changed meanwhile.\r\nAbort, and begin the import again.",
                 ask::Icon::Exclamation);
    return false;
}

QString whyItWaits(const DocRecord& registered, const DocKey& predecessor) {
    const auto inForce = otherInForce(registered);
    if (inForce && GetDocKey(*inForce) != predecessor)
        return sheetName(*inForce) + " is in force. " + sheetName(registered) +
               " replaces it once you issue it";
    return objectionOfRevisions(Operation::TakeIssued, registered);
}

bool waitsForItsIssue(const DocRecord& registered, const DocKey& predecessor) {
    const QString why = whyItWaits(registered, predecessor);
    if (!why.isEmpty()) ask::message(why + ".\r\nFor now it is a draft.", ask::Icon::Information);
    return !why.isEmpty();
}

void requirePlaceInForce(const DocRecord& registered, const DocKey& predecessor) {
    if (!isIssued(registered)) return;
    const QString why = whyItWaits(registered, predecessor);
    require(why.isEmpty(), why);
}

Replacing replacingBy(const DocRecord& incoming, const DocRecord& target) {
    const QString status = fnSafeTrim(incoming.ISSUE);
    if (!isIssued(incoming)) return {.takesStatus = !status.isEmpty() && !isUnderChange(target)};
    const auto inForce = replacedByIssue(target);
    if (inForce && !values::same(fnSafeTrim(incoming.REVDESCRIPTION), fnSafeTrim(target.REVDESCRIPTION)))
        return {false, {}, sheetName(incoming) + " is another revision"};
    // Where nothing gives way, whoever may replace the file may let it come in force.
    for (const Objection& against : objectionsTo(Operation::TakeIssued, target))
        if (inForce || against.kind == Objection::OtherRevision) return {false, {}, against.text};
    return {true, inForce};
}

std::optional<DocRecord> bringInForce(const DocRecord& inForce, const DocRecord& draft, DocRecord issued) {
    const auto store = [&] {
        requirePlaceInForce(issued, GetDocKey(inForce));
        issued.ISSUE = statusInForce(issued);  // a change to it may have come or gone just now
        issued = require(changeDocument(draft, issued, {"ISSUE", "USE", "ONLINE", "TMPOS"}));
        require(addIssueStep(issued, fnSafeTrim(inForce.REVDESCRIPTION)), "The history could not be written");
        comeInForce(inForce, issued);
    };
    return archive(inForce, issued, store) ? std::optional(issued) : std::nullopt;
}

bool handOver(const Predecessor& predecessor, const DocRecord& successor, const std::function<void()>& add) {
    const DocRecord& old = predecessor.document;
    const bool hasNewParts = bringsPartsList(successor, old);
    const QList<DocRecord> drafts =
        predecessor.fate == Fate::ArchivedWithDrafts ? draftsBefore(old) : QList<DocRecord>();
    const auto addWithRelations = [&] {
        requirePlaceInForce(successor, GetDocKey(old));
        add();
        beginRevision(old, successor, predecessor.reason);
        // The old parts would pass for those of the new drawing, and stay beside them.
        if (hasNewParts) ClearSheetPartsList(GetDocKey(successor));
        for (const DocRecord& draft : drafts) comeInForce(draft, successor);
        if (predecessor.fate == Fate::UnderChange) return;
        comeInForce(old, successor);
    };
    switch (predecessor.fate) {
        case Fate::Archived:
        case Fate::ArchivedWithDrafts:
            if (!archive(old, successor, addWithRelations)) return false;
            for (const DocRecord& draft : drafts) (void)archive(draft, successor, {});
            return true;
        case Fate::Relieved:
            return recycle(old, successor, addWithRelations);
        case Fate::UnderChange:
            break;
    }
    return waitForChange(old, successor, addWithRelations);
}
