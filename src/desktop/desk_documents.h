#pragma once

#include "foundation/text.h"

/// What lies on the desks and what is ticked there, as the desktop database keeps it. Desks are named by
/// their number: 0 to 3 documents, 4 parts, 5 equipment items.

/// The documents of the tray on the screen, in the order of their numbers; none for parts and items.
enum class DeskDocs { All, Selected };
[[nodiscard]] QList<DocKey> GetDeskDocs(DeskDocs which);
/// False for a document that isn't on the desk on the screen.
[[nodiscard]] bool fnIsDeskDocSelected(const QString& number, const QString& sheet);

/// Keeps the tick of a document of the desk on the screen. Ticking one that stands below another document and
/// isn't in the tray adds it. Reports its own failure.
void SaveDeskDocMark(const DocKey& document, bool selected);
void SaveDeskPartMark(const QString& partNo, bool selected);
void SaveDeskItemMark(const QString& item, bool selected);

// For whole desks. The caller loads the list anew.
void SubSelectAllDeskDocs();
void SubClearAllDeskDocs();
/// Documents hidden from the list come back.
void leaveOnlySelected(int desk);
void removeSelected(int desk);
/// Takes one row off a desk by what names it there: a document, a part or an item.
void removeFromDesk(int desk, const DocKey& document, const QString& partOrItem = {});
