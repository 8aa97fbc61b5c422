#pragma once

#include <functional>

#include "foundation/db_access.h"
#include "foundation/doc_key.h"

/// Rows that link documents to others, in the tables of this data set or of another one. Failures go to the
/// caller.
namespace links {

/// Adds to a condition that a link, whose columns begin with a prefix ("%2"), leads to the main register: it
/// may mean a document of the same number in another.
inline const QString ofMain =
    QStringLiteral(" AND ([%2DBSOURCE] IS NULL OR [%2DBSOURCE] NOT IN ('ARCH','SCAN','EXTERNAL'))");

/// The documents that three columns name: number, sheet and register.
[[nodiscard]] QList<DocKey> documents(const BorrowedTable& table, const QString& columns, const QString& rest,
                                      const database::Values& values);

/// Adds the row that makes a document a folder, unless it has entries already. False then.
[[nodiscard]] bool addFolder(const BorrowedTable& folders, const DocKey& folder, const QString& project);
/// Adds a document to a folder, once.
void addMember(const BorrowedTable& folders, const DocKey& folder, const DocKey& member);
/// What is filed in a folder, each document once and never the folder itself.
[[nodiscard]] QList<DocKey> contents(const BorrowedTable& folders, const DocKey& folder);
/// Takes a document out of all folders.
void deleteMember(const BorrowedTable& folders, const DocKey& member);

/// Deletes what hangs off a document in the tables of its register: the next one of that number must not
/// inherit it.
void deleteAllOf(const DocKey& document, const std::function<BorrowedTable(const QString& name)>& table);

}  // namespace links
