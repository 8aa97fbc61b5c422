#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Files that have arrived and wait for their import. Each has a document record (ImportMain) and a file
/// entry (ImportFile) in the workstation's own database, under one staging key. That database serves every
/// data set, and each has counters of its own: only the rows of the data set in use are seen. Failures go to
/// the caller.

struct ImportFileRecord {
    QString SHORTFILE{}, PATH{};
    QString StagingKey{}, TRANSID{};
    bool COMPLIANT = false;  ///< it passed the checks, or a solution was chosen
    QString COMMENTS{};      ///< what the last check found
    QString ACTION{};        ///< the chosen solution
    QString DWGNO{}, SHEETNO{}, REVD{}, TITLE{};
    QStringList typed{};    ///< the record's members that somebody has filled in here
    DocKey folder{};        ///< where the document is filed once it is registered; without a number, nowhere
    bool proposed = false;  ///< it was added to an application, which numbers it if it can
    bool restricted = false;    ///< it was kept from others where it was made
    bool titledByOurs = false;  ///< its sender gave no title
    QString fileMark{};  ///< of the file that was received; empty until a check has found that it is whole

    [[nodiscard]] QString file() const;
    /// The mark of the file that lies there now; empty when there is none.
    [[nodiscard]] QString markNow() const;
    /// Takes over what the list shows of a record.
    void describe(const DocRecord& record);
    bool operator==(const ImportFileRecord&) const = default;
};

/// Adds what these tables lack where an earlier version has set the workstation up.
void completeStaging();

/// The record's register is "IMPORT".
[[nodiscard]] std::optional<DocRecord> ReadImportRec(const QString& key);
/// Adds or rewrites the row. Owner, volume and archive mark are not staged, and a blank scale changes
/// nothing.
void SaveImportRec(const QString& key, const DocRecord& record);
/// Removes the record and the file entry.
void DeleteImportRec(const QString& key);

[[nodiscard]] std::optional<ImportFileRecord> ReadFileEntry(const QString& key);
void SaveFileEntry(const ImportFileRecord& entry);
/// The entries of an inbound transmittal, or of all without an id, in the order of their keys as texts.
[[nodiscard]] QList<ImportFileRecord> stagedFiles(const QString& transmittal);

/// Whether two files have one name and folder, and differ in their type only. A package is no drawing's type.
[[nodiscard]] bool sharesName(const ImportFileRecord& one, const ImportFileRecord& other);
/// The others of that transmittal and name that were staged for the same sheet.
[[nodiscard]] QList<ImportFileRecord> stagedBeside(const ImportFileRecord& entry);

/// Stores both rows, or neither.
void saveStaged(const ImportFileRecord& entry, const DocRecord& record);
