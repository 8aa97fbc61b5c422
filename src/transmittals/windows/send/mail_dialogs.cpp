#include "transmittals/windows/send/mail_dialogs.h"

#include <QFontDatabase>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "foundation/windows/dialog_page.h"
#include "platform/ask/ask.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/theme.h"

namespace {

/// Labelled fields above one button and Cancel.
class MailForm : public Form {
protected:
    MailForm(const QString& name, const QString& title, const QString& accept)
        : Form(name), m_accept(new QPushButton(accept)) {
        setWindowTitle(ask::productName);
        setTitleButtons(false, false);
        auto* content = new QWidget;
        m_fields = new QFormLayout(content);
        m_fields->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
        m_fields->setSpacing(Theme::gap);
        m_accept->setObjectName("btnOK");
        auto* cancel = new QPushButton("Cancel");
        cancel->setObjectName("btnCancel");
        setCentralWidget(dialogPage(new Banner(title, "MAILSEND"), content, {m_accept, cancel}));
        setDefaultButton(m_accept);
        setCancelButton(cancel);
        connect(cancel, &QPushButton::clicked, this, [this] { unload(); });
    }

    void addFact(const QString& label, const QString& text) {
        auto* shown = new QLabel(text);
        shown->setTextFormat(Qt::PlainText);
        shown->setWordWrap(true);
        m_fields->addRow(label, shown);
    }

    template <class Control>
    Control* addField(const QString& label, const char* name, Control* control) {
        control->setObjectName(name);
        control->setAccessibleName(label);
        m_fields->addRow(label, control);
        return control;
    }

    /// Shows the window; the controls are read while it still exists.
    bool accepted(QWidget* focus, const std::function<void()>& read) {
        bool done = false;
        connect(m_accept, &QPushButton::clicked, this, [&] {
            read();
            done = true;
            unload();
        });
        CentreForm(*this);
        focus->setFocus();
        showModal();
        return done;
    }

private:
    QFormLayout* m_fields;
    QPushButton* m_accept;
};

class FrmMailLogOn : public MailForm {
public:
    FrmMailLogOn() : MailForm("frmMailLogOn", "Log on to Mail", "OK") { setBorder(Border::Fixed); }

    std::optional<QString> passwordFor(const mail::Profile& profile) {
        addFact("Server", profile.server);
        addFact("Login", profile.login);
        auto* password = addField("Password", "txtPassword", new QLineEdit);
        password->setEchoMode(QLineEdit::Password);
        password->setMinimumWidth(260);
        QString typed;  // or copied from a mail, with the end of its line
        return accepted(password, [&] { typed = password->text().remove('\r').remove('\n'); })
                   ? std::optional(typed)
                   : std::nullopt;
    }
};

class FrmSendMail : public MailForm {
public:
    FrmSendMail() : MailForm("frmSendMail", "Send e-Mail", "Send") { resize(800, 460); }

    bool review(mail::Message& message) {
        addFact("To", message.to.name + " <" + message.to.address + '>');
        auto* subject = addField("Subject", "txtSubject", new QLineEdit(message.subject));
        auto* text = addField("Text", "txtText", new QPlainTextEdit(message.text));
        text->setTabChangesFocus(true);
        text->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));  // its table is set with spaces
        if (!message.attachments.isEmpty())
            addFact("Attachments", QString::number(message.attachments.size()));
        return accepted(text, [&] {
            message.subject = subject->text();
            message.text = text->toPlainText();
        });
    }
};

}  // namespace

std::optional<QString> MailWindows::askPassword(const mail::Profile& profile) {
    return Form::of<FrmMailLogOn>().passwordFor(profile);
}

bool MailWindows::review(mail::Message& message) {
    return Form::of<FrmSendMail>().review(message);
}
