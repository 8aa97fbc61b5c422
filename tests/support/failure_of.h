#pragma once

#include "platform/values/failure.h"

/// The number of the Failure that an action ends with; -1 when it does its work.
template <typename Action>
int failureOf(Action&& action) {
    try {
        action();
    } catch (const Failure& failure) {
        return failure.number();
    }
    return -1;
}
