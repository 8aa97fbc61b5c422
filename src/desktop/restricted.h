#pragma once

#include <QStringList>

#include "register/doc_record.h"

/// What somebody must be told who has just kept a document from his colleagues: who can read what all the
/// same, and if it was open until now, whether the public can, too. Failures go to the caller.
[[nodiscard]] QStringList notesOnRestricted(const DocRecord& document, bool wasOpen);
