#include "desktop/windows/trustees_command.h"

#include "desktop/restricted.h"
#include "desktop/windows/desk_context.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/windows/form.h"
#include "register/state.h"
#include "register/trustees.h"
#include "startup/operations.h"
#include "startup/windows/frm_trustee.h"

namespace {

void mnuedittrsut(const DocRecord& document) {
    // Without a document the window shows the projects', and tests the rights on each.
    if (CurrentDocument::isSelected())
        if (const QString against = objectionTo(Operation::AlterTrustees, document); !against.isEmpty())
            return void(ask::message(against, ask::Icon::Exclamation, "Security Insufficient"));
    const DocKey shown = CurrentDocument::key();
    const auto isOpen = [&] { return docTrustees(shown.DWGNO, shown.SHEETNO).isEmpty(); };
    const bool wasOpen = !shown.DWGNO.isEmpty() && isOpen();
    ShowTrustees(Form::find("Folfound"), shown);
    if (!wasOpen) return;
    attempt("Trustees:", [&] {
        for (const QString& note : isOpen() ? QStringList() : notesOnRestricted(document))
            ask::message(note, ask::Icon::Exclamation);
    });
}

}  // namespace

void addTrusteesCommand(const DeskContext& desk) {
    desk.commands.add(
        {"mnuedittrsut", desk::rules::trustees, mnuedittrsut, desk::Command::Needs::DocumentIfAny});
}
