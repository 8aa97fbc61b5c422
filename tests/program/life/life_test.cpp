// Histories of documents that nobody has thought of: people, offices and laptops that do at random what the
// program offers them. After each step the rules in checks.cpp must hold.

#include <gtest/gtest.h>

#include <QRegularExpression>
#include <QScopeGuard>
#include <csignal>

#include <unistd.h>

#include "program/life/crowd.h"
#include "program/life/mishaps.h"
#include "register/doc_fields.h"
#include "support/new_seeds.h"

namespace {

using namespace life;

constexpr int stepsOfAHistory = 60;

/// Of the history that is played now, for when the program doesn't survive it, or never ends.
char seedNow[64] = "";

void tellSeed(int signal) {
    std::ignore = write(STDERR_FILENO, seedNow, sizeof seedNow);
    std::signal(signal, SIG_DFL);
    std::raise(signal);
}

void watch(quint64 seed) {
    constexpr int longest = 300;  // seconds, also for finding the shortest way to a fault
    std::snprintf(seedNow, sizeof seedNow, "\nIt ended in the history of LIFE_SEED=%llu\n", seed);
    // Whatever calls itself without end leaves no room on the program's own stack.
    static char room[1 << 16];
    const stack_t another{.ss_sp = room, .ss_flags = 0, .ss_size = sizeof room};
    sigaltstack(&another, nullptr);
    struct sigaction telling {};
    telling.sa_handler = tellSeed;
    telling.sa_flags = SA_ONSTACK;
    for (const int signal : {SIGSEGV, SIGABRT, SIGFPE, SIGALRM}) sigaction(signal, &telling, nullptr);
    alarm(longest);
}

void tellFault(const char* who, quint64 seed, const Fault& fault, const Playing& playing) {
    ADD_FAILURE() << who << ' ' << seed << ": after \"" << fault.deed.toStdString()
                  << "\" it is no longer true that " << fault.check.toStdString() << ".\n"
                  << fault.text.toStdString() << "\nThat came about " << playing.story.toStdString();
}

/// A fault is told with the seed and the shortest way there.
void playSeed(quint64 seed, int& steps, Among others) {
    watch(seed);
    const auto over = qScopeGuard([] { alarm(0); });
    History history = History::of(seed, stepsOfAHistory);
    history.among = others;
    const Playing playing = play(history);
    steps += playing.played;
    if (!playing.fault) return;
    watch(seed);  // this takes its own time
    History least = shortened(history, *playing.fault);
    const Playing again = play(least);
    if (again.fault) return tellFault("Seed", seed, *again.fault, again);
    Fault once = *playing.fault;
    once.text += "\n(It doesn't show again.)";
    tellFault("Seed", seed, once, playing);
}

void playAmongOurselves(quint64 seed, int& steps) {
    playSeed(seed, steps,
             seed % 8 == 1   ? Among::Applicants
             : seed % 2 == 1 ? Among::Ourselves
             : seed % 4 == 0 ? Among::Clients
                             : Among::Travellers);
}

void playWithStrangers(quint64 seed, int& steps) {
    playSeed(seed, steps, Among::Strangers);
}

void playAmongCareless(quint64 seed, int& steps) {
    playSeed(seed, steps, Among::Careless);
}

void playAmongSpies(quint64 seed, int& steps) {
    playSeed(seed, steps, Among::Spies);
}

std::string textOf(const QMap<QString, std::map<QString, QString>>& records) {
    QStringList lines;
    for (const auto& [name, fields] : records.asKeyValueRange()) {
        lines += name;
        for (const auto& [field, value] : fields) lines.last() += ", " + field + ' ' + value;
    }
    return lines.join('\n').toStdString();
}

std::string textOf(const QList<State::Row>& rows) {
    QStringList lines;
    for (const State::Row& row : rows) {
        lines += row.number + ' ' + row.sheet;
        for (const auto& [field, value] : row.fields) lines.last() += ", " + field + ' ' + value;
    }
    return lines.join('\n').toStdString();
}

std::string textOf(const QList<DocRecord>& documents) {
    QStringList lines;
    for (DocRecord one : documents) {
        // A received file may have told its own date, which is by this computer's clock.
        for (QDateTime* date : {&one.DATE, &one.ISSDATE})
            if (qAbs(date->daysTo(QDateTime::currentDateTime())) <= 1) *date = {};
        one.UI = 0;  // drawn at random
        lines += sheetName(one);
        for (const DocField& field : docFields())
            lines.last() += ", " + field.name.toString() + ' ' + field.value(one).toString();
    }
    return lines.join('\n').toStdString();
}

/// Where the tables lie makes no difference to what people read and store.
void playOnBothKinds(quint64 seed, int& steps) {
    watch(seed);
    const auto over = qScopeGuard([] { alarm(0); });
    History history = History::of(seed, stepsOfAHistory), same = history;
    history.onServer = false;
    same.onServer = true;
    Playing onFiles = play(history), onServer = play(same);
    // This is told once in a program's run, and both are played in one, a minute apart.
    static const QRegularExpression minute("(?<=\\d{4}) \\d\\d:\\d\\d");
    for (Playing* one : {&onFiles, &onServer}) {
        QStringList lines = one->story.split('\n');
        lines.removeIf([](const QString& line) { return line.contains("its parts list stays as it is"); });
        for (QString& line : lines)
            line.remove(minute);  // one with half a sign would keep it from all others
        one->story = lines.join('\n');
    }
    steps += onFiles.played;
    EXPECT_EQ(onFiles.story.toStdString(), onServer.story.toStdString()) << "Seed " << seed;
    EXPECT_EQ(textOf(onFiles.end.documents), textOf(onServer.end.documents)) << "Seed " << seed;
    for (const auto& [table, rows] : onFiles.end.tables.asKeyValueRange())
        EXPECT_EQ(textOf(rows), textOf(onServer.end.tables[table]))
            << "Seed " << seed << ", " << table.toStdString();
    EXPECT_EQ(textOf(onFiles.end.records), textOf(onServer.end.records)) << "Seed " << seed;
    EXPECT_EQ(onFiles.end.inspections, onServer.end.inspections) << "Seed " << seed;
    EXPECT_EQ(onFiles.end.lines(), onServer.end.lines()) << "Seed " << seed;
}

void tell(const char* who, quint64 seed, const Playing& playing, int& steps) {
    steps += playing.played;
    if (playing.fault) tellFault(who, seed, *playing.fault, playing);
}

void playTogether(quint64 seed, int& rounds) {
    constexpr int ofACrowd = 20;
    tell("Crowd", seed, playCrowd(seed, ofACrowd), rounds);
}

void playWithMishaps(quint64 seed, int& mishaps) {
    constexpr int steps = 40, mishapsPerStep = 3;
    tell("Unlucky office", seed, playMishaps(seed, steps, mishapsPerStep, seed % 2 == 1), mishaps);
}

void playNewSeeds(void (*play)(quint64, int&)) {
    int steps = 0;
    ::playNewSeeds([&](quint64 seed) { play(seed, steps); });
    std::cout << steps << " steps\n";
}

}  // namespace

/// Each part runs in a process of its own.
class Life : public testing::TestWithParam<int> {};
INSTANTIATE_TEST_SUITE_P(Part, Life, testing::Range(0, 8));

TEST_P(Life, GoesOnAsItShould) {
    constexpr int histories = 10;
    const FilesInMemory files;
    int steps = 0;
    for (int seed = GetParam() * histories; seed < (GetParam() + 1) * histories; ++seed)
        playAmongOurselves(seed, steps);
}

TEST(BothKinds, EndAlike) {
    const FilesInMemory files;
    int steps = 0;
    for (int seed = 0; seed < 3; ++seed) playOnBothKinds(seed, steps);
}

TEST(Strangers, DoNoHarm) {
    const FilesInMemory files;
    int steps = 0;
    for (int seed = 0; seed < 3; ++seed) playWithStrangers(seed, steps);
}

TEST(Careless, DoNoHarm) {
    const FilesInMemory files;
    int steps = 0;
    for (int seed = 1; seed < 5; ++seed) playAmongCareless(seed, steps);
}

TEST(Spies, GetNothing) {
    const FilesInMemory files;
    int steps = 0;
    for (int seed = 1; seed < 5; ++seed) playAmongSpies(seed, steps);
}

TEST(Crowd, GoesOnAsItShould) {
    const FilesInMemory files;
    int rounds = 0;
    for (int seed = 0; seed < 3; ++seed) playTogether(seed, rounds);
}

TEST(Mishap, LosesNothingAndIsTold) {
    const FilesInMemory files;
    int mishaps = 0;
    for (int seed = 0; seed < 2; ++seed)
        tell("Unlucky office", seed, playMishaps(seed, 8, 3, seed == 1), mishaps);
}

TEST(NewLife, GoesOnAsItShould) {
    playNewSeeds(playAmongOurselves);
}

TEST(NewLife, EndsAlikeOnFilesAndOnAServer) {
    playNewSeeds(playOnBothKinds);
}

TEST(NewLife, GoesOnAmongStrangers) {
    playNewSeeds(playWithStrangers);
}

TEST(NewLife, GoesOnAmongCareless) {
    playNewSeeds(playAmongCareless);
}

TEST(NewLife, GoesOnAmongSpies) {
    playNewSeeds(playAmongSpies);
}

TEST(NewLife, GoesOnInACrowd) {
    playNewSeeds(playTogether);
}

TEST(NewLife, GoesOnAfterMishaps) {
    playNewSeeds(playWithMishaps);
}
