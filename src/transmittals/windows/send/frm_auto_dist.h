#pragma once

#include "platform/windows/form.h"
#include "transmittals/send/other_senders.h"
#include "transmittals/send/to_line.h"

class Grid;
class QCheckBox;
class QLabel;
class QProgressBar;
class QPushButton;
class ToolBar;

/// Shows a distribution, one row for each recipient and document, for checking and sending. Closing it enters
/// what was sent in the documents' history and in the transmittal.
class FrmAutoDist : public Form, private RunObserver {
public:
    enum Column {
        Action,
        MailRef,
        Title,
        Attach,
        Compression,
        To,
        EmailType,
        EmailAddress,
        Message,
        SendFormat,
        Row,
        Complete
    };

    FrmAutoDist();

    /// Returns when the window has closed.
    void distribute(Distribution& distribution, SendingPage& page, QWidget* owner);

protected:
    void load() override;
    [[nodiscard]] bool queryUnload(CloseReason reason) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] QWidget* toolStrip();
    void subLoadFormSettings();
    void subSaveFormSettings();
    [[nodiscard]] bool usesReference(int row) const;
    void offerChoices(int row, int column, bool& refuse);
    void chooseAddress(int row, int column);
    void readdress(int row, int column);
    void shareWithRecipient(int row, int column);
    [[nodiscard]] DistributionRow rowAt(int row) const;
    [[nodiscard]] QList<DistributionRow> rows() const;
    [[nodiscard]] QSet<int> doneRows() const;
    void showWaitingRows();
    void showMailProfile();
    [[nodiscard]] bool maySendAgain(bool everythingIsSent);
    void subSendMessages();
    [[nodiscard]] QString toLine(NotServed notServed) const;

    void subSetHelpText(const QString& text) override;
    void subSetProgress(int value, int maximum) override;
    void delivered(const SentMessage& delivery) override;
    [[nodiscard]] bool stopWanted() override { return m_stopWanted; }

    ToolBar* m_tools;
    QCheckBox *m_comments, *m_login, *m_singleEmails;
    Grid* m_grid;
    QLabel* m_help;
    QProgressBar* m_progress;
    QPushButton* m_stop;

    Distribution* m_distribution = nullptr;
    SendingPage* m_page = nullptr;
    std::optional<OtherSenders> m_others;
    QString m_nameBefore;  ///< in the cell of the To column that is being edited
    /// Of all runs, as they were sent: editing a row afterwards changes nothing here.
    QList<SentMessage> m_deliveries;
    /// What each delivered row held when it last went.
    QHash<int, DistributionRow> m_sentAs;
    bool m_running = false, m_stopWanted = false;
};
