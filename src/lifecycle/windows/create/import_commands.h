#pragma once

#include "register/doc_record.h"

class QWidget;

/// Imports files that were dropped on the desk, one after the other. The desktop waits until the last is
/// done; then those that are to be worked on are opened.
void importDroppedFiles(QWidget* desktop, const QStringList& paths);

/// Takes a file that was made elsewhere as the next revision of a document.
void collectNewRevision(QWidget* desktop, const DocRecord& selected);
