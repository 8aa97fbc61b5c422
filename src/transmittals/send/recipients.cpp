#include "transmittals/send/recipients.h"

#include <QRegularExpression>
#include <algorithm>

#include "config/doc_value.h"
#include "foundation/db_access.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/mail/message.h"
#include "startup/user_directory.h"
#include "startup/user_groups.h"

namespace {

/// Some addresses are stored with their type in front.
QString withoutType(const QString& address) {
    return address.startsWith("SMTP:", Qt::CaseInsensitive) ? address.mid(5).trimmed() : address;
}

bool sameAddress(const QString& one, const QString& other) {
    return values::same(withoutType(one), withoutType(other));
}

QList<Recipient> eachOnce(const QList<Recipient>& named) {
    QList<Recipient> recipients;
    for (const Recipient& recipient : named) {
        const auto isCovered = [&](const Recipient& other) { return covers(other, recipient); };
        if (std::ranges::any_of(recipients, isCovered)) continue;
        recipients.removeIf([&](const Recipient& other) { return covers(recipient, other); });
        recipients += recipient;
    }
    return recipients;
}

}  // namespace

bool isGroup(const Recipient& recipient) {
    return values::same(recipient.kind, u"GROUP");
}

bool covers(const Recipient& one, const Recipient& other) {
    if (values::same(one.name, other.name)) return true;
    return other.kind.isEmpty() && !other.address.isEmpty() &&
           serviceOf(one, one.mailType) == Service::Email && sameAddress(one.address, other.address);
}

void lookUpStranger(Recipient& recipient) {
    if (!recipient.kind.isEmpty() || !recipient.mailType.isEmpty()) return;
    const EmailProps found = errGetEmailProps(recipient.entry);
    recipient.mailType = found.mailType;
    recipient.address = found.address;
}

bool canLogOn(const Recipient& recipient) {
    return values::same(recipient.kind, u"VMUSER");
}

Service serviceOf(const Recipient& recipient, const QString& mailType) {
    const QString word = mailType.trimmed().toUpper();
    if (word.isEmpty()) return Service::None;
    if (word == u"EMAIL") return Service::Email;
    if (word == u"PAPER") return Service::Paper;
    return word == u"VELLUMARK" && canLogOn(recipient) ? Service::Message : Service::ByHand;
}

KnownPeople::KnownPeople() {
    const BorrowedTable names("NAMESTBL");
    auto row = names->read(
        "SELECT [NAME],[FULL NAME],[USERTYPE],[CUSTOMER],[MAILTYPE],[EMAILADDRESS],[PREFERENCES] FROM " +
        names.quoted());
    while (row.next()) {
        const auto text = [&](int column) { return fnSafeTrim(row.text(column)); };
        m_people += {{text(0), text(0), text(2), text(3), text(4), text(5), text(6)}, text(1).simplified()};
    }
}

const KnownPeople::Person* KnownPeople::personCalled(const QString& entry) const {
    const auto only = [this](const auto& isHim) -> const Person* {
        const auto him = std::ranges::find_if(m_people, isHim);
        return him == m_people.end() || std::any_of(him + 1, m_people.end(), isHim) ? nullptr : &*him;
    };
    const auto isNamed = [&](const Person& person) { return values::same(person.recipient.name, entry); };
    if (!entry.contains('@')) {
        const Person* named = only(isNamed);
        return named ? named : only([full = entry.simplified()](const Person& person) {
            return values::same(person.fullName, full);
        });
    }
    // What goes to a group's own address doesn't go to its members.
    const auto isReached = [](const Person& person) {
        return !isGroup(person.recipient) && person.recipient.address.contains('@');
    };
    const Person* reached = only([&](const Person& person) {
        return isReached(person) && sameAddress(person.recipient.address, entry);
    });
    // Some people are still called by an address that they had once, and that nobody else has got since.
    return reached ? reached
                   : only([&](const Person& person) { return isNamed(person) && isReached(person); });
}

Recipient KnownPeople::find(const QString& typed) const {
    const QString entry = inOneLine(typed);
    const Person* person = personCalled(entry);
    Recipient recipient = person ? person->recipient : Recipient{.name = entry};
    recipient.entry = entry;
    if (entry.contains('@') && !person) {
        recipient.address = entry;
        recipient.mailType = "EMAIL";
    }
    return recipient;
}

QList<Recipient> KnownPeople::meantBy(const QString& entry) const {
    const Recipient recipient = find(entry);
    if (!isGroup(recipient)) return {recipient};
    // Members are entered by their names. Some people are called by an address that a colleague has by now.
    const auto memberCalled = [this](const QString& name) {
        const auto isHim = [&](const QString& called) { return values::same(find(called).name, name); };
        QString called = name;
        for (const Person& person : m_people)
            if (values::same(person.recipient.name, name) && !isHim(name))
                called = isHim(person.recipient.address) ? person.recipient.address : person.fullName;
        return find(called);
    };
    QList<Recipient> members;
    for (const QString& member : GetGroupMembers(recipient.name)) members += memberCalled(member);
    return members;
}

QStringList KnownPeople::namesOf(const Recipient& recipient) const {
    QStringList names{recipient.entry};
    for (const Person& person : m_people)
        if (values::same(person.recipient.name, recipient.name))
            for (const QString& name : {person.fullName, withoutType(person.recipient.address)})
                if (personCalled(name) == &person) names += name;  // others may share it
    return names;
}

QStringList splitRecipients(const QString& to) {
    // A column of a spreadsheet has one below the other. A mail program may also break a line before an
    // address, or indent what goes on there.
    static const QRegularExpression betweenTwo(R"(,?\s*\n(?!<|[ \t].*<))");
    QStringList entries;
    for (const QString& entry : withoutHidden(to).split(';'))
        for (const QString& one : entry.split(betweenTwo))
            if (!one.trimmed().isEmpty()) entries += mail::addressesIn(one.trimmed());
    return entries;
}

QStringList takenForNames(const QString& to) {
    static const QRegularExpression form(R"((?:^|(?<=[;>]))([^";<>]*)<([^<>]*)>)"), between(R"([,\t\n])"),
        surnameFirst(R"(^[^,\t\n]+,\s*\S+\s*$)");
    const QStringList entries = splitRecipients(to);
    std::optional<KnownPeople> people;
    QStringList taken;
    for (auto each = form.globalMatch(to); each.hasNext();) {
        const QRegularExpressionMatch found = each.next();
        QStringList before = found.captured(1).split(between);
        before.removeLast();  // his own name, or the end of it
        for (const QString& part : std::as_const(before)) {
            const QString name = part.trimmed();
            const bool isHisSurname = surnameFirst.match(found.captured(1)).hasMatch() ||
                                      found.captured(2).contains(name, Qt::CaseInsensitive);
            if (name.isEmpty() || isHisSurname || entries.contains(name, Qt::CaseInsensitive)) continue;
            if (!people) people.emplace();
            const Recipient recipient = people->find(name);
            const bool isSomebody = !recipient.kind.isEmpty() || name.contains('@');
            if (isSomebody && !sameAddress(recipient.address, found.captured(2))) taken += name;
        }
    }
    return taken;
}

QList<Recipient> recipientsOf(const QString& to, const KnownPeople& people) {
    QList<Recipient> named;
    for (const QString& entry : splitRecipients(to)) {
        const QList<Recipient> meant = people.meantBy(entry);
        named += meant;
        if (meant.isEmpty())
            ask::message("The group " + entry + " has no members: nothing is sent to it",
                         ask::Icon::Exclamation);
    }
    return eachOnce(named);
}

int recipientNumber(const QString& to, int entry) {
    const QList<Recipient> meant = recipientsOf(splitRecipients(to).value(entry - 1)), all = recipientsOf(to);
    const auto place = std::ranges::find_if(
        all, [&](const Recipient& other) { return !meant.isEmpty() && covers(other, meant.first()); });
    return place == all.end() ? 1 : int(place - all.begin()) + 1;
}
