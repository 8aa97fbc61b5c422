#pragma once

#include <functional>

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
