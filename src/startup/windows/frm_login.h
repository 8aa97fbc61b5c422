#pragma once

#include "platform/windows/form.h"
#include "startup/log_on.h"

class ChoiceBox;
class QLabel;
class QLineEdit;

/// The first window that people see: which data set, who, and the password.
class FrmLogin : public Form {
public:
    FrmLogin();

    LogOnWindow::End ask(const QString& user, const QString& password);

protected:
    void load() override;
    /// A window that only asks for a password keeps nobody from ending the session.
    [[nodiscard]] bool queryUnload(CloseReason) override { return true; }
    /// Tab takes over the name that is proposed, if there is only one.
    bool focusNextPrevChild(bool next) override;

private:
    [[nodiscard]] QWidget* fields();
    [[nodiscard]] QWidget* buttons();
    void chooseUser();
    void chooseDataSet();
    void logOn();
    void end(LogOnWindow::End how);

    ChoiceBox* m_dataSets;
    ChoiceBox* m_users;
    QLineEdit* m_password;
    QLabel* m_message;  ///< the program's version, until there is more to say
    std::optional<LogOnWindow::End> m_end;
};

/// The window as the start of the program knows it.
class LoginForm : public LogOnWindow {
public:
    End ask(const QString& user, const QString& password) override {
        return Form::of<FrmLogin>().ask(user, password);
    }
    void close() override {
        if (auto* const open = Form::loaded<FrmLogin>()) open->unload();
    }
};
