#include "transmittals/mail/mail.h"

#include "config/state.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/machine.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "foundation/wrong_entry.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/settings/installation.h"
#include "register/messages.h"
#include "startup/user_directory.h"
#include "transmittals/mail/client_settings.h"

namespace {

QString formatted(const QString& address) {
    return subDefineMailAddress(glb_strInternetMail, glb_blnSmtp, address.trimmed());
}

mail::Mailbox styled(mail::Mailbox box) {
    if (glb_strNameStyle == u"DUPLICATE") box.name = formatted(box.address);
    return box;
}

mail::Mailbox senderOn(const mail::Profile& profile) {
    const QString address = profile.from.isEmpty() ? fnSafeTrim(glb_strEmailAddress) : profile.from;
    if (address.isEmpty())
        throw Failure(
            "You have no e-mail address, and the mail profile \"" + profile.name + "\" has no From address",
            mail::serverUnavailable);
    const QString name = fnSafeTrim(glb_strFullName);
    return {name.isEmpty() ? glb_strUserName : name, address};
}

mail::Message distributionMessage(const QString& subject, const QString& body,
                                  const QStringList& attachments) {
    mail::Message message{.subject = subject};
    message.text = QString(std::max<qsizetype>(attachments.size(), 1) + 1, ' ') + "\r\n\r\n" + body +
                   "\r\n\r\n\r\n" + glb_strCompany + "\r\nVellumark (" +
                   settings::installed("WebAddress", "vellumark.example") + ") - RavoZoro";
    if (attachments.size() > 1)
        for (const QString& path : attachments)
            if (!path.isEmpty()) message.attachments += {SplitPathUpper(path).file, path};
    return message;
}

mail::Mailbox distributionRecipient(mail::Mailbox box) {
    if (box.name.isEmpty()) box.name = box.address;
    WriteErrorLog("SendCDOMessagenow", "Mail Address used:" + formatted(box.address));
    if (glb_strInternetMail.contains("INTERNET")) {
        if (box.address.trimmed().isEmpty()) box.address = subResolveCDOAddress(box.name);
        WriteErrorLog("SendCDOMessageNow", "Used resolve on email address");
        WriteErrorLog("SendCDOMessageNow", "After resolution mail address =" + box.address);
    }
    return styled(box);
}

QString storeInternally(const SingleMail& message, const QString& name) {
    QString documents;
    if (message.kind == u"VELLUMARK")
        for (const QString& key : message.attachments) documents += key + ';';
    if (!SendVmMail({GetNumber("MAILREF"),
                     name,
                     {},
                     message.sender,
                     "Normal Priority",
                     clocks::now(),
                     message.subject,
                     message.body,
                     documents}))
        throw Failure("The message for " + name + " could not be stored");
    return "VELLUMARK:" + name;
}

mail::Profile profileOf(const QString& name) {
    return mail::readProfile(mailProfilesFile(), name.trimmed().isEmpty() ? fnGetDefaultMailProfile() : name);
}

void runMailboxCommands(const QString& profile) {
    const std::pair<QString, QString> commands[] = {
        {"SUBMISSIONS", glb_strSubInit}, {"INFORMATION", glb_strInfoInit}, {"TRACKING", glb_strTrackInit}};
    bool ran = false;
    for (const auto& [word, line] : commands)
        if (!line.isEmpty() && profile.contains(word, Qt::CaseInsensitive))
            ran |= RunProgramAndWait(programs::Command::of(line));
    if (ran) WaitSeconds(3);  // for what the command has started to come up
}

}  // namespace

QString mailProfilesFile() {
    return glb_strLocalPath.trimmed() + "\\MAILPROFILES.INI";
}

QString objectionToMailProfile(const QString& profile) {
    try {
        (void)profileOf(profile);
        return {};
    } catch (const Failure& failure) {
        return failure.description();
    }
}

std::unique_ptr<mail::Session> logOnToMail(const QString& profile, const QString& password) {
    const mail::Profile found = profileOf(profile);
    QString secret = password;
    if (secret.isEmpty() && !found.login.isEmpty())
        secret = settings::installed("MailPassword." + found.name);
    if (secret.isEmpty() && !found.login.isEmpty()) {
        auto* dialogs = provided<MailDialogs>();
        const auto typed = dialogs ? dialogs->askPassword(found) : std::nullopt;
        if (!typed) return nullptr;
        secret = *typed;
    }
    return std::make_unique<mail::Session>(found, secret);
}

void tellWhereMailLies(const mail::Session& session) {
    const mail::Profile& profile = session.profile();
    if (profile.folder.isEmpty() || session.sent() == 0) return;
    ask::message("The mail profile \"" + profile.name + "\" uses no mail server. " +
                     (session.sent() == 1 ? QString("The e-mail was")
                                          : QString("%1 e-mails were").arg(session.sent())) +
                     " saved in\r\n" + files::native(profile.folder),
                 ask::Icon::Information);
}

QString subDefineMailAddress(const QString& pattern, bool smtp, const QString& address) {
    const QString bare = address.startsWith("SMTP:", Qt::CaseInsensitive) ? address.mid(5) : address;
    const QString typed = smtp ? "SMTP:" + bare : bare;
    if (const qsizetype at = pattern.indexOf("<EMAIL>", 0, Qt::CaseInsensitive); at >= 0)
        return pattern.left(at) + typed + pattern.mid(at + 7);
    if (pattern.isEmpty() || pattern.contains("<EMAIL-NQ>", Qt::CaseInsensitive)) return typed;
    return pattern + (smtp ? typed : '\'' + bare) + '\'';
}

QString subResolveCDOAddress(const QString& name) {
    QString address;
    attempt("subResolveCDOAddress:", [&] {
        QSet<QString> found;
        {
            const BorrowedTable names("NAMESTBL");
            auto row = names->read(
                "SELECT [EmailAddress] FROM " + names.quoted() + " WHERE [Name] = ? OR [Full Name] = ?",
                {name.trimmed(), name.trimmed()});
            while (row.next()) found += fnSafeTrim(row.text(0));
        }
        // Also when only one of them has an address: the other may be meant.
        if (found.size() > 1) throw WrongEntry("Several people are called " + name);
        found.remove(QString());
        if (found.isEmpty()) throw WrongEntry("No e-mail address is known for " + name);
        address = *found.begin();
    });
    return address;
}

MailResult SendCDOMessageNow(mail::Session& session, const mail::Mailbox& recipient, const QString& subject,
                             const QString& body, const QStringList& attachments, bool showDialog) {
    try {
        mail::Message message = distributionMessage(subject, body, attachments);
        message.from = senderOn(session.profile());
        message.to = distributionRecipient(recipient);
        auto* dialogs = provided<MailDialogs>();
        if (showDialog && !(dialogs && dialogs->review(message))) return {false, "User Cancelled " + subject};
        session.send(message);
        return {true, "Sent by RavoZoro:" + values::format(clocks::now(), u"hh:nn:ss dd-mm-yyyy")};
    } catch (const Failure& failure) {
        const QString text = "Unable to send message " + subject + "-\r\n" + failure.description() +
                             "\r\n\r\nTo: " + recipient.name;
        ask::message(text, ask::Icon::Exclamation);
        return {false, text, failure.number() == mail::serverUnavailable};
    }
}

QString SendCdoMessageToAnyone(const SingleMail& message) {
    mail::Mailbox to{message.recipient.name, fnSafeTrim(message.recipient.address)};
    if (to.address.isEmpty()) {
        const EmailProps person = errGetEmailProps(to.name);
        if (values::same(person.mailType, u"VELLUMARK")) return storeInternally(message, person.name);
        if (!values::same(person.mailType, u"EMAIL") || person.address.isEmpty()) return {};
        to = {person.name, person.address};
        runMailboxCommands(message.profile);
    }
    const auto session = logOnToMail(message.profile, message.password);
    if (!session) return {};
    mail::Message email{senderOn(session->profile()),
                        styled(to),
                        {},
                        message.subject,
                        message.body + QString(message.attachments.size() + 1, ' '),
                        {}};
    for (const mail::Mailbox& copy : message.copies) email.copies += styled(copy);
    for (const QString& path : message.attachments) email.attachments += {GetFileNameOfPath(path), path};
    session->send(email);
    tellWhereMailLies(*session);
    return to.address;
}
