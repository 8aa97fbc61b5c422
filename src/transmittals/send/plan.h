#pragma once

#include <optional>

#include "transmittals/send/recipients.h"
#include "transmittals/send/sheets.h"

/// From a transmittal to the rows of its distribution: one for each recipient and document.

/// The format that preferences such as "(DWG=PDF)(.TIF=PDF)" name for a document's extension, else the value
/// given. A document without extension is reported and gives "ERROR".
[[nodiscard]] QString GetFormatForExt(const DocRecord& document, const QString& value,
                                      const QString& preferences);

struct DistributionRow {
    QString reference, title;
    QString attach;  ///< the key of the document; empty in a mail without documents
    QString compression, to, mailType, address, message, sendFormat;
    bool operator==(const DistributionRow&) const = default;
};

/// The documents of its entries, in their order. One that is in no register has an empty record.
[[nodiscard]] QList<DocRecord> documentsOf(const Outgoing& transmittal);
/// Recipient by recipient, each with the documents in the transmittal's order.
[[nodiscard]] QList<DistributionRow> distributionRows(const Outgoing& transmittal,
                                                      const QList<Recipient>& recipients,
                                                      const QList<DocRecord>& documents);

/// What is needed to show and run a distribution.
struct Distribution {
    Outgoing transmittal;
    QList<DistributionRow> rows;
    SheetWriter sheets;
    /// With the marks of their files, as the sender knows them.
    QList<std::pair<DocRecord, QString>> drafts{};
};

/// Checks a transmittal, gives it an id, writes its recipients' documents and saves it. Nothing when it can't
/// be sent, which has been reported.
[[nodiscard]] std::optional<Distribution> prepareDistribution(Outgoing transmittal, SendingPage& page);
/// Asks about drafts that a colleague has stored since then, while the person was looking who gets what.
[[nodiscard]] bool mayGoAsStored(Distribution& distribution);
