#include "desktop/windows/trustees_command.h"

#include "desktop/windows/desk_context.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/windows/form.h"
#include "register/trustees.h"
#include "startup/access_rights.h"
#include "startup/windows/frm_trustee.h"

namespace {

void mnuedittrsut() {
    if (!glb_blnSecEditDoc) return;
    const DocKey document = CurrentDocument::key();
    if (glb_strUserName.trimmed() != builtInManager &&
        !GetDocTrusteeRights(document.DWGNO, document.SHEETNO).Supervise) {
        ask::message("Insufficient rights to alter trustees", ask::Icon::Exclamation,
                     "Security Insufficient");
        return;
    }
    ShowTrustees(Form::find("Folfound"), document);
}

}  // namespace

void addTrusteesCommand(const DeskContext& desk) {
    desk.commands.add(
        {"mnuedittrsut", desk::rules::trustees, mnuedittrsut, desk::Command::Needs::DocumentIfAny});
}
