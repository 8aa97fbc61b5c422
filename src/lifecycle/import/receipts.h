#pragma once

#include "config/condition.h"
#include "foundation/doc_key.h"
#include "foundation/read_together.h"

/// The receipts that deliveries leave.

/// Those of documents that were registered, rather than given to one that we had.
[[nodiscard]] Condition broughtDocument();
/// The deliveries of others that have brought it as a document.
[[nodiscard]] TableQuestion receiptsOf(const DocKey& document);
