#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Lets the person pick one of the sheets that a link may mean; nothing when that is cancelled.
[[nodiscard]] std::optional<DocKey> pickLinkedSheet(const QList<DocRecord>& matches);
