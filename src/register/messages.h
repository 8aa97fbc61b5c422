#pragma once

#include <QDateTime>
#include <QList>

/// The messages that users send one another inside the system: the rows of MAILTBL.

struct VmMail {
    QString ID;      ///< as a rule the next MAILREF number
    QString TO, CC;  ///< names, separated by ";"
    QString From, urgency;
    QDateTime TimeSent;
    QString Subject, Message;
    QString Attachment;  ///< the text of a DocKeyList
    bool Read = false;
};

/// The name under which work arrives from outside. No message is stored for it.
inline const QString remoteSubmitter = QStringLiteral("[REMOTE]");

constexpr int longestSubject = 30;
/// Stores a message, with its subject cut to that. It never replaces another one: an id that is
/// taken gets "-2", "-3" ... behind it. False when it wasn't stored; the reason goes to the error log.
[[nodiscard]] bool SendVmMail(const VmMail& mail);

/// Whether a whole name among the recipients is the user's: ANN doesn't get JOANNE's messages.
[[nodiscard]] bool isAmongRecipients(const QString& recipients, const QString& user);

enum class Messages { All, Unread };
/// The messages that have the user in TO or CC, the oldest first. Failures go to the caller.
[[nodiscard]] QList<VmMail> messagesFor(const QString& user, Messages which = Messages::All);
