#include "platform/database/reach.h"

#include <atomic>

namespace {

std::atomic<int> times = 0;

}  // namespace

void database::reached() {
    ++times;
}

int database::timesReached() {
    return times;
}
