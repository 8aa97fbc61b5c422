#include "monitor/windows/frm_main.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QGroupBox>
#include <QGuiApplication>
#include <QLabel>
#include <QPlainTextEdit>
#include <QScreen>

#include "monitor/error_log.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/pictures.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/twips.h"

namespace {

template <class Control, class... Arguments>
Control* named(const char* name, Arguments&&... arguments) {
    auto* control = new Control(std::forward<Arguments>(arguments)...);
    control->setObjectName(name);
    return control;
}

QGroupBox* framed(const char* name, const QString& caption, QWidget* content) {
    auto* frame = named<QGroupBox>(name, caption);
    auto* inside = new QVBoxLayout(frame);
    inside->setContentsMargins({});
    inside->addWidget(content);
    return frame;
}

}  // namespace

FrmMain::FrmMain()
    : Form("frmMain"),
      m_watcher([this](const FLXML& request, qint32 type) {
          m_requestInfo->setText("Ferrylink Request =" + QString::number(type));
          SetRequestFlink(&request);
      }),
      m_status(new StatusBar("stbStatusBar")) {
    setWindowTitle("DERorered 1.0 - Uses Ferrylink V1.0 Build 1001");
    setWindowIcon(pictures::icon("TRANSMIT"));
    setTitleButtons(false, false, false);
    auto* tabs = new TabStrip("tabOptions");
    tabs->addTab("Monitor", monitorPage());
    tabs->addTab("Ferrylink (Passed)", requesterPage());
    tabs->showTab(tabs->addTab("Display", displayPage()));
    setCentralWidget(tabs);
    m_status->add("gateway").setText("Ferrylink");
    m_status->add("monitoring", {}, true);
    setStatusBar(m_status);
    addMenus();
    findChild<QLineEdit*>("txtBCRef")->setFocus();
    resize(sizeHint().expandedTo({440, 0}));
}

QWidget* FrmMain::monitorPage() {
    auto* monitor = named<QCheckBox>("chkMonitor", "Monitor");
    auto* respond = named<QCheckBox>("chkRespond", "Respond");
    auto* generate = named<QCheckBox>("chkGenerateBCRef", "Generate BCRef");
    connect(monitor, &QCheckBox::toggled, this, &FrmMain::setMonitoring);
    connect(respond, &QCheckBox::toggled, this, [this](bool on) { m_watcher.Respond = on; });
    connect(generate, &QCheckBox::toggled, this, [this](bool on) { m_watcher.GenerateBCRef = on; });
    m_requestInfo = named<QLabel>("lblRequestInfo");
    m_requestInfo->setTextFormat(Qt::PlainText);
    m_requestInfo->setWordWrap(true);
    m_requestText = named<QPlainTextEdit>("txtFLData");
    m_requestText->setAccessibleName("Request");
    m_requestText->setReadOnly(true);
    m_requestText->setLineWrapMode(QPlainTextEdit::NoWrap);

    auto* page = new QWidget;
    auto* switches = new QHBoxLayout;
    for (QCheckBox* box : {monitor, respond, generate}) switches->addWidget(box);
    auto* rows = new QVBoxLayout(page);
    rows->addLayout(switches);
    rows->addWidget(m_requestInfo);
    rows->addWidget(m_requestText, 1);
    return page;
}

QWidget* FrmMain::requesterPage() {
    auto* fields = new FieldPanel;
    for (const QString tag : {"Company Name", "Product Name", "Program Name", "Program Version",
                              "Program Version Major", "Program Version Minor", "Program Version Build"})
        m_requester.append(fields->add<ShownText>("txt" + QString(tag).remove(' '), tag));
    return fields;
}

QWidget* FrmMain::displayPage() {
    auto* fields = new FieldPanel;
    auto* company = fields->add<QLineEdit>("txtFLDisplayCompany", "Company Name");
    auto* product = fields->add<QLineEdit>("txtFLDisplayProduct", "Product Name");
    auto* program = fields->add<QLineEdit>("txtFLDisplayProgram", "Program Name");
    auto* majorVersion = fields->add<QLineEdit>("txtFLDisplayMajor", "Program Version Major");
    auto* minorVersion = fields->add<QLineEdit>("txtFLDisplayMinro", "Program Version Minor");
    auto* reference = named<QLineEdit>("txtBCRef");
    reference->setToolTip("Enter BC Ref");
    reference->setAccessibleName("BC-Ref");
    auto* display = named<QPushButton>("cmdDisplayBCRef", "Display");
    display->setToolTip("Request Document Display BC Ref");
    setDefaultButton(display);
    connect(display, &QPushButton::clicked, this, [=] {
        const waits::Command once("cmdDisplayBCRef");
        if (once)
            requestDisplay({company->text(), product->text(), program->text(), majorVersion->text(),
                            minorVersion->text(), reference->text()});
    });

    auto* request = new QWidget;
    auto* row = new QHBoxLayout(request);
    row->addWidget(reference, 1);
    row->addWidget(display);
    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->addWidget(framed("fmeDisplayFLSettings", "FL Binding Settins  (see BINDINGINFO.TXT)", fields));
    rows->addWidget(framed("fmeBCRef", "BC-Ref", request));
    return page;
}

void FrmMain::addMenus() {
    menus().add({"mnuFiles", "Files", "", {{"mnuFileClose", "&Close"}}});
    menus().add({"mnuTray",
                 "Tray Menu",
                 "",
                 {{"mnuTrayCloseMenu", "&Close Menu"}, MenuItem::line, {"mnuTrayShutDown", "&Shutdown"}},
                 false});
    connect(&menus(), &Menus::clicked, this, [this](const QString& key) {
        if (key == "mnuFileClose") unload(CloseReason::User);
        if (key == "mnuTrayShutDown") unload();
    });
}

void FrmMain::load() {
    const QRect screen = twips::fromPixels(QGuiApplication::primaryScreen()->geometry());
    QRect whole = place();
    whole.moveTo(screen.x() + CentreCoordinate(screen.width(), whole.width(), false),
                 screen.y() + CentreCoordinate(screen.height(), whole.height(), false));
    setPlace(whole);
    SetRequestFlink(nullptr);
    if (QSystemTrayIcon::isSystemTrayAvailable())
        AddTrayIcon("Ferrylink V 1.0 Monitor");
    else
        show();
}

bool FrmMain::queryUnload(CloseReason reason) {
    if (reason != CloseReason::User || !m_tray.isVisible()) return true;
    hide();
    return false;
}

void FrmMain::unloaded() {
    RemoveTrayIcon();
    Q_EMIT over();
}

void FrmMain::AddTrayIcon(const QString& tip) {
    m_tray.setIcon(windowIcon());
    m_tray.setToolTip(tip);
    m_tray.setContextMenu(menus()["mnuTray"].action()->menu());
    // Many trays report a double-click as two single ones.
    connect(&m_tray, &QSystemTrayIcon::activated, this, [this](QSystemTrayIcon::ActivationReason reason) {
        if (reason != QSystemTrayIcon::DoubleClick && reason != QSystemTrayIcon::Trigger) return;
        show();
        bringToFront();
    });
    m_tray.show();
}

void FrmMain::setMonitoring(bool on) {
    StatusPanel& panel = (*m_status)["monitoring"];
    SetRequestFlink(nullptr);
    m_requestInfo->clear();
    try {
        on ? m_watcher.start() : m_watcher.stop();
        panel.setText(on ? "Monitoring......." : "Not Monitoring ......");
    } catch (const Failure& failure) {
        panel.setText("Failed Start Monitoring.......");
        m_requestInfo->setText(failure.description());
    }
}

void FrmMain::ApplyFlinkIdentity() {
    const auto text = [this](int box) { return m_requester[box]->text().trimmed(); };
    m_watcher.setIdentity(
        {text(0), text(1), text(2), text(4).toShort(), text(5).toShort(), text(6).toShort(), {}});
}

void FrmMain::SetRequestFlink(const FLXML* request) {
    QStringList texts(m_requester.size(), "No RequestFlink Object");
    const bool known = request && request->Requester;
    if (known) {
        const ferrylink::Identity& who = *request->Requester;
        texts = QStringList{who.CompanyName,
                            who.ProductName,
                            who.ProgramName,
                            who.ProgramVersion(),
                            QString::number(who.ProgramVersionMajor),
                            QString::number(who.ProgramVersionMinor),
                            QString::number(who.ProgramVersionBuild)};
    }
    for (qsizetype box = 0; box < texts.size(); ++box) m_requester[box]->setText(texts[box]);
    m_requestText->setPlainText(known ? request->XML() : QString());
}
