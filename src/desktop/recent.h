#pragma once

/// Puts the documents that the person logged on worked with last into the tray on the screen, where the
/// setting says so in place of what lies there. The caller loads the list anew.
void SearchLastUsedDocs(int count);
