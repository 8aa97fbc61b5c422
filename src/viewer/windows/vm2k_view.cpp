#include "viewer/windows/vm2k_view.h"

#include <QKeyEvent>
#include <QLabel>
#include <QScreen>

#include "config/doc_details.h"
#include "foundation/doc_key.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "platform/windows/grid.h"
#include "platform/windows/panes.h"
#include "platform/windows/progress_panel.h"
#include "platform/windows/twips.h"
#include "register/folders.h"
#include "register/read.h"
#include "startup/result_security.h"
#include "startup/services.h"
#include "viewer/markups.h"
#include "viewer/windows/document_view.h"
#include "viewer/windows/measure_tools.h"
#include "viewer/windows/view_export.h"

namespace {

constexpr int normalLayer = 0, maskLayer = 198;
constexpr int leastInfoWidth = 2500, roomyInfoWidth = 4500;  // twips

class SecondView : public Vm2kView {
public:
    SecondView() : Vm2kView("Vm2kView2") {}
};

/// Below the documents that are there already.
void LoadDocInfoGrid(const DocRecord& document, Grid& grid, DetailFields fields) {
    if (grid.rowCount() > 0) grid.addRow(QStringList{"", ""});
    for (const DetailRow& row : docDetails(document, fields)) grid.addRow(QStringList{row.label, row.value});
    grid.fitColumns(0, 0);
    grid.fitRows(1);
}

QLabel* newBanner(const QString& name) {
    auto* label = new QLabel;
    label->setObjectName(name);
    label->setTextFormat(Qt::RichText);
    label->setWordWrap(true);
    label->setMargin(4);
    label->hide();
    return label;
}

}  // namespace

Vm2kView::Vm2kView(const QString& name)
    : Form(name),
      m_view(new DocumentView("VmHighX", DocumentView::ViewType::FullWindow, name)),
      m_measuring(new MeasureTools(*m_view)),
      m_legend(newBanner("CompareLegend")),
      m_notice(newBanner("NotShown")),
      m_info(new Grid("Vm2KGrid")),
      m_panes(new Panes("BackPanel", Qt::Horizontal)),
      m_status(new StatusBar("StatusBar1")),
      m_progress(new ProgressPanel("CompareProgress")) {
    setWindowTitle("Vellumark - Vadaz Evev");
    setTitleButtons(false, true);
    addMenus();
    addPanels();
    followView();
}

Vm2kView& Vm2kView::numbered(bool second) {
    return second ? Form::of<SecondView>() : Form::of<Vm2kView>();
}

QList<Vm2kView*> Vm2kView::allLoaded() {
    QList<Vm2kView*> windows{Form::loaded<Vm2kView>(), Form::loaded<SecondView>()};
    windows.removeAll(nullptr);
    return windows;
}

void Vm2kView::load() {
    subLoadViewCfg();
    for (const char* layer : {"mnuEditTypexLayer", "mnuEditNormalLayer"})
        menus()[layer].setEnabled(mayDrawMarkups());
    subArrangeView();
}

bool Vm2kView::queryUnload(CloseReason) {
    m_wantsComparison = false;
    m_toCompare.clear();
    m_progress->hide();
    subSaveViewCfg();
    m_view->errfnSaveRxSettings();
    m_view->CloseFile();
    if (auto* preferences = provided<ViewerPreferences>()) preferences->ReadFromRegistry();
    return true;
}

void Vm2kView::keyPressEvent(QKeyEvent* event) {
    if (!event->matches(QKeySequence::HelpContents)) return Form::keyPressEvent(event);
    ask::message("Please refer to you Vellumark manual for help", ask::Icon::Information);
}

void Vm2kView::subLoadViewCfg() {
    QRect wanted(0, 0, 8000, 6000);
    quietly([&] {
        const QStringList lines = files::readLines(glb_strLocalPath.trimmed() + '\\' + objectName() + ".cfg");
        const auto number = [&](int line) { return values::toInt32(values::number(lines.value(line))); };
        if (number(3) > 0 && number(4) > 0) wanted = {number(1), number(2), number(3), number(4)};
        menus()["mnuOptInfo"].setTicked(lines.value(5).trimmed() == "True");
    });
    // Two windows are opened to be seen side by side.
    for (Vm2kView* other : allLoaded()) {
        QRect first = other->place();
        if (other == this || first.topLeft() != wanted.topLeft()) continue;
        const QRect whole = twips::fromPixels(other->screen()->availableGeometry());
        if (first.right() + wanted.width() > whole.right()) {
            first = whole;
            first.setWidth(twips::fromPixels(twips::toPixels(whole.width()) / 2));
            other->setPlace(first);
            wanted = first;
        }
        wanted.moveLeft(first.right() + 1);
    }
    setPlace(wanted);
}

void Vm2kView::subSaveViewCfg() {
    const QRect now = isMaximized() ? place() : normalPlace();
    QStringList lines{"Vellumark - Viewer Settings  - Set by Vellumark internally"};
    for (const int number : {now.left(), now.top(), now.width(), now.height()})
        lines += QString::number(number);
    lines += values::text(menus()["mnuOptInfo"].ticked());
    quietly([&] { files::writeLines(glb_strLocalPath.trimmed() + '\\' + objectName() + ".cfg", lines); });
}

void Vm2kView::run(const QString& command) {
    const waits::Command once(objectName());
    if (!once) return;
    if (command == "mnuOptInfo") subArrangeView();
    if (command == "mnuOptionsSaveToVector") tell(SaveToVectorFile(*m_view, legend()));
    if (command == "mnuOptionsSaveToImage") tell(SaveToImageFile(*m_view, legend()));
    if (command == "mnuoptclose") unload();
    if (command == "mnuEditTypexLayer" || command == "mnuEditNormalLayer") {
        const bool mask = command == "mnuEditTypexLayer";
        m_view->setMarkupLayer(mask ? maskLayer : normalLayer);
        menus()["mnuEditTypexLayer"].setTicked(mask);
        menus()["mnuEditNormalLayer"].setTicked(!mask);
    }
    if (command == "mnuCopyMetafile") tell(copyMetafile(*m_view, legend()));
    if (command == "mnuCopyBitMap") tell(copyBitMap(*m_view, legend()));
    if (command == "mnuViewFolder") openFolderDocuments();
    if (command == "mnuViewCompare") compare();
    if (command == "mnuCalcVolume") m_measuring->measureVolume();
}

void Vm2kView::tell(const QString& text) {
    (*m_status)["MESSAGE"].setText(text);
}

/// What goes with the file that is shown.
void Vm2kView::subArrangeView() {
    const bool wanted = menus()["mnuOptInfo"].ticked();
    const bool appears = wanted && (m_info->isHidden() || !isVisible());
    m_info->setVisible(wanted);
    if (appears) m_panes->setTwips(1, std::clamp(place().width() / 2, leastInfoWidth, roomyInfoWidth));
    m_info->clearRows();
    const QString shown = m_view->currentFile();
    for (const QString& path : shown == DrawingView::comparison ? m_view->files() : QStringList{shown})
        if (const DocRecord* document = documentOf(path); document && wanted)
            LoadDocInfoGrid(*document, *m_info, DetailFields::Query);
    m_legend->setText(legend());
    m_legend->setVisible(!m_legend->text().isEmpty());
    showState();
}

/// What goes with the page that is shown.
void Vm2kView::showState() {
    const DrawingCanvas& canvas = m_view->canvas();
    const bool shows = canvas.page() >= 0;
    (*m_status)["SIZE"].setText(shows ? physicalSize(*canvas.sheet()->page(canvas.page())) : QString());
    for (const char* key : {"mnuOptionsSaveToVector", "mnuOptionsSaveToImage", "mnuCopyMetafile",
                            "mnuCopyBitMap", "mnuCalcVolume"})
        menus()[key].setEnabled(shows);
}

void Vm2kView::showDocument(const DocRecord& document, bool clearFirst) {
    const ViewPlan plan = planView(document);
    m_main = {fnSafeTrim(document.DWGNO), fnSafeTrim(document.SHEETNO), fnSafeTrim(document.DBSOURCE)};
    if (!plan.path.isEmpty()) m_ViewDocs[plan.path.toUpper()] = document;
    showPlan(plan, nameOf(document), clearFirst);
}

void Vm2kView::showFile(const QString& path) {
    const ViewPlan plan = planView(path, GetExtension(path));
    m_main = {};
    m_ViewDocs.remove(plan.path.toUpper());
    showPlan(plan, GetFileNameOfPath(path), true);
}

void Vm2kView::showPlan(const ViewPlan& plan, const QString& name, bool clearFirst) {
    m_wantsComparison = false;
    m_toCompare.clear();
    m_progress->hide();
    if (clearFirst) m_notShown.clear();
    // A message in place of the drawing would hide the files that are open, or be gone with the next one.
    if (plan.path.isEmpty() && !clearFirst)
        m_notShown += (name + " is not shown. " + plan.reason).toHtmlEscaped();
    m_notShown.removeDuplicates();
    m_notice->setText(m_notShown.join("<br>") + " <a href='hide'>Hide</a>");
    m_notice->setVisible(!m_notShown.isEmpty());
    show();  // first, so that the file is drawn for the size that the view will have
    bringToFront();
    if (!plan.path.isEmpty() || clearFirst || m_view->files().isEmpty())
        m_view->ViewDocControl(plan, clearFirst);
    m_view->setFocus();
}

void Vm2kView::refreshDocument(const DocRecord& document) {
    const auto found = std::ranges::find_if(m_ViewDocs, [&](const DocRecord& shown) {
        return values::same(fnSafeTrim(shown.FILEDESC), fnSafeTrim(document.FILEDESC));
    });
    if (found == m_ViewDocs.end()) return;
    *found = document;
    subArrangeView();
}

QString Vm2kView::nameOf(const DocRecord& document) {
    const QString revision = fnSafeTrim(document.REVDESCRIPTION);
    return fnSafeTrim(document.DWGNO) + ", sheet " + fnSafeTrim(document.SHEETNO) +
           (revision.isEmpty() ? "" : ", revision " + revision);
}

const DocRecord* Vm2kView::documentOf(const QString& path) const {
    const auto found = m_ViewDocs.find(path.toUpper());
    return found == m_ViewDocs.end() ? nullptr : &*found;
}

clsRxViewSettings* Vm2kView::currentSettings() {
    const QString shown = m_view->currentFile();
    const auto found =
        m_settings.find((shown == DrawingView::comparison ? m_view->files().value(0) : shown).toUpper());
    return found == m_settings.end() ? nullptr : &*found;
}

void Vm2kView::FileOpened(const QString& path) {
    if (path == DrawingView::comparison) return;
    using Of = clsRxViewSettings::Of;
    clsRxViewSettings settings(path, documentOf(path) ? Of::Document : Of::FileFromOutside);
    settings.Read();
    const int rotation = settings.values.Rotation;
    m_view->setRotation(rotation % 90 == 0 ? (rotation % 360 + 360) % 360 : 0, path);
    m_settings[path.toUpper()] = settings;
    // Not from within the signal: whoever else listens still expects this file to be the current one.
    QMetaObject::invokeMethod(this, &Vm2kView::compareWhenRead, Qt::QueuedConnection);
}

/// Changes are saved at once: when a file is closed because it is being moved, it is too late to write beside
/// it.
void Vm2kView::keepRotation() {
    clsRxViewSettings* settings =
        m_view->currentFile() == DrawingView::comparison ? nullptr : currentSettings();
    if (!settings || m_view->canvas().page() < 0 || settings->values.Rotation == m_view->Rotation()) return;
    settings->values.Rotation = m_view->Rotation();
    settings->Save();
}

void Vm2kView::FileClosing(const QString& path) {
    m_unreadable.remove(path.toUpper());
    clsRxViewSettings settings = m_settings.take(path.toUpper());
    if (!m_view->isReleasing()) settings.Save();
}

void Vm2kView::LoadFinished(const QString& path, const QString& failure) {
    tell(failure.isEmpty() ? "View Complete" : "");
    if (failure.isEmpty()) return;
    m_unreadable.insert(path.toUpper());
    QMetaObject::invokeMethod(this, &Vm2kView::compareWhenRead, Qt::QueuedConnection);
}

void Vm2kView::openFolderDocuments() {
    constexpr int most = 10;
    const DocKey main = m_main;
    // A notice about one that isn't shown would tell of it.
    QList<DocKey> entries = main.DWGNO.isEmpty() ? QList<DocKey>() : onlyKnown(ReturnFolderEntries(main));
    if (entries.isEmpty()) tell("There are no folder documents");
    if (entries.size() >= most) {
        ask::message("This viewer will only allow 10 views to be viewed at once", ask::Icon::Information);
        entries.resize(most);
    }
    for (const DocKey& entry : entries)
        attempt("mnuViewFolder:", [&] {
            const auto document = ReadRdb(entry.DWGNO, entry.SHEETNO, entry.DBSOURCE);
            if (document && isLoaded()) showDocument(*document, false);
        });
}
