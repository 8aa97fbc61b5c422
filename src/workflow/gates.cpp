#include "workflow/gates.h"

#include "platform/values/failure.h"
#include "workflow/signed_by.h"
#include "workflow/start.h"

std::optional<WorkflowGates::Hold> workflow::Gates::holdOnIssue(const DocRecord& document) {
    const ActiveWorkflow active = ReturnActiveWorkFlow(document, issueNote);
    if (!active.found || active.approved()) return {};
    if (!active.note) throw Failure("The document can't be issued until its workflow can be started");
    return Hold{active.note->DocId, active.note->Waiting};
}

QList<WorkflowGates::Note> workflow::Gates::notesOf(const DocRecord& document) {
    QList<Note> notes;
    for (const WorkflowDocRecord& doc : notesThatCount(document))
        notes.append({doc.DocId, doc.Type, doc.Complete, doc.ComApply, doc.Waiting});
    return notes;
}

QString workflow::Gates::objectionToNewPath(const DocRecord& document, const DocRecord& wanted) {
    return workflow::objectionToNewPath(document, wanted);
}
