// Somebody who uses the real windows without a plan (wanderer.h). A fault is told with its seed and the
// shortest way there; WANDER="" tells each step as it is done.

#include "program/windows/wanderer.h"
#include "support/new_seeds.h"

namespace {

constexpr int stepsOfADay = 250;

/// Leaves out whatever the fault doesn't need, as long as there is time.
Wandering shortened(quint64 seed, Wandering found) {
    const QDeadlineTimer end(std::chrono::minutes(4));
    const auto tryWithout = [&](qsizetype at, qsizetype some) {
        QList<Act> fewer = found.acts;
        fewer.remove(at, some);
        Wandering again = Wanderer(seed).repeat(fewer);
        if (again.rule != found.rule) return false;
        found = std::move(again);
        return true;
    };
    for (qsizetype some = found.acts.size() / 2; some > 0; some /= 2)
        for (qsizetype at = 0; at + some <= found.acts.size() && !end.hasExpired();)
            if (!tryWithout(at, some)) at += some;
    return found;
}

void wander(quint64 seed, int steps) {
    Wandering wandering = Wanderer(seed).wander(steps);
    if (wandering.fault.isEmpty()) return;
    const qsizetype all = wandering.acts.size();
    std::cerr << "LIFE_SEED=" << seed << ": " << qPrintable(wandering.fault) << "\nafter\n"
              << qPrintable(
                     wandering.story.mid(std::max<qsizetype>(0, wandering.story.size() - 12)).join('\n'))
              << '\n';
    wandering = shortened(seed, std::move(wandering));
    ADD_FAILURE() << "Seed " << seed << ": after " << all << " steps it is no longer true that "
                  << qPrintable(wandering.rule) << ".\n"
                  << qPrintable(wandering.fault) << "\nThese are enough:\n"
                  << qPrintable(wandering.story.join('\n'));
}

}  // namespace

TEST(Wander, GoesOnInTheWindows) {
    const FilesInMemory files;
    for (quint64 seed = 1; seed <= 4; ++seed) wander(seed, 40);
}

TEST(NewLife, GoesOnInTheWindows) {
    playNewSeeds([](quint64 seed) { wander(seed, stepsOfADay); });
}
