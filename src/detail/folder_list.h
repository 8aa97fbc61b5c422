#pragma once

#include "foundation/doc_key.h"

/// The folders of a register, as the folders window lists and changes them. A table that can't be read or
/// written is a Failure.

struct FolderRow {
    DocKey folder;
    DocKey document;  ///< the folder again, or one of its entries
    bool isEntry = false;
    QString title;
};

inline const QString allProjects = QStringLiteral("[ALL]");

/// The folders of a project in the order of their numbers, each followed by its entries. What the user may
/// not see is left out.
[[nodiscard]] QList<FolderRow> Loadfolders(const QString& project, const QString& source);

// Both need the rights to change the folder's own document.

/// Files documents in a folder, but never the folder itself. False, and the person has been told, when one
/// couldn't be.
[[nodiscard]] bool addToFolder(const DocKey& folder, const QList<DocKey>& documents);
/// Takes an entry out of its folder, or dissolves a folder once the person has agreed. The documents stay.
void removeFolderRow(const FolderRow& row);
