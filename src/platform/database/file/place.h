#pragma once

#include <QString>

struct sqlite3;

namespace database::file {

/// The application ids of our files.
inline constexpr qint32 sharedFileId = 0x564C4D4B, ownFileId = 0x564C4D4C;

/// What the first bytes of a database file say.
struct Header {
    /// Refuses what is not a database of ours before the engine changes anything. The bytes are read through
    /// the engine's own handle: to open and close the file beside it would end all locks that this program
    /// has on it.
    Header(sqlite3* opened, const QString& path);
    bool sharesMemory = false;  ///< programs that have it open share memory about its journal
    bool isOwn = false;         ///< it was made for one workstation alone
};

}  // namespace database::file
