#include "register/messages.h"

#include <algorithm>

#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/text.h"

namespace {

const QString columns = "[ID],[TO],[CC],[From],[urgency],[TimeSent],[Subject],[Message],[Attachment],[Read]";

QString freeId(const BorrowedTable& table, const QString& wanted) {
    QString id = wanted;
    for (int n = 2; table->value("SELECT [ID] FROM " + table.quoted() + " WHERE [ID] = ?", {id}).isValid();
         ++n)
        id = wanted + '-' + QString::number(n);
    return id;
}

}  // namespace

bool SendVmMail(const VmMail& mail) {
    if (mail.TO == remoteSubmitter) return false;
    try {
        if (mail.ID.trimmed().isEmpty()) throw Failure("The message has no id");
        const QString subject =
            mail.Subject.size() > longestSubject ? mail.Subject.left(longestSubject) : mail.Subject.trimmed();
        const BorrowedTable table("MAILTBL", "CRVDB");
        table->execute(
            "INSERT INTO " + table.quoted() + " (" + columns + ",[Sent]) VALUES (?,?,?,?,?,?,?,?,?,?,?)",
            {freeId(table, mail.ID.trimmed()), mail.TO, mail.CC, mail.From, mail.urgency, mail.TimeSent,
             subject, mail.Message.trimmed(), mail.Attachment, mail.Read, true});
        return true;
    } catch (const Failure& failure) {
        WriteErrorLog("SendVmMail", failure, mail.TO);
        return false;
    }
}

bool isAmongRecipients(const QString& recipients, const QString& user) {
    const QString wanted = user.trimmed();
    const QStringList names = recipients.split(';');
    return !wanted.isEmpty() && std::any_of(names.begin(), names.end(), [&](const QString& name) {
        return values::same(name.trimmed(), wanted);
    });
}

QList<VmMail> messagesFor(const QString& user, Messages which) {
    // The pattern only narrows the search, so what is special in a LIKE may match any character.
    QString pattern = user.trimmed();
    for (QChar& sign : pattern)
        if (!sign.isLetterOrNumber()) sign = '_';
    pattern = '%' + pattern + '%';

    const BorrowedTable table("MAILTBL", "CRVDB");
    auto row = table->read("SELECT " + columns + " FROM " + table.quoted() + " WHERE " +
                               (which == Messages::Unread ? "[Read] = 0 AND " : "") +
                               "([TO] LIKE ? OR [CC] LIKE ?) ORDER BY [TimeSent],[ID]",
                           {pattern, pattern});
    QList<VmMail> found;
    while (row.next())
        if (isAmongRecipients(row.text(1), user) || isAmongRecipients(row.text(2), user))
            found.append({row.text(0), row.text(1), row.text(2), row.text(3), row.text(4), row.date(5),
                          row.text(6), row.text(7), row.text(8), row.boolean(9)});
    return found;
}
