#pragma once

#include "program/life/player.h"

namespace life {

/// Several people do something at the same moment, each in a process of his own, and mostly to the same
/// sheet. Once all are done, the same rules must hold as after a step of one person. Chance has a hand in who
/// is quicker, so a seed may show a fault in one playing and not in the next.
[[nodiscard]] Playing playCrowd(quint64 seed, int rounds);

}  // namespace life
