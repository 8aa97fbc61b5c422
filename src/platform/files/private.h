#pragma once

#include <QString>

/// Files that hold a password are for their owner alone.
namespace files {

/// Takes every right of other accounts away. False when that could not be done; a missing file needs nothing.
[[nodiscard]] bool makePrivate(const QString& path);

}  // namespace files
