#include "transmittals/send/other_senders.h"

#include "foundation/rows_of.h"
#include "platform/values/values.h"
#include "register/doc_key_list.h"

OtherSenders::OtherSenders(const QString& transId, const QList<DistributionRow>& rows) : m_transId(transId) {
    for (const DistributionRow& row : rows)
        for (const DocKey& key : DocKeyList::parse(row.attach)) m_numbers[key.DBSOURCE] += key.DWGNO;
    m_known = recorded();
}

QList<OtherSenders::Given> OtherSenders::recorded() const {
    QList<Given> given;
    for (const auto& [source, numbers] : m_numbers.asKeyValueRange())
        rowsOf(BorrowedTable("DISTRIBUTION", source), "[Name],[Dwgno],[TransID]", "Dwgno", numbers,
               [&](const database::Reader& row) {
                   if (values::same(row.text(2).trimmed(), m_transId))
                       given += {row.text(0).trimmed(), matchKey(row.text(1))};
               });
    return given;
}

QStringList OtherSenders::servedMeanwhile(const QList<SentMessage>& own) {
    m_news = recorded();
    for (const Given& known : std::as_const(m_known)) m_news.removeOne(known);
    for (const SentMessage& delivery : own)
        m_news.removeOne({delivery.recipient, matchKey(delivery.document.DWGNO)});
    QStringList names;
    for (const Given& other : std::as_const(m_news)) names += other.first;
    names.removeDuplicates();
    return names;
}
