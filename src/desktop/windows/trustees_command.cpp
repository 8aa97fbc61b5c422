#include "desktop/windows/trustees_command.h"

#include "desktop/windows/desk_context.h"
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
    ShowTrustees(Form::find("Folfound"), CurrentDocument::key());
}

}  // namespace

void addTrusteesCommand(const DeskContext& desk) {
    desk.commands.add(
        {"mnuedittrsut", desk::rules::trustees, mnuedittrsut, desk::Command::Needs::DocumentIfAny});
}
