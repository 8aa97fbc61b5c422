#pragma once

#include <optional>

#include "register/doc_record.h"

/// The legend that the documents of a drawing register take when they are approved: empty when its definition
/// names none, nothing when it has no definition.
[[nodiscard]] std::optional<QString> approvalLevelOf(const QString& drawingRegister);

/// Moves an issued document onto that level or, where the site wants a change for it, marks it as applying.
/// Its number may change, and everything that names it follows. Whoever was sent it waits for the approved
/// one. True when the record has been stored.
[[nodiscard]] bool approveDocument(DocRecord& document);
