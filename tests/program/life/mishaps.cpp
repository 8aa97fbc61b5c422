#include "program/life/mishaps.h"

#include <QDirIterator>
#include <csignal>

#include <sys/wait.h>
#include <unistd.h>

#include "docfiles/in_use_mark.h"
#include "foundation/connections.h"
#include "foundation/user.h"
#include "lifecycle/archive/unfinished_moves.h"
#include "platform/database/data_file.h"
#include "platform/values/failure.h"
#include "program/life/snapshot.h"
#include "register/doc_fields.h"
#include "register/read.h"
#include "startup/databases.h"
#include "support/failing_calls.h"

namespace life {

namespace {

using failing::Calls;
using failing::Trouble;

/// What the office keeps, in lines that can be compared. Who tries again gets further numbers, and a later
/// time.
QStringList linesOf(const State& state) {
    QStringList lines;
    for (const DocRecord& document : state.documents) {
        QString line = "document " + document.DBSOURCE;
        for (const DocField& field : docFields())
            line += ' ' + field.name.toString() + '=' + field.value(document).toString();
        lines += line;
    }
    for (const auto& [name, rows] : state.tables.asKeyValueRange())
        for (const State::Row& row : rows) {
            QString line = name + ' ' + row.number + ' ' + row.sheet;
            for (const auto& [field, value] : row.fields) line += ' ' + field + '=' + value;
            lines += line;
        }
    static const QRegularExpression number("\\d+");
    lines.replaceInStrings(number, "#");
    lines.sort();
    return lines;
}

QStringList documentsIn(const QStringList& lines) {
    static const QRegularExpression inUse(" USE=.*?(?= \\w+=)");
    QStringList documents = lines.filter(QRegularExpression("^document "));
    documents.replaceInStrings(inUse, {}).sort();
    return documents;
}

QString firstDifference(const QStringList& expected, const QStringList& found) {
    QStringList differences;
    const auto note = [&](const QString& what, const QStringList& here, const QStringList& there) {
        const auto only =
            std::ranges::find_if(here, [&](const QString& line) { return !there.contains(line); });
        if (only != here.end()) differences += what + *only;
    };
    note("This is missing: ", expected, found);
    note("This is too much: ", found, expected);
    return differences.join('\n');
}

struct Attempt {
    Outcome outcome = Outcome::NotOffered;
    QStringList told, lines, sentences;
    int calls = 0;
    QByteArray struck;
    std::optional<Fault> fault;
};

class Mishaps {
public:
    explicit Mishaps(quint64 seed, bool onServer)
        : m_chance(seed + 1),
          m_luck(seed + 2),
          m_power(seed + 3),
          m_office(seed, QDateTime::currentDateTime(), onServer),
          m_before(m_office.state()) {}

    Playing run(int steps, int mishapsPerStep) {
        m_result.story = m_office.described() + ":\n";
        for (int step = 0; step < steps && !m_result.fault; ++step) play(mishapsPerStep);
        return m_result;
    }

private:
    void play(int mishaps) {
        m_office.letTimePass(QList<int>{5, 70, 3700, 90000}[m_chance.below(4)]);
        m_office.logOn(m_chance.oneIn(2) ? QString("MANAGER") : m_chance.among(Office::people()));
        for (int tries = 0; tries < 12; ++tries) {
            const Deed& deed = drawDeed(m_chance);
            const quint64 seed = m_chance.next();
            // Other programs scan.
            if (deed.name != QByteArray("scan")) meetMishaps(deed, seed, mishaps);
            if (isAtADesk(deed)) losePower(deed, seed, mishaps);
            Step step(m_office, m_before, seed);
            if (m_result.fault || playOne(deed, step) != Outcome::NotOffered) return goOnFrom(step);
        }
    }

    /// Who starts his laptop again works on there, and not at the office.
    static bool isAtADesk(const Deed& deed) {
        return std::ranges::any_of(deedsAtADesk(),
                                   [&](const Deed& one) { return one.name == QByteArray(deed.name); });
    }

    void goOnFrom(const Step& step) {
        m_before = m_office.state();
        m_givenUp += step.givenUp;
        noteInForce(m_everInForce, m_before);
        m_result.story += glb_strUserName + ' ' + step.sentences.join(", ") + '\n';
    }

    static Outcome playOne(const Deed& deed, Step& step) {
        try {
            return deed.play(step);
        } catch (const Failure& failure) {
            step.answers.told += failure.description();
            return Outcome::Refused;
        }
    }

    void meetMishaps(const Deed& deed, quint64 seed, int mishaps) {
        const Snapshot before;
        const auto tried = [&](const failing::Plan& plan, const Attempt* calm) {
            const QString person = glb_strUserName;
            Attempt one = attempt(deed, seed, plan, calm);
            closeDatabases();
            before.restore();
            m_office.logOn(person);
            return one;
        };
        for (const Calls calls :
             {Calls::Storing, Calls::Asking, Calls::Writing, Calls::Reading, Calls::Looking}) {
            if (calls >= Calls::Storing && !singleDatabase()) continue;
            const Attempt calm = tried({.calls = calls}, nullptr);
            if (calm.outcome != Outcome::Done) return;
            for (int one = 0; one < mishaps && !m_result.fault; ++one) {
                failing::Plan plan{.calls = calls,
                                   .call = 1 + m_luck.below(std::max(1, calm.calls)),
                                   .reason = m_luck.below(10)};
                if (calls == Calls::Writing && m_luck.oneIn(2)) plan.trouble = Trouble(1 + m_luck.below(4));
                if (calls >= Calls::Storing && m_luck.oneIn(4)) plan.trouble = Trouble::DiskGone;
                if (m_luck.oneIn(3)) plan.again = plan.call + 1 + m_luck.below(4);
                tell(deed, tried(plan, &calm));
            }
        }
    }

    /// His computer does, in the midst of it. What he did is whole then, or hasn't been done.
    void losePower(const Deed& deed, quint64 seed, int times) {
        const Snapshot before;
        const QString person = glb_strUserName;
        const failing::Plan plan{.calls =
                                     singleDatabase() && m_power.oneIn(2) ? Calls::Storing : Calls::Writing};
        const auto playCounted = [&](Step& step) {
            failing::begin(QFile::encodeName(drivesFolder() + '/'), plan);
            return playOne(deed, step);
        };
        const auto goBack = [&] {
            closeDatabases();
            before.restore();
            m_office.logOn(person);
        };
        closeDatabases();
        Step whole(m_office, m_before, seed);
        const Outcome outcome = playCounted(whole);
        const int calls = failing::end();
        goBack();
        for (; outcome == Outcome::Done && times > 0 && !m_result.fault; --times) {
            int left = 1 + m_power.below(std::max(1, calls));
            Attempt cut{.sentences = whole.sentences};
            cut.struck = "his computer loses its power at call " + QByteArray::number(left);
            database::releaseFiles();
            const pid_t process = fork();
            if (process == 0) {
                failing::beforeEach = [&] {
                    if (--left == 0) raise(SIGKILL);
                };
                Step step(m_office, m_before, seed);
                playCounted(step);
                _exit(0);
            }
            waitpid(process, nullptr, 0);
            m_office.countOn();
            removeEmptyLocks();
            startAgain();
            cut.fault = faultAfterPowerCut(deed, seed, whole);
            goBack();
            tell(deed, cut);
        }
    }

    /// Nobody can tell whose they were to be. After half a minute they no longer count.
    static void removeEmptyLocks() {
        for (QDirIterator all(drivesFolder(), {"*.lock"}, QDir::Files | QDir::Hidden,
                              QDirIterator::Subdirectories);
             all.hasNext();)
            if (const QFileInfo lock(all.next()); lock.size() == 0) QFile::remove(lock.filePath());
    }

    std::optional<Fault> faultAfterPowerCut(const Deed& deed, quint64 seed, const Step& whole) {
        const State after = m_office.state();
        Step cut(m_office, m_before, 0);
        cut.isCutOff = cut.isOfSeveral = cut.marksAsSent = true;
        cut.sheets = whole.sheets;
        cut.retyped = whole.retyped;
        cut.stored = whole.stored;
        cut.sent = whole.sent;
        cut.makesSheets = whole.makesSheets;
        cut.endsForce = whole.endsForce;
        cut.changesLinks = whole.changesLinks;
        cut.showsOthers = whole.showsOthers || whole.receives;
        for (const DocRecord& document : after.documents)
            if (!m_before.find(GetDocKey(document))) cut.isAbout(document);
        if (auto fault = faultOf(
                {m_before, after, cut, Outcome::Done, m_everInForce, m_givenUp + whole.givenUp}, deed.name))
            return fault;
        if (linesOf(after) != linesOf(m_before) || whole.goesInParts) return {};
        return faultOfRepeating(deed, seed, after, whole);
    }

    /// Nothing that a mishap has left stands in the way. Who has signed a note finds the next one, and that
    /// is something else.
    std::optional<Fault> faultOfRepeating(const Deed& deed, quint64 seed, const State& now,
                                          const Step& tried) {
        Step again(m_office, now, seed);
        again.answers.agrees = true;  // to put it aside
        if (playOne(deed, again) != Outcome::Refused) return {};
        if (!again.sentences.isEmpty() && again.sentences.first() != tried.sentences.value(0)) return {};
        return Fault{"it can be done once nothing is in its way", {}, again.answers.told.join('\n')};
    }

    void tell(const Deed& deed, const Attempt& met) {
        ++m_result.played;
        if (!met.fault) return;
        m_result.fault = met.fault;
        m_result.story += glb_strUserName + ' ' + met.sentences.join(", ") + "\n      (" +
                          QString::fromUtf8(met.struck) + ")\n      " + met.told.join("\n      ") + '\n';
        m_result.fault->deed = deed.name;
    }

    static void closeDatabases() {
        CloseAllConnections();
        CloseTesser();
    }

    Attempt attempt(const Deed& deed, quint64 seed, const failing::Plan& plan, const Attempt* calm) {
        closeDatabases();
        Step step(m_office, m_before, seed);
        failing::begin(QFile::encodeName(drivesFolder() + '/'), plan);
        Attempt result{.outcome = playOne(deed, step)};
        result.calls = failing::end();
        result.struck = failing::struck();
        result.told = step.answers.told;
        result.sentences = step.sentences;
        if (plan.trouble == Trouble::DiskFull || plan.trouble == Trouble::DiskGone) startAgain();
        State after = m_office.state();
        // So does the next command that is given for it.
        for (DocRecord& document : after.documents) document = withoutLeftMark(document);
        result.lines = linesOf(after);
        if (calm && !result.struck.isEmpty())
            result.fault = faultAfter(deed, seed, plan, step, result, after, *calm);
        return result;
    }

    /// Once something can be written again.
    static void startAgain() {
        closeDatabases();
        endInterruptedMark();
        takeBackUnfinishedMoves();
    }

    std::optional<Fault> faultAfter(const Deed& deed, quint64 seed, const failing::Plan& plan,
                                    const Step& step, const Attempt& met, const State& after,
                                    const Attempt& calm) {
        // A scan's row may outlive its file when the disk is full just then.
        const bool isToBeRecycled = !met.told.filter("still listed among the scans").isEmpty();
        // What others take away, they have.
        const bool isTaken = plan.trouble == Trouble::MovedAway || plan.trouble == Trouble::Quarantined;
        const QSet<QByteArray> givenUp = m_givenUp + step.givenUp;
        if (!isTaken && !isToBeRecycled)
            if (auto fault = faultOf({m_before, after, step, met.outcome, m_everInForce, givenUp}, deed.name,
                                     checksOnFiles()))
                return fault;
        // A document whose file isn't seen is archived without it, and finds it again.
        if (met.outcome == Outcome::Done && plan.calls == Calls::Looking) return {};
        if (met.outcome == Outcome::Done) {
            const QString difference = firstDifference(calm.lines, met.lines);
            if (difference.isEmpty() || met.told != calm.told) return {};
            return Fault{"a failure isn't told as success", {}, difference};
        }
        const QStringList before = linesOf(m_before);
        const bool isUnknown =
            plan.calls == Calls::Storing && plan.reason % failing::reasonsOfServers == failing::answerLost;
        if (plan.trouble == Trouble::Once && !isUnknown && documentsIn(met.lines) != documentsIn(before) &&
            documentsIn(met.lines) == documentsIn(calm.lines) && !step.goesInParts)
            return Fault{
                "what is done isn't told as failed",
                {},
                met.told.join('\n') + '\n' + firstDifference(documentsIn(before), documentsIn(met.lines))};
        // At his laptop the next start, which isn't played, comes first.
        const bool startsAgain = plan.trouble == Trouble::DiskFull || plan.trouble == Trouble::DiskGone;
        if (before != met.lines || step.goesInParts || isTaken || (startsAgain && !isAtADesk(deed)))
            return {};
        return faultOfRepeating(deed, seed, after, step);
    }

    Chance m_chance, m_luck, m_power;
    Office m_office;
    State m_before;
    QSet<QString> m_everInForce;
    QSet<QByteArray> m_givenUp;
    Playing m_result;
};

}  // namespace

Playing playMishaps(quint64 seed, int steps, int mishapsPerStep, bool onServer) {
    return Mishaps(seed, onServer).run(steps, mishapsPerStep);
}

}  // namespace life
