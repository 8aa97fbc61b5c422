#pragma once

#include "config/pick_lists.h"

/// The projects that the person logged on may see.
[[nodiscard]] QStringList LoadProjectList(Entries entries);
