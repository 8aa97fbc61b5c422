#include "viewer/windows/full_view.h"

#include "desktop/desk_documents.h"
#include "desktop/windows/folfound.h"
#include "foundation/report.h"
#include "platform/windows/drawing/canvas.h"
#include "register/read.h"
#include "register/state.h"
#include "viewer/windows/document_view.h"
#include "viewer/windows/vm2k_view.h"

namespace {

void ViewSelectedDocs() {
    constexpr int most = 6;
    LargeViewer viewer;
    QList<DocKey> selected = GetDeskDocs(DeskDocs::Selected);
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
    for (qsizetype n = 0; n < selected.size(); ++n)
        if (const auto document = ReadRdb(selected[n].DWGNO, selected[n].SHEETNO, selected[n].DBSOURCE))
            viewer.subLoadFullView(*document, false, twoWindows && n == 1);
}

/// Tells of one that has gone, has no file to show, or is not for this person to see.
std::optional<DocRecord> comparable(const DocKey& key) {
    const std::optional<DocRecord> document = ReadRdb(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    const ViewPlan plan = document ? planView(*document) : ViewPlan();
    if (!plan.path.isEmpty() && !isStandInPage(plan.path)) return document;
    const QString name = key.DWGNO + ", sheet " + key.SHEETNO;
    ask::message("Unable to Load " + name + (plan.reason.isEmpty() ? "" : "\r\n" + plan.reason),
                 ask::Icon::Exclamation);
    return {};
}

void compareSelected() {
    const QList<DocKey> selected = GetDeskDocs(DeskDocs::Selected);
    if (selected.size() < 2) {
        ask::message("You need to select more than one vector file\r\nto perform a compare",
                     ask::Icon::Exclamation);
        return;
    }
    QList<DocRecord> documents;
    for (const DocKey& key : selected)
        if (const auto document = comparable(key)) documents.append(*document);
    if (documents.isEmpty()) return;
    Vm2kView& window = Vm2kView::numbered(false);
    window.showOwned(Form::loaded<Folfound>());
    window.compareDocuments(documents);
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
                  [] { LargeViewer().subLoadFullView(glb_CurrentDoc); }, Needs::Document});
    commands.add({"mnuDesktopViewSelected", viewsDesk, ViewSelectedDocs, Needs::DocumentIfAny});
    commands.add({"mnuDesktopCompare", viewsDesk, compareSelected});
}
