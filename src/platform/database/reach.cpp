#include "platform/database/reach.h"

#include <atomic>

namespace {

std::atomic<int> times = 0, doubts = 0;

}  // namespace

void database::reached() {
    ++times;
}

int database::timesReached() {
    return times;
}

void database::leftInDoubt() {
    ++doubts;
}

database::Doubt::operator bool() const {
    return m_before != times();
}

int database::Doubt::times() {
    return doubts;
}
