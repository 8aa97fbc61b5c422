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

    // The condition is looked at after every batch of events, and now and then when there are none.
    QEventLoop loop;
    bool quit = false;
    QObject::connect(QCoreApplication::instance(), &QCoreApplication::aboutToQuit, &loop,
                     [&] { quit = true; });
    QTimer tick;
    tick.start(20ms);
    while (!condition()) {
        if (quit || QCoreApplication::closingDown()) return End::Quit;
        if (timeUp()) return End::TimedOut;
        loop.processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
    }
    return End::Done;
}

waits::Command::Command(const QString& key) : m_key(key), m_first(!running.contains(key)) {
    if (m_first) running.insert(m_key);
}

waits::Command::~Command() {
    if (m_first) running.remove(m_key);
}
