#pragma once

#include "workflow/lists.h"

class QWidget;

/// The workflow window, in which notes are found, read, signed and rejected. Both return when it is closed.

void showWorkflowList(QWidget* owner, NoteList list);
/// While the window is open already, it turns to the note and this returns at once.
void showWorkflowNote(QWidget* owner, const QString& id);
