#pragma once

#include <QString>

namespace programs {

/// Whether another program of this user has a file open. The path is one of the machine.
[[nodiscard]] bool isHeld(const QString& path);

}  // namespace programs
