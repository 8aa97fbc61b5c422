#pragma once

#include <QStringList>

#include "register/doc_record.h"

/// The lines that a title file gets about the signatures on the document's newest issue note: key and value
/// in turn, "." where there is no signature. For a first revision the last signature is also given as the
/// original one. None for a note without entries. Failures go to the caller.
[[nodiscard]] QStringList workflowTitleLines(const DocRecord& document, bool firstRevision);
