#include "platform/wait/wait.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QSet>
#include <QTimer>

namespace {
QSet<QString> running;
}

void waits::yield() {
    if (QCoreApplication::instance()) QCoreApplication::processEvents();
}

waits::End waits::until(const std::function<bool()>& condition, std::chrono::milliseconds most) {
    using namespace std::chrono_literals;
    if (condition()) return End::Done;
    QElapsedTimer since;
    since.start();
    const auto timeUp = [&] { return most != most.max() && since.elapsed() >= most.count(); };

    // Each turn of the loop ends with the next tick. It ends with anything else only when the program does.
    constexpr int tickOver = 1'000'000;
    QEventLoop loop;
    QTimer tick;
    QObject::connect(&tick, &QTimer::timeout, &loop, [&] { loop.exit(tickOver); });
    tick.start(20ms);
    while (!condition()) {
        if (timeUp()) return End::TimedOut;
        if (loop.exec() != tickOver) return End::Quit;
    }
    return End::Done;
}

waits::Command::Command(const QString& key) : m_key(key), m_first(!running.contains(key)) {
    if (m_first) running.insert(m_key);
}

waits::Command::~Command() {
    if (m_first) running.remove(m_key);
}
