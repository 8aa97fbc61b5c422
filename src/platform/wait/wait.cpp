#include "platform/wait/wait.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QSet>
#include <QThread>
#include <QTimer>

#include "platform/wait/depth.h"
#include "platform/wait/no_events.h"

namespace {

QSet<QString> running;

/// Ends a turn of the present wait's loop. Anything else ends the loop only when the program ends.
constexpr int turnOver = 1'000'000;
QEventLoop* waiting = nullptr;
thread_local int yields = 0;

}  // namespace

int waits::depth() {
    return QThread::currentThread()->loopLevel() + yields;
}

void waits::yield() {
    if (!mayRunEvents("window events") || !QCoreApplication::instance()) return;
    const QScopedValueRollback inside(yields, yields + 1);
    QCoreApplication::processEvents();
}

waits::End waits::until(const std::function<bool()>& condition, std::chrono::milliseconds most) {
    using namespace std::chrono_literals;
    mayRunEvents("a wait");
    if (condition()) return End::Done;
    QElapsedTimer since;
    since.start();
    const auto timeUp = [&] { return most != most.max() && since.elapsed() >= most.count(); };

    QEventLoop loop;
    const auto before = qScopeGuard([outer = std::exchange(waiting, &loop)] { waiting = outer; });
    QTimer tick;
    QObject::connect(&tick, &QTimer::timeout, &loop, [&] { loop.exit(turnOver); });
    tick.start(20ms);
    while (!condition()) {
        if (timeUp()) return End::TimedOut;
        if (loop.exec() != turnOver) return End::Quit;
    }
    return End::Done;
}

void waits::wakeUp() {
    const auto turn = [] {
        if (waiting) waiting->exit(turnOver);
    };
    if (auto* program = QCoreApplication::instance())
        QMetaObject::invokeMethod(program, turn, Qt::QueuedConnection);
}

waits::Command::Command(const QString& key) : m_key(key), m_first(!running.contains(key)) {
    if (m_first) running.insert(m_key);
}

waits::Command::~Command() {
    if (m_first) running.remove(m_key);
}
