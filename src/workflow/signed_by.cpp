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
    std::optional<QDateTime> first;
    for (const WorkflowEntryRecord& entry : vmReadWorkFlowEntries(note.DocId))
        if (entry.isSigned() && (!first || entry.SignDate < *first)) first = entry.SignDate;
    return first || !note.Complete ? first : note.DateSubMit;
}

}  // namespace

QString holderOf(const DocRecord& document) {
    WorkflowDocRecord holder;
    QDateTime since;
    for (const WorkflowDocRecord& note : GetDocWorkFlowDocs(GetDocKey(document))) {
        const auto when = note.is(issueNote) ? signedSince(note) : std::nullopt;
        if (!when) continue;
        const bool earlier = *when == since ? submittedBefore(note, holder) : *when < since;
        if (!holder.DocId.isEmpty() && earlier) continue;
        holder = note;
        since = *when;
    }
    return holder.DocId;
}

QList<WorkflowDocRecord> notesThatCount(const DocRecord& document) {
    QList<WorkflowDocRecord> notes = GetDocWorkFlowDocs(GetDocKey(document));
    const auto forIssue = [](const WorkflowDocRecord& note) { return note.is(issueNote); };
    if (isBeyondIssue(document) || std::ranges::none_of(notes, forIssue)) return notes;
    const auto path = issuePathOf(document);
    const QString holder = statusOf(document) == Status::InWorkflow ? holderOf(document) : QString();
    notes.removeIf([&](const WorkflowDocRecord& note) {
        return forIssue(note) &&
               (!runsOn(note, path) || (!note.Rejected && note.DocId != holder && signedSince(note)));
    });
    return notes;
}

bool isBeyondIssue(const DocRecord& document) {
    return isIssued(document) || statusOf(document) == Status::Archived || isInRegister(document, u"ARCH");
}

}  // namespace workflow
