#include "program/life/player.h"

#include "docfiles/in_use_mark.h"
#include "lifecycle/archive/unfinished_moves.h"
#include "platform/values/failure.h"
#include "program/life/trouble.h"
#include "register/read.h"

namespace life {

namespace {

class Player {
public:
    explicit Player(History& history)
        : m_history(history),
          m_office(history.seed, history.begins, history.onServer, history.among == Among::Spies),
          m_before(m_office.state()) {}

    Playing run() {
        m_result.story = m_office.described() + ":\n";
        for (PlannedStep& planned : m_history.steps) {
            play(planned);
            if (m_result.fault) break;
        }
        m_result.end = m_before;
        m_result.story.remove(qEnvironmentVariable("VELLUMARK_DRIVES"));  // another one each time
        return m_result;
    }

private:
    /// Somebody tries this and that until there is something that he can do.
    void play(PlannedStep& planned) {
        if (!planned.deed.isEmpty()) {
            (void)playDeed(planned);
            return;
        }
        Chance chance(planned.seed);
        planned.person = chance.among(Office::people());
        if (chance.oneIn(3)) planned.person = "MANAGER";
        if (m_history.among == Among::Travellers)  // who may do all that their drawings need
            planned.person = chance.among(QStringList{"MANAGER", "MANAGER", "LEADER", "CHECKER"});
        planned.pause = QList<int>{0, 70, 3700, 90000}[chance.below(4)];
        planned.isInterrupted = Chance(planned.seed + 13).oneIn(2);
        planned.atSecondComputer = Chance(planned.seed + 16).oneIn(4);
        if (chance.oneIn(12) && endEdit(planned)) return;
        const bool isAboutFew =
            QList{Among::Clients, Among::Travellers, Among::Applicants}.contains(m_history.among);
        if (!chance.oneIn(isAboutFew ? 5 : 2) && goOn(planned, chance)) return;
        // What a spy has prepared shows when somebody uses it.
        if (m_history.among == Among::Spies) planned.sheets = m_last.sheets;
        for (int tries = 0; tries < 12; ++tries) {
            planned.deed = drawDeed(chance, deedsAmong(m_history.among)).name;
            if (playDeed(planned)) return;
        }
        planned.deed.clear();
    }

    /// Whoever has something open comes back to it, whatever has become of it since.
    bool endEdit(PlannedStep& planned) {
        if (m_lastEdit.person.isEmpty()) return false;
        PlannedStep end = planned;
        end.deed = "check in";
        end.person = m_lastEdit.person;
        end.atSecondComputer = m_lastEdit.atSecondComputer;
        if (!playDeed(end)) return false;
        planned = end;
        return true;
    }

    /// Most of what people do follows from what was done before, by themselves or a colleague.
    bool goOn(PlannedStep& planned, Chance& chance) {
        static const QMultiHash<QString, QString> next = {
            {"create", "edit"},
            {"create", "issue"},
            {"edit", "check in"},
            {"edit", "back up or restore"},
            {"edit", "start again"},
            {"edit", "unlock"},
            {"edit", "set work aside"},
            {"set work aside", "collect a file"},
            {"start again", "collect a file"},
            {"unlock", "edit"},
            {"unlock", "issue"},
            {"unlock", "recycle"},
            {"unlock", "receive"},
            {"back up or restore", "check in"},
            {"check in", "edit"},
            {"check in", "start a note"},
            {"check in", "issue"},
            {"issue", "release"},
            {"issue", "send"},
            {"issue", "approve"},
            {"trustees", "send"},
            {"release", "edit"},
            {"release", "receive"},
            {"start a note", "sign"},
            {"sign", "sign"},
            {"sign", "issue"},
            {"reject", "resubmit"},
            {"receive", "release"},
            {"receive", "receive"},
            {"leave a delivery", "go on with a delivery"},
            {"send", "receive an answer"},
            {"copy to a consultation", "come back from a consultation"},
            {"allow publishing", "ask to publish"},
            {"list a part", "change a quantity"},
            {"list a part", "take a part off the list"},
            {"list a part", "release"},
            {"list a new part", "change a quantity"},
            {"list a new part", "release"},
            {"extract parts", "read a parts list"},
            {"change a quantity", "read a parts list"},
            {"detail a part", "edit a part"},
            {"add a recipient", "mark as sent"},
            {"add a recipient", "send to who waits"},
            {"copy out", "work away"},
            {"copy out", "release"},
            {"copy out", "issue"},
            {"work away", "issue"},
            {"issue", "bring back"},
            {"work away", "work away"},
            {"work away", "bring back"},
            {"work away", "plot anew"},
            {"plot anew", "copy out"},
            {"plot anew", "bring back"},
            {"take off line", "bring on line"},
            {"scan", "bring to main"},
            {"put a link", "extract parts"},
            {"put a link", "refer"},
            {"put a link", "send"},
            {"put a link", "release"},
            {"put a link", "copy out"},
            {"name a file in a row", "extract parts"},
            {"name a file in a row", "follow a link"},
            {"name a file in a row", "send"},
            {"name a file in a row", "issue"},
            {"name a file in a row", "release"},
            {"name a file in a row", "copy out"},
            {"name a file as a command", "plot"},
            {"name a file as a command", "issue"},
            {"name a file as a command", "send"}};
        /// From one revision to the next.
        static const QMultiHash<QString, QString> round = {
            {"create", "edit"},          {"create from another", "edit"},
            {"receive", "release"},      {"release", "edit"},
            {"release", "copy out"},     {"copy out", "work away"},
            {"work away", "bring back"}, {"bring back", "issue"},
            {"work away", "work away"},  {"work away", "plot anew"},
            {"plot anew", "copy out"},   {"copy out", "issue"},
            {"edit", "check in"},        {"check in", "issue"},
            {"check in", "send"},        {"issue", "send"},
            {"issue", "release"},        {"send", "release"},
            {"send", "issue"},           {"send", "receive an answer"}};
        /// Out and back, while the others go on with it at the office.
        static const QMultiHash<QString, QString> trip = {
            {"create", "plot anew"},     {"create", "copy out"},      {"receive", "copy out"},
            {"plot anew", "copy out"},   {"plot anew", "bring back"}, {"release", "copy out"},
            {"copy out", "work away"},   {"copy out", "work away"},   {"copy out", "edit"},
            {"copy out", "issue"},       {"work away", "work away"},  {"work away", "work away"},
            {"work away", "bring back"}, {"work away", "issue"},      {"work away", "edit"},
            {"edit", "check in"},        {"check in", "bring back"},  {"check in", "issue"},
            {"issue", "bring back"},     {"issue", "release"},        {"bring back", "send"},
            {"bring back", "issue"},     {"bring back", "copy out"},  {"bring back", "edit"},
            {"send", "work away"},       {"send", "release"}};
        /// What lies in an application's folder is shown to the public, changed, and shown again.
        static const QMultiHash<QString, QString> application = {
            {"get an application", "add to an application"},
            {"get an application", "add several to an application"},
            {"get an application", "allow publishing"},
            {"add to an application", "add to an application"},
            {"add to an application", "add several to an application"},
            {"add to an application", "allow publishing"},
            {"add several to an application", "add to an application"},
            {"add several to an application", "allow publishing"},
            {"allow publishing", "ask to publish"},
            {"allow publishing", "ask to publish"},
            {"ask to publish", "release"},
            {"ask to publish", "collect a revision"},
            {"ask to publish", "allow publishing"},
            {"release", "issue"},
            {"issue", "ask to publish"},
            {"collect a revision", "ask to publish"}};
        const auto& usual = m_history.among == Among::Clients      ? round
                            : m_history.among == Among::Applicants ? application
                            : m_history.among == Among::Travellers ? trip
                                                                   : next;
        QStringList deeds = usual.values(m_last.deed);
        if (deeds.isEmpty()) return false;
        deeds.sort();
        planned.deed = chance.among(deeds);
        planned.sheets = m_last.sheets;
        static const QStringList ofHisEdit = {"check in", "back up or restore", "start again"};
        const bool isOwn = ofHisEdit.contains(planned.deed);
        if (isOwn || chance.oneIn(2)) planned.person = m_last.person;
        if (playDeed(planned)) return true;
        planned.sheets.clear();
        return false;
    }

    /// False when it wasn't offered.
    bool playDeed(const PlannedStep& planned, const Step* meanwhile = nullptr) {
        const Deed* deed = deedNamed(planned.deed);
        m_office.letTimePass(planned.pause);
        m_office.atSecondComputer = planned.atSecondComputer;
        m_office.logOn(planned.person);
        // Any other than 0 hashes differently in each process, and nobody could play the seed of a fault
        // again.
        Step step(m_office, m_before, planned.seed + qHash(planned.deed, 0));
        step.preferred = meanwhile ? meanwhile->sheets : planned.sheets;
        step.answers.whileAnotherIsAsked = meanwhile != nullptr;
        if (planned.isInterrupted) {
            step.answers.answersBefore = Chance(planned.seed + 14).below(2);
            step.answers.meanwhile = [&] { playMeanwhile(planned, step); };
        }
        Outcome outcome = Outcome::Refused;
        {
            const auto trouble = troubleAhead(planned, step);
            QElapsedTimer clock;
            clock.start();
            const auto over = qScopeGuard([&] { step.took = clock.elapsed(); });
            try {
                outcome = deed->play(step);
            } catch (const Failure& failure) {
                step.answers.told += failure.description();
            }
        }
        if (m_result.fault) return true;  // of what a colleague did meanwhile
        // Strangers' files may have one name but for signs that nobody sees, or none.
        if (m_history.among == Among::Strangers) step.takenIn.clear();
        if (outcome == Outcome::NotOffered) return false;
        step.answers.noteLocks("after the step", false);
        ++m_result.played;
        // Once something can be written again, the program is started anew.
        if (step.badLuckLasts) takeBackUnfinishedMoves();
        State after = m_office.state();
        // What failed may have been to free a document. The next command that is given for it does that.
        const auto isFreed = [](const DocRecord& one) { return !(withoutLeftMark(one) == one); };
        if (step.hasBadLuck && std::ranges::count_if(after.documents, isFreed) > 0) after = m_office.state();
        m_givenUp += step.givenUp;
        tell(planned, step, outcome);
        noteInForce(m_everInForce, after);
        m_result.fault = faultOf({m_before, after, step, outcome, m_everInForce, m_givenUp}, planned.deed,
                                 checksAmong(m_history.among, step.isCareless));
        m_before = after;
        if (planned.deed == u"edit" && outcome == Outcome::Done) m_lastEdit = planned;
        if (!meanwhile) m_last = {.person = planned.person, .deed = planned.deed, .sheets = step.sheets};
        return true;
    }

    /// A colleague does something to the same documents, unless the step has begun to change them already.
    void playMeanwhile(const PlannedStep& planned, Step& step) {
        const trouble::Calm calm;
        if (m_office.state() != m_before) return;
        Chance chance(planned.seed + 15);
        QStringList colleagues = {"MANAGER", "LEADER", "CHECKER", "ENGINEER"};
        colleagues.removeIf([&](const QString& one) {
            return m_office.computerOf(one) == m_office.computerOf(planned.person);
        });
        PlannedStep other{.seed = chance.next(), .person = chance.among(colleagues), .pause = 70};
        if (chance.oneIn(2)) other.person = colleagues.first();
        for (int tries = 0; tries < 12; ++tries) {
            const bool isSpy = m_history.among == Among::Spies;
            const bool onShare = (isSpy || m_history.among == Among::Careless) && chance.oneIn(2);
            other.deed = drawDeed(chance, !onShare ? allDeeds()
                                          : isSpy  ? deedsOfSpies()
                                                   : deedsOfCareless())
                             .name;
            // "It says that the file is in use. Can you do it ?"
            if (step.answers.isWhenFileIsInUse && tries == 0) other.deed = planned.deed;
            if (other.deed == u"restore the databases") continue;  // which the step is reading
            if (playDeed(other, &step)) {
                step.isCareless |= onShare;
                step.answers.told += QString("(Step %1 happens now.)").arg(m_result.played);
                break;
            }
        }
        m_office.atSecondComputer = planned.atSecondComputer;
        m_office.logOn(planned.person);
        ask::answeredBy(&step.answers);
        step.askAgain();
    }

    std::optional<trouble::Ahead> troubleAhead(const PlannedStep& planned, Step& step) const {
        Chance luck(planned.seed + 7);
        if (planned.isInterrupted && luck.oneIn(2)) {
            step.answers.isWhenFileIsInUse = step.hasBadLuck = true;
            return std::optional<trouble::Ahead>(std::in_place, luck.below(4), false);
        }
        if (!m_office.hasBadLuck() || planned.isInterrupted || !luck.oneIn(3)) return {};
        const int writes = luck.below(20);
        const bool lasts = step.badLuckLasts = luck.oneIn(3);
        step.hasBadLuck = true;
        step.answers.told +=
            QString(lasts ? "(After %1 writes nothing can be written.)" : "(The write after %1 fails.)")
                .arg(writes);
        return std::optional<trouble::Ahead>(std::in_place, writes, lasts);
    }

    void tell(const PlannedStep& planned, const Step& step, Outcome outcome) {
        m_result.story +=
            QString("%1. %2 %3").arg(m_result.played).arg(planned.person, step.sentences.join(", "));
        m_result.story += outcome == Outcome::Refused ? " (not done)\n" : "\n";
        for (const QString& text : step.answers.told) m_result.story += "      " + text.left(300) + '\n';
    }

    History& m_history;
    Office m_office;
    State m_before;
    QSet<QString> m_everInForce;
    QSet<QByteArray> m_givenUp;
    PlannedStep m_last, m_lastEdit;
    Playing m_result;
};

}  // namespace

History History::of(quint64 seed, int steps) {
    History history{seed, {}};
    Chance chance(seed + 1);
    for (int step = 0; step < steps; ++step) history.steps.append(PlannedStep{chance.next()});
    return history;
}

Playing play(History& history) {
    return Player(history).run();
}

std::optional<Fault> faultOf(const Played& played, const QString& deed, const QList<Check>& checks) {
    for (const Check& check : checks)
        if (const QStringList faults = check.run(played); !faults.isEmpty())
            return Fault{check.name, deed, faults.mid(0, 3).join('\n')};
    return {};
}

History shortened(const History& history, const Fault& fault) {
    const QDeadlineTimer enough(std::chrono::minutes{2});
    const auto stillFails = [&](History& shorter) {
        if (enough.hasExpired()) return false;
        const Playing playing = play(shorter);
        return playing.fault && playing.fault->isLike(fault);
    };
    History best = history;
    best.steps.removeIf([](const PlannedStep& step) { return step.deed.isEmpty(); });
    if (!stillFails(best)) return best;
    for (qsizetype some = std::max<qsizetype>(1, best.steps.size() / 2); some > 0;) {
        bool less = false;
        for (qsizetype at = best.steps.size() - some; at >= 0;) {
            History shorter = best;
            shorter.steps.remove(at, some);
            if (stillFails(shorter)) {
                best = shorter;
                less = true;
            }
            at = std::min(at - some, best.steps.size() - some);
        }
        if (some > 1 || !less) some /= 2;
    }
    for (qsizetype at = 0; at < best.steps.size(); ++at) {
        History calmer = best;
        if (std::exchange(calmer.steps[at].isInterrupted, false) && stillFails(calmer)) best = calmer;
    }
    return best;
}

}  // namespace life
