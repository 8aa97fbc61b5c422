#pragma once

#include "parts/part.h"
#include "register/doc_record.h"

/// A document and the part that it details.

/// The part of this number; for one that the catalogue lacks, a stand-in with the document's title.
[[nodiscard]] PartRec partOrPlaceholder(const QString& partNo, const DocRecord& document);

/// Says that the document details a part, and shows that on the desktop. When it isn't stored, the user has
/// been told why.
[[nodiscard]] bool attachPart(const DocRecord& document, const QString& partNo);

/// Opens the registration of a new document that details the part.
void CreatePartDetail(const PartRec& part);
