#pragma once

#include <QString>

namespace files {

/// Whether a file can only come from an administrator: it belongs to one, and nobody else may write to it. A
/// link never does, since it says nothing of who made it.
[[nodiscard]] bool administered(const QString& path);
/// What an administrator has to do for that, with the machine's own words.
[[nodiscard]] QString howToAdminister(const QString& path);

}  // namespace files
