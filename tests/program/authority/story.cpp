#include "program/authority/story.h"

#include "platform/clock/clock.h"
#include "program/authority/office.h"

namespace authority {

namespace {

const QList<Deed>& deeds() {
    static const QList<Deed> all =
        deedsOfApplicants() + deedsOfAdding() + deedsOfChanging() + deedsOnPapers() + deedsOnWebSite();
    return all;
}

}  // namespace

Story Story::of(quint64 seed) {
    constexpr int turnsOfAHistory = 40;
    Story story{seed, {}};
    life::Chance chance(seed + 1);
    QList<int> drawn;
    for (int deed = 0; deed < deeds().size(); ++deed) drawn += QList<int>(deeds()[deed].weight, deed);
    for (int turn = 0; turn < turnsOfAHistory; ++turn)
        story.turns += {drawn[chance.below(int(drawn.size()))], chance.next()};
    return story;
}

Outcome play(const Story& story) {
    Office office(story.seed);
    for (const Turn& turn : story.turns) {
        clocks::hold(clocks::now().addSecs(7200));
        office.chance = life::Chance(turn.seed);
        office.logOn(office.chance.oneIn(4) ? "ENGINEER" : "MANAGER");
        deeds()[turn.deed].play(office);
        office.told += std::exchange(office.officer.told, {});
        if (const QString fault = office.fault(); !fault.isEmpty()) return {fault, office.told};
    }
    return {{}, office.told};
}

Story shortened(const Story& story, const QString& fault) {
    Story best = story;
    for (qsizetype at = best.turns.size() - 1; at >= 0; --at) {
        Story shorter = best;
        shorter.turns.remove(at);
        if (play(shorter).fault.section(':', 0, 0) == fault.section(':', 0, 0)) best = shorter;
    }
    return best;
}

}  // namespace authority
