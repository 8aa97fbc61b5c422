#pragma once

#include <QString>

struct DocRecord;

/// The shortest way from a number to the document. Each fills the tray on the screen (search.h) and answers
/// whether it has changed.

/// Asks how the document's number begins and looks through the registers of a scope word.
bool QuickFindByNumber(const QString& scope);
/// Asks for a part number, or some of it, and finds the drawings of such parts.
bool QuickFindByPartNumber();

/// Puts the archived versions of a document beside what lies in the tray.
bool FindPreviousVersions(const DocRecord& document);
