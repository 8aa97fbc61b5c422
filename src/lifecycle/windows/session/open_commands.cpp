#include "lifecycle/windows/session/open_commands.h"

#include "config/state.h"
#include "desktop/windows/folfound.h"
#include "docfiles/file_moves.h"
#include "docfiles/state.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "lifecycle/session/open_document.h"
#include "lifecycle/session/view_in_place.h"
#include "platform/ask/ask.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/operations.h"
#include "startup/state.h"

namespace {

void edit(DocRecord document) {
    if (glb_intEditSessions > 0) {
        if (ask::confirmed("Vellumark already has " + QString::number(glb_intEditSessions) +
                           " edit session/s, Open as view only ?"))
            subExtQuickView(document);
        return;
    }
    if (!objectionTo(Operation::Change, document).isEmpty()) {
        ask::message("You do not have the rights to edit this document", ask::Icon::Information);
        return;
    }
    // A session that ends with a check-in shows the document again, which is free then.
    bool opened = false, wasMarked = false;
    const QObject watching;
    if (Folfound* desktop = Form::loaded<Folfound>())
        QObject::connect(&desktop->context().document, &CurrentDocument::changed, &watching,
                         [&] { wasMarked |= !isFreeToOpen(glb_CurrentDoc); });
    {
        const bool staysUsable = glb_ServerSettings.MultiEdit || glb_ServerSettings.ViewWhileEdit;
        const Form::Blocked blocked(staysUsable ? nullptr : Form::loaded<Folfound>());
        showStatus("Opening " + fnSafeTrim(document.DWGNO));
        DropView(document.FILEDESC);
        opened = OpenDocNow(document);
    }
    Folfound* const desktop = Form::loaded<Folfound>();
    if (!desktop) return;
    // The viewers show the file again.
    const bool shown = wasMarked && CurrentDocument::is(GetDocKey(document)) && isFreeToOpen(glb_CurrentDoc);
    if (CurrentDocument::isSelected() && !shown)
        desktop->context().document.select(CurrentDocument::key(), CurrentDocument::By::List);
    if (opened && glb_strSwitch.isEmpty() && !glb_blnCmdLineStart) desktop->chaseWaitingWork();
}

}  // namespace

void subExtQuickView(DocRecord document) {
    const auto viewer = outsideViewerOf(document);
    if (!viewer) return;
    if (glb_ServerSettings.ViewWhileEdit) return viewInPlace(document, *viewer);
    auto blocked = std::make_shared<const Form::Blocked>(Form::loaded<Folfound>());
    viewInPlace(document, *viewer, [blocked = std::move(blocked)]() mutable {
        blocked.reset();
        if (Folfound* desktop = Form::loaded<Folfound>()) desktop->bringToFront();
    });
}

void addOpenCommands(Folfound& desktop) {
    constexpr auto document = desk::Command::Needs::Document;
    desktop.context().commands.add({"editdrawpull", desk::rules::edit, edit, document, true});
    desktop.context().commands.add({"mnuDocView", desk::rules::view, subExtQuickView, document, true});
}
