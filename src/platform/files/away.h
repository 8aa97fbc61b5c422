#pragma once

#include <QString>

namespace files {

/// Names a folder that is there as long as its share is, such as the office's own. Once it has gone, nothing
/// is made in its place: that would lie on this computer, and be hidden when the share is back.
void expectFolder(const QString& folder);
/// Whether a place of the machine, without links, lies in it.
[[nodiscard]] bool liesInExpectedFolder(const QString& place);

}  // namespace files
