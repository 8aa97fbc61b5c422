#pragma once

#include <QStringList>

namespace files {

/// Whether a path stays in a folder, also when links on the way are followed. What doesn't exist yet can't
/// lead away. A link that leads nowhere does.
[[nodiscard]] bool leadsInto(const QString& folder, const QString& path);

/// Before files of one folder go: a tool that frees room may have made links to them of others there that
/// were alike. These get their content back.
void fillLinksTo(const QStringList& paths);

}  // namespace files
