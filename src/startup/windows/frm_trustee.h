#pragma once

#include "foundation/doc_key.h"

class QWidget;

/// Shows who may do what with a document, and with any project, and lets the user change it. Every change is
/// stored at once. Without a document only projects can be chosen. Returns when the window is closed.
void ShowTrustees(QWidget* owner, const DocKey& document);
