#pragma once

#include "config/property_sheet.h"
#include "parts/part.h"
#include "register/doc_record.h"

/// The part that may be created together with a new document.

/// What the numbering program has left, if anything, with what the document says about its part.
[[nodiscard]] PartRec partFor(const DocRecord& document);
/// Gives a part that has none the number and the description that go with the document.
void takeDefaults(PartRec& part, const DocRecord& document);
/// Unlike those of a part in the catalogue, they let the number be typed.
[[nodiscard]] PropertySheet newPartRows(const PartRec& part);

/// The label of the first field that has no valid entry; empty when the part can be stored.
[[nodiscard]] QString CheckNewPart(const PartRec& part);

/// Whether the part can be added to the catalogue: valid, new, and the user may. When not, the user has been
/// told.
[[nodiscard]] bool mayCreateWithDocument(const PartRec& part);
/// Adds it, and tells the user when that fails.
void createWithDocument(const PartRec& part);
