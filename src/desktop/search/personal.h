#pragma once

#include <QString>

/// Searches for the documents that concern the person logged on, whatever they are about. Each fills the tray
/// on the screen (search.h) and answers whether it has changed.

/// Those that he worked with last.
bool SearchLastUsedDocs(int count);
/// Those attached to the messages that he has received.
bool LoadMailInTray();
/// Those whose workflow waits for him ("IN"), or was submitted by him ("OUT").
bool SearchWorkflowDocs(const QString& mode);
