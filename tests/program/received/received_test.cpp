// Offices name their drawings in many ways. Whatever they send over some months, each drawing stays one, with
// its latest revision in force.

#include <gtest/gtest.h>

#include <QDeadlineTimer>
#include <QRandomGenerator>

#include "program/received/office.h"

namespace {

using namespace received;

/// A fault is told with the seed and the shortest way there.
void playSeed(quint64 seed) {
    const Convention& convention = conventions().at(qsizetype(seed % quint64(conventions().size())));
    const Story story = Story::of(seed, convention);
    const QString fault = play(story).fault;
    if (fault.isEmpty()) return;
    const Outcome least = play(shortened(story, fault));
    ADD_FAILURE() << "Seed " << seed << ", from an office that writes " << convention.pattern.toStdString()
                  << ":\n"
                  << least.told.join('\n').toStdString() << "\n"
                  << least.fault.toStdString();
}

}  // namespace

TEST(Received, DrawingsStayWhatTheirSendersMean) {
    for (quint64 seed = 0; seed < 200; seed += 21) playSeed(seed);
}

/// LIFE_MINUTES says how long, and LIFE_SEED with which one to begin.
TEST(NewLife, GoesOnWithWhatIsReceived) {
    const int minutes = qEnvironmentVariableIntValue("LIFE_MINUTES");
    if (minutes == 0) GTEST_SKIP() << "./test --life MINUTES plays new seeds";
    quint64 seed = qEnvironmentVariableIsSet("LIFE_SEED") ? qgetenv("LIFE_SEED").toULongLong()
                                                          : QRandomGenerator::global()->generate();
    for (const QDeadlineTimer end(std::chrono::minutes{minutes}); !end.hasExpired(); ++seed) playSeed(seed);
}
