#pragma once

#include <QDateTime>
#include <QList>
#include <optional>

/// The deliveries that have reached the office, and the documents received under each. Both are kept in the
/// main database. Failures go to the caller.

/// A row of INTRANSTBL.
struct InTransRecord {
    QString TransID{}, ExternalID{}, From{}, Comments{}, Project{};
    QDateTime Date{};
    QString Register{}, FileOptions{}, ImportTo{}, ImportedBy{};
    bool Complete = false;
};

[[nodiscard]] std::optional<InTransRecord> ReadTransmittalInRec(const QString& id);
/// Adds or rewrites the row. A sender that is too long for its column is cut, in the record too.
void SaveTranmittalInRec(InTransRecord& header);

/// A row of INTRANSENTRIES.
struct InTransEntry {
    QString TransID{}, Dwgno{}, Sheetno{}, Revd{};
    QString origfile{};  ///< the name under which the file arrived
    QString Doctype{};
    bool Actioned = false;  ///< its import has been carried out
    QString action{};       ///< the solution that was applied
    QDateTime received{};
    qint64 ID = 0;
};

/// Adds the row of that transmittal, number, sheet and revision, or rewrites it, as received now.
void errAddTransInEntry(const InTransEntry& entry);
[[nodiscard]] QList<InTransEntry> LoadTransInEntries(const QString& id);
/// The same for people. The name of a file often tells the title, so it is missing where somebody may not
/// know of the document.
[[nodiscard]] QList<InTransEntry> entriesToShow(const QString& id);
/// Those of files that arrived under this name, in any transmittal.
[[nodiscard]] QList<InTransEntry> receiptsOf(const QString& fileName);

/// Texts match anywhere in their column and may hold wildcards. What is blank or invalid sets no limit.
struct InTransCriteria {
    QString TransID{}, From{}, ExternalID{};
    QDate first{}, last{};  ///< both days count; the user is told when they are swapped
};
[[nodiscard]] QList<InTransRecord> DoTransInSearch(const InTransCriteria& criteria);

/// The date, and the time of day unless it is midnight. Empty for a date that isn't set.
[[nodiscard]] QString generalDate(const QDateTime& when);
