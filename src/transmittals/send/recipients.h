#pragma once

#include <QStringList>

/// Who gets a transmittal, under which name the registers know him, and how he gets it.

struct Recipient {
    QString entry;  ///< as the To line or his group names him
    QString name;   ///< the user's, for the registers; a stranger's is the entry
    QString kind;   ///< VMUSER, who can log on, USER or GROUP; empty for a stranger
    QString company, mailType, address, preferences;
};

enum class Service {
    None,  ///< he has no mail type, and gets nothing
    Email,
    Message,  ///< inside the system
    Paper,    ///< printed, and handed to him
    ByHand,   ///< on a disk, or in any other way that somebody has to see to
};
[[nodiscard]] bool canLogOn(const Recipient& recipient);
/// The mail type may be another one than his own: it can be changed for a single distribution.
[[nodiscard]] Service serviceOf(const Recipient& recipient, const QString& mailType);

/// The people and groups of the data set, read once.
class KnownPeople {
public:
    KnownPeople();

    /// By name, full name or address. An address that nobody has, or several have, stands for itself.
    [[nodiscard]] Recipient find(const QString& entry) const;
    /// The same, or the members of a group.
    [[nodiscard]] QList<Recipient> meantBy(const QString& entry) const;
    /// How lists may name him besides: as he was named now, by his full name or by his address.
    [[nodiscard]] QStringList namesOf(const Recipient& recipient) const;

private:
    struct Person {
        Recipient recipient;
        QString fullName;
    };
    [[nodiscard]] const Person* personCalled(const QString& entry) const;

    QList<Person> m_people;
};

[[nodiscard]] bool isGroup(const Recipient& recipient);
/// Whether what one gets is there for the other, too. An address that several people share is nobody's in
/// particular, so a mail to one of them is enough for it.
[[nodiscard]] bool covers(const Recipient& one, const Recipient& other);
/// Who is no user may be known to the mail system. The person is told when he isn't.
void lookUpStranger(Recipient& recipient);

/// The names and addresses of a To line, trimmed; an empty one is no recipient.
[[nodiscard]] QStringList splitRecipients(const QString& to);

/// People whom the data set knows, but who get nothing: "Lee, Ann <ann@x.example>" is one person, and so
/// "READER, Ann Lee <ann@x.example>" is Ann Lee only.
[[nodiscard]] QStringList takenForNames(const QString& to);

/// Everybody on a To line once, in whatever ways he is named, and the members of its groups. The person is
/// told of a group without members.
[[nodiscard]] QList<Recipient> recipientsOf(const QString& to, const KnownPeople& people = {});
/// The place among them of whom an entry stands for, and of a group's first member. Both are counted from 1.
[[nodiscard]] int recipientNumber(const QString& to, int entry);
