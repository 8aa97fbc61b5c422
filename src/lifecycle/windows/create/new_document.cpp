#include "lifecycle/windows/create/new_document.h"

#include <QClipboard>
#include <QGuiApplication>

#include "config/state.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "docfiles/external_programs.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/windows/create/frm_new_doc.h"
#include "platform/values/failure.h"
#include "register/exchange_file.h"
#include "register/read.h"
#include "startup/services.h"
#include "startup/state.h"

namespace {

std::optional<FrmNewDoc::Outcome> describeAndRegister(const DocRecord& prepared, QWidget* owner,
                                                      const NewDocumentOptions& options) {
    const Form::Blocked blocked(owner);
    // Reading it back gives the record what every new document must have.
    WriteTalloxXml(prepared);
    DocRecord record = ReadTalloxXml();
    record.SEEDFILE =
        prepared.SEEDFILE;  // XML keeps no blank at its end, without which it may be another file
    record.USE = "No";
    auto from = std::optional(options.numberFrom);
    if (fnSafeTrim(record.DWGNO).isEmpty()) from = NumberDocument(record, options.numberingRule);
    if (!from) return {};
    try {
        return Form::of<FrmNewDoc>().run(owner, record,
                                         {.predecessor = options.predecessor,
                                          .original = options.original,
                                          .numberFrom = *from,
                                          .numberingRule = options.numberingRule,
                                          .nextNumber = options.nextNumber});
    } catch (const Failure&) {
        if (auto* window = Form::loaded<FrmNewDoc>()) window->unload();
        throw;
    }
}

/// What the program that started this one, if any, wanted the document for.
void answerStart(const DocRecord& registered) {
    if (glb_strSwitch == u"/CLIPNEW") {
        attempt("CreateNewDoc:", [&] {
            QGuiApplication::clipboard()->setText(pathToPaste(registered.DWGFILE));
            ask::message("The new documents filename has been loaded to the cipboard",
                         ask::Icon::Information);
        });
    } else if (glb_strSwitch.isEmpty() || glb_strSwitch == u"/NEW") {
        if (auto* desktop = provided<Desktop>(); desktop && !desktop->isOpen()) desktop->show({});
    }
}

}  // namespace

std::optional<DocRecord> CreateNewDoc(const DocRecord& prepared, QWidget* owner,
                                      const NewDocumentOptions& options) {
    if (!mayRegister(options.predecessor.has_value())) return {};
    std::optional<FrmNewDoc::Outcome> outcome;
    if (const waits::Command only("frmNewDoc"); only)
        attempt("CreateNewDoc:", [&] { outcome = describeAndRegister(prepared, owner, options); });
    else if (auto* window = Form::loaded<FrmNewDoc>())
        window->bringToFront();
    if (!outcome) return {};

    DocRecord document = outcome->registered;
    if (options.follow) options.follow(document);
    // What was selected before is another document, perhaps the very revision that this one replaces.
    if (auto* desktop = Form::loaded<Folfound>()) desktop->desk().selectRowOf(GetDocKey(document));
    if (!outcome->open) {
        answerStart(document);
    } else if (options.open) {
        options.open(document);
    } else {
        startWork(document, owner);
    }
    return outcome->registered;
}

void startWork(DocRecord document, QWidget* owner) {
    auto* sessions = provided<EditSessions>();
    if (!sessions) return;
    const bool staysUsable = glb_ServerSettings.MultiEdit || glb_ServerSettings.ViewWhileEdit;
    const Form::Blocked blocked(staysUsable ? nullptr : owner);
    sessions->OpenDocNow(document);
}
