#pragma once

/// Puts the documents that the person logged on worked with last onto the tray on the screen. True when it
/// has changed.
bool SearchLastUsedDocs(int count);
