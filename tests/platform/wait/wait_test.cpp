#include "platform/wait/wait.h"

#include <gtest/gtest.h>

#include <QTimer>

using namespace std::chrono_literals;

TEST(Wait, EndsWhenItsConditionHoldsOrTheTimeIsUp) {
    bool closed = false;
    QTimer::singleShot(5ms, [&] { closed = true; });
    EXPECT_EQ(waits::until([&] { return closed; }, 5s), waits::End::Done);
    EXPECT_EQ(waits::until([] { return false; }, 5ms), waits::End::TimedOut);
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
