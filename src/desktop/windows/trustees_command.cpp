#include "desktop/windows/trustees_command.h"

#include <algorithm>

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
    const auto trustees = [&] { return docTrustees(shown.DWGNO, shown.SHEETNO); };
    const QList<Trustee> before = shown.DWGNO.isEmpty() ? QList<Trustee>() : trustees();
    ShowTrustees(Form::find("Folfound"), shown);
    if (shown.DWGNO.isEmpty()) return;
    attempt("Trustees:", [&] {
        const QList<Trustee> now = trustees();
        const auto isOut = [&](const Trustee& one) {
            return std::ranges::find(now, one.name, &Trustee::name) == now.end();
        };
        if (now.isEmpty() || !(before.isEmpty() || std::ranges::any_of(before, isOut))) return;
        for (const QString& note : notesOnRestricted(document, before.isEmpty()))
            ask::message(note, ask::Icon::Exclamation);
    });
}

}  // namespace

void addTrusteesCommand(const DeskContext& desk) {
    desk.commands.add(
        {"mnuedittrsut", desk::rules::trustees, mnuedittrsut, desk::Command::Needs::DocumentIfAny});
}
