#pragma once

#include "transmittals/send/run.h"

/// Notices that somebody else sends the same transmittal at the same time: each run enters its deliveries in
/// the documents' distribution as it makes them.
class OtherSenders {
public:
    OtherSenders(const QString& transId, const QList<DistributionRow>& rows);

    /// Who has got something since this was made, beside one's own deliveries.
    [[nodiscard]] QStringList servedMeanwhile(const QList<SentMessage>& own);
    /// The person goes on all the same, and needn't hear of them again.
    void accept() { m_known += std::exchange(m_news, {}); }

private:
    /// A recipient, and the number of a document that he got; once for each time and sheet.
    using Given = std::pair<QString, QString>;
    [[nodiscard]] QList<Given> recorded() const;

    QString m_transId;
    QMap<QString, QStringList> m_numbers;  ///< of the documents, by register
    QList<Given> m_known, m_news;
};
