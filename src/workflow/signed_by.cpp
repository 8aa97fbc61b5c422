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

bool isSigned(const WorkflowDocRecord& note) {
    return std::ranges::any_of(vmReadWorkFlowEntries(note.DocId), &WorkflowEntryRecord::isSigned);
}

QList<WorkflowDocRecord> notesThatCount(const DocRecord& document) {
    QList<WorkflowDocRecord> notes = GetDocWorkFlowDocs(GetDocKey(document));
    const auto forIssue = [](const WorkflowDocRecord& note) { return note.is(issueNote); };
    if (isBeyondIssue(document) || std::ranges::none_of(notes, forIssue)) return notes;
    const auto path = issuePathOf(document);
    const bool inWorkflow = statusOf(document) == Status::InWorkflow;
    notes.removeIf([&](const WorkflowDocRecord& note) {
        return forIssue(note) &&
               (!runsOn(note, path) || (!inWorkflow && !note.Rejected && (note.Complete || isSigned(note))));
    });
    return notes;
}

bool isBeyondIssue(const DocRecord& document) {
    return isIssued(document) || statusOf(document) == Status::Archived || isInRegister(document, u"ARCH");
}

}  // namespace workflow
