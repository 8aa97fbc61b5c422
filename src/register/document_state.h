#pragma once

#include <QFlags>

#include "register/doc_record.h"

/// What a document's row says about its state: its status, its marks and its register. What people may do to
/// a document in that state is answered elsewhere (startup/operations.h).

/// The statuses that commands tell apart.
enum class Status {
    InWork = 0x001,             ///< one of the site's own levels, or a word that nobody knows
    Registered = 0x002,         ///< new, and not worked on yet
    Issued = 0x004,             ///< in force
    IssuedUnderChange = 0x008,  ///< ISSUED_: in force until the revision that was made from it is issued
    InWorkflow = 0x010,         ///< waits for signatures
    Rejected = 0x020,
    ReleasedForChange = 0x040,  ///< a revision that replaces its predecessor when it is issued
    ReadyForReissue = 0x080,    ///< the same, finished
    Archived = 0x100,
    Unknown = 0x200,  ///< the row has none
};
Q_DECLARE_FLAGS(Statuses, Status)
Q_DECLARE_OPERATORS_FOR_FLAGS(Statuses)

[[nodiscard]] Status statusOf(const QString& issue);
[[nodiscard]] Status statusOf(const DocRecord& document);

/// Its file isn't replaced.
[[nodiscard]] bool isIssued(const DocRecord& document);
/// It is to replace its predecessor, which stays in force until then.
[[nodiscard]] bool isUnderChange(const DocRecord& document);
/// What was signed or issued stays as it is: only a few of its properties can be edited.
[[nodiscard]] bool isLockedByStatus(const DocRecord& document);
/// Nobody picks its status by hand.
[[nodiscard]] bool hasFixedStatus(const DocRecord& document);

/// Somebody works on it or its files. A row without a mark is free: only a mark that names somebody keeps
/// people from issuing, moving or archiving it.
[[nodiscard]] bool isInUse(const DocRecord& document);
/// "A-100 Sht. 01 is in use (BY SMITH)"
[[nodiscard]] QString inUseText(const DocRecord& document);
/// Whether its file may be opened for editing. Here a row without a mark isn't free: a program that writes
/// the row may just be putting one there.
[[nodiscard]] bool isFreeToOpen(const DocRecord& document);

/// Its file lies elsewhere, and has to be brought back first.
[[nodiscard]] bool isOffline(const DocRecord& document);
[[nodiscard]] bool isOnRemovableMedium(const DocRecord& document);
/// Where that is, for people: "D:\Plans (Disc 7)".
[[nodiscard]] QString placeElsewhere(const DocRecord& document);
/// Somebody has taken a copy along to work on, and will bring it back. That copy is marked alike, until it
/// has come back.
[[nodiscard]] bool isCopiedOut(const DocRecord& document);
/// Another program has put it into a workflow. Notes of our own show in its status.
[[nodiscard]] bool isInWorkflow(const DocRecord& document);

/// Whether CHECKED names this person. Owners are kept in capitals, in which some names are others: "WEISS"
/// for Weiß.
[[nodiscard]] bool isOwner(const QString& checked, const QString& user);

[[nodiscard]] bool isInRegister(const DocRecord& document, QStringView source);

/// "A-100 Sht. 01"
[[nodiscard]] QString sheetName(const DocRecord& document);
/// Whether two records of different data sets go back to one document: its copy on a laptop keeps the mark
/// that it got when it was registered, and a revision of it the date. Neither alone will do. People correct
/// dates, scans may have none at all, and documents from early versions have no mark.
[[nodiscard]] bool wereRegisteredTogether(const DocRecord& one, const DocRecord& other);
/// Whether their marks tell that they are two, whatever else they share. What was made on a laptop gets
/// another one when it is registered here, and keeps its date.
[[nodiscard]] bool areMarkedApart(const DocRecord& one, const DocRecord& other);
/// Why a record that was read earlier isn't the document that has its number now; else empty. A sheet that
/// was made by mistake gives its number to the next one.
[[nodiscard]] QString objectionToAnother(const DocRecord& read, const DocRecord& now);
