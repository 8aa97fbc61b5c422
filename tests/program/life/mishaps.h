#pragma once

#include "program/life/player.h"

namespace life {

/// People work one after the other. Each step is first played several times in which a disk, a share, a virus
/// scanner or a colleague gets in its way at some call of the operating system, or the database server at
/// some statement. Then the office is as before.
[[nodiscard]] Playing playMishaps(quint64 seed, int steps, int mishapsPerStep, bool onServer);

}  // namespace life
