#pragma once

#include <QAbstractEventDispatcher>
#include <algorithm>
#include <ctime>
#include <utility>

/// How long the thread of the windows works without a look at its events. Meanwhile nothing is painted, and
/// nobody can stop it. Its own time counts, which is the same however busy the machine is.
class HeldUp {
public:
    HeldUp() {
        (void)longest();
        auto* const events = QAbstractEventDispatcher::instance();
        QObject::connect(events, &QAbstractEventDispatcher::awake, &m_owner, [this] { look(); });
        QObject::connect(events, &QAbstractEventDispatcher::aboutToBlock, &m_owner, [this] { look(); });
    }

    /// The longest time in milliseconds, since it was last asked.
    int longest() {
        look();
        return std::exchange(m_longest, 0);
    }

private:
    void look() {
        timespec worked;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &worked);
        const qint64 now = qint64(worked.tv_sec) * 1000 + worked.tv_nsec / 1'000'000;
        m_longest = std::max(m_longest, int(now - std::exchange(m_before, now)));
    }

    QObject m_owner;
    qint64 m_before = 0;
    int m_longest = 0;
};
