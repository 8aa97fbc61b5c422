#pragma once

#include <QString>
#include <chrono>

/// What kind of medium a drive letter stands for.
namespace files {

/// Lets drives that don't answer in time count as not there, here and in programs that this one starts. A
/// share whose server is out of reach may wait for it for ever, and with it whoever looks at a path. Says
/// whether there are any.
bool leaveOutSilentDrives(std::chrono::milliseconds patience = std::chrono::seconds(15));
[[nodiscard]] bool isSilent(QChar letter);

enum class Drive { None, Fixed, Removable, Disc };
[[nodiscard]] Drive drive(QChar letter);
/// The name of the medium in it; empty when there is none.
[[nodiscard]] QString driveLabel(QChar letter);

}  // namespace files
