// A building authority over some weeks. Whatever its officers do with what applicants send, each paper stays
// with its application, and the public sees what they have published, and nothing else.

#include <gtest/gtest.h>

#include "program/authority/story.h"
#include "support/new_seeds.h"

namespace {

using namespace authority;

/// A fault is told with the seed and the shortest way there.
void playSeed(quint64 seed) {
    const Story story = Story::of(seed);
    const QString fault = play(story).fault;
    if (fault.isEmpty()) return;
    const Outcome least = play(shortened(story, fault));
    ADD_FAILURE() << "Seed " << seed << ":\n"
                  << least.told.join('\n').toStdString() << "\n"
                  << least.fault.toStdString();
}

}  // namespace

TEST(Authority, KeepsEachPaperWithItsApplicationAndPublishesWhatItMeans) {
    const FilesInMemory files;
    for (quint64 seed = 0; seed < 8; ++seed) playSeed(seed);
}

TEST(NewLife, GoesOnWithApplications) {
    playNewSeeds(playSeed);
}
