#include "transmittals/windows/frm_trans.h"

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QToolButton>

#include "desktop/windows/folfound.h"
#include "foundation/form_settings.h"
#include "foundation/report.h"
#include "platform/values/values.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "platform/windows/grid.h"
#include "platform/windows/progress_panel.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"
#include "transmittals/windows/inbound/inbound_page.h"
#include "transmittals/windows/inbound/inbound_search_page.h"
#include "transmittals/windows/inbox_page.h"
#include "transmittals/windows/outbound_page.h"
#include "transmittals/windows/remote_page.h"
#include "transmittals/windows/sent_search_page.h"

bool glb_blnCommsCentreOpen = false;

namespace {

using Kind = ToolItem::Kind;

/// The buttons that work on some pages only.
const std::vector<ToolItem> pageTools = {
    {"NEW", "New"},
    {"SEARCH", "Search"},
    {"DELETE", "Delete", Kind::Button, "BIN"},
    {"SELECT", "Select files to import", Kind::Button, "EXPLORE"},
    {"IMPORT", "Start Import Process"},
    {"COPYTOFOLD", "Copy out for Vellumark Parley"},
    {"SAVE", "Save"},
    {"PRINT", "Print"},
    {"ADDSINGLE", "Add current document to transmittal"},
    {"ADDSELECTED", "Add selected desktop items to transmittal"},
    {"ADDDESKTOP", "Add all current desktop items to transmittal"},
    {"ADDOTHER", "Add File to Transmittal", Kind::Button, "ADD"},
    {"VIEW", "View Transmittal Document"},
    {"DEFAULTPROFILE", "Do not use my Vellumark Mail Profile", Kind::TwoState},
    {"MAILSEND", "Send Mail/Transmittal"},
    {"MAILREPLY", "Reply to current message"}};

constexpr std::array<const char*, CentrePage::Count> tabCaptions = {"Outbound\nTransmittals",
                                                                    "Search\nOutbound\nTransmittals",
                                                                    "Inbound\nTransmittals",
                                                                    "Search\nInbound\nTransmittals",
                                                                    "Inbox",
                                                                    "Remote Working"};

}  // namespace

FrmTrans::FrmTrans()
    : Form("FrmTrans", &glb_blnCommsCentreOpen),
      m_tools(new ToolBar("TlbrTrans")),
      m_tabs(new TabStrip("szToolBar", nullptr, TabStrip::Side::Left)),
      m_status(new StatusBar("szStatus")),
      m_progress(new ProgressPanel("Progressbar")),
      m_stop(new QPushButton("Stop")) {
    setWindowTitle("Vellumark Communications Center");
    menus().add(
        {"mnuHdrOptions", "Options", "", {{"mnuoptLeaveTransmittals", "Leave Communications Centre"}}});
    connect(&menus()["mnuoptLeaveTransmittals"], &Entry::clicked, this,
            [this] { unload(CloseReason::User); });
    addTools();
    addPages();
    setCentralWidget(m_tabs);
    m_status->add("Message", {}, true);
    m_progress->setAccessibleName("Progress");
    m_progress->setFixedWidth(200);
    m_status->addControl(m_progress);
    m_progress->hide();
    m_stop->setObjectName("btnStop");
    m_stop->setFixedHeight((*m_status)["Message"].sizeHint().height());
    m_status->addControl(m_stop);
    m_stop->hide();
    connect(m_stop, &QPushButton::clicked, this, [this] { m_stopWanted = true; });
    connect(m_progress, &ProgressPanel::clicked, m_stop, &QPushButton::click);
    setStatusBar(m_status);
    setSizeInTwips(16500, 10230);
    keepSize();

    connect(m_tabs, &TabStrip::switching, this, [this](int, int, bool& refuse) {
        refuse = (m_busy && !m_switchedByCode) || !currentPage().mayLeave();
    });
    connect(m_tabs, &TabStrip::switched, this, &FrmTrans::enterPage);
}

void FrmTrans::addTools() {
    m_tools->setAccessibleName("Communications Toolbar");
    m_tools->addAll(pageTools);
    m_tools->addAll(
        {{"SEP33", {}, Kind::Line}, {"EXIT", "Leave Communications Centre", Kind::Button, "CROSS"}});
    m_tools->addEntry("ADDOTHER", "ADDREF", "References");
    m_tools->addEntry("ADDOTHER", "ADDPARTS", "Add Parts").setEnabled(false);
    m_tools->addEntry("ADDOTHER", "ADDFOLD", "Add Folder Entries");
    const auto button = [this](const QString& key) { return m_tools->findChild<QToolButton*>(key); };
    button("ADDOTHER")->setPopupMode(QToolButton::InstantPopup);
    // Those that begin and finish a page's work are lost among so many pictures.
    for (const auto& [key, word] :
         {std::pair{"NEW", "New"}, {"SAVE", "Save"}, {"IMPORT", "Import"}, {"MAILSEND", "Send"}}) {
        (*m_tools)[key].action()->setIconText(word);
        button(key)->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    }
    addToolBar(m_tools);
    connect(m_tools, &ToolBar::clicked, this, &FrmTrans::run);
    connect(m_tools, &ToolBar::entryClicked, this, [this](const QString&, const QString& key) { run(key); });
}

void FrmTrans::addPages() {
    m_pages[CentrePage::Outbound] = new OutboundPage(*this);
    m_pages[CentrePage::SentSearch] = new SentSearchPage(*this);
    m_pages[CentrePage::Inbound] = new InboundPage(*this);
    m_pages[CentrePage::InboundSearch] = new InboundSearchPage(*this);
    m_pages[CentrePage::Inbox] = new InboxPage(*this);
    m_pages[CentrePage::RemoteWorking] = new RemotePage(*this);

    for (int id = 0; id < CentrePage::Count; ++id) {
        m_tabs->addTab(tabCaptions[id], m_pages[id]);
        m_tabs->setOffered(id, m_pages[id] != nullptr);
    }
    m_tabs->showTab(CentrePage::Outbound);
}

void FrmTrans::load() {
    CentreForm(*this);
    attempt("subLoadFormSettings:", [this] { subLoadFormSettings(); });
    enterPage(CentrePage::None);
}

bool FrmTrans::queryUnload(CloseReason reason) {
    if (m_busy) return false;
    if (reason != CloseReason::Code &&
        (!finishEdits() || !outbound().mayDropMail() || !currentPage().mayLeave()))
        return false;
    subSaveFormSettings();
    return true;
}

void FrmTrans::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Escape)
        Form::keyPressEvent(event);
    else if (m_busy || !m_stopComesLate.hasExpired())
        m_stopWanted = true;
    else
        unload(CloseReason::User);
}

OutboundPage& FrmTrans::outbound() const {
    return page<OutboundPage>(CentrePage::Outbound);
}

CentrePage& FrmTrans::currentPage() const {
    return *m_pages.at(m_tabs->current());
}

bool FrmTrans::showPage(CentrePage::Id id) {
    const QScopedValueRollback byCode(m_switchedByCode, true);
    if (m_pages.at(id) && id != m_tabs->current()) m_tabs->setCurrent(id);
    return id == m_tabs->current();
}

void FrmTrans::enterPage(int from) {
    (*m_status)["Message"].setText({});
    attempt("tbTrans_Switch:", [&] { currentPage().entered(CentrePage::Id(from)); });
    currentPage().showState();
    SetButtonsAccess();
}

/// False when an entry has just been refused.
bool FrmTrans::finishEdits() {
    bool finished = true;
    for (Grid* grid : currentPage().findChildren<Grid*>()) finished = grid->finishEdit() && finished;
    return finished;
}

void FrmTrans::run(const QString& key) {
    if (m_busy || key == u"DEFAULTPROFILE" || !finishEdits()) return;
    if (key == u"EXIT")
        unload(CloseReason::User);
    else
        perform("TlbrTrans_ButtonClick:", [&] { currentPage().runCommand(key); });
}

bool FrmTrans::perform(const QString& routine, const std::function<void()>& command) {
    if (m_busy) return false;
    const QScopedValueRollback busy(m_busy, true);
    m_stopWanted = false;
    const waits::Busy pointer;
    QElapsedTimer running;
    running.start();
    const bool done = attempt(routine, command);
    m_progress->hide();
    m_stop->hide();
    currentPage().showState();
    SetButtonsAccess();
    // Keys that were pressed meanwhile come now. After a long command an Escape among them was to stop it,
    // not to close the window.
    constexpr int isLong = 500, reaction = 300;
    if (running.elapsed() > isLong) m_stopComesLate.setRemainingTime(reaction);
    return done;
}

void FrmTrans::SetButtonsAccess() {
    for (const ToolItem& tool : pageTools)
        if (tool.kind == Kind::Button)
            (*m_tools)[tool.key].setEnabled(currentPage().isCommandEnabled(tool.key));
}

void FrmTrans::showTransmittalProgress(const QString& message, int done, int maximum) {
    (*m_status)["Message"].setText(message);
    const int percent = maximum > 0 ? int(100LL * done / maximum) : 0;
    m_statusLine.progress(percent, maximum > 0 ? QString("%1%").arg(percent) : QString());
}

void FrmTrans::Status::show(const QString& message) {
    StatusPanel& panel = (*m_centre.m_status)["Message"];
    panel.setText(message);
    panel.repaint();
    waits::paint();
}

void FrmTrans::Status::progress(int done, const QString& caption) {
    m_centre.m_progress->setVisible(!caption.isEmpty());
    if (caption.isEmpty()) m_centre.m_stop->hide();
    m_centre.m_progress->setCaption(caption);
    m_centre.m_progress->setFill(done);
    waits::paint();
}

bool FrmTrans::Status::stopWanted() {
    m_centre.m_stop->setVisible(m_centre.m_busy && !m_centre.m_stopWanted);
    waits::yield();
    return m_centre.m_busy && m_centre.m_stopWanted;
}

bool FrmTrans::usesDefaultProfile() const {
    return (*m_tools)["DEFAULTPROFILE"].ticked();
}

void FrmTrans::subLoadFormSettings() {
    QList<FormSetting> settings = {{"DEFAULTPROFILE", {}}, {"REMOTEDATASET", {}}};
    fnLoadXMLFormsettings(objectName(), settings);
    (*m_tools)["DEFAULTPROFILE"].setTicked(values::number(settings[0].SettingValue) != 0);
    remoteDataSet = settings[1].SettingValue;
}

void FrmTrans::subSaveFormSettings() {
    fnSaveXMLFormsettings(objectName(), {{"DEFAULTPROFILE", usesDefaultProfile() ? "1" : "0", "INTEGER"},
                                         {"REMOTEDATASET", remoteDataSet}});
}

void ShowCommsCentre(CentrePage::Id page, const std::function<void(FrmTrans&)>& command) {
    Folfound* desktop = Form::loaded<Folfound>();
    auto& centre = Form::of<FrmTrans>();
    if (centre.isBusy()) return centre.bringToFront();
    {
        const Form::Blocked blocked(desktop);
        const bool shown = centre.showPage(page);
        centre.showOwned(desktop);
        if (shown) centre.perform("ShowCommsCentre:", [&] { command(centre); });
    }
    if (centre.showAndWait(desktop) == waits::End::Done && desktop && desktop->isLoaded())
        desktop->bringToFront();
}
