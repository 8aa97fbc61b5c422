#include "workflow/signed_by.h"

#include <algorithm>

#include "foundation/text.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "register/read.h"
#include "workflow/lists.h"
#include "workflow/store.h"

namespace workflow {

std::optional<QString> issuePathOf(const DocRecord& document) {
    const QString workflow = fnGetDocWorkFlowName(document);
    if (workflow.isEmpty()) return {};
    return ReadWorkFlowDef(workflow).value_or(WorkflowDefinition()).Prepath;
}

bool runsOn(const WorkflowDocRecord& note, const std::optional<QString>& path) {
    return !path || (!path->isEmpty() && values::same(note.WorkPath, *path));
}

QString objectionToPath(const WorkflowDocRecord& note, const DocRecord& document) {
    const auto path = issuePathOf(document);
    return runsOn(note, path) ? QString()
                              : "Its path of signatures is \"" + *path + "\", and that of " + note.DocId +
                                    " is \"" + note.WorkPath + '"';
}

QString objectionToResult(const WorkflowDocRecord& note, const DocRecord& document) {
    const QString path = objectionToPath(note, document);
    if (!path.isEmpty() || statusOf(document) == Status::InWorkflow) return path;
    return "It is no longer the document that was signed";
}

namespace {

/// When its first signature was given; nothing before that.
std::optional<QDateTime> signedSince(const WorkflowDocRecord& note) {
    const QList<WorkflowEntryRecord> entries = vmReadWorkFlowEntries(note.DocId);
    if (entries.isEmpty() && note.Complete) return note.DateSubMit;
    std::optional<QDateTime> first;
    for (const WorkflowEntryRecord& entry : entries)
        if (entry.isSigned() && (!first || entry.SignDate < *first)) first = entry.SignDate;
    return first;
}

/// Of the document's notes, without one of them. Without a number when there is none.
WorkflowDocRecord holderAmong(const QList<WorkflowDocRecord>& notes, const DocRecord& document,
                              const QString& docId = {}) {
    WorkflowDocRecord holder;
    if (statusOf(document) != Status::InWorkflow) return holder;
    QDateTime since;
    for (const WorkflowDocRecord& note : notes) {
        // By the clock of another time zone it may seem to have been signed after its successor.
        const bool isSucceeded =
            note.Rejected && note.Complete && !note.LinkDoc.isEmpty() &&
            std::ranges::any_of(notes, [&](const auto& other) { return other.DocId == note.LinkDoc; });
        if (isSucceeded) continue;
        const auto when = note.is(issueNote) && note.DocId != docId ? signedSince(note) : std::nullopt;
        if (!when) continue;
        const bool earlier = *when == since ? submittedBefore(note, holder) : *when < since;
        if (!holder.DocId.isEmpty() && earlier) continue;
        holder = note;
        since = *when;
    }
    return holder;
}

}  // namespace

QString holderOf(const DocRecord& document) {
    return holderAmong(GetDocWorkFlowDocs(GetDocKey(document)), document).DocId;
}

QString objectionToSecondNote(const WorkflowDocRecord& note, const DocRecord& document) {
    const WorkflowDocRecord other =
        holderAmong(GetDocWorkFlowDocs(GetDocKey(document)), document, note.DocId);
    if (other.DocId.isEmpty() || other.Rejected || !runsOn(other, issuePathOf(document))) return {};
    return sheetName(document) + (other.Complete ? " has been approved on " : " is being signed on ") +
           other.DocId;
}

QString objectionToNewPath(const DocRecord& document, const DocRecord& wanted) {
    if (isBeyondIssue(document)) return {};
    const auto path = issuePathOf(document), next = issuePathOf(wanted);
    if (!path || path->isEmpty() || (next && values::same(*path, *next))) return {};
    for (const WorkflowDocRecord& note : notesThatCount(document))
        if (note.is(issueNote) && !(note.Rejected && note.Complete))
            return sheetName(document) + " is to be signed on " + note.DocId + ", on the path \"" + *path +
                   "\". With these properties " +
                   (next ? "its path would be \"" + *next + '"' : QString("nobody would have to sign it")) +
                   ".\r\nDelete that note first, or let it be rejected and mark it complete.";
    return {};
}

QList<WorkflowDocRecord> notesThatCount(const DocRecord& document) {
    QList<WorkflowDocRecord> notes = GetDocWorkFlowDocs(GetDocKey(document));
    const auto forIssue = [](const WorkflowDocRecord& note) { return note.is(issueNote); };
    if (isBeyondIssue(document) || std::ranges::none_of(notes, forIssue)) return notes;
    const auto path = issuePathOf(document);
    const QString holder = holderAmong(notes, document).DocId;
    const auto holds = [&](const WorkflowDocRecord& note) {
        return note.DocId == holder && runsOn(note, path);
    };
    const bool isHeld = std::ranges::any_of(notes, holds);
    notes.removeIf([&](const WorkflowDocRecord& note) {
        if (!forIssue(note) || holds(note)) return false;
        return isHeld || !runsOn(note, path) || (!note.Rejected && signedSince(note));
    });
    return notes;
}

bool isBeyondIssue(const DocRecord& document) {
    return isIssued(document) || statusOf(document) == Status::Archived || isInRegister(document, u"ARCH");
}

}  // namespace workflow
