#include "transmittals/windows/send/install_mail.h"

#include "config/site_settings.h"
#include "config/state.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "foundation/windows/frm_question.h"
#include "startup/services.h"
#include "startup/user_directory.h"
#include "transmittals/mail/client_settings.h"
#include "transmittals/windows/send/mail_dialogs.h"

namespace {

class ClientSettings : public MailClient {
public:
    void LoadMailClientSettings() override { ::LoadMailClientSettings(); }
};

/// The data set's people who have an address.
class People : public AddressBook {
public:
    QString resolve(const QString& name, const QString& address, const QString&, const QString&) override {
        return address.isEmpty() ? subResolveCDOAddress(name) : address;
    }
};

void SendSupportMail(QWidget* owner) {
    const QString title = "Vellumark Support Email", address = siteSetting("SupportMailAddress");
    if (address.isEmpty()) {
        ask::message(
            "No support address is set up on this workstation\r\n(SupportMailAddress in Installation.ini or "
            "SITE.INI).",
            ask::Icon::Exclamation, title);
        return;
    }
    // Anybody at the office can write into SITE.INI where it goes.
    const QString query =
        AskQuestion(owner, {.message = "Enter Details of your support query\r\nTo: " + address,
                            .title = title,
                            .limit = 255,
                            .filtered = true})
            .value_or(QString());
    if (query.isEmpty()) return;
    const QString sender = glb_strUserName + " at " + glb_strCompany;
    const SingleMail message{.recipient = {"Vellumark Support", "SMTP:" + address},
                             .sender = sender,
                             .profile = glb_strEmailProfile,
                             .password = glb_strEmailPassword,
                             .subject = "TS:" + sender,
                             .body = ask::productName + " -V." VELLUMARK_VERSION "\r\n" + query};
    attempt(
        "Your support query was not sent:\r\n",
        [&] {
            if (!SendCdoMessageToAnyone(message).isEmpty()) showStatus("Support query sent");
        },
        ask::Icon::Exclamation, title);
}

}  // namespace

void installMail(Installer& installer) {
    installer.provide<MailClient, ClientSettings>();
    installer.provide<MailDialogs, MailWindows>();
    installer.provide<AddressBook, People>();
    installer.onDesktop([](Folfound& desktop) {
        desktop.context().commands.add(
            {"mnuHelpEmail", desk::rules::always, [&desktop] { SendSupportMail(&desktop); }});
    });
}
