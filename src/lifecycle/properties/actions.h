#pragma once

#include <functional>

#include "register/doc_record.h"

/// What the properties window does with a document as a whole. Each action tests the user's rights, asks and
/// tells how it went; True when it was done, and the record is then the stored one.

struct OfferedActions {
    bool archive = false, collect = false, bringToMain = false, recycle = false;
};
[[nodiscard]] OfferedActions actionsOn(const DocRecord& document);

[[nodiscard]] bool archiveOnRequest(DocRecord& document);
[[nodiscard]] bool subRecycleDoc(const DocRecord& document);

/// Replaces the document's file by one that the person chooses; an empty path cancels.
[[nodiscard]] bool CollectFile(DocRecord& document, const std::function<QString()>& choose);

/// Brings a scanned document, as it has been edited, into the main register.
[[nodiscard]] bool subMoveScanToMain(const DocRecord& read, DocRecord& edited);
