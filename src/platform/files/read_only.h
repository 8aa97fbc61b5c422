#pragma once

#include <QString>

namespace files {

/// Removes a file, also one that is read-only, if the person may take files out of its folder.
void removeReadOnly(const QString& path);

}  // namespace files
