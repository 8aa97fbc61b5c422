#include "program/life/crowd.h"

#include <QDataStream>
#include <QThread>
#include <csignal>
#include <iostream>

#include <sys/wait.h>
#include <unistd.h>

#include "config/state.h"
#include "docfiles/in_use_mark.h"
#include "foundation/connections.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "lifecycle/archive/unfinished_moves.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "program/life/snapshot.h"
#include "register/read.h"
#include "startup/databases.h"
#include "support/failing_calls.h"

namespace life {

namespace {

/// What one of them has to say about what he did.
struct Report {
    QString story;
    QStringList told, locks;
    QSet<QString> sheets, retyped, stored, sent;
    QSet<QByteArray> givenUp;
    bool makesSheets = false, endsForce = false, changesLinks = false, marksAsSent = false,
         showsOthers = false;
    QString killed;  ///< whose computer has lost its power

    void add(const QString& person, const Step& step, Outcome outcome) {
        story += '\t' + person + ' ' + step.sentences.join(", ") +
                 (outcome == Outcome::Refused ? " (not done)\n" : "\n");
        for (const QString& text : step.answers.told) story += "\t      " + text.left(300) + '\n';
        told += step.answers.told;
        locks += step.answers.locks;
        sheets += step.sheets;
        retyped += step.retyped;
        stored += step.stored;
        sent += step.sent;
        givenUp += step.givenUp;
        makesSheets |= step.makesSheets;
        endsForce |= step.endsForce;
        changesLinks |= step.changesLinks;
        marksAsSent |= step.marksAsSent;
        showsOthers |= step.showsOthers || step.receives;
    }

    static constexpr auto members = [](auto& report, auto&& each) {
        each(report.story), each(report.told), each(report.locks), each(report.sheets), each(report.sent);
        each(report.givenUp), each(report.retyped), each(report.stored);
        each(report.makesSheets), each(report.endsForce), each(report.changesLinks), each(report.marksAsSent),
            each(report.showsOthers);
        each(report.killed);
    };
};

/// Only one person at a time can work at a laptop, or connect it. Where applications come in, all are busy
/// with those.
const QList<Deed>& deedsOf(const QString& person) {
    if (!glb_strSubIDField.isEmpty()) return deedsAmong(Among::Applicants);
    return person == u"MANAGER" ? allDeeds() : deedsAtADesk();
}

/// Somebody in a process of his own.
class Colleague {
public:
    Colleague(Office& office, const State& before, const QSet<QString>& sheets, const QString& person,
              quint64 seed, int stepsBeforeKill) {
        int ends[2] = {};
        if (pipe(ends) != 0 || (m_process = fork()) < 0) throw Failure("No further process can be started");
        if (m_process == 0) {
            close(ends[0]);
            alarm(60);  // who waits for somebody else for ever ends here
            const auto tell = [&](const Report& report) {
                QFile out;
                if (!out.open(ends[1], QIODevice::WriteOnly)) _exit(1);
                QDataStream stream(&out);
                Report::members(report, [&](const auto& member) { stream << member; });
            };
            try {
                tell(play(office, before, sheets, person, seed, stepsBeforeKill, tell));
                _exit(0);
            } catch (const std::exception& failure) {
                std::cerr << failure.what() << '\n';
            }
            _exit(1);  // with nothing cleared up: the others go on in the same office
        }
        close(ends[1]);
        m_from = ends[0];
    }

    /// Nothing when he hasn't come to an end.
    std::optional<Report> wait() {
        QFile in;
        Report report;
        if (in.open(m_from, QIODevice::ReadOnly, QFileDevice::AutoCloseHandle)) {
            QByteArray content = in.readAll();
            QDataStream stream(content);
            Report::members(report, [&](auto& member) { stream >> member; });
        }
        int status = 0;
        waitpid(m_process, &status, 0);
        const bool ended = report.killed.isEmpty() ? status == 0 : WIFSIGNALED(status);
        return ended ? std::optional(report) : std::nullopt;
    }

private:
    static Report play(Office& office, const State& before, const QSet<QString>& sheets,
                       const QString& person, quint64 seed, int stepsBeforeKill,
                       const std::function<void(const Report&)>& tell) {
        OpenDatabases();
        office.logOn(person);
        glb_strTempPath = glb_strLocalPath;
        Chance chance(seed), pauses(seed + quint64(getpid()));
        const auto pause = [&] { QThread::usleep(pauses.oneIn(3) ? pauses.below(4000) : 0); };
        Chance luck(seed + 2);
        failing::Plan plan{.calls = singleDatabase() ? failing::Calls::Storing : failing::Calls::Writing};
        if (singleDatabase() && luck.oneIn(3)) {  // the server ends his connection, or refuses something
            plan.call = 1 + luck.below(30);
            plan.again = 1 + luck.below(60);
            plan.reason = luck.below(failing::reasonsOfServers);
        }
        Report report;
        const Step* present = nullptr;
        const auto losePower = [&] {
            if (!present || --stepsBeforeKill != 0) return;
            failing::end();
            report.killed = person;
            report.add(person, *present, Outcome::Refused);
            tell(report);
            raise(SIGKILL);
        };
        // In the midst of what he stores, or between his files.
        if (stepsBeforeKill > 0 && luck.oneIn(2)) {
            stepsBeforeKill *= singleDatabase() ? 3 : 15;
            failing::beforeEach = losePower;
        }
        failing::begin(QFile::encodeName(drivesFolder() + '/'), plan);
        const auto taking = files::onTaking([&](const QString&, files::Taking) {
            pause();
            losePower();
        });
        constexpr int inOneGo = 3;
        State now = before;
        for (int deeds = 0, tries = 0; tries < 12; ++tries) {
            Step step(office, now, chance.next());
            step.preferred = sheets;
            step.answers.meanwhile = pause;
            present = &step;
            const Outcome outcome = playOne(drawDeed(chance, deedsOf(person)), step);
            present = nullptr;
            if (outcome == Outcome::NotOffered) continue;
            report.add(person, step, outcome);
            if (++deeds == inOneGo) break;
            try {
                now = State::of({});
            } catch (const Failure& failure) {
                report.told += failure.description();
                break;
            }
            office.letTimePass(5);  // files tell by their times which one is newer
        }
        CloseAllConnections();
        return report;
    }

    static Outcome playOne(const Deed& deed, Step& step) {
        try {
            return deed.play(step);
        } catch (const Failure& failure) {
            step.answers.told += failure.description();
            return Outcome::Refused;
        }
    }

    pid_t m_process = 0;
    int m_from = 0;
};

class Crowd {
public:
    explicit Crowd(quint64 seed) : m_chance(seed + 1), m_office(seed), m_before(m_office.state()) {}

    Playing run(int rounds) {
        m_result.story = m_office.described() + ":\n";
        while (!m_result.fault && m_result.played < rounds) play();
        return m_result;
    }

private:
    void play() {
        QStringList people = Office::people();
        QSet<QString> sheets;
        if (const auto* one = m_chance.among(m_before.documents, sheetOf)) sheets.insert(sheetOf(*one));
        m_office.letTimePass(70);
        CloseAllConnections();
        CloseTesser();
        database::releaseFiles();
        std::vector<Colleague> colleagues;
        for (int number = 0; number < 3; ++number) {
            const QString person = number == 0 ? "MANAGER" : m_chance.among(people);
            people.removeAll(person);
            colleagues.emplace_back(m_office, m_before, sheets, person, m_chance.next(),
                                    number == 2 && m_chance.oneIn(3) ? 1 + m_chance.below(20) : 0);
        }
        QList<std::optional<Report>> reports;
        for (Colleague& colleague : colleagues) reports += colleague.wait();
        OpenDatabases();
        m_office.countOn();
        ++m_result.played;
        check(reports);
    }

    void startAgain(const QString& person) {
        m_result.story += "\t      (His computer loses its power, and is started again.)\n";
        const QString folder = glb_strLocalPath;
        m_office.logOn(person);
        endInterruptedMark();
        takeBackUnfinishedMoves();
        glb_strLocalPath = folder;
    }

    /// All that they did counts as one step.
    void check(const QList<std::optional<Report>>& reports) {
        Step all(m_office, m_before, 0);
        all.isOfSeveral = true;
        m_result.story += QString("%1.\n").arg(m_result.played);
        for (const auto& report : reports) {
            if (!report) {
                m_result.fault = Fault{"everybody comes to an end", "crowd", "Somebody hasn't, or crashed"};
                return;
            }
            m_result.story += report->story;
            if (!report->killed.isEmpty()) startAgain(report->killed);
            all.answers.told += report->told;
            all.answers.locks += report->locks;
            all.sheets += report->sheets;
            all.retyped += report->retyped;
            all.stored += report->stored;
            all.sent += report->sent;
            m_givenUp += report->givenUp;
            all.makesSheets |= report->makesSheets;
            all.endsForce |= report->endsForce;
            all.changesLinks |= report->changesLinks;
            all.marksAsSent |= report->marksAsSent;
            all.showsOthers |= report->showsOthers;
        }
        const State after = m_office.state();
        // Who was cut off may have registered something under another number than he has told, or sent it.
        const bool cutOff = std::ranges::any_of(
            reports, [](const std::optional<Report>& report) { return !report->killed.isEmpty(); });
        all.isCutOff = cutOff;
        all.marksAsSent |= cutOff;
        for (const DocRecord& document : after.documents)
            if (cutOff && !m_before.find(GetDocKey(document))) all.isAbout(document);
        noteInForce(m_everInForce, after);
        m_result.fault = faultOf({m_before, after, all, Outcome::Done, m_everInForce, m_givenUp}, "crowd");
        m_before = after;
    }

    Chance m_chance;
    Office m_office;
    State m_before;
    QSet<QString> m_everInForce;
    QSet<QByteArray> m_givenUp;
    Playing m_result;
};

}  // namespace

Playing playCrowd(quint64 seed, int rounds) {
    return Crowd(seed).run(rounds);
}

}  // namespace life
