#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

class BorrowedTable;

/// The revisions of a document sheet and its development between them. Dates are texts, dd-mm-yyyy.

struct HistoryItem {
    QString Revfrom, Revto, revDate, Revby, reason, WfId;
};
/// Why there is a revision that came with a delivery. Its transmittal's number follows.
inline const QString receivedWith = QStringLiteral("Upleveled by inbound transmittal:");
/// Adds the step to a revision, or writes date, person, reason and workflow of the one that is there. Reports
/// its failure and answers False.
[[nodiscard]] bool AddHistoryItem(const DocKey& document, const HistoryItem& wanted);
/// For a document that is in force: its history says who issued it, and when. What was released for change,
/// or received, has its step there already.
[[nodiscard]] bool addIssueStep(const DocRecord& issued, const QString& legendBefore = {});
/// In the order in which the revisions followed each other. Where a step is missing, the legends of the
/// drawing register tell.
[[nodiscard]] QList<HistoryItem> historyOf(const DocKey& document, const QString& drawingRegister = {});
/// The same from a table at hand, which may be another data set's.
[[nodiscard]] QList<HistoryItem> historyOf(const BorrowedTable& history, const DocKey& document,
                                           const QString& drawingRegister = {});

/// Whether the main register has a history of this sheet, under its number or that of another revision.
[[nodiscard]] bool fnBaseDwgHasHistory(const DocRecord& document);

struct DevHistoryItem {
    QString Revfrom, revDate, revtime, Revby, reason;
};
/// Adds a development revision; the first row of each stays.
[[nodiscard]] bool AddDevHistoryItem(const DocKey& document, const DevHistoryItem& item);

/// Copies the history of a document to another one of the main register.
[[nodiscard]] bool HistDupe(const DocKey& document, const DocKey& successor);
/// Moves a document's history, or its development history, from the main register to the archive. A row whose
/// copy could not be stored stays, and the answer is False.
[[nodiscard]] bool HistArch(const QString& number, const QString& sheet);
[[nodiscard]] bool DevHistArch(const QString& number, const QString& sheet);
