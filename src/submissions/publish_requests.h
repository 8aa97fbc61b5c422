#pragma once

#include "foundation/doc_key.h"

/// Asks the submission server to publish a document, or to take it off the web site. Replaces the document's
/// earlier request, if it has one. False when the person was asked about that and said No. Failures are
/// thrown.
bool AddPublishRequest(const DocKey& document, const QString& subId, const QString& backOfficeId,
                       bool unpublish);
