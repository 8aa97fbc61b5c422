#include "transmittals/windows/outbound_page.h"

#include <QBoxLayout>
#include <QCheckBox>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <limits>

#include "desktop/desk_documents.h"
#include "detail/windows/detail_tabs.h"
#include "docfiles/external_programs.h"
#include "foundation/file_helpers.h"
#include "foundation/state.h"
#include "platform/values/values.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/pictures.h"
#include "platform/windows/theme.h"
#include "platform/windows/tool_bar.h"
#include "register/state.h"
#include "startup/windows/frm_people.h"
#include "transmittals/outbound/copy_out.h"
#include "transmittals/send/plan.h"
#include "transmittals/send/sheets.h"
#include "transmittals/windows/entry_grid.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/select_email.h"
#include "transmittals/windows/send/send.h"

namespace {
const QString viewKey = QStringLiteral("VIEWXMIT");
}

OutboundPage::OutboundPage(FrmTrans& centre)
    : CentrePage(centre, "szTransFrame", "Outbound Mail / Transmittals", "TRANSMIT"),
      m_hasAddressBook(!fnFileExists(glb_strCentralPath.trimmed() + "\\NOADDRESS.DAT")),
      m_tools(new ToolBar("tlbrAttach")),
      m_entries(new EntryGrid(centre, m_transmittal)) {
    addPanel(headerFields(), 2);
    addAttachTools();
    addPanel(m_tools);
    addPanel(m_entries, 3);
    addCommands();
    listenToTexts();
}

// --- the controls

QWidget* OutboundPage::headerFields() {
    auto* fields = new FieldPanel(3);
    m_id = fields->add<ShownText>("txtTransID", "Trans Id");
    m_date = fields->add<ShownText>("lblDate", "Date");
    m_createdBy = fields->add<ShownText>("lblCreatedby", "Created By");
    fields->add(recipientField(), "To", true);
    m_subject = fields->add<QLineEdit>("txtMailSubject", "&Subject/Title", true);
    m_subject->setMaxLength(255);
    m_message = fields->add<QPlainTextEdit>("txtMailMessage", "&Message", true);
    return fields;
}

QWidget* OutboundPage::recipientField() {
    m_to = new QLineEdit;
    m_to->setMaxLength(std::numeric_limits<int>::max());
    m_to->setObjectName("txtMailTo");
    m_to->setAccessibleName("To");
    m_pickPeople = new QPushButton("To&....");
    m_pickPeople->setObjectName("btnMailTo");
    m_pickAddress = new QPushButton(pictures::icon("PERSON"), {});
    m_pickAddress->setObjectName("btnAddContact");
    m_pickAddress->setToolTip("Messaging Address Book");
    m_pickAddress->setAccessibleName("Messaging Address Book");
    m_toFolder = new QCheckBox("To a Folder");
    m_toFolder->setObjectName("chkToFolder");
    m_toFolder->setEnabled(false);
    connect(m_pickPeople, &QPushButton::clicked, this,
            [this] { centre().perform("btnMailTo_Click:", [this] { subPickRecipients(); }); });
    connect(m_pickAddress, &QPushButton::clicked, this,
            [this] { centre().perform("btnAddContact_Click:", [this] { subPickFromAddressBook(); }); });

    auto* field = new QWidget;
    auto* row = new QHBoxLayout(field);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(Theme::gap);
    row->addWidget(m_to);
    row->addWidget(m_toFolder);
    // Before the field: who goes on to the subject with Tab and types must not press them.
    row->insertWidget(0, m_pickPeople);
    row->insertWidget(1, m_pickAddress);
    return field;
}

void OutboundPage::addAttachTools() {
    using Kind = ToolItem::Kind;
    m_tools->setAccessibleName("Attach Options");
    m_tools->addAll({{"CHK_ZIP", "Set all Compression to Zip", Kind::TwoState},
                     {"CHK_VZP2", "Create VZP2 File", Kind::TwoState},
                     {"CHK_REDLINE", "Include Redlines", Kind::TwoState},
                     {"SEP1", {}, Kind::Line},
                     {"ADDSINGLE", "Add currently selected document"},
                     {"ADDSELECTED", "Add all documents selected on the desktop"},
                     {"ADDDESKTOP", "Add all documents on your desktop"},
                     {"ADDOTHER", "Add other documents to your Mail/Transmittal"},
                     {"SEP2", {}, Kind::Line},
                     {"CHK_NOXMIT", "No Transmittal Document", Kind::TwoState},
                     {viewKey, "View Transmittal Document"},
                     {"LOCKDOC", "Don't overwrite Transmittal Document", Kind::TwoState},
                     {"SEP3", {}, Kind::Line},
                     {"DELETE", "Remove Selected Attachment"}});
    m_tools->addEntry("ADDOTHER", "ADDFOLD", "Add documents in the same folder");
    m_tools->addEntry("ADDOTHER", "ADDREFS", "Add reference documents");
    subLoadViewMenu();

    const auto run = [this](const QString& key) {
        if (m_entries->finishEdit())
            centre().perform("tlbrAttach_ButtonClick:", [this, key] { runAttachTool(key); });
    };
    connect(m_tools, &ToolBar::clicked, this, run);
    connect(m_tools, &ToolBar::entryClicked, this, [run](const QString&, const QString& key) { run(key); });
}

void OutboundPage::addCommands() {
    const auto editable = [this] { return !m_transmittal.isActioned(); };
    addCommand("NEW", [this] { startMailTo({}); });
    addCommand("SEARCH", [this] { centre().showPage(SentSearch); });
    addCommand(
        "DELETE", [this] { m_transmittal.askAndDelete(); }, editable);
    addCommand("COPYTOFOLD", [this] { subSetCopyToFolder(m_transmittal); });
    addCommand(
        "SAVE",
        [this] {
            if (m_transmittal.id().isEmpty())
                centre().status().show("A mail without documents is stored when it is sent");
            else
                save();
        },
        editable);
    // Unlike the attachment tool bar's, this button also takes a document without a file.
    addCommand(
        "ADDSINGLE",
        [this] {
            m_transmittal.SetTransID();
            m_transmittal.subAddDocToTransmittal(glb_CurrentDoc);
        },
        editable);
    for (const QString key : {"ADDSELECTED", "ADDDESKTOP"})
        addCommand(
            key, [this, key] { addFromDesk(key); }, editable);
    addCommand(
        "ADDOTHER", [] {}, editable);  // works through its menu
    addCommand(
        "ADDREF", [this] { subAddRelatedDocs(m_transmittal, RelatedDocs::References); }, editable);
    addCommand(
        "ADDFOLD", [this] { subAddRelatedDocs(m_transmittal, RelatedDocs::Folders); }, editable);
    addCommand(
        "VIEW", [this] { viewTransmittalDocument(1); }, editable);
    addCommand(
        "MAILSEND", [this] { send(); }, [this] { return m_transmittal.canBeSent(); });
}

void OutboundPage::listenToTexts() {
    connect(m_to, &QLineEdit::textChanged, this, [this](const QString& text) {
        m_transmittal.setTo(text);
        m_toFolder->setChecked(parleyFolderOf(text).has_value());
        subLoadViewMenu();
        centre().SetButtonsAccess();
    });
    connect(m_subject, &QLineEdit::textChanged, this,
            [this](const QString& text) { m_transmittal.setSubject(text); });
    connect(m_message, &QPlainTextEdit::textChanged, this, [this] {
        m_transmittal.setMessage(m_message->toPlainText().replace('\n', "\r\n"));
        centre().SetButtonsAccess();
    });
}

// --- showing the transmittal

void OutboundPage::entered(Id) {
    m_to->setFocus();
}

bool OutboundPage::mayLeave() {
    m_entries->commitEdit();
    return m_transmittal.subAskSaveTransmittal();
}

bool OutboundPage::mayDropMail() const {
    const TransHeader& header = m_transmittal.header();
    if (!m_transmittal.id().isEmpty() || (header.Comments1.isEmpty() && header.Comments2.isEmpty()))
        return true;
    return ask::confirmed("The mail that you have begun has not been sent.\r\nLeave without it ?",
                          ask::Icon::Question, ask::productName, 2);
}

bool OutboundPage::mayReplace() {
    return mayLeave() && mayDropMail();
}

void OutboundPage::showState() {
    showHeader();
    showOptions();
    m_entries->showEntries();
}

void OutboundPage::showHeader() {
    const TransHeader header = m_transmittal.header();
    m_id->setText(header.Transid);
    m_date->setText(header.Date.isValid() ? values::format(header.Date, u"dd/mm/yyyy hh:nn:ss") : QString());
    m_createdBy->setText(header.By);
    if (m_to->text() != header.FAO) m_to->setText(header.FAO);
    if (m_subject->text() != header.Comments1) m_subject->setText(header.Comments1);
    const QString message = QString(header.Comments2).remove('\r'), shown = m_message->toPlainText();
    // Nothing is stored of an empty line at its end, on which the person may be about to write.
    if (shown != message && (message.isEmpty() || shown.trimmed() != message)) {
        const QSignalBlocker unchanged(m_message);  // other line ends are no change to be saved
        m_message->setPlainText(message);
    }

    // Read-only rather than disabled: a long message that has gone out can still be scrolled and copied.
    const bool locked = m_transmittal.isActioned();
    m_to->setReadOnly(locked);
    m_subject->setReadOnly(locked);
    m_message->setReadOnly(locked);
    m_pickPeople->setEnabled(!locked);
    m_pickAddress->setEnabled(!locked && m_hasAddressBook);
}

void OutboundPage::showOptions() {
    const AttachOptions& options = m_transmittal.options();
    (*m_tools)["CHK_ZIP"].setTicked(options.zip);
    (*m_tools)["CHK_VZP2"].setTicked(options.vzp2);
    (*m_tools)["CHK_REDLINE"].setTicked(options.redlines);
    (*m_tools)["CHK_NOXMIT"].setTicked(options.noTransmittalDocument);
    (*m_tools)["LOCKDOC"].setTicked(options.dontOverwrite);
    for (const char* key : {"ADDSINGLE", "ADDSELECTED", "ADDDESKTOP", "ADDOTHER", "DELETE"})
        (*m_tools)[key].setEnabled(!m_transmittal.isActioned());
}

void OutboundPage::subLoadViewMenu() {
    m_tools->clearEntries(viewKey);
    m_tools->addEntry(viewKey, "VIEWHDR", "View Transmittal to...").setEnabled(false);
    int number = 0;
    for (QString recipient : splitRecipients(m_to->text()))
        m_tools->addEntry(viewKey, viewKey + QString::number(++number), recipient.replace('&', "&&"));
}

// --- what others start

void OutboundPage::startMailTo(const QString& recipient) {
    if (!mayReplace()) return;
    m_transmittal.subClearMailForm();
    m_transmittal.setTo(recipient);
}

void OutboundPage::startReply(const QString& sender, const QString& subject, const QString& message) {
    if (!mayReplace() || !centre().showPage(Outbound)) return;
    m_transmittal.subReplyToMail(sender, subject, message);
    m_message->setFocus();
}

void OutboundPage::openStored(const QString& id) {
    if (!mayReplace()) return;
    if (m_transmittal.ShowTransid(id))
        centre().showPage(Outbound);
    else
        ask::message("Transmittal " + id + " was not found", ask::Icon::Information);
}

void OutboundPage::sendDistribution(const DocRecord& document, const QStringList& recipients) {
    if (!mayReplace()) return;
    const bool started = m_transmittal.startDistribution(document, recipients);
    showState();  // after a failure the page still shows what was to be sent
    // Who has pressed "Send entries by email" would take a box that tells of a success for the end of it.
    if (started) centre().status().show("It goes once you press Send");
}

void OutboundPage::startCopyOut() {
    if (mayReplace()) subCreateCopyToFolder(m_transmittal, true);
}

// --- commands

void OutboundPage::runAttachTool(const QString& key) {
    const Entry* button = m_tools->find(key);
    const bool down = button && button->ticked();
    if (key == u"CHK_ZIP") m_transmittal.setZip(down);
    if (key == u"CHK_VZP2") m_transmittal.setVzp2(down);
    if (key == u"CHK_REDLINE") m_transmittal.setRedlines(down);
    if (key == u"CHK_NOXMIT") m_transmittal.setNoTransmittalDocument(down);
    if (key == u"LOCKDOC") m_transmittal.subSetLockDoc(down);
    if (key == u"ADDSINGLE") {
        m_transmittal.SetTransID();
        addCurrentDocument(m_transmittal);
    }
    if (key == u"ADDSELECTED" || key == u"ADDDESKTOP") addFromDesk(key);
    if (key == u"ADDOTHER" || key == u"ADDFOLD") subAddRelatedDocs(m_transmittal, RelatedDocs::Folders);
    if (key == u"ADDREFS") subAddRelatedDocs(m_transmittal, RelatedDocs::References);
    if (key == u"DELETE") m_entries->subRemoveTransEntry();
    if (key.startsWith(viewKey)) viewTransmittalDocument(std::max(1, key.mid(viewKey.size()).toInt()));
}

void OutboundPage::addFromDesk(const QString& key) {
    const bool selected = key == u"ADDSELECTED";
    StatusLine& status = centre().status();
    m_transmittal.SetTransID();
    status.show(selected ? "Adding selected documents to transmittal" : "Adding documents to transmittal");
    (selected ? subAddSelectedDocs : subAddDesktopDocs)(m_transmittal, status);
    if (selected && GetDeskDocs(DeskDocs::Selected).isEmpty())
        return status.show("Tick documents on the desktop first");
    status.show(status.stopWanted() ? "Stopped" : selected ? "Selected Documents Added" : "");
}

/// A failure has been reported.
void OutboundPage::save() {
    centre().status().show("Saving the transmittal");
    const bool saved = m_transmittal.SaveTransMittal();
    centre().status().show(saved ? "Saved" : "");
}

void OutboundPage::subPickRecipients() {
    m_transmittal.addRecipients(PickPeople(&centre(), PeopleMode::Both).names);
}

void OutboundPage::subPickFromAddressBook() {
    const auto picked = SelectEmail(&centre());
    if (!picked) return;
    if (picked->address.contains("SMTP:", Qt::CaseInsensitive))
        m_transmittal.addRecipients({picked->name});
    else
        ask::message(
            "Vellumark is currently unable to handle email addresses\r\n"
            "other than SMTP ones. You may have to store the users external\r\nemail address",
            ask::Icon::Exclamation);
}

/// Of who stands there in the To line.
void OutboundPage::viewTransmittalDocument(int entry) {
    if (!m_entries->showsAll())
        return centre().status().show(
            "This transmittal holds documents that you do not have the rights to see");
    const QString path =
        transmittalDocumentPath(m_transmittal.id(), recipientNumber(m_transmittal.header().FAO, entry));
    if (!fnFileExists(path))
        centre().status().show(
            "There is no transmittal document: it is written at each send, and may have been deleted since");
    else if (!ShellOpen(path))
        ask::message("No program is set up to open\r\n" + path, ask::Icon::Exclamation);
}

void OutboundPage::send() {
    centre().status().show({});
    if (!m_transmittal.takeOverOthersChanges()) return;
    if (parleyFolderOf(m_transmittal.header().FAO))
        return subCopyFilesToFolder(m_transmittal, centre().status());
    m_transmittal.subStampDateAndAuthor();
    fnSendMessages(&centre(), m_transmittal.outgoing(centre().usesDefaultProfile()), *this);
    ShowtabDetail();  // the documents' distribution has new rows
}

void OutboundPage::showTransId(const QString& id) {
    m_transmittal.setId(id);
    showHeader();
}

bool OutboundPage::saveForSending() {
    showState();
    return m_transmittal.SaveTransMittal();
}
