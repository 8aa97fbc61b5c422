#include "foundation/report.h"

#include "foundation/wrong_entry.h"
#include "platform/wait/no_events.h"

bool attempt(const QString& heading, const std::function<void()>& step, ask::Icon icon,
             const QString& title) {
    if (waits::inTransaction()) {
        step();
        return true;
    }
    try {
        step();
        return true;
    } catch (const WrongEntry& entry) {
        ask::message(entry.description(), icon, title);
    } catch (const Failure& failure) {
        ask::message(heading + failure.description(), icon, title);
    } catch (const std::exception& error) {
        ask::message(heading + QString::fromUtf8(error.what()), icon, title);
    }
    return false;
}

bool quietly(const std::function<void()>& step) {
    try {
        step();
        return true;
    } catch (const Failure&) {
        return false;
    }
}
