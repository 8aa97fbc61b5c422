#pragma once

#include "register/doc_record.h"

/// Whether the user's own rights let him OPEN, VIEW, RELEASE or DELETE a document in its present status.
[[nodiscard]] bool fnCheckDocRights(const DocRecord& document, const QString& action);
