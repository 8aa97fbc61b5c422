#include "transmittals/inbox.h"

#include <algorithm>

#include "desktop/search/condition.h"
#include "foundation/connections.h"
#include "foundation/db_access.h"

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
    const Condition named = columnContains("TO", user.trimmed()) || columnContains("CC", user.trimmed());
    // Borrowing the table would tell the person of a connection that can't be opened.
    auto row = openedConnectionTo(LogicalDb::Main)
                   .read("SELECT [TO],[CC] FROM [MAILTBL] WHERE " + named.text, named.values);
    while (row.next())
        if (isAmongRecipients(row.text(0), user) || isAmongRecipients(row.text(1), user)) return true;
    return false;
}
