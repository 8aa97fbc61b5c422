#pragma once

#include "register/doc_record.h"

class QWidget;

/// Releases a document for change: asks the opening questions, then takes the reason in the new-revision
/// window. Returns when that is closed; True when a new revision was made.
bool ShowNewRevision(QWidget* owner, const DocRecord& document);
