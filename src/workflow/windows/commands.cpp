#include "workflow/windows/commands.h"

#include <algorithm>

#include "config/state.h"
#include "desktop/windows/folfound.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "foundation/windows/frm_question.h"
#include "workflow/start.h"
#include "workflow/windows/frm_workflow.h"

namespace {

bool wantsToSeeEarlierChanges(const DocKey& document) {
    const QList<WorkflowDocRecord> notes = GetDocWorkFlowDocs(document);
    return std::any_of(
               notes.begin(), notes.end(),
               [](const auto& note) { return !note.Type.isEmpty() && !note.is(workflow::issueNote); }) &&
           ask::confirmed(
               "Workflow Document/s for this document already exist\n"
               "Would you like to inspect these first before making any requests ? ",
               ask::Icon::Question, "Vellumark - Change Requests");
}

void requestChange(Folfound& desktop) {
    std::optional<DocKey> document;
    if (const DocKey key = CurrentDocument::key();
        CurrentDocument::isSelected() &&
        ask::confirmed(
            "Does your request relate to\n\nDocument :  " + key.DWGNO + "\nSht:        " + key.SHEETNO + '\n',
            ask::Icon::Question, "Vellumark - Change Request", 2)) {
        if (wantsToSeeEarlierChanges(key)) return showWorkflowList(&desktop, NoteList::All);
        document = key;
    }
    if (fnSafeTrim(glb_ServerSettings.ChangeRequestWorkPath).isEmpty()) {
        ask::message("Change Requests are not configured correctly as no WorkPath is set",
                     ask::Icon::Exclamation);
        return;
    }
    const QString description =
        AskQuestion(&desktop,
                    {"Please Enter Details of your change request", "Change Request Details", {}, 255, true})
            .value_or(QString())
            .trimmed();
    if (description.isEmpty()) {
        ask::message("You must have a description of your change");
        return;
    }
    if (const QString id = raiseChangeRequest(document, description); !id.isEmpty())
        showWorkflowNote(&desktop, id);
}

void showWaiting(Folfound& desktop) {
    showWorkflowList(&desktop, NoteList::WaitingForMe);
    desktop.bringToFront();
}

void showWaitingIfAny(Folfound& desktop) {
    bool waiting = false;
    attempt("CheckWorkflowWaiting:", [&] { waiting = CheckWorkflowWaiting(glb_strUserName); });
    if (waiting) showWaiting(desktop);
}

}  // namespace

void addWorkflowCommands(Folfound& desktop) {
    const desk::Rule switchedOn{.visible = desk::always,
                                .enabled = [](desk::Facts now) { return now.workflow; }};
    desk::Commands& commands = desktop.context().commands;
    const std::pair<const char*, NoteList> lists[] = {{"mnuDocCheckFlow", NoteList::None},
                                                      {"mnuViewChangeRequests", NoteList::ChangeRequests},
                                                      {"mnuViewChangeNotes", NoteList::ChangeNotes},
                                                      {"mnuViewIssueNotes", NoteList::IssueNotes},
                                                      {"mnuViewAllNotes", NoteList::All},
                                                      {"mnuWorkflowSubmissions", NoteList::MySubmissions}};
    for (const auto& entry : lists)
        commands.add({entry.first, desk::rules::always,
                      [&desktop, list = entry.second] { showWorkflowList(&desktop, list); }});
    commands.add({"mnuWorkflowViewWaiting", desk::rules::always, [&desktop] { showWaiting(desktop); }});
    commands.add({"WORKFLOW", switchedOn, [&desktop] { showWaitingIfAny(desktop); }});
    commands.add({"mnuChangeRequest", switchedOn,
                  [&desktop] {
                      attempt(
                          "Change Request:", [&] { requestChange(desktop); }, ask::Icon::Exclamation);
                  },
                  desk::Command::Needs::DocumentIfAny});
}
