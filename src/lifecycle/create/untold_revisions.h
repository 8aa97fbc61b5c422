#pragma once

#include "register/doc_record.h"

/// Not every file from outside tells its revision. It then passes for the first one, and seems to be older
/// than ours.

/// Some leave the revision out of a name, also of the latest.
[[nodiscard]] bool tellsNoRevision(const DocRecord& incoming);

/// Whether the sender gives every revision this name: "Programme.xlsx" comes anew each week, or as
/// "Programme (1).xlsx" when it was downloaded.
[[nodiscard]] bool isNameOfEachRevision(const DocRecord& incoming, const DocRecord& ours);

/// Whether a file shows this revision of ours, as far as its name tells.
[[nodiscard]] bool mayShowRevision(const DocRecord& incoming, const DocRecord& ours);

/// Whether a file that tells no revision that we can read has got the number of a drawing from somebody, and
/// hasn't come for that before: "Roof 3rd issue.pdf" isn't older than "Roof 1st issue".
[[nodiscard]] bool isNewToItsDrawing(const DocRecord& incoming);
