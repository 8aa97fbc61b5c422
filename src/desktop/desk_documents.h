#pragma once

#include <QSet>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// What lies on the desks and what is ticked there. Desks are named by their number: 0 to 3 hold documents, 4
/// parts, 5 equipment items.

enum class DeskDocs { All, Selected };
/// The documents of the tray on the screen, in the order of their numbers; none for parts and items.
[[nodiscard]] QList<DocKey> GetDeskDocs(DeskDocs which);
/// Those that a command may work on. Several people may use one workstation, and a tray keeps what one of
/// them may not know of. Reports its own failure, and then gives none.
[[nodiscard]] QList<DocKey> knownDeskDocs(DeskDocs which);
/// Those that their registers still have. The others are added to gone.
[[nodiscard]] QList<DocRecord> stillThere(const QList<DocKey>& documents, QList<DocKey>* gone = nullptr);
/// A tray keeps what a colleague has replaced or archived since it was filled, and whoever works on all of it
/// would believe that he has. Tells what became of these, below a line that says what isn't done with them.
void tellOfGone(const QString& notDone, const QList<DocKey>& gone);

/// The documents that are ticked there. A tray has each sheet once, whatever its register: of a drawing and
/// its scan that have one number, the one that was ticked last.
class DeskTicks {
public:
    explicit DeskTicks(const QList<DocKey>& ticked = GetDeskDocs(DeskDocs::Selected));
    [[nodiscard]] bool has(const DocKey& document) const;

private:
    QSet<QString> m_documents;
};
/// Whether a document lies on the desk on the screen and is ticked.
[[nodiscard]] bool fnIsDeskDocSelected(const DocKey& document);

// These report their own failures.

/// Keeps the tick of a document on the desk on the screen. One that stands below another document, and isn't
/// in the tray, comes into it by being ticked.
void SaveDeskDocMark(const DocKey& document, bool selected);
void SaveDeskPartMark(const QString& partNo, bool selected);
void SaveDeskItemMark(const QString& item, bool selected);

/// For the whole desk on the screen.
void SubSelectAllDeskDocs();
void SubClearAllDeskDocs();

void removeSelected(int desk);
/// Documents that were hidden from the list come back.
void leaveOnlySelected(int desk);
/// Takes documents off a tray.
void removeFromDesk(int tray, const QList<DocKey>& documents);
/// Takes a part or an item off its desk.
void removeFromDesk(int desk, const QString& partOrItem);
