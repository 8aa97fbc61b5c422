#include "platform/wait/wait.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QGuiApplication>
#include <QKeyEvent>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QSet>
#include <QThread>
#include <QTimer>

#include "platform/wait/busy.h"
#include "platform/wait/depth.h"
#include "platform/wait/no_events.h"

namespace {

QSet<QString> running;

/// Ends a turn of the present wait's loop. Anything else ends the loop only when the program ends.
constexpr int turnOver = 1'000'000;
QEventLoop* waiting = nullptr;
thread_local int yields = 0;

QList<waits::AtRest*> leftAtRest;

bool modalWindowOpen() {
    return qobject_cast<QGuiApplication*>(QCoreApplication::instance()) && QGuiApplication::modalWindow();
}

/// Notices whether somebody is typing: a window that opened now would get the rest of his text.
class Typing : public QObject {
public:
    Typing() {
        if (auto* program = QCoreApplication::instance()) program->installEventFilter(this);
    }
    [[nodiscard]] bool goesOn() const {
        constexpr int pause = 4000;  // people think in the middle of a title
        return m_lastLetter.isValid() && m_lastLetter.elapsed() < pause;
    }

protected:
    bool eventFilter(QObject* /*receiver*/, QEvent* event) override {
        const auto* key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        const bool letter = key && !key->text().isEmpty() && key->text().front().isPrint();
        if (letter || event->type() == QEvent::InputMethod) m_lastLetter.start();
        return false;
    }

private:
    QElapsedTimer m_lastLetter;
};

}  // namespace

int waits::depth() {
    return QThread::currentThread()->loopLevel() + yields;
}

void waits::letEventsRun(QEventLoop::ProcessEventsFlags kinds) {
    const QScopedValueRollback inside(yields, yields + 1);
    QCoreApplication::processEvents(kinds);
}

void waits::paint() {
    if (mayRunEvents("window events") && QCoreApplication::instance())
        letEventsRun(QEventLoop::ExcludeUserInputEvents);
}

void waits::yield() {
    if (mayRunEvents("window events") && QCoreApplication::instance()) letEventsRun(QEventLoop::AllEvents);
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

waits::End waits::forPerson(const std::function<bool()>& condition) {
    const Idle pointer;
    const Typing typing;
    const auto due = [&] { return !leftAtRest.isEmpty() && !modalWindowOpen() && !typing.goesOn(); };
    while (true) {
        // A wait turns only while nothing runs on top of it.
        const End end = until([&] { return due() || condition(); });
        if (end != End::Done || !due()) return end;
        std::exchange(leftAtRest.takeFirst()->m_work, {})();
    }
}

waits::AtRest::AtRest(std::function<void()> work) : m_work(std::move(work)) {
    leftAtRest += this;
}

waits::AtRest::~AtRest() {
    leftAtRest.removeAll(this);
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
