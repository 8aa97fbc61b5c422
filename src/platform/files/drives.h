#pragma once

#include <QString>

/// What kind of medium a drive letter stands for.
namespace files {

enum class Drive { None, Fixed, Removable, Disc };
[[nodiscard]] Drive drive(QChar letter);
/// The name of the medium in it; empty when there is none.
[[nodiscard]] QString driveLabel(QChar letter);

}  // namespace files
