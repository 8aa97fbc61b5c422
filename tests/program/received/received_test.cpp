// Offices name their drawings in many ways. Whatever they send over some months, each drawing stays one, with
// what they issued last in force, and nothing of it is lost or sent for something else.

#include <gtest/gtest.h>

#include "program/received/office.h"
#include "support/new_seeds.h"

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
    for (quint64 seed = 0; seed < 200; seed += 41) playSeed(seed);
}

TEST(NewLife, GoesOnWithWhatIsReceived) {
    playNewSeeds(playSeed);
}
