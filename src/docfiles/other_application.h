#pragma once

#include "foundation/doc_key.h"

/// A document of an application says itself whose it is: by that its applicant is found, and it is published.
/// Who files it with another application is told.
void tellOfOtherApplication(const DocKey& folder, const QList<DocKey>& documents);
