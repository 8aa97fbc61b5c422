#pragma once

#include "platform/windows/pictures.h"

/// The small pictures of the desktop's list: its own ones, and after them those of the applications and kinds
/// of file that the data set has a picture for. A picture's key is the application's name, or the extension
/// without its dot, in capitals.
[[nodiscard]] PictureList LoadAppsIconsAll();
