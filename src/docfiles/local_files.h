#pragma once

#include "foundation/state.h"

/// A file in the workstation's folder, and the base name of the working set there.
[[nodiscard]] inline QString localFile(const QString& name) {
    return glb_strLocalPath.trimmed() + '\\' + name;
}
[[nodiscard]] inline QString workingBase() {
    return localFile("FOLIANT");
}
