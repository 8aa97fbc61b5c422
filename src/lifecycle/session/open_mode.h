#pragma once

#include <optional>

#include "register/doc_record.h"

enum class OpenMode { Edit, View, Cancelled };

/// Whether the person logged on may edit a document, or only view it. Every reason against editing is put to
/// the person, and a No to any of them cancels.
[[nodiscard]] OpenMode DecideOpenMode(const DocRecord& document);

/// Where the document's file can be reached. One on a removable medium is looked for, with the person's help.
[[nodiscard]] std::optional<QString> LocateDocFile(const DocRecord& document);
