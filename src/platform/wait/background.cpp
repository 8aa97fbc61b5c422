#include "platform/wait/background.h"

#include <chrono>
#include <future>

#include "platform/wait/depth.h"
#include "platform/wait/no_events.h"

void waits::inBackground(const std::function<void()>& work) {
    using namespace std::chrono_literals;
    if (inTransaction()) return work();
    auto done = std::async(std::launch::async, work);
    while (done.wait_for(15ms) != std::future_status::ready) letEventsRun(QEventLoop::ExcludeUserInputEvents);
    done.get();
}
