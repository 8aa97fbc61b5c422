#pragma once

#include "foundation/doc_key.h"

/// Copies of a document's files that people keep while they work on it, in the central folder BACKDRAW, and
/// the database that lists them. A data set without that database has no backups.

/// Makes the folder and the empty database, for a new data set.
void createBackupStore(const QString& centralPath, const QString& dataPath);

/// No two workstations get the same. Empty after a failure, which has been reported.
[[nodiscard]] QString GetBackupNumber();
/// Copies the files of a base name and lists the backup. Tells the person how it went.
bool BackupDocFiles(const QString& number, const QString& sheet, const QString& description,
                    const QString& backupNumber, const QString& sourceBase, const QString& extension);
/// The same under a number of its own, where the data set has backups. Only a failure is told. False when
/// there is none.
bool backUpUnasked(const QString& number, const QString& sheet, const QString& description,
                   const QString& sourceBase, const QString& extension);

struct Backup {
    QString number, note;
};
/// The oldest first.
[[nodiscard]] QList<Backup> backupsOf(const QString& number, const QString& sheet);
/// Copies a backup of a document of this type over the working set, less its markups: people have gone on
/// drawing theirs, and would get the earlier ones back at the check-in. Reports its failure.
[[nodiscard]] bool restoreBackup(const QString& backupNumber, const QString& extension);
/// For a document that has been recycled: the next one of its number must not find them. They lie beside its
/// files, whose base name is given.
void recycleDocBackups(const QString& number, const QString& sheet, const QString& recycled);
/// For a document that has got another number.
void renumberDocBackups(const QString& number, const QString& sheet, const QString& newNumber);
/// For a document that has been issued.
void DeleteDocBackups(const QString& number, const QString& sheet);
