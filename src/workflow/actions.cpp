#include "workflow/actions.h"

#include <list>

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/issue/issue.h"
#include "platform/clock/clock.h"
#include "register/change.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"
#include "startup/user_directory.h"
#include "startup/user_groups.h"
#include "workflow/attachments.h"
#include "workflow/lists.h"
#include "workflow/store.h"

namespace workflow {

namespace {

void subSetAttachedDocStatus(const QString& status, const WorkflowDocRecord& doc) {
    for (const DocKey& key : DocKeyList::parse(doc.Document)) {
        if (!namesRegister(key.DBSOURCE)) continue;
        const auto read = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (!read || isBeyondIssue(*read) || values::same(fnSafeTrim(read->ISSUE), status)) continue;
        // Somebody may have begun just now, and couldn't check his work in.
        if (status == u"IN-WORKFLOW" && isInUse(*read)) throw Failure(inUseText(*read));
        DocRecord wanted = *read;
        // A later revision must still replace its predecessor when it is issued in the end.
        wanted.ISSUE =
            status == u"REJECTED" && previousVersionOf(*read) ? QString("RELEASED_FOR_CHANGE") : status;
        if (const ChangeResult result = changeDocument(*read, wanted); !result) throw Failure(result.error);
    }
}

/// Why an issue note can't be signed now: what is signed is issued, so nobody may be working on it.
QString objectionToSigning(const WorkflowDocRecord& doc) {
    if (!doc.is(issueNote)) return {};
    for (const DocKey& key : DocKeyList::parse(doc.Document))
        if (const auto document = readAttached(key); document && !isBeyondIssue(*document))
            if (const QString why = objectionTo(Operation::Sign, *document); !why.isEmpty()) return why;
    return {};
}

bool isSignedIssueNote(const WorkflowDocRecord& doc) {
    return doc.is(issueNote) && !doc.Rejected &&
           std::ranges::any_of(vmReadWorkFlowEntries(doc.DocId), &WorkflowEntryRecord::isSigned);
}

/// Nobody may edit a document that is in a workflow, nor change its status, so it must not stay there when
/// its note has gone. What it was before isn't on record.
void unlockAttached(const WorkflowDocRecord& deleted) {
    for (const DocKey& key : DocKeyList::parse(deleted.Document)) {
        if (!namesRegister(key.DBSOURCE)) continue;
        const auto read = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (!read || fnSafeTrim(read->ISSUE) != u"IN-WORKFLOW" ||
            std::ranges::any_of(GetDocWorkFlowDocs(key), isSignedIssueNote))
            continue;
        DocRecord wanted = *read;
        wanted.ISSUE = previousVersionOf(*read) ? "RELEASED_FOR_CHANGE" : "REGISTERED";
        if (const ChangeResult result = changeDocument(*read, wanted); !result) throw Failure(result.error);
    }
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
        for (const DocKey& key : DocKeyList::parse(shown.doc.Document))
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
        if (result.has(Effect::MarkInWorkflow)) subSetAttachedDocStatus("IN-WORKFLOW", result.note.doc);
        if (result.has(Effect::MarkRejected)) subSetAttachedDocStatus("REJECTED", result.note.doc);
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

Stored SignOff(const WorkflowNote& shown, int entry, const QString& comment, Acting acting) {
    const bool allowed = mayAct(shown, entry, acting);
    if (allowed && refused(objectionToSigning(shown.doc))) return {};
    return apply("SignOff", shown, allowed, [&] {
        return signedOff(shown, entry, signature(comment, acting),
                         stateOf(shown.entries[entry], vmReadWorkFlowPath(shown.doc.WorkPath)),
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
    return apply("vmSaveWorkFlowDoc", shown, currentEntry(shown) && shown.doc.ComApply.isEmpty(),
                 [&] { return withReason(shown, reason); });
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
        const bool locks = isSignedIssueNote(shown.doc);
        DeleteWorkFlowDoc(shown.doc.DocId);
        if (locks) unlockAttached(shown.doc);
    });
}

bool isBeyondIssue(const DocRecord& document) {
    return isIssued(document) || statusOf(document) == Status::Archived || isInRegister(document, u"ARCH");
}

}  // namespace workflow
