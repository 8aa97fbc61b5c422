#pragma once

#include "register/distribution.h"
#include "register/doc_record.h"

/// The list of those who receive a document, as the Distribution tab shows and changes it. A change writes
/// only the entry that it is about. A table that can't be read or written is a Failure.

/// Adds those who aren't listed yet, as of today. False, and the person has been told, when one couldn't be.
[[nodiscard]] bool addRecipients(const DocRecord& document, const QStringList& names);

/// Asks about one cell of an entry and stores the answer.
enum class DistributionCell { Returned, Actioned, Comment };
void editDistributionEntry(const DocKey& document, qint32 id, DistributionCell cell);

/// Asks first; an entry that has been actioned stays.
void RemoveDistributionEntry(const DocKey& document, qint32 id);

/// Hands the document to the communications centre for everybody who is still waiting for it.
void SendDistributionEntries(const DocRecord& document);
