#include "platform/database/silence.h"

#include <QCoreApplication>
#include <QHash>
#include <QThread>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "platform/database/reach.h"

using namespace database;
using namespace std::chrono_literals;

namespace {

constexpr auto betweenTries = 2s;
/// Whoever is refused within this time may be asked by a window.
constexpr auto atOnce = 1s;
/// A server that only took too long over one question answers the next one within this time.
constexpr auto benefitOfDoubt = 500ms;

using Clock = std::chrono::steady_clock;

struct Silent {
    std::mutex mutex;
    std::condition_variable ended;
    QHash<QString, Clock::time_point> servers;  // since when; guarded by mutex
    std::atomic<int> count = 0, times = 0;
};

/// Never destroyed: a thread may still ask when the program ends.
Silent& silent() {
    static auto& only = *new Silent;
    return only;
}

bool isWindowsThread() {
    const auto* program = QCoreApplication::instance();
    return !program || program->thread() == QThread::currentThread();
}

/// Whether a window may ask again: the server answers, or says no without delay.
bool isBack(const std::function<void()>& connect) {
    const auto asked = Clock::now();
    try {
        connect();
        reached();
        return true;
    } catch (const Failure& failure) {
        return !isUnreachable(failure) || Clock::now() - asked < atOnce;
    }
}

void end(const QString& server) {
    const std::scoped_lock lock(silent().mutex);
    silent().servers.remove(server);
    silent().count = int(silent().servers.size());
    silent().ended.notify_all();
}

}  // namespace

void silence::suspect(const QString& server, const std::function<void()>& connect) {
    {
        const std::scoped_lock lock(silent().mutex);
        if (silent().servers.contains(server)) return;
        silent().servers.insert(server, Clock::now());
        silent().count = int(silent().servers.size());
        ++silent().times;
    }
    std::thread([server, connect] {
        while (!isBack(connect)) std::this_thread::sleep_for(betweenTries);
        end(server);
    }).detach();
}

void silence::refuse(const QString& server) {
    if (!lasts() || !isWindowsThread()) return;
    std::unique_lock lock(silent().mutex);
    const auto since = silent().servers.constFind(server);
    if (since == silent().servers.constEnd()) return;
    if (!silent().ended.wait_until(lock, *since + benefitOfDoubt,
                                   [&] { return !silent().servers.contains(server); }))
        throw unreachable(
            QStringLiteral("The server doesn't answer. The status bar tells when it does again."));
}

bool silence::lasts() {
    return silent().count > 0;
}

int silence::times() {
    return silent().times;
}
