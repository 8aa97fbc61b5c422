#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// The documents that a document refers to, such as the plans that a detail is drawn over.

/// Whether a reference leads to something that is in no register: there is nothing to read then.
[[nodiscard]] bool isExternal(const DocKey& reference);

/// In descending order of their numbers. Each says in which register it lies, unless it is in none.
[[nodiscard]] QList<DocKey> ReturnRefs(const DocKey& document);
/// Adds a reference, or writes its register anew. Without a number on either side nothing happens. A row that
/// can't be stored is a Failure.
void AddReference(const DocKey& document, const DocKey& referenced);

/// Replaces a document's references by those that the program it was drawn with has listed beside its file,
/// one a line: the referenced file, or number, sheet and register of a document. Without such a list they
/// stay. Reports its own failure and answers False.
[[nodiscard]] bool ImportRfaReferences(const DocRecord& document);
/// Whether a file is such a list. Parts of building models have the same ending, and are documents
/// themselves.
[[nodiscard]] bool isReferenceList(const QString& path);
