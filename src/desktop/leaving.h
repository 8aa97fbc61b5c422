#pragma once

/// Leaving the program.

/// False while documents are open for editing; the person has then been told.
[[nodiscard]] bool allCheckedIn();
/// Asks who leaves while other programs still show files of documents, which only this one keeps read-only.
[[nodiscard]] bool viewersMayRunOn();
/// Asks whether to leave. A program that started this one still waits for its document, and the question says
/// so.
[[nodiscard]] bool confirmExit();
