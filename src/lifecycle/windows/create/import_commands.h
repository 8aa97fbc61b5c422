#pragma once

#include "register/doc_record.h"

class QWidget;

/// Imports files that were dropped on the desk, one after the other. The desktop waits until the last is
/// done.
void importDroppedFiles(QWidget* desktop, QStringList paths);

/// Takes a file that was made elsewhere as the next revision of a document.
void collectNewRevision(QWidget* desktop, const DocRecord& selected);
