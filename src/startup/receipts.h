#pragma once

#include "config/condition.h"
#include "foundation/doc_key.h"
#include "foundation/read_together.h"

/// The receipts that deliveries leave.

/// The texts by which resolutions are offered, stored with staged files, and carried out.
namespace solutions {
inline const QString nextRevision = QStringLiteral("Import Document at Next Available Rev");
inline const QString statedRevision = QStringLiteral("Import Document at stated Rev");
inline const QString latestAtStated = QStringLiteral("Import as Latest Document at stated Rev");
inline const QString nextSheet = QStringLiteral("Use Next Sheet Number");
inline const QString markUps = QStringLiteral("Only Import Mark Up Files");
inline const QString replace = QStringLiteral("Replace the document detailed above");
inline const QString archiveOld = QStringLiteral("Import and Archive Old Revision");
inline const QString cancel = QStringLiteral("Cancel");
}  // namespace solutions

/// The comments of a delivery from a laptop of ours.
inline const QString fromRemoteWorking = QStringLiteral("From RW Session");

/// Those of documents that were registered, rather than given to one that we had.
[[nodiscard]] Condition broughtDocument();
/// The deliveries of others that have brought it as a document.
[[nodiscard]] TableQuestion receiptsOf(const DocKey& document);
