#pragma once

#include "foundation/doc_key.h"
#include "foundation/read_together.h"

/// The deliveries of others that have brought it as a document.
[[nodiscard]] TableQuestion receiptsOf(const DocKey& document);
