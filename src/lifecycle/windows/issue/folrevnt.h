#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

class QWidget;

/// Releases a document for change: asks the opening questions, then takes the reason in the new-revision
/// window. Returns when that is closed, with the new revision if one was made.
std::optional<DocKey> ShowNewRevision(QWidget* owner, const DocRecord& document);
