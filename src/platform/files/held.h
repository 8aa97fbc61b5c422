#pragma once

#include <QString>
#include <QStringList>

namespace files {

/// The first of these files that another program of this user has open; empty when none is.
[[nodiscard]] QString held(const QStringList& paths);

}  // namespace files
