#include "desktop/windows/folfound.h"

#include <QTimer>

#include "config/settings.h"
#include "desktop/folfound_settings.h"
#include "desktop/kept_trays.h"
#include "desktop/leaving.h"
#include "desktop/services.h"
#include "desktop/state.h"
#include "desktop/windows/desk_menus.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/desk_status.h"
#include "desktop/windows/desk_tool_bars.h"
#include "desktop/windows/detail_panel.h"
#include "desktop/windows/information_panel.h"
#include "desktop/windows/installer.h"
#include "desktop/windows/query_panel.h"
#include "foundation/report.h"
#include "platform/wait/wait.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/state.h"
#include "startup/user_groups.h"
#include "startup/windows/frm_login.h"

Folfound::Folfound()
    : Form("Folfound", &glb_blnDesktopOpen),
      m_context{m_commands,
                m_document,
                desk::Situation::now,
                [this](const QString& command) { run(command); },
                [this](const std::function<bool()>& search) { m_desk->fill(search); },
                [this] { showState(); },
                [this](const QString& menu, const QPoint& place) { m_deskMenus->popUp(menu, place); }} {
    setWindowTitle(glb_strSwitch.isEmpty() ? "Vellumark - Desktop" : "Vellumark Desktop (hosted)");
    removeCloseItem();
}

Folfound::~Folfound() {
    // The panels go before what they share.
    delete takeCentralWidget();
}

void Folfound::load() {
    glb_blnClosing = false;
    if (!glb_strSwitch.isEmpty()) glb_blnCmdLineStart = true;
    LoadStartupCaches();
    attempt("LoadDesktop:", [] { bringTraysOf(glb_strDataPath.trimmed()); });
    attempt("subLoadFormSettings:", [] { subLoadFormSettings(); });

    layOutPanels();
    addCommands();
    if (const auto* installer = provided<Installer>()) installer->addTo(*this);
    addToolSwitches();
    addUtilityExit();
    LoadAdditionsMenu();
    m_deskMenus = new DeskMenus(menus(), m_context);
    m_tools = new DeskToolBar(m_context, this);
    addToolBar(m_tools);
    connect(m_tools, &ToolBar::clicked, this, [this](const QString& key) {
        if (key == "UPDATE") chaseWaitingWork();
    });
    m_status = new DeskStatus(m_context, this);
    setStatusBar(m_status);

    connect(&m_document, &CurrentDocument::changed, this, &Folfound::showState);
    showState();
    placeWindow();
}

void Folfound::open() {
    if (glb_FolfoundSettings.maximised && glb_strSwitch.isEmpty())
        showMaximized();
    else
        show();
    bringToFront();
    if (auto* logOn = Form::loaded<FrmLogin>()) logOn->unload();
    waits::paint();
    applyShares();
    m_desk->grid().setFocus();
    openDesk();
    chaseWaitingWork();
}

void Folfound::chaseWaitingWork() {
    if (isLoaded() && !glb_blnCmdLineStart && !glb_blnClosing) run("WORKFLOW");
}

/// The tray that people left, while they may still see it.
void Folfound::openDesk() {
    const int wanted = glb_strDeskKind.trimmed() == "MAINT" ? itemsDesk : glb_FolfoundSettings.tray;
    const int tray = m_desk->trays().offered(wanted) ? wanted : 0;
    if (tray == m_desk->trays().current())
        m_desk->load();
    else
        m_desk->showTray(tray);
    showState();
}

void Folfound::run(const QString& command) {
    m_commands.run(command, desk::Situation::now);
    if (!isLoaded()) return;
    showState();
    Q_EMIT commandOver();
}

void Folfound::showState() {
    if (!m_status) return;  // still being put together
    const desk::Situation now = desk::Situation::now();
    m_deskMenus->showState(now);
    m_tools->showState(now);
    m_query->showState(now);
    m_information->showState(now);
    m_desk->showState(now);
    m_detail->showState(now);
    m_status->showRows(m_desk->grid().rowCount() - m_desk->grid().firstRow());
}

bool Folfound::mayLeave() {
    glb_blnClosing = false;
    if (!allCheckedIn()) return false;
    glb_blnClosing = true;  // the mail poll rests while the question is open
    glb_blnClosing = viewersMayRunOn() && confirmExit();
    return glb_blnClosing;
}

void Folfound::leave() {
    if (!stopLoading()) return;
    if (mayLeave()) glb_blnClosing = unload();  // a window beside it may hold entries
}

bool Folfound::stopLoading() {
    if (!glb_blnBusy) return true;
    // The load runs below us and needs the window until it has ended.
    glbInterrupt = glb_blnClosing = true;
    QTimer::singleShot(50, this, [this] {
        glb_blnClosing = glbInterrupt;  // the person may have chosen to let it go on
        if (glbInterrupt) leave();
    });
    return false;
}

bool Folfound::queryUnload(CloseReason reason) {
    if (!stopLoading() || !allCheckedIn()) return false;
    if (reason != CloseReason::Code && !mayLeave()) return false;
    keepLayout();
    if (glb_blnClosing) SaveUserSettings(glb_strUserName.trimmed(), "USER", glb_UserDeskSettings, true);
    return true;
}

void DesktopForm::show(const QString& reference) {
    Form::of<Folfound>().open();
    if (reference.isEmpty()) return;
    if (auto* submissions = provided<DeskSubmissions>(); submissions && glb_blnTesser)
        submissions->showApplication(reference);
    else
        showStatus("Application " + reference + " can't be shown: this data set has no submissions");
}

bool DesktopForm::isOpen() const {
    return glb_blnDesktopOpen;
}
