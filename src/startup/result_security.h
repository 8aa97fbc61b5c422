#pragma once

#include <QList>
#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// What the person logged on may see and do among found documents.

/// The number that a desk keeps and shows, as a picture, for each document.
namespace access_code {
inline constexpr int read = 0;
inline constexpr int write = 1;
inline constexpr int inUseByUser = 2;  ///< open for editing by the person logged on
inline constexpr int inUse = 3;        ///< by somebody else
inline constexpr int offline = 4;      ///< its file is not in its place
inline constexpr int scanned = 8;
inline constexpr int archived = 10;
}  // namespace access_code

/// The numbers of documents that lie on a desk; nothing for one that the user may not know of. Missing
/// projects are looked up.
[[nodiscard]] QList<std::optional<int>> accessCodes(const QList<const DocRecord*>& documents);

/// Whether a number that was found earlier can still be right, as far as the document's own row tells:
/// somebody may have opened it since, or checked it in.
[[nodiscard]] bool mayStillBe(int accessCode, const DocRecord& document);

/// Whether he may know of each document of a list. One that is in no register can be known.
[[nodiscard]] QList<bool> mayKnowOf(const QList<DocKey>& documents);
/// Those of which he may.
[[nodiscard]] QList<DocKey> onlyKnown(const QList<DocKey>& documents);

/// Strikes from a list of found documents, a table of the desktop database, what the user may not see and
/// what is there twice. The others get their register and project, where these are missing, and their access
/// number. Gives the number of documents that stay; after a failure the list is as it was.
int CheckResultSecurity(const QString& table);
