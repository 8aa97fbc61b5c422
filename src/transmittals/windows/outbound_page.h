#pragma once

#include "transmittals/outbound/adding.h"
#include "transmittals/windows/centre_page.h"

class EntryGrid;
class QCheckBox;
class QLineEdit;
class QPlainTextEdit;
class QPushButton;
class ToolBar;

/// The page on which a transmittal or a mail is written and sent. It shows an OutboundTransmittal; whoever
/// changes that does so inside FrmTrans::perform(), which shows the result.
class OutboundPage : public CentrePage, private SendingPage {
public:
    explicit OutboundPage(FrmTrans& centre);

    [[nodiscard]] OutboundTransmittal& transmittal() { return m_transmittal; }

    // Each of these first offers to save what it replaces, and asks before a begun mail is dropped.
    void startMailTo(const QString& recipient);
    void startReply(const QString& sender, const QString& subject, const QString& message);
    void openStored(const QString& id);
    void sendDistribution(const DocRecord& document, const QStringList& recipients);
    /// Of the desktop's current document and those filed under it, for the consultation service.
    void startCopyOut();

    /// A mail without documents has no number, and is stored only when it is sent. Asks if one was begun.
    [[nodiscard]] bool mayDropMail() const;

    void entered(Id from) override;
    [[nodiscard]] bool mayLeave() override;
    void showState() override;

private:
    [[nodiscard]] bool mayReplace();
    [[nodiscard]] QWidget* headerFields();
    [[nodiscard]] QWidget* recipientField();
    void addAttachTools();
    void addCommands();
    void listenToTexts();

    void showHeader();
    void showOptions();
    void subLoadViewMenu();

    void runAttachTool(const QString& key);
    void save();
    void addFromDesk(const QString& key);
    void subPickRecipients();
    void subPickFromAddressBook();
    void viewTransmittalDocument(int entry);
    void send();

    void showTransId(const QString& id) override;
    [[nodiscard]] bool saveForSending() override;
    void enterSent(const SendResult& result) override { m_transmittal.enterSent(result); }

    OutboundTransmittal m_transmittal;
    bool m_hasAddressBook;
    QLineEdit *m_id = nullptr, *m_date = nullptr, *m_createdBy = nullptr, *m_to = nullptr,
              *m_subject = nullptr;
    QPlainTextEdit* m_message = nullptr;
    QPushButton *m_pickPeople = nullptr, *m_pickAddress = nullptr;
    QCheckBox* m_toFolder = nullptr;
    ToolBar* m_tools;
    EntryGrid* m_entries;
};
