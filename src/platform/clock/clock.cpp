#include "platform/clock/clock.h"

namespace {
QDateTime held;
}

QDateTime clocks::now() {
    return held.isValid() ? held : QDateTime::currentDateTime();
}

void clocks::hold(const QDateTime& moment) {
    held = moment;
}
