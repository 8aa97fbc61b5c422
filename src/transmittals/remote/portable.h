#pragma once

#include <map>
#include <optional>

#include "foundation/doc_key.h"
#include "parts/lists.h"
#include "parts/part.h"
#include "register/doc_record.h"
#include "startup/data_sets.h"

class StatusLine;

/// Another data set of this workstation, to which documents are copied for work away from the office. The
/// data set that the user is logged on to is the host. Connections stay open for as long as this lives.
class Portable {
public:
    Portable(DataSetRecord dataSet, StatusLine& status);

    /// Opens a register's database, unless it is open. When that fails the status line says so. The host
    /// under another name is never opened.
    [[nodiscard]] bool fnRW_ConnectPortable(const QString& source);
    /// The connection to a register. One that can't be opened, or has gone, is a Failure.
    [[nodiscard]] database::Connection& operator[](const QString& source);
    /// A Failure when a database that was opened can no longer be reached.
    void requireReachable() const;

    [[nodiscard]] std::optional<DocRecord> read(const DocKey& document);
    /// Of each register that opens: main, scan, archive.
    [[nodiscard]] QStringList sessions();
    [[nodiscard]] QList<DocRecord> documentsOf(const QString& session);
    /// Which documents somebody has worked with there since then, by its log and the receipts of its
    /// deliveries: a received one keeps the day on which its sender wrote it, and so does its next revision.
    /// Older data sets may have no log.
    [[nodiscard]] QList<DocKey> usedSince(const QDateTime& begun) const;

    [[nodiscard]] QList<PartsListRow> partsListOf(const DocKey& sheet) const;
    void deletePartsList(const DocKey& sheet);
    /// Those of these numbers that its catalogue has.
    [[nodiscard]] QList<PartRec> partsNamed(const QStringList& partNos) const;

    [[nodiscard]] QString centralFolder() const { return m_dataSet.CENTRALPATH.trimmed(); }
    /// A path that its databases name, trimmed. One that climbs out of a folder, or leads among the host's
    /// own files, is a Failure. So is one that leads out of its central folder, also by a link, unless the
    /// person knows the place.
    [[nodiscard]] QString checkedPath(const QString& path);

private:
    [[nodiscard]] bool isHost() const;
    [[nodiscard]] bool mayLieAt(const QString& path);

    DataSetRecord m_dataSet;
    StatusLine& m_status;
    QHash<QString, bool> m_otherPlaces;  ///< folders outside its own, and whether the person knows them
    std::map<QString, std::unique_ptr<database::Connection>> m_open;
};

/// A connection string as it may be shown.
[[nodiscard]] QString withoutPassword(QString provider);
