#pragma once

#include <QSystemTrayIcon>

#include "monitor/requests.h"
#include "platform/windows/form.h"

class QLabel;
class QPlainTextEdit;
class QLineEdit;

/// The monitor's one window. It lives in the tray, and the program ends when it is unloaded. Where the
/// desktop has no tray it is shown at once, and closing it is the end.
class FrmMain : public Form {
    Q_OBJECT

public:
    FrmMain();

    /// Gives the monitoring client the identity of the requester that is shown.
    void ApplyFlinkIdentity();
    void GotoNextControl() { focusNextChild(); }

Q_SIGNALS:
    /// It is unloaded, though a request may still be waiting for its answer.
    void over();

protected:
    void load() override;
    [[nodiscard]] bool queryUnload(CloseReason reason) override;
    void unloaded() override;

private:
    [[nodiscard]] QWidget* monitorPage();
    [[nodiscard]] QWidget* requesterPage();
    [[nodiscard]] QWidget* displayPage();
    void addMenus();

    void AddTrayIcon(const QString& tip);
    void RemoveTrayIcon() { m_tray.hide(); }
    void setMonitoring(bool on);
    void SetRequestFlink(const FLXML* request);

    RequestWatcher m_watcher;
    QSystemTrayIcon m_tray;
    StatusBar* m_status;
    QLabel* m_requestInfo = nullptr;
    QPlainTextEdit* m_requestText = nullptr;
    QList<QLineEdit*> m_requester;
};
