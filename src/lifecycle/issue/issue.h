#pragma once

#include <functional>
#include <optional>

#include "register/doc_record.h"

/// The desktop asks before it issues; an approved workflow doesn't.
enum class IssuedFrom { Desktop, Workflow };

/// Issues a document of the main register. A new revision takes the place of its predecessor, which goes to
/// the archive in the same transaction: whatever fails, exactly one of them is in force. Progress goes to the
/// callback, or else to the desktop's status line. True when it was issued; the record is then the stored
/// one.
[[nodiscard]] bool IssueDoc(DocRecord& document, IssuedFrom caller,
                            const std::function<void(const QString&)>& progress = {});

/// Whether people have written remarks into a document that is a .PDF itself. Markups on a draft are put
/// aside when it is issued, but these can't be, and go to clients with it.
[[nodiscard]] bool holdsRemarks(const DocRecord& document);

/// Asks until there is a note. Empty only when the program is ending.
[[nodiscard]] QString askApprovalNote(const QString& title);
