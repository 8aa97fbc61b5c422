#include "platform/wait/no_events.h"

#include <cstdio>
#include <utility>

namespace {

thread_local int openTransactions = 0;
std::function<void(const QString&)> onBreach;

}  // namespace

waits::NoEvents::NoEvents() {
    ++openTransactions;
}

void waits::NoEvents::end() {
    if (!std::exchange(m_ended, true)) --openTransactions;
}

bool waits::inTransaction() {
    return openTransactions > 0;
}

bool waits::mayRunEvents(const char* what) {
    if (!inTransaction()) return true;
    if (onBreach)
        onBreach(QString::fromUtf8(what));
    else
        std::fprintf(stderr, "Inside a transaction: %s\n", what);
    return false;
}

void waits::onEventsInTransaction(std::function<void(const QString&)> handler) {
    onBreach = std::move(handler);
}
