#pragma once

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

/// Those that have brought a document, rather than something for one that we had.
[[nodiscard]] TableQuestion receiptsOfDocuments();
/// Those of others' deliveries that have brought this one.
[[nodiscard]] TableQuestion receiptsOf(const DocKey& document);
