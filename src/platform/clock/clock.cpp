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

void clocks::settleTimeZone() {
#ifdef __GLIBC__
    // The library takes a zone that is named here as unchanged; otherwise it asks the file each time.
    if (qEnvironmentVariableIsEmpty("TZ")) qputenv("TZ", ":/etc/localtime");
#endif
}
