#pragma once

#include "foundation/text.h"
#include "register/doc_record.h"

/// The documents that rely on a part or on another document, as far as the user may know of them. Each row
/// has number, sheet and the document's own part number.

/// One row for each place in a parts list.
[[nodiscard]] QList<QStringList> whereUsed(const QString& partNo);
/// In the order of their numbers.
[[nodiscard]] QList<QStringList> whereReferenced(const QString& number, const QString& sheet);

struct ReportStyle {
    QString type, sheet, title;
};
inline const ReportStyle whereUsedStyle{"Where Used", "USED", "Where Used Report"};
inline const ReportStyle whereReferencedStyle{"Where Referenced", "REF", "Where Referenced Report"};
inline const ReportStyle fileCheckStyle{"File Check", "FILES", "File Check Report"};
