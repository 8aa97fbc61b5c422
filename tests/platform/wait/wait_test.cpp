#include "platform/wait/wait.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QKeyEvent>
#include <QTimer>

#include "platform/ask/afterwards.h"
#include "platform/wait/no_events.h"
#include "support/scripted_person.h"

using namespace std::chrono_literals;

TEST(Wait, EndsWhenItsConditionHoldsOrTheTimeIsUp) {
    bool closed = false;
    QTimer::singleShot(5ms, [&] { closed = true; });
    EXPECT_EQ(waits::until([&] { return closed; }, 5s), waits::End::Done);
    EXPECT_EQ(waits::until([] { return false; }, 5ms), waits::End::TimedOut);
}

TEST(Wait, WorkLeftAtRestIsDoneWhileAPersonIsWaitedForAndNotInsideABusyCommand) {
    QStringList done;
    std::optional<waits::AtRest> work, dropped;
    QTimer::singleShot(0, [&] {
        work.emplace([&] { done += "work"; });
        dropped.emplace([&] { done += "dropped"; });
        dropped.reset();
        waits::until([] { return false; }, 30ms);
        done += "command";
    });
    EXPECT_EQ(waits::forPerson([&] { return done.size() == 2; }), waits::End::Done);
    EXPECT_EQ(done, QStringList({"command", "work"}));
}

TEST(Wait, WorkLeftAtRestTakesNoKeysFromWhoIsTyping) {
    std::optional<waits::AtRest> work;
    QElapsedTimer typed;
    qint64 pause = 0;
    QTimer::singleShot(0, [&] {
        QKeyEvent letter(QEvent::KeyPress, Qt::Key_A, Qt::NoModifier, "a");
        QObject field;
        QCoreApplication::sendEvent(&field, &letter);
        typed.start();
        work.emplace([&] { pause = typed.elapsed(); });
    });
    EXPECT_EQ(waits::forPerson([&] { return pause > 0; }), waits::End::Done);
    EXPECT_GE(pause, 3500);
}

TEST(Wait, ACommandDoesNotStartAgainInsideItsOwnWait) {
    int started = 0;
    const auto open = [&] {
        const waits::Command command("OPEN");
        if (!command) return;
        ++started;
        const waits::Command other("PRINT");
        EXPECT_TRUE(bool(other));
    };
    {
        const waits::Command command("OPEN");
        open();
        EXPECT_EQ(started, 0);
    }
    open();
    EXPECT_EQ(started, 1);
}

TEST(Boxes, ThatComeAfterwardsMayBeWrittenInATransaction) {
    ScriptedPerson person;
    EXPECT_TRUE(ask::tellAfterwards([&] {
        const waits::NoEvents transaction;  // a box would fail the test
        ask::message("Stored", ask::Icon::Information);
        return person.messages.isEmpty();
    }));
    EXPECT_EQ(person.messages.size(), 1);
}
