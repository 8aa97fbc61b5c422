#pragma once

#include <QString>

namespace files {

/// The size and hash of a file's content, by which it is known again. Its time doesn't say: that changes when
/// somebody moves or restores a folder, and stays when a file is copied. A Failure when it can't be read.
[[nodiscard]] QString contentOf(const QString& path);
/// The same in a fraction of the time, for what this computer notes for itself. Somebody who wanted to could
/// make another file with the same mark.
[[nodiscard]] QString quickMarkOf(const QString& path);

}  // namespace files
