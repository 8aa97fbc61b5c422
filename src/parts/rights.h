#pragma once

#include "platform/ask/ask.h"

/// Passes a right of the user's on, and tells him when he lacks it.
[[nodiscard]] inline bool heldOrTold(bool right) {
    if (!right) ask::message("You do not have the rights to do this", ask::Icon::Information);
    return right;
}
