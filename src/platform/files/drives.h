#pragma once

#include <QString>
#include <chrono>

/// What kind of medium a drive letter stands for.
namespace files {

/// Lets drives and shares that don't answer in time count as not there, here and in programs that this one
/// starts. A server that is out of reach may be waited for for ever, by whoever looks at a path on it. Says
/// whether there are any.
bool leaveOutSilentDrives(std::chrono::milliseconds patience = std::chrono::seconds(15));
/// A drive's letter, Shares/SERVER or Shares/SERVER/SHARE.
[[nodiscard]] bool isSilent(const QString& drive);

enum class Drive { None, Fixed, Removable, Disc };
[[nodiscard]] Drive drive(QChar letter);
/// The name of the medium in it; empty when there is none.
[[nodiscard]] QString driveLabel(QChar letter);

}  // namespace files
