#include "desktop/windows/trustees_command.h"

#include <QSet>

#include "desktop/services.h"
#include "desktop/windows/desk_context.h"
#include "docfiles/application_papers.h"
#include "foundation/db_access.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/windows/form.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trustees.h"
#include "startup/operations.h"
#include "startup/state.h"
#include "startup/windows/frm_trustee.h"

namespace {

/// Whoever keeps a paper from his colleagues hardly thinks of the public.
void tellOfWebSite(const DocRecord& document) {
    const DocKey key = GetDocKey(document);
    auto* submissions = provided<DeskSubmissions>();
    if (!glb_blnTesser || !submissions || docTrustees(key.DWGNO, key.SHEETNO).isEmpty() ||
        !submissions->arePublishable({key}).contains(true))
        return;
    ask::message(sheetName(document) +
                     " may be on the web site, or get there by an earlier request.\r\nTo keep it from the "
                     "public, too, choose Publisher > Single > UnPublish.",
                 ask::Icon::Exclamation);
}

/// Whoever makes an application private hardly means its form alone.
void tellOfPapers(const DocRecord& document) {
    const DocKey key = GetDocKey(document);
    if ((submissionIdOf(document) + backOfficeIdOf(document)).isEmpty() ||
        docTrustees(key.DWGNO, key.SHEETNO).isEmpty())
        return;
    const QList<DocKey> papers = ReturnFolderSubEntries(key);
    QStringList numbers, open;
    for (const DocKey& paper : papers) numbers += paper.DWGNO;
    QSet<QString> restricted;
    rowsOf(BorrowedTable("SECURITYTBL", "CRVDB"), "[DWGNO],[SHEETNO]", "DWGNO", numbers,
           [&](const database::Reader& row) { restricted += matchKey(row.text(0), row.text(1)); });
    for (const DocKey& paper : papers)
        if (!restricted.contains(matchKey(paper.DWGNO, paper.SHEETNO)))
            open += paper.DWGNO + " Sht. " + paper.SHEETNO;
    if (!open.isEmpty())
        ask::message("These papers in the folder of " + sheetName(document) +
                         " have no trustees of their own, and are as open as their project:\r\n" +
                         firstOf(open).join("\r\n"),
                     ask::Icon::Exclamation);
}

void mnuedittrsut(const DocRecord& document) {
    // Without a document the window shows the projects', and tests the rights on each.
    if (CurrentDocument::isSelected())
        if (const QString against = objectionTo(Operation::AlterTrustees, document); !against.isEmpty())
            return void(ask::message(against, ask::Icon::Exclamation, "Security Insufficient"));
    const DocKey shown = CurrentDocument::key();
    const bool wasOpen = !shown.DWGNO.isEmpty() && docTrustees(shown.DWGNO, shown.SHEETNO).isEmpty();
    ShowTrustees(Form::find("Folfound"), shown);
    if (!wasOpen) return;
    for (const auto tell : {tellOfPapers, tellOfWebSite}) attempt("Trustees:", [&] { tell(document); });
}

}  // namespace

void addTrusteesCommand(const DeskContext& desk) {
    desk.commands.add(
        {"mnuedittrsut", desk::rules::trustees, mnuedittrsut, desk::Command::Needs::DocumentIfAny});
}
