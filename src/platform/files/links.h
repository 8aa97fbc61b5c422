#pragma once

#include <QString>

namespace files {

/// Whether a path stays in a folder, also when links on the way are followed. What doesn't exist yet can't
/// lead away. A link that leads nowhere does.
[[nodiscard]] bool leadsInto(const QString& folder, const QString& path);

}  // namespace files
