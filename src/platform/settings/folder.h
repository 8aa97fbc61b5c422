#pragma once

#include <QString>

namespace settings {

/// Where the settings of this user lie, as a system path.
[[nodiscard]] QString folder();

}  // namespace settings
