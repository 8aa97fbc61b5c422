#pragma once

#include <QStringList>
#include <optional>

#include "platform/mail/session.h"

/// E-mail from the person logged on, through a mail profile of this workstation.

/// The windows that sending may need. Without them both count as cancelled.
class MailDialogs {
public:
    virtual ~MailDialogs() = default;
    [[nodiscard]] virtual std::optional<QString> askPassword(const mail::Profile& profile) = 0;
    /// Lets the person change subject and text. False when the message is not to be sent.
    [[nodiscard]] virtual bool review(mail::Message& message) = 0;
};

/// The file that holds the workstation's profiles.
[[nodiscard]] QString mailProfilesFile();

/// What is wrong with a profile, or with the workstation's default one when none is named; empty when mail
/// can be sent through it.
[[nodiscard]] QString objectionToMailProfile(const QString& profile);

/// A session on a profile; without a name, on the workstation's default one. A password that the server needs
/// and that is not given is the user's own setting "MailPassword.<profile>", or is asked for: nothing when
/// that is cancelled. A profile that isn't set up is a Failure.
[[nodiscard]] std::unique_ptr<mail::Session> logOnToMail(const QString& profile, const QString& password);

/// Where a profile writes files instead of sending, tells the person so, and where they lie.
void tellWhereMailLies(const mail::Session& session);

/// An address as this workstation writes it in the log and, if set so, in place of the recipient's name.
[[nodiscard]] QString subDefineMailAddress(const QString& pattern, bool smtp, const QString& address);

/// The address of somebody in the data set, by name or full name. Reports when there is none, or several.
[[nodiscard]] QString subResolveCDOAddress(const QString& name);

struct [[nodiscard]] MailResult {
    bool ok = false;
    QString text;
    bool serverUnavailable = false;  ///< further messages would fail in the same way
};

/// Sends one message of a distribution, signed by the company. The first attachment is the transmittal
/// document, which never goes alone; empty paths are skipped. A failure has been reported.
MailResult SendCDOMessageNow(mail::Session& session, const mail::Mailbox& recipient, const QString& subject,
                             const QString& body, const QStringList& attachments, bool showDialog);

struct SingleMail {
    mail::Mailbox recipient;  ///< without an address, the name is looked up
    QString sender;           ///< of an internal message
    QString profile, password;
    QList<mail::Mailbox> copies;
    QString subject;
    QString kind;  ///< VELLUMARK: the attachments are document keys for an internal message
    QStringList attachments;
    QString body;
};

/// Sends one message in a session of its own, or stores it for a user who reads internal mail. Gives the
/// address that it went to; empty when the recipient can't be reached or the log-on was cancelled. Failures
/// go to the caller.
[[nodiscard]] QString SendCdoMessageToAnyone(const SingleMail& message);
