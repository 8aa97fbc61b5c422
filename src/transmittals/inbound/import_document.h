#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

struct ImportFileRecord;

enum class ImportOutcome {
    Imported,
    Dropped,  ///< it has left the list without changing a document, as "Cancel" asks
    Failed    ///< it stays staged, and the user has been told why
};

/// Registers a staged document, or carries out the solution that was chosen for it, and logs it under its
/// inbound transmittal. The received files stay where they are.
[[nodiscard]] ImportOutcome ImportDocument(const QString& stagingKey);

/// The document that an import has registered before it was interrupted. Repeating the import completes it.
[[nodiscard]] std::optional<DocRecord> registeredBefore(const ImportFileRecord& entry,
                                                        const DocRecord& staged);

/// The document in the folder that this very file became in an earlier import, perhaps under another number.
[[nodiscard]] std::optional<DocRecord> takenBefore(const QString& path, const DocKey& folder);
