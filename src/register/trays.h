#pragma once

#include "foundation/doc_key.h"
#include "foundation/text.h"

/// The desks of the user's own database: the trays DESKTABLE0 to DESKTABLE3 hold documents, PARTSEARCH parts,
/// DESKMAINT equipment items.

[[nodiscard]] QString deskTable(int desk);
/// The last tray of documents. It is filled by itself, with those that were used last.
inline constexpr int recentTray = 3;
/// The desks that list other things than documents.
constexpr int partsDesk = 4, itemsDesk = 5;

/// Adds a document to the tray on the screen; without a number, its part to the part list. True when it
/// wasn't there yet. Reports nothing.
[[nodiscard]] bool AddToDeskTray(const QString& number, const QString& sheet, const QString& partNo,
                                 QString& source);

/// A drawing and its scan may have one number, and are two documents all the same.
[[nodiscard]] bool isScan(const DocKey& document);

struct DeskRow {
    QString DWGNO, SHEETNO, PARTNO, DBSOURCE, PROJECT;
    int ACCESS = 0;
    bool DISPLAY = true;
};
/// Adds a document to a tray, once. Without a register it is looked for. Reports nothing; False when it
/// failed.
[[nodiscard]] bool AddToDeskTable(DeskRow row, QString table);

/// A list that can't be emptied is a Failure.
void ClearDeskTray(int tray);
void EmptyDeskTable(const QString& table);
/// Takes a document off the desk on the screen, or a part when there is no number. Reports its own failure
/// and answers False.
[[nodiscard]] bool RemoveFromDeskTray(const QString& number, const QString& sheet, const QString& partNo);
