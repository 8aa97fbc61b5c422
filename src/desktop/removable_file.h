#pragma once

#include <optional>

#include "register/doc_record.h"

/// The file of a document that is stored on a removable medium, which the person is asked to insert. Nothing
/// when it can't be found there.
[[nodiscard]] std::optional<QString> FindRemovableFile(const DocRecord& document);
