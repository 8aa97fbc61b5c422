#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// A document of an application says itself whose it is: by that its applicant is found, and it is published.
/// Who files it with another application is told.
void tellOfOtherApplication(const DocKey& folder, const QList<DocKey>& documents);
/// Whether it came with another submission than an application in whose folder it lies, perhaps as an
/// example.
[[nodiscard]] bool isOfOtherSubmission(const DocRecord& document, const DocRecord& application);
