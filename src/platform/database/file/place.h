#pragma once

#include <QString>

namespace database::file {

/// What the first bytes of a database file say.
struct Header {
    /// Refuses what is not a database of ours before the engine touches it.
    explicit Header(const QString& path);
    bool sharesMemory = false;  ///< programs that have it open share memory about its journal
};

/// Whether a file lies on a disk of another machine: programs on both can't share memory about it.
[[nodiscard]] bool onNetwork(const QString& path);

}  // namespace database::file
