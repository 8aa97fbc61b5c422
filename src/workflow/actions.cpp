#include "workflow/actions.h"

#include <list>

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/issue/issue.h"
#include "platform/clock/clock.h"
#include "register/change.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"
#include "startup/user_directory.h"
#include "startup/user_groups.h"
#include "workflow/signed_by.h"
#include "workflow/store.h"

namespace workflow {

namespace {

/// Whether the first signature on an issue note puts the document into the workflow.
bool locks(const WorkflowDocRecord& note, const DocRecord& document) {
    return !isBeyondIssue(document) && runsOn(note, issuePathOf(document));
}

/// Whether a document is rejected with its note.
bool releases(const WorkflowNote& note, const DocRecord& document) {
    if (statusOf(document) != Status::InWorkflow)
        return locks(note.doc, document) &&
               std::ranges::none_of(note.entries, &WorkflowEntryRecord::isSigned);
    // Whoever has signed it on another note must not lose that. It may have got another path since, and must
    // not stay locked for good.
    const auto holder = vmReadWorkFlowDoc(holderOf(document));
    if (holder && holder->DocId == note.doc.DocId) return true;
    return !(holder && runsOn(*holder, issuePathOf(document))) && locks(note.doc, document);
}

/// Why the first signature on a note can't put the document into the workflow.
QString objectionToLocking(const WorkflowDocRecord& note, const DocRecord& document) {
    const QString other = objectionToSecondNote(note, document);
    return other.isEmpty() ? other : other + ".\r\nTake it off " + note.DocId + ", and then sign.";
}

void subSetAttachedDocStatus(const QString& status, const WorkflowNote& note) {
    const bool inWorkflow = statusOf(status) == Status::InWorkflow;
    for (const DocKey& key : ParseDocList(note.doc.Document)) {
        if (!namesRegister(key.DBSOURCE)) continue;
        const auto read = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (!read || !(inWorkflow ? locks(note.doc, *read) : releases(note, *read))) continue;
        const QString why = inWorkflow ? objectionToLocking(note.doc, *read) : QString();
        if (!why.isEmpty()) throw Failure(why);
        if (statusOf(*read) == statusOf(status)) continue;
        // Somebody may have begun just now, and couldn't check his work in, or is replacing the file.
        if (inWorkflow && isInUse(*read)) throw Failure(inUseText(*read));
        const QStringList reliedOn = inWorkflow ? QStringList{"USE"} : QStringList();
        DocRecord wanted = *read;
        // A later revision must still replace its predecessor when it is issued in the end.
        wanted.ISSUE = !inWorkflow && previousVersionOf(*read) ? QString("RELEASED_FOR_CHANGE") : status;
        if (const ChangeResult result = changeDocument(*read, wanted, reliedOn); !result)
            throw Failure(result.error);
    }
}

/// Why an issue note can't be signed now: what is signed is issued, so nobody may be working on it.
QString objectionToSigning(const WorkflowNote& note, const SeenFiles& seen) {
    if (!note.doc.is(issueNote)) return {};
    const bool isFirst = awaitsFirstSignature(note);
    for (const DocKey& key : ParseDocList(note.doc.Document)) {
        const auto document = readAttached(key);
        if (!document || !locks(note.doc, *document)) continue;
        QString why = objectionTo(Operation::Sign, *document);
        if (why.isEmpty() && isFirst) why = objectionToLocking(note.doc, *document);
        const auto mark = seen.find(DocKeyList({key}).text());
        if (why.isEmpty() && isFirst && mark != seen.end()) why = objectionToStoredSince(*document, *mark);
        if (!why.isEmpty()) return why;
    }
    return {};
}

/// The attached documents that the note keeps in the workflow.
QList<DocRecord> heldBy(const WorkflowDocRecord& note) {
    QList<DocRecord> held;
    for (const DocKey& key : ParseDocList(note.Document)) {
        if (!namesRegister(key.DBSOURCE)) continue;
        const auto read = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (read && statusOf(*read) == Status::InWorkflow && holderOf(*read) == note.DocId)
            held.append(*read);
    }
    return held;
}

/// Nobody may edit a document that is in a workflow, nor change its status, so it must not stay there when
/// its note has gone. What it was before isn't on record.
void unlock(const DocRecord& document) {
    DocRecord wanted = document;
    wanted.ISSUE = previousVersionOf(document) ? "RELEASED_FOR_CHANGE" : "REGISTERED";
    if (const ChangeResult result = changeDocument(document, wanted); !result) throw Failure(result.error);
}

/// Does the work in one transaction, if the note still is as it was shown. Tells why not.
bool whileUnchanged(const QString& routine, const WorkflowNote& shown, bool allowed,
                    const std::function<void()>& work) {
    const QString& id = shown.doc.DocId;
    if (!allowed) {
        ask::message("You may not do this to workflow document " + id + " in its present state",
                     ask::Icon::Exclamation);
        return false;
    }
    bool unchanged = false;
    const auto store = [&] {
        // Opened beforehand: a register that can't be opened says so in a box.
        std::list<BorrowedTable> registers;
        for (const DocKey& key : ParseDocList(shown.doc.Document))
            if (namesRegister(key.DBSOURCE)) registers.emplace_back("NEWMAIN", registerKey(key.DBSOURCE));

        const BorrowedTable notes("WORKFLOWDOCS", "CRVDB");
        database::Transaction whole(*notes);
        // Locks the row, so that of two people who act at once the second reads what the first has stored.
        notes->execute("UPDATE " + notes.quoted() + " SET [Type] = [Type] WHERE [DocId] = ?", {id});
        unchanged = readNote(id) == shown;
        if (!unchanged) return;
        work();
        whole.commit();
    };
    if (!attempt(routine + ':', store, ask::Icon::Exclamation)) return false;
    if (!unchanged)
        ask::message("Workflow document " + id +
                         " has been changed by somebody else meanwhile.\n\n"
                         "Your change was not saved. The document is shown as it is now.",
                     ask::Icon::Exclamation);
    return unchanged;
}

Stored apply(const QString& routine, const WorkflowNote& shown, bool allowed,
             const std::function<Transition()>& decide) {
    Transition result;
    const bool stored = whileUnchanged(routine, shown, allowed, [&] {
        result = decide();
        vmSaveWorkFlowDoc(result.note.doc);
        for (qsizetype index = 0; index < shown.entries.size(); ++index)
            if (result.note.entries[index] != shown.entries[index])
                vmSaveWorkFlowEntry(result.note.entries[index]);
        if (result.raised) saveNote(*result.raised);
        if (result.has(Effect::MarkInWorkflow)) subSetAttachedDocStatus("IN-WORKFLOW", result.note);
        if (result.has(Effect::MarkRejected)) subSetAttachedDocStatus("REJECTED", result.note);
    });
    return stored ? Stored(result) : std::nullopt;
}

Stored edit(const WorkflowNote& shown, bool allowed, const std::function<void(WorkflowDocRecord&)>& change) {
    return apply("vmSaveWorkFlowDoc", shown, allowed, [&] {
        Transition result{shown};
        change(result.note.doc);
        return result;
    });
}

Signature signature(const QString& comment, Acting acting) {
    return {fnSafeTrim(glb_strUserName), comment, acting, clocks::now()};
}

}  // namespace

Stored SignOff(const WorkflowNote& shown, int entry, const QString& comment, Acting acting,
               const SeenFiles& seen) {
    const bool allowed = mayAct(shown, entry, acting);
    if (allowed && refused(objectionToSigning(shown, seen))) return {};
    return apply("SignOff", shown, allowed, [&] {
        return signedOff(shown, entry, signature(comment, acting),
                         stateOf(shown, entry, vmReadWorkFlowPath(shown.doc.WorkPath)),
                         raisesChangeNote(shown, entry) ? nextNoteNumber(changeNote) : QString());
    });
}

Stored Reject(const WorkflowNote& shown, int entry, const QString& reason, Acting acting) {
    return apply("Reject", shown, mayAct(shown, entry, acting) && !reason.trimmed().isEmpty(),
                 [&] { return rejected(shown, entry, signature(reason, acting)); });
}

Stored Resubmit(const WorkflowNote& shown, const QString& comment) {
    return apply("Resubmit", shown, mayResubmit(shown.doc),
                 [&] { return resubmitted(shown, nextNoteNumber(shown.doc.Type), comment, clocks::now()); });
}

Stored giveReason(const WorkflowNote& shown, const QString& reason) {
    return apply("vmSaveWorkFlowDoc", shown, mayGiveReason(shown), [&] { return withReason(shown, reason); });
}

Stored markComplete(const WorkflowNote& shown) {
    return edit(shown, mayMarkComplete(shown.doc), [](WorkflowDocRecord& doc) {
        doc.Complete = true;
        doc.Waiting.clear();
    });
}

Stored subSaveAttachList(const WorkflowNote& shown, const DocKeyList& attached) {
    return edit(shown, mayChangeAttachments(shown.doc),
                [&](WorkflowDocRecord& doc) { doc.Document = attached.text(); });
}

QStringList waitingChoices(const WorkflowDocRecord& doc) {
    if (!mayChangeWaiting(doc) || !values::same(fnSafeTrim(GetNameUserType(doc.Waiting)), u"GROUP"))
        return {};
    const QStringList members = GetGroupMembers(doc.Waiting);
    return members.isEmpty() ? members : QStringList{doc.Waiting} + members;
}

Stored changeWaiting(const WorkflowNote& shown, const QString& party) {
    return edit(shown, waitingChoices(shown.doc).contains(party),
                [&](WorkflowDocRecord& doc) { doc.Waiting = party; });
}

bool deleteNote(const WorkflowNote& shown) {
    return whileUnchanged("DeleteWorkFlowDoc", shown, mayDelete(shown.doc), [&] {
        const QList<DocRecord> held = heldBy(shown.doc);
        DeleteWorkFlowDoc(shown.doc.DocId);
        for (const DocRecord& document : held) unlock(document);
    });
}

}  // namespace workflow
