#pragma once

#include "register/doc_record.h"

/// Asks about those that are hardly meant for whoever gets the others: revisions that aren't in force beside
/// the one that is, papers of another applicant, and what its trustees keep from people who find the rest.
/// They lie on the desktop or in a folder together, and are soon added together. Whoever sends, copies or
/// prints for others asks this.
[[nodiscard]] bool mayGoTogether(const QList<DocRecord>& documents);

/// Asks once whether drawings go out with what people have written into the .PDF beside them.
[[nodiscard]] bool mayGoWithRemarks(const QList<DocRecord>& drawings);
/// The same of one that has such remarks.
[[nodiscard]] bool remarksMayGo(const DocRecord& drawing);
