#pragma once

#include "platform/windows/form.h"
#include "transmittals/send/other_senders.h"
#include "transmittals/send/to_line.h"

class DistributionGrid;
class QCheckBox;
class QLabel;
class QProgressBar;
class QPushButton;
class ToolBar;

/// Shows a distribution, one row for each recipient and document, for checking and sending. Closing it enters
/// what was sent in the documents' history and in the transmittal.
class FrmAutoDist : public Form, private RunObserver {
public:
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
    DistributionGrid* m_grid;
    QLabel* m_help;
    QProgressBar* m_progress;
    QPushButton* m_stop;

    Distribution* m_distribution = nullptr;
    SendingPage* m_page = nullptr;
    std::optional<OtherSenders> m_others;
    /// Of all runs, as they were sent: editing a row afterwards changes nothing here.
    QList<SentMessage> m_deliveries;
    bool m_running = false, m_stopWanted = false;
    bool m_usuallySingle = false;  ///< as the window was left before
};
