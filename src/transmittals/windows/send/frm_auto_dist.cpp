#include "transmittals/windows/send/frm_auto_dist.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QProgressBar>
#include <QScopeGuard>

#include "config/applications.h"
#include "foundation/form_settings.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "foundation/windows/frm_question.h"
#include "platform/values/values.h"
#include "platform/windows/banner.h"
#include "platform/windows/grid.h"
#include "platform/windows/theme.h"
#include "platform/windows/tool_bar.h"
#include "transmittals/mail/mail.h"
#include "transmittals/windows/select_email.h"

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
      m_grid(new Grid("AutoDistGrid")),
      m_help(new QLabel),
      m_progress(new QProgressBar),
      m_stop(new QPushButton("Stop")) {
    setWindowTitle("Vellumark - Auto Distribution");
    m_grid->setAccessibleName("Distribution");
    m_grid->setFormatText(
        "<Action|<Ref|<Title|<Attachments|<Compression|<To|<MailType|<Email "
        "Address|<Message|<SendFormat|<Row|<Complete");
    m_grid->setColumnType(Action, Grid::Type::Boolean);
    int column = 0;
    for (const char* key : {"ACTION", "MAILREF", "TITLE", "ATTACH", "COMPRESSION", "TO", "EMAILTYPE",
                            "EMAILADDRESS", "MESSAGE", "SENDFORMAT", "ROW", "COMPLETE"})
        m_grid->setColumnKey(column++, key);
    m_grid->setColumnHidden(Row, true);
    m_grid->setEditable(true);
    connect(m_grid, &Grid::beforeEdit, this, &FrmAutoDist::offerChoices);
    connect(m_grid, &Grid::afterEdit, this, [this](int row, int edited) {
        chooseAddress(row, edited);
        readdress(row, edited);
        shareWithRecipient(row, edited);
        showWaitingRows();
    });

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
    m_singleEmails->setChecked(isOn(3));
}

void FrmAutoDist::subSaveFormSettings() {
    const auto setting = [](const char* name, bool on) {
        return FormSetting{name, on ? "1" : "0", "INTEGER"};
    };
    fnSaveXMLFormsettings(objectName(), {setting("DEFAULTPROFILE", (*m_tools)["DEFAULTPROFILE"].ticked()),
                                         setting("ADDCOMMENTS", m_comments->isChecked()),
                                         setting("MAILLOGIN", m_login->isChecked()),
                                         setting("SINGLEMAILS", m_singleEmails->isChecked())});
}

void FrmAutoDist::distribute(Distribution& distribution, SendingPage& page, QWidget* owner) {
    m_distribution = &distribution;
    m_page = &page;
    for (const DistributionRow& row : distribution.rows)
        m_grid->addRow(QStringList{"-1", row.reference, row.title, row.attach, row.compression, row.to,
                                   row.mailType, row.address, row.message, row.sendFormat});
    m_grid->fitColumns();
    // Long texts must not push the Complete column out of sight.
    for (const int column : {Title, Message})
        m_grid->setColumnWidth(column, std::min(m_grid->columnWidth(column), 160));
    (*m_tools)["CHK_NOXMIT"].setTicked(distribution.transmittal.noTransmittalDocument);
    if (distribution.transmittal.vzp2) m_singleEmails->setChecked(true);

    showMailProfile();
    attempt("FnProcessMail:", [&] { m_others.emplace(distribution.transmittal, distribution.rows); });

    const QPointer<FrmAutoDist> alive(this);
    showAndWait(owner);
    // The wait also ends when the program does.
    if (alive && isLoaded()) unload(CloseReason::SessionEnd);
}

/// An e-mail with documents goes by the number of its transmittal.
bool FrmAutoDist::usesReference(int row) const {
    return m_distribution->transmittal.entries.isEmpty() ||
           !values::same(m_grid->text(row, EmailType), u"EMAIL");
}

void FrmAutoDist::offerChoices(int row, int column, bool& refuse) {
    // The ticks only show what is waiting and what has gone.
    refuse =
        m_running || column == Action || column == Complete || (column == MailRef && !usesReference(row));
    if (column == To) m_nameBefore = m_grid->text(row, column);
    if (column == Compression) m_grid->setComboList(LoadCompressUtilityList().join('|'));
    if (column == EmailAddress) m_grid->setComboList(m_grid->text(row, column) + "|[ADDRESS BOOK]|[MANUAL]");
    if (column == EmailType) m_grid->setComboList("EMAIL|PAPER");
    if (column == SendFormat) m_grid->setComboList(LoadUtilityList().join('|') + "|ORIGINAL");
}

void FrmAutoDist::chooseAddress(int row, int column) {
    if (column != EmailAddress) return;
    QString address = m_grid->text(row, column);
    if (address == u"[ADDRESS BOOK]") {
        address = SelectEmail(this).value_or(PickedAddress{}).address;
    } else if (address == u"[MANUAL]") {
        address = AskQuestion(this, {.message = "Enter recipients email address",
                                     .title = "Vellumark Ravozoro",
                                     .filtered = true})
                      .value_or(QString());
        if (address.isEmpty()) return;
    } else {
        return;
    }
    m_grid->setText(row, column, address);
    m_grid->fitColumns(column, column);
}

/// Whoever is named instead of a recipient gets it in his own way, not at the other one's address.
void FrmAutoDist::readdress(int row, int column) {
    const QString name = m_grid->text(row, To).trimmed();
    if (column != To || values::same(name, m_nameBefore.trimmed())) return;
    Recipient recipient;
    attempt("AutoDistGrid_AfterEdit:", [&] {
        recipient = KnownPeople().find(name);
        if (!name.isEmpty()) lookUpStranger(recipient);
    });
    if (name.isEmpty() || isGroup(recipient)) {
        if (isGroup(recipient))
            ask::message(name + " is a group. Here each recipient is one person.", ask::Icon::Exclamation);
        m_grid->setText(row, To, m_nameBefore);
        return;
    }
    m_grid->setText(row, EmailType, recipient.mailType);
    m_grid->setText(row, EmailAddress, recipient.address);
    shareWithRecipient(row, EmailType);
    shareWithRecipient(row, EmailAddress);
}

/// A recipient gets one message, made from the first row. An edit of another row must not go unheeded, with
/// the documents sent to the address that it replaced.
void FrmAutoDist::shareWithRecipient(int row, int column) {
    if (!m_distribution || !QList<int>{Title, To, EmailType, EmailAddress, Message}.contains(column)) return;
    const int each = std::max(int(m_distribution->transmittal.entries.size()), 1);
    const int first = row - (row - m_grid->firstRow()) % each;
    const QString edited = m_grid->text(row, column);
    for (int other = first; other < first + each; ++other) m_grid->setText(other, column, edited);
}

DistributionRow FrmAutoDist::rowAt(int row) const {
    const auto cell = [&](Column column) { return m_grid->text(row, column); };
    return {cell(MailRef),   cell(Title),        cell(Attach),  cell(Compression), cell(To),
            cell(EmailType), cell(EmailAddress), cell(Message), cell(SendFormat)};
}

QList<DistributionRow> FrmAutoDist::rows() const {
    QList<DistributionRow> shown;
    for (int row = m_grid->firstRow(); row <= m_grid->lastRow(); ++row) shown += rowAt(row);
    return shown;
}

/// Delivered, and not changed since.
QSet<int> FrmAutoDist::doneRows() const {
    QSet<int> done;
    for (auto sent = m_sentAs.begin(); sent != m_sentAs.end(); ++sent)
        if (*sent == rowAt(m_grid->firstRow() + sent.key())) done += sent.key();
    return done;
}

void FrmAutoDist::showWaitingRows() {
    const QSet<int> done = doneRows();
    for (const int row : m_sentAs.keys())
        m_grid->setTick(m_grid->firstRow() + row, Action,
                        done.contains(row) ? GridTick::Unticked : GridTick::Ticked);
}

/// People learn before they send that their mail profile isn't set up.
void FrmAutoDist::showMailProfile() {
    const bool usual = (*m_tools)["DEFAULTPROFILE"].ticked();
    subSetHelpText(fnIsEmailNeeded(rows()) ? objectionToMailProfile(usual ? QString() : glb_strEmailProfile)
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
                       .done = doneRows()};
    const bool everythingIsSent = options.done.size() == m_distribution->rows.size();
    bool mayGo = false;
    std::unique_ptr<files::Lock> alone;  // until the run has ended
    attempt({}, [&] {
        if (m_others) alone = m_others->keepOut();
        mayGo = maySendAgain(everythingIsSent);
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
        m_progress->setVisible(running);
        m_stop->setVisible(running);
        for (const char* key : {"SENDMESSAGES", "CHK_NOXMIT", "DEFAULTPROFILE", "EXIT"})
            (*m_tools)[key].setEnabled(!running);
        running ? setCursor(Qt::BusyCursor) : unsetCursor();
    };
    setRunning(true);
    const auto ended = qScopeGuard([&] { setRunning(false); });
    subProcessMailEntries(rows(), options, m_distribution->sheets, *this);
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
    const int row = m_grid->firstRow() + delivery.row;
    m_sentAs[delivery.row] = rowAt(row);
    m_grid->setTick(row, Action, GridTick::Unticked);
    m_grid->setTick(row, Complete, GridTick::Ticked);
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
        const QList<DistributionRow> now = rows();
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
