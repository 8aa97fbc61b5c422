#include "platform/trips/trips.h"

#include <atomic>
#include <mutex>

namespace {

std::mutex telling;
trips::Listener told;                // guarded by telling
std::atomic<bool> somebody = false;  // spares the lock while nobody listens

}  // namespace

std::shared_ptr<void> trips::listen(Listener listener) {
    const auto become = [](Listener next) {
        const std::scoped_lock lock(telling);
        somebody = bool(next);
        told = std::move(next);
    };
    become(std::move(listener));
    return {nullptr, [become](void*) { become({}); }};
}

void trips::made(Kind kind, const QString& what) {
    if (!somebody.load(std::memory_order_relaxed)) return;
    const std::scoped_lock lock(telling);
    if (told) told(kind, what);
}
