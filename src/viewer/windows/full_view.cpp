#include "viewer/windows/full_view.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

#include "desktop/desk_documents.h"
#include "desktop/state.h"
#include "desktop/windows/folfound.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "platform/ask/afterwards.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "platform/windows/drawing/canvas.h"
#include "register/read.h"
#include "register/state.h"
#include "viewer/windows/document_view.h"
#include "viewer/windows/vm2k_view.h"

namespace {

void ViewSelectedDocs() {
    constexpr int most = 6;
    LargeViewer viewer;
    QList<DocKey> selected = knownDeskDocs(DeskDocs::Selected);
    if (selected.isEmpty() && CurrentDocument::isSelected()) viewer.subLoadFullView(glb_CurrentDoc);
    if (selected.size() > most) {
        ask::message("This viewer will only allow 6 views to be viewed at once", ask::Icon::Information);
        selected.resize(most);
    }
    const bool twoWindows =
        selected.size() == 2 &&
        ask::confirmed(
            "As you have selected 2 documents would you like to open 2 windows\r\nNo will load to tabs");
    // They find their places before either is shown: a window that is just appearing can't be moved reliably.
    if (twoWindows)
        for (const bool second : {false, true}) std::ignore = Vm2kView::numbered(second);
    QList<DocKey> gone;
    attempt("subLoadFullView:", [&] {
        const QList<DocRecord> documents = stillThere(selected, &gone);
        for (qsizetype n = 0; n < documents.size(); ++n)
            viewer.subLoadFullView(documents[n], false, twoWindows && n == 1);
        tellOfGone("These documents are not shown", gone);
    });
}

/// Those that can be compared. Nothing when the person stops: rights and files of a long list take their
/// time.
std::optional<QList<DocRecord>> lookForComparable(const QList<DocKey>& selected, QStringList& problems) {
    const waits::Busy pointer;
    const QScopedValueRollback busy(glb_blnBusy, true);
    const auto over = qScopeGuard([] {
        endProgress();
        showStatus({});
    });
    glbInterrupt = false;
    showStatus("Looking for the documents to compare");
    showProgress(0);
    waits::yield();
    QList<DocRecord> comparable;
    const QList<std::optional<DocRecord>> found = findDocuments(selected);
    for (qsizetype at = 0; at < selected.size(); ++at) {
        if (glbInterrupt) return {};
        const ViewPlan plan = found[at] ? planView(*found[at]) : ViewPlan();
        if (!plan.path.isEmpty() && !isStandInPage(plan.path))
            comparable.append(*found[at]);
        else
            problems.append("Unable to Load " + selected[at].DWGNO + ", sheet " + selected[at].SHEETNO +
                            (plan.reason.isEmpty() ? "" : "\r\n" + plan.reason));
        showProgress(int(100 * (at + 1) / selected.size()));
        waits::yield();
    }
    return comparable;
}

void compareSelected() {
    const QList<DocKey> selected = knownDeskDocs(DeskDocs::Selected);
    if (selected.size() < 2) {
        ask::message("You need to select more than one vector file\r\nto perform a compare",
                     ask::Icon::Exclamation);
        return;
    }
    std::optional<QList<DocRecord>> documents;
    QStringList problems;
    attempt(
        "Compare:", [&] { documents = lookForComparable(selected, problems); }, ask::Icon::Exclamation);
    if (!documents) return;
    ask::tellTogether(ask::toldBy([&] {
        for (const QString& problem : std::as_const(problems)) ask::message(problem, ask::Icon::Exclamation);
    }));
    if (documents->isEmpty() || !Form::loaded<Folfound>()) return;
    Vm2kView& window = Vm2kView::numbered(false);
    window.showOwned(Form::loaded<Folfound>());
    window.compareDocuments(*documents);
}

}  // namespace

void LargeViewer::subLoadFullView(const DocRecord& document, bool clearFirst, bool second) {
    attempt(
        "subLoadFullView:", [&] { Vm2kView::numbered(second).showDocument(document, clearFirst); },
        ask::Icon::Exclamation);
}

void viewFileLarge(const QString& path) {
    attempt("ViewDocControl:", [&] { Vm2kView::numbered(false).showFile(path); });
}

void readFileLarge(const QString& path) {
    attempt("ViewDocControl:", [&] {
        Vm2kView& window = Vm2kView::numbered(false);
        window.showMaximized();
        window.showFile(path);
        window.view().canvas().setFit(DrawingCanvas::Fit::Width);
    });
}

void refreshDocumentInfo(const DocRecord& document) {
    for (Vm2kView* window : Vm2kView::allLoaded()) window->refreshDocument(document);
}

void addViewerCommands(desk::Commands& commands) {
    using Needs = desk::Command::Needs;
    const desk::Rule viewsDesk{.visible = desk::rules::rapidView.visible, .enabled = desk::onDocumentDesk};
    commands.add({"mnuDocRapidview", desk::rules::rapidView,
                  [](const DocRecord& document) { LargeViewer().subLoadFullView(document); },
                  Needs::Document});
    commands.add({"mnuDesktopViewSelected", viewsDesk, ViewSelectedDocs, Needs::DocumentIfAny});
    commands.add({"mnuDesktopCompare", viewsDesk, compareSelected});
}
