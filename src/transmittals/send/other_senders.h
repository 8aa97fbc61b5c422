#pragma once

#include "platform/files/lock.h"
#include "transmittals/send/run.h"

/// Notices that somebody else sends the same transmittal at the same time: each run enters its deliveries in
/// the documents' distribution as it makes them.
class OtherSenders {
public:
    OtherSenders(const Outgoing& transmittal, const QList<DistributionRow>& rows);

    /// Nobody else can send the transmittal while this lives. A Failure while somebody else does.
    [[nodiscard]] std::unique_ptr<files::Lock> keepOut() const;

    /// Who has got some of it, beside one's own deliveries. When all of it had gone out before and is sent
    /// once more, only what has gone since this was made counts.
    [[nodiscard]] QStringList served(const QList<SentMessage>& own);
    /// The person goes on all the same, and needn't hear of them again.
    void accept() { m_known += std::exchange(m_news, {}); }
    /// Whoever has got any of it at any time.
    [[nodiscard]] QStringList everServed() const;

private:
    /// A recipient, and the number of a document that he got; once for each time and sheet.
    using Given = std::pair<QString, QString>;
    [[nodiscard]] QList<Given> recorded() const;

    QString m_transId;
    QMap<QString, QStringList> m_numbers;  ///< of the documents, by register
    QList<Given> m_known, m_news;
};
