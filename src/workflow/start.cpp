#include "workflow/start.h"

#include <algorithm>

#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/doc_key.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "register/doc_key_list.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "register/read.h"
#include "workflow/lists.h"
#include "workflow/signed_by.h"
#include "workflow/store.h"

namespace {

QString listOf(const DocKey& key) {
    DocKeyList list;
    if (!list.add(key)) throw Failure('"' + key.DWGNO + "\" can't be attached to a workflow document");
    return list.text();
}

/// Gives the note its number and one entry for each state of its path, and stores it.
QString start(WorkflowDocRecord doc, const QString& prefix) {
    const QList<WorkflowStateRecord> states = vmReadWorkFlowPath(doc.WorkPath);
    if (states.isEmpty()) {
        // A project may name a workflow that isn't there.
        const QString path = doc.WorkPath.trimmed().isEmpty() ? "of \"" + doc.Workflow + '"' : doc.WorkPath;
        ask::message("The workflow path " + path + "\nhas no states. It is invalid", ask::Icon::Exclamation);
        return {};
    }
    const bool forIssue = doc.is(workflow::issueNote);
    if (!forIssue) doc.Waiting = doc.SubMit;
    doc.WorkflowState = states.first().StateName;
    doc.DateSubMit = doc.LastAction = clocks::now();

    const BorrowedTable notes("WORKFLOWDOCS", "CRVDB");
    database::Transaction whole(*notes);
    doc.DocId = nextNoteNumber(doc.Type, prefix);
    WorkflowNote note{doc, {}};
    for (const WorkflowStateRecord& state : states) {
        // Entries are told apart by their positions: one of the two signatures would be lost.
        if (!note.entries.isEmpty() && note.entries.last().Position == state.StatePos)
            throw Failure("The workflow path " + doc.WorkPath + " has two states at one position");
        const bool bySubmitter = note.entries.isEmpty() || (forIssue && state.StateSignGroup.isEmpty());
        note.entries.append({.DocId = doc.DocId,
                             .SignBy = bySubmitter ? doc.SubMit : state.StateSignGroup,
                             .Position = state.StatePos,
                             .SignDate = values::unsetDate(),
                             .Signed = forIssue ? workflow::pending : QString("False"),
                             .StateName = state.StateName});
    }
    saveNote(note);
    whole.commit();
    return doc.DocId;
}

}  // namespace

StartedNote subCreateWorkFlowDoc(const DocRecord& document, const QString& comment, const QString& prefix) {
    WorkflowDocRecord doc{.Workflow = fnGetDocWorkFlowName(document)};
    if (doc.Workflow.isEmpty()) return {};
    const WorkflowDefinition definition = ReadWorkFlowDef(doc.Workflow).value_or(WorkflowDefinition());
    doc.Document = listOf(GetDocKey(document));
    doc.SubMit = fnSafeTrim(glb_strUserName);
    if (doc.SubMit.isEmpty()) doc.SubMit = fnSafeTrim(document.DRAWNBY);

    if (statusOf(document) == Status::Issued) {
        doc.Type = workflow::changeRequest;
        doc.WorkPath = definition.Postpath;
        doc.ComApply = comment;
    } else {
        doc.Type = workflow::issueNote;
        doc.WorkPath = definition.Prepath;
        if (const auto change = FindDocEcnWorkflow(document)) {
            doc.LinkDoc = change->DocId;
            doc.ComApply = change->ComApply;
        }
    }
    return {true, start(doc, prefix)};
}

QString raiseChangeRequest(const std::optional<DocKey>& document, const QString& description) {
    return start({.Workflow = "Change Request",
                  .WorkPath = fnSafeTrim(glb_ServerSettings.ChangeRequestWorkPath),
                  .Type = workflow::changeRequest,
                  .ComApply = description,
                  .Document = document ? listOf(*document) : QString(),
                  .SubMit = fnSafeTrim(glb_strUserName)},
                 {});
}

ActiveWorkflow ReturnActiveWorkFlow(const DocRecord& document, const QString& type) {
    QList<WorkflowDocRecord> notes = workflow::notesThatCount(document);
    notes.removeIf([&](const WorkflowDocRecord& note) { return !note.is(type); });
    for (const WorkflowDocRecord& note : std::as_const(notes))
        if (!note.Complete) return {true, note};
    const auto newest = std::max_element(notes.cbegin(), notes.cend(), submittedBefore);
    if (newest != notes.cend() && !newest->Rejected) return {true, *newest};

    const StartedNote started = subCreateWorkFlowDoc(document);
    return {started.hasWorkflow, vmReadWorkFlowDoc(started.DocId)};
}
