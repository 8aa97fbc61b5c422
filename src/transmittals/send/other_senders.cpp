#include "transmittals/send/other_senders.h"

#include "foundation/rows_of.h"
#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/doc_key_list.h"

namespace {

QStringList namesIn(const QList<std::pair<QString, QString>>& given) {
    QStringList names;
    for (const auto& [name, document] : given) names += name;
    names.removeDuplicates();
    return names;
}

}  // namespace

OtherSenders::OtherSenders(const Outgoing& transmittal, const QList<DistributionRow>& rows)
    : m_transId(transmittal.id) {
    for (const DistributionRow& row : rows)
        for (const DocKey& key : ParseDocList(row.attach)) m_numbers[key.DBSOURCE] += key.DWGNO;
    if (transmittal.sentBefore) m_known = recorded();
}

std::unique_ptr<files::Lock> OtherSenders::keepOut() const {
    const QString folder = glb_strCentralPath.trimmed() + "\\TRANSMIT";
    files::createFolder(folder);
    if (auto lock = files::Lock::ifFree(folder + '\\' + files::cleanName(m_transId))) return lock;
    throw Failure("Somebody else is sending transmittal " + m_transId +
                  " at this moment. Wait until he has finished, and then look who has got it.");
}

QList<OtherSenders::Given> OtherSenders::recorded() const {
    QList<Given> given;
    for (const auto& [source, numbers] : m_numbers.asKeyValueRange())
        rowsOf(BorrowedTable("DISTRIBUTION", source), "[Name],[Dwgno],[TransID]", "Dwgno", numbers,
               [&](const database::Reader& row) {
                   if (values::same(row.text(2).trimmed(), m_transId))
                       given += {row.text(0).trimmed(), matchKey(row.text(1))};
               });
    if (!m_numbers.isEmpty()) return given;
    // A mail without documents is in no distribution; it is complete, or it isn't.
    const BorrowedTable headers("TRANSTBL", "CRVDB");
    auto row = headers->read(
        "SELECT [FAO] FROM " + headers.quoted() + " WHERE [Transid] = ? AND [Commited] <> 0", {m_transId});
    if (row.next())
        for (const QString& entry : splitRecipients(row.text(0))) given += {entry, QString()};
    return given;
}

QStringList OtherSenders::served(const QList<SentMessage>& own) {
    m_news = recorded();
    for (const Given& known : std::as_const(m_known)) m_news.removeOne(known);
    for (const SentMessage& delivery : own)
        m_news.removeOne({delivery.recipient, matchKey(delivery.document.DWGNO)});
    return namesIn(m_news);
}

QStringList OtherSenders::everServed() const {
    return namesIn(recorded());
}
