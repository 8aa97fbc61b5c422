#pragma once

#include <vector>

#include "platform/windows/menus.h"

/// Every menu of the desktop window, with its captions and keys: the place of each command. An entry appears
/// when a subsystem has added its command; menus that are not visible only pop up.
[[nodiscard]] const std::vector<MenuItem>& desktopMenus();
