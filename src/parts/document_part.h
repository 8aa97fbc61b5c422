#pragma once

#include <functional>

#include "foundation/doc_key.h"
#include "parts/part.h"
#include "register/doc_record.h"

/// A document and the part that it details.

/// The part of this number; for one that the catalogue lacks, a stand-in with the document's title.
[[nodiscard]] PartRec partOrPlaceholder(const QString& partNo, const DocRecord& document);

/// Lets a part be chosen that the document details, stores it and shows it on the desktop. False when none
/// was chosen, and when the user has been told why it wasn't stored.
[[nodiscard]] bool attachPart(const DocRecord& document, const std::function<QString()>& choose);

/// Opens the registration of a new document that details the part.
void CreatePartDetail(const PartRec& part);

/// Where parts are numbered like their drawings, the sheets of a drawing share its part. Whether others of
/// them are in the main register.
[[nodiscard]] bool isPartOfOtherSheets(const DocKey& sheet);
