#pragma once

#include <optional>

#include "register/distribution.h"

/// Outgoing transmittals as they are stored: a header in TRANSTBL, and a row of TRANSENTRIES for each
/// document. Failures go to the caller.

struct TransEntry {
    qint64 ID = 0;  ///< 0 while it isn't stored
    DocKey document;
    QString Rev, title, Doctype, Comment;
    qint16 Copies = 1;
    bool Commited = false;  ///< sent or handed over
    /// "Auto" leaves the choice to each recipient's preferences.
    QString SendFormat = QStringLiteral("Auto"), SendMethod = QStringLiteral("Auto");
    QString Compression = QStringLiteral("Auto");

    bool operator==(const TransEntry&) const = default;
};

/// A transmittal has each sheet once, whatever its register.
[[nodiscard]] bool sameSheet(const DocKey& one, const DocKey& other);

[[nodiscard]] std::optional<TransHeader> readTransHeader(const QString& id);
/// In the order of their numbers and sheets.
[[nodiscard]] QList<TransEntry> LoadTransEntries(const QString& id);
/// The latest one that is to bring a document, and no other, to one of these people, and hasn't been sent
/// yet.
[[nodiscard]] std::optional<TransHeader> unsentTransmittalOf(const DocKey& document,
                                                             const QStringList& recipients);
/// Keeps that order.
void insertInOrder(QList<TransEntry>& entries, const TransEntry& entry);

/// Adds the entries, or rewrites those that the transmittal has for their numbers and sheets. Gives them
/// their IDs.
void SaveTransEntries(const QString& id, QList<TransEntry>& entries);
/// One that was sent after it had been read is a Failure.
void DeleteTransEntry(const TransEntry& read);

/// A transmittal as somebody has read it; without a header when he begins one.
struct ReadTransmittal {
    std::optional<TransHeader> header;
    QList<TransEntry> entries;
};
/// A Failure when it was sent after that, as its header shows now.
void requireUnsent(const std::optional<TransHeader>& now, const ReadTransmittal& read);
/// Stores header and entries as a whole, or nothing, and gives them as they are then. Of what was read only
/// the changes are written, and none when it has been sent since then. It is complete once all its documents
/// are, and without any, when the header says so.
ReadTransmittal storeTransmittal(TransHeader header, const QList<TransEntry>& entries,
                                 const ReadTransmittal& read = {});
/// Removes header and entries together. False, and nothing is removed, when any of it was sent or there is no
/// such transmittal.
[[nodiscard]] bool deleteTransmittal(const QString& id);
