#include "detail/distribution_list.h"

#include "config/doc_value.h"
#include "detail/services.h"
#include "foundation/db_access.h"
#include "foundation/provided.h"
#include "foundation/status_line.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/database/record_set.h"
#include "platform/mail/message.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/meanwhile.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/user_groups.h"

namespace {

const QString ofEntry = QStringLiteral("[DWGNO] = ? AND [SHEETNO] = ? AND [ID] = ?");
const QString gone = QStringLiteral("This entry has been changed or removed by somebody else");

DistributionItem entryOf(const DocKey& document, qint32 id) {
    for (const DistributionItem& entry : LoadDistributionList(document))
        if (entry.ID == id) return entry;
    throw Failure(gone);
}

void store(const DocKey& document, qint32 id, QStringView column, const QVariant& value) {
    const BorrowedTable table("DISTRIBUTION", document.DBSOURCE);
    database::RecordSet rows(*table, table.name(), ofEntry, {document.DWGNO, document.SHEETNO, id});
    if (rows.count() == 0) throw Failure(gone);
    rows.set(column, value);
    rows.update();
}

}  // namespace

bool addRecipients(const DocRecord& document, const QStringList& names) {
    if (!names.isEmpty()) requireStillThere(document);
    const DocKey key = GetDocKey(document);
    QStringList listed;
    for (const DistributionItem& entry : LoadDistributionList(key)) listed.append(entry.Name);
    bool all = true;
    QStringList called;  // as they will be when they have been sent it
    for (const QString& given : names)
        for (const QString& one : mail::addressesIn(inOneLine(given))) {
            const QStringList members = GetGroupMembers(one);
            called += members.isEmpty() ? QStringList(one) : members;
        }
    for (const QString& name : std::as_const(called)) {
        if (name.isEmpty() || listed.contains(name, Qt::CaseInsensitive)) continue;
        listed.append(name);
        all &= AddDistributionItem(key, {name, values::format(clocks::now(), u"dd/mm/yyyy")});
    }
    return all;
}

void editDistributionEntry(const DocKey& document, qint32 id, DistributionCell cell) {
    const DistributionItem entry = entryOf(document, id);
    const auto askAndStore = [&](QStringView column, const QString& question, const QString& title) {
        const ask::Answer answer = ask::message({question, ask::Icon::Question, ask::Buttons::YesNo, title});
        if (answer != ask::Answer::Cancel) store(document, id, column, answer == ask::Answer::Yes);
    };
    switch (cell) {
        case DistributionCell::Returned:
            return askAndStore(u"Returned",
                               "Has " + entry.Name + " Returned\r\n last revision Of " + document.DWGNO,
                               "Old Document Returned ?");
        case DistributionCell::Actioned:
            return askAndStore(
                u"Actioned",
                "Has the transmittal of " + document.DWGNO + " to " + entry.Name + " taken place",
                ask::productName);
        case DistributionCell::Comment:
            // A name of several lines would read like another question, such as for a password.
            if (const auto comment = ask::input({"Enter comment for " + inOneLine(entry.Name).left(60),
                                                 "Vellumark Transmittal Comment", entry.Comment})) {
                Meanwhile others;
                QString read = entry.Comment;
                others.compare("Comment", read, entryOf(document, id).Comment, comment->trimmed());
                if (others.mayBeReplaced("The entry of " + inOneLine(entry.Name).left(60)))
                    store(document, id, u"Comment", comment->trimmed());
            }
    }
}

void RemoveDistributionEntry(const DocKey& document, qint32 id) {
    const DistributionItem entry = entryOf(document, id);
    if (entry.Actioned) {
        ask::message("This entry has been actioned so it can't be removed", ask::Icon::Exclamation);
        return;
    }
    if (!ask::confirmed("Are you sure you wish to remove " + entry.Name)) return;
    const BorrowedTable table("DISTRIBUTION", document.DBSOURCE);
    if (table->execute("DELETE FROM " + table.quoted() + " WHERE " + ofEntry + " AND [ACTIONED] = 0",
                       {document.DWGNO, document.SHEETNO, id}) == 0)
        throw Failure(gone);
}

void SendDistributionEntries(const DocRecord& document) {
    QStringList waiting;
    for (const DistributionItem& entry : LoadDistributionList(GetDocKey(document)))
        if (!entry.Actioned && !entry.Name.isEmpty() && !waiting.contains(entry.Name, Qt::CaseInsensitive))
            waiting.append(entry.Name);
    if (waiting.isEmpty()) return showStatus("Nobody on the list waits for this document");
    if (auto* sender = provided<DistributionSender>()) sender->sendDistribution(document, waiting);
}
