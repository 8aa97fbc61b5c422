#pragma once

#include <QByteArray>
#include <QList>
#include <QString>
#include <QStringList>

/// Internet mail: messages, the profiles that say how they leave this workstation, and sending them.
namespace mail {

struct Mailbox {
    QString name, address;
};

struct Attachment {
    QString name;  ///< what the recipient sees
    QString path;
};

struct Message {
    Mailbox from, to;
    QList<Mailbox> copies;
    QString subject, text;
    QList<Attachment> attachments;
};

/// The address as a server takes it: trimmed, without "SMTP:" in front, its domain in ASCII. A Failure for
/// anything but one address.
[[nodiscard]] QByteArray bareAddress(const QString& address);

/// The addresses in what somebody has copied: "Jo Smith <jo@x.example>", or several one below another or with
/// commas between them. Any other text is given as it is.
[[nodiscard]] QStringList addressesIn(const QString& text);

/// The message in MIME form. No name or subject can add a header. A Failure when an address is none or an
/// attachment can't be read.
[[nodiscard]] QByteArray compose(const Message& message);

}  // namespace mail
