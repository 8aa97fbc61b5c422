#include "transmittals/windows/send/frm_auto_dist.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QProgressBar>
#include <QScopeGuard>

#include "foundation/form_settings.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "platform/values/values.h"
#include "platform/windows/banner.h"
#include "platform/windows/theme.h"
#include "platform/windows/tool_bar.h"
#include "transmittals/mail/mail.h"
#include "transmittals/windows/send/distribution_grid.h"

namespace {

QCheckBox* checkBox(const char* name, const QString& caption) {
    auto* box = new QCheckBox(caption);
    box->setObjectName(name);
    return box;
}

}  // namespace

FrmAutoDist::FrmAutoDist()
    : Form("FrmAutoDist", &glb_blnAutoDistOpen),
      m_tools(new ToolBar("AutoTools")),
      m_comments(checkBox("CommentCheck", "Add comments to email")),
      m_login(checkBox("loginCheck", "Login to Email")),
      m_singleEmails(checkBox("chkSingleEmails", "Single Email")),
      m_grid(new DistributionGrid),
      m_help(new QLabel),
      m_progress(new QProgressBar),
      m_stop(new QPushButton("Stop")) {
    setWindowTitle("Vellumark - Auto Distribution");
    m_login->setEnabled(false);
    m_login->setToolTip("You are asked to log on whenever the mail profile needs it");

    m_help->setObjectName("lblHelpPanel");
    m_help->setTextFormat(Qt::PlainText);
    m_progress->setObjectName("pbarAutoDist");
    m_progress->setAccessibleName("Progress");
    m_progress->setTextVisible(false);
    m_progress->setFixedWidth(220);
    m_progress->hide();
    m_stop->setObjectName("btnStop");
    m_stop->hide();
    m_help->setMinimumHeight(m_stop->sizeHint().height());
    connect(m_stop, &QPushButton::clicked, this, [this] { m_stopWanted = true; });
    auto* status = new QHBoxLayout;
    status->setContentsMargins(Theme::margin, Theme::gap, Theme::margin, Theme::gap);
    status->addWidget(m_help, 1);
    status->addWidget(m_progress);
    status->addWidget(m_stop);

    auto* page = new QWidget;
    auto* parts = new QVBoxLayout(page);
    parts->setContentsMargins({});
    parts->setSpacing(0);
    parts->addWidget(toolStrip());
    parts->addWidget(new Banner("Vellumark - Automated Distribution", "TRANSMIT"));
    parts->addWidget(m_grid, 1);
    parts->addLayout(status);
    setCentralWidget(page);
    resize(1240, 480);
}

void FrmAutoDist::keyPressEvent(QKeyEvent* event) {
    if (event->key() != Qt::Key_Escape)
        Form::keyPressEvent(event);
    else if (m_running)
        m_stopWanted = true;
    else
        unload(CloseReason::User);
}

QWidget* FrmAutoDist::toolStrip() {
    using Kind = ToolItem::Kind;
    m_tools->setAccessibleName("Distribution Toolbar");
    m_tools->addAll({{.key = "SENDMESSAGES", .toolTip = "Send Messages", .caption = "Send Messages"},
                     {"CHK_NOXMIT", "Do not Include Transmittal Document", Kind::TwoState},
                     {"DEFAULTPROFILE", "Do not use my Vellumark Mailprofile", Kind::TwoState},
                     {"SEP1", {}, Kind::Line},
                     {"EXIT", "Leave Automated Distribution"}});
    connect(m_tools, &ToolBar::clicked, this, [this](const QString& key) {
        if (!m_grid->finishEdit()) return;
        if (key == u"SENDMESSAGES") subSendMessages();
        if (key == u"DEFAULTPROFILE") showMailProfile();
        if (key == u"EXIT") unload();
    });
    auto* strip = new QWidget;
    auto* controls = new QHBoxLayout(strip);
    controls->setContentsMargins(0, 0, Theme::margin, 0);
    controls->setSpacing(Theme::margin);
    controls->addWidget(m_tools);
    for (QCheckBox* box : {m_comments, m_login, m_singleEmails}) controls->addWidget(box);
    controls->addStretch();
    return strip;
}

void FrmAutoDist::load() {
    attempt("subLoadFormettings:AutoDist:", [this] { subLoadFormSettings(); });
    CentreForm(*this);
}

void FrmAutoDist::subLoadFormSettings() {
    QList<FormSetting> settings{{"DEFAULTPROFILE"}, {"ADDCOMMENTS"}, {"MAILLOGIN"}, {"SINGLEMAILS"}};
    fnLoadXMLFormsettings(objectName(), settings);
    const auto isOn = [&](int at) { return values::number(settings[at].SettingValue) != 0; };
    (*m_tools)["DEFAULTPROFILE"].setTicked(isOn(0));
    m_comments->setChecked(isOn(1));
    m_login->setChecked(isOn(2));
    m_usuallySingle = isOn(3);
    m_singleEmails->setChecked(m_usuallySingle);
}

void FrmAutoDist::subSaveFormSettings() {
    // One package needs one mail, which is nobody's choice for the next transmittal.
    const bool forced = m_distribution && m_distribution->transmittal.vzp2;
    const auto setting = [](const char* name, bool on) {
        return FormSetting{name, on ? "1" : "0", "INTEGER"};
    };
    fnSaveXMLFormsettings(
        objectName(),
        {setting("DEFAULTPROFILE", (*m_tools)["DEFAULTPROFILE"].ticked()),
         setting("ADDCOMMENTS", m_comments->isChecked()), setting("MAILLOGIN", m_login->isChecked()),
         setting("SINGLEMAILS", forced ? m_usuallySingle : m_singleEmails->isChecked())});
}

void FrmAutoDist::distribute(Distribution& distribution, SendingPage& page, QWidget* owner) {
    m_distribution = &distribution;
    m_page = &page;
    m_grid->setDistribution(distribution);
    (*m_tools)["CHK_NOXMIT"].setTicked(distribution.transmittal.noTransmittalDocument);
    if (distribution.transmittal.vzp2) m_singleEmails->setChecked(true);

    showMailProfile();
    attempt("FnProcessMail:", [&] { m_others.emplace(distribution.transmittal, distribution.rows); });

    const QPointer<FrmAutoDist> alive(this);
    showAndWait(owner);
    // The wait also ends when the program does.
    if (alive && isLoaded()) unload(CloseReason::SessionEnd);
}

/// People learn before they send that their mail profile isn't set up.
void FrmAutoDist::showMailProfile() {
    const bool usual = (*m_tools)["DEFAULTPROFILE"].ticked();
    subSetHelpText(fnIsEmailNeeded(m_grid->rows())
                       ? objectionToMailProfile(usual ? QString() : glb_strEmailProfile)
                       : QString());
}

/// Nobody gets it twice by one click too many, or because a colleague has sent it meanwhile.
bool FrmAutoDist::maySendAgain(bool everythingIsSent) {
    const QStringList served = m_others ? m_others->served(m_deliveries) : QStringList();
    // Who of them got a mail without documents is on no record.
    const QString who = m_distribution->transmittal.entries.isEmpty() ? "It was for:" : "These have got it:";
    if (!served.isEmpty() &&
        !ask::confirmed("This transmittal has been sent already, perhaps by somebody else. " + who + "\r\n" +
                            served.join("\r\n") + "\r\n\r\nSend it all the same ?",
                        ask::Icon::Question, ask::productName, 2))
        return false;
    if (m_others) m_others->accept();
    return !everythingIsSent || ask::confirmed("Everything has been sent.\r\nSend it all once more ?",
                                               ask::Icon::Question, ask::productName, 2);
}

void FrmAutoDist::subSendMessages() {
    if (m_running || !m_distribution) return;
    const Outgoing& transmittal = m_distribution->transmittal;
    if (!enterMissing(m_deliveries, transmittal.id)) return;
    if (transmittal.vzp2) m_singleEmails->setChecked(true);
    RunOptions options{.documentsPerRecipient = int(transmittal.entries.size()),
                       .transId = transmittal.id,
                       .singleMails = m_singleEmails->isChecked(),
                       .includeTransmittalDocument = !(*m_tools)["CHK_NOXMIT"].ticked(),
                       .wholeSet = transmittal.redlines,
                       .onePackage = transmittal.vzp2,
                       .addComments = m_comments->isChecked(),
                       .recorded = m_deliveries,
                       .done = m_grid->doneRows()};
    const bool everythingIsSent = options.done.size() == m_distribution->rows.size();
    bool mayGo = false;
    std::unique_ptr<files::Lock> alone;  // until the run has ended
    attempt({}, [&] {
        if (m_others) alone = m_others->keepOut();
        mayGo = maySendAgain(everythingIsSent) && mayGoAsStored(*m_distribution);
    });
    if (!mayGo) return;
    if (everythingIsSent) options.done.clear();
    if (!(*m_tools)["DEFAULTPROFILE"].ticked()) {
        options.profile = glb_strEmailProfile;
        options.password = glb_strEmailPassword;
    }

    const auto setRunning = [this](bool running) {
        m_running = running;
        m_stopWanted = false;
        m_grid->setEditable(!running);
        m_progress->setVisible(running);
        m_stop->setVisible(running);
        for (const char* key : {"SENDMESSAGES", "CHK_NOXMIT", "DEFAULTPROFILE", "EXIT"})
            (*m_tools)[key].setEnabled(!running);
        running ? setCursor(Qt::BusyCursor) : unsetCursor();
    };
    setRunning(true);
    const auto ended = qScopeGuard([&] { setRunning(false); });
    subProcessMailEntries(m_grid->rows(), options, m_distribution->sheets, *this);
}

void FrmAutoDist::subSetHelpText(const QString& text) {
    m_help->setText(text);
}

void FrmAutoDist::subSetProgress(int value, int maximum) {
    m_progress->setValue(maximum > 0 ? value * 100 / maximum : 0);
    waits::yield();
}

void FrmAutoDist::delivered(const SentMessage& delivery) {
    if (!m_deliveries.contains(delivery)) m_deliveries += delivery;
    m_grid->markSent(delivery.row);
}

bool FrmAutoDist::queryUnload(CloseReason reason) {
    if (m_running) return false;
    subSaveFormSettings();
    if (!m_page) return true;

    QSet<int> sent;
    for (const SentMessage& delivery : m_deliveries) sent += delivery.row;
    const bool all = sent.size() == m_distribution->rows.size();
    const bool mayAsk = reason == CloseReason::User || reason == CloseReason::Code;
    if (!sent.isEmpty() && !all && mayAsk &&
        ask::message(
            {.text =
                 "This transmission is partially complete\r\nVellumark will have to mark it as complete\r\n"
                 "if you continue.\r\nContinue and Save as Complete ?",
             .icon = ask::Icon::Question,
             .buttons = ask::Buttons::OkCancel,
             .defaultButton = 2}) != ask::Answer::Ok)
        return false;

    // What still can't be entered has been reported, and keeps nobody in the window.
    std::ignore = enterMissing(m_deliveries, m_distribution->transmittal.id);
    QList<DocKey> documents;
    for (const SentMessage& delivery : m_deliveries)
        if (!delivery.document.DWGNO.isEmpty() && !documents.contains(delivery.document))
            documents += delivery.document;
    std::exchange(m_page, nullptr)
        ->enterSent({.documents = documents,
                     .reachedAnybody = !sent.isEmpty(),
                     .reachedEverybody = all,
                     .to = toLine(NotServed::Stay),
                     .served = toLine(all ? NotServed::Stay : NotServed::Leave)});
    return true;
}

QString FrmAutoDist::toLine(NotServed notServed) const {
    QString line = m_distribution->transmittal.to;
    attempt("SaveTransMittal:", [&] {
        const QList<DistributionRow> now = m_grid->rows();
        const auto isNamedAsPlanned = [&](const DistributionRow& row) {
            return row.to == now[&row - m_distribution->rows.data()].to;
        };
        if (notServed == NotServed::Stay && std::ranges::all_of(m_distribution->rows, isNamedAsPlanned))
            return;
        line = toLineAfter(*m_distribution, now, m_deliveries,
                           m_others ? m_others->everServed() : QStringList(), notServed);
    });
    return line;
}
