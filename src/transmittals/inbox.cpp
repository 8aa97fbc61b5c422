#include "transmittals/inbox.h"

#include <algorithm>

#include "config/condition.h"
#include "foundation/connections.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "platform/database/silence.h"

namespace {

const QString selectRecipients = QStringLiteral("SELECT [TO],[CC] FROM [MAILTBL] WHERE ");
constexpr std::chrono::milliseconds longestLook = std::chrono::seconds(10);

Condition recipientsNaming(const QString& user) {
    return columnContains("TO", user.trimmed()) || columnContains("CC", user.trimmed());
}

}  // namespace

QList<VmMail> LoadVmMailList(const QString& user) {
    QList<VmMail> messages = messagesFor(user);
    std::ranges::reverse(messages);
    return messages;
}

std::optional<VmMail> readVmMail(const QString& id) {
    const BorrowedTable mail("MAILTBL", "CRVDB");
    auto row = mail->read("SELECT * FROM " + mail.quoted() + " WHERE [ID] = ?", {id});
    if (!row.next()) return std::nullopt;
    return VmMail{id,
                  row.text(u"TO"),
                  row.text(u"CC"),
                  row.text(u"From"),
                  row.text(u"urgency"),
                  row.date(u"TimeSent"),
                  row.text(u"Subject"),
                  row.text(u"Message"),
                  row.text(u"Attachment"),
                  row.boolean(u"Read")};
}

void markVmMailRead(const QString& id) {
    const BorrowedTable mail("MAILTBL", "CRVDB");
    mail->execute("UPDATE " + mail.quoted() + " SET [Read] = ? WHERE [ID] = ?", {true, id});
}

void deleteVmMail(const QString& id) {
    const BorrowedTable mail("MAILTBL", "CRVDB");
    mail->execute("DELETE FROM " + mail.quoted() + " WHERE [ID] = ?", {id});
}

bool hasVmMail(const QString& user) {
    const Condition named = recipientsNaming(user);
    // Borrowing the table would tell the person of a connection that can't be opened.
    auto row = openedConnectionTo(LogicalDb::Main).read(selectRecipients + named.text, named.values);
    while (row.next())
        if (isAmongRecipients(row.text(0), user) || isAmongRecipients(row.text(1), user)) return true;
    return false;
}

std::optional<bool> MailLook::next(const QString& user) {
    if (!singleDatabase()) {
        // Without it each look reads all messages. Data sets of an earlier version don't have it.
        if (!std::exchange(m_hasIndex, true))
            quietly([] {
                openedConnectionTo(LogicalDb::Main).catalogue().addIndex("MAILTBL", {"TO", "CC"});
            });
        return hasVmMail(user);
    }
    if (!m_read) {
        begin(user);
        return {};
    }
    if (!m_read->hasEnded()) {
        if (m_since.elapsed() < longestLook.count()) return {};
        m_read->suspectSilence();
        m_read.reset();
        return {};
    }
    const std::unique_ptr<database::LaterRead> read = std::move(m_read);
    return std::ranges::any_of(read->takeRows(), [&](const database::Values& row) {
        return isAmongRecipients(row[0].toString(), user) || isAmongRecipients(row[1].toString(), user);
    });
}

void MailLook::begin(const QString& user) {
    const database::Connection& server = connectionTo(LogicalDb::Main);
    if (database::silence::lasts() || server.source().isEmpty()) return;
    const Condition named = recipientsNaming(user);
    m_read = std::make_unique<database::LaterRead>(server, selectRecipients + named.text, named.values);
    m_since.start();
}
