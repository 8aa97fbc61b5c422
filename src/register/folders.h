#pragma once

#include "foundation/doc_key.h"

/// Any document can be a folder, and any document can be filed in folders. Lists of documents come in
/// descending order of their numbers. An empty register means MAIN.

/// Makes the document a folder, unless it has entries already. False then; a row that can't be stored is a
/// Failure.
[[nodiscard]] bool Createfold(const QString& number, const QString& sheet, const QString& project,
                              const QString& source);
/// Files a document in a folder, once. Reports its own failure and answers False.
[[nodiscard]] bool Addtofold(const DocKey& folder, const DocKey& member);
/// Puts a document's successor in its place in all folders of one register: archived ones go on listing what
/// was filed in them. A failure is thrown.
void replaceInFolders(const DocKey& document, const DocKey& successor, const QString& source = "MAIN");

// These two report their failure and answer False; inside a transaction they throw it on.

/// Moves the links of a folder document to the archive. Its memberships in other folders stay.
[[nodiscard]] bool ArchiveFolder(const QString& number, const QString& sheet);
/// Gives another revision of a folder's document a copy of what the folder holds.
[[nodiscard]] bool DupeFolder(const DocKey& folder, const DocKey& successor, const QString& project);

[[nodiscard]] bool fnIsFolder(const QString& number, const QString& sheet, const QString& source);
/// Whether the document has rows as a folder, its own among them.
[[nodiscard]] bool fnHasDwgGotChildren(const QString& number, const QString& sheet, const QString& source);

/// A colleague may have issued the next revision of the folder's document since somebody chose it: that has
/// its entries then. Nothing, and the person is told, when it has been archived; otherwise the folder itself.
[[nodiscard]] DocKey folderNow(const DocKey& folder);
/// What is filed in the folder, each document once and never the folder itself.
[[nodiscard]] QList<DocKey> ReturnFolderSubEntries(const DocKey& folder);
/// The folders that hold the document; its own, when it is a folder.
[[nodiscard]] QList<DocKey> ReturnParentFolders(const DocKey& document);
/// Everything in the folders that hold the document, the document included.
[[nodiscard]] QList<DocKey> ReturnFolderEntries(const DocKey& document);
