#include <QApplication>
#include <QElapsedTimer>
#include <QString>
#include <algorithm>
#include <cstdio>
#include <exception>
#include <vector>

#include "bench.h"
#include "platform/clock/clock.h"

namespace {

struct Bench {
    const char* name;
    double aim;
    double (*run)();
};

std::vector<Bench>& benches() {
    static std::vector<Bench> all;
    return all;
}

double seconds(const std::function<void()>& work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

double median(std::vector<double> values) {
    std::sort(values.begin(), values.end());
    return values[values.size() / 2];
}

}  // namespace

bench::Registration::Registration(const char* name, double aim, double (*run)()) {
    benches().push_back({name, aim, run});
}

double bench::ratio(const std::function<void()>& ours, const std::function<void()>& bare, int turns) {
    std::vector<double> our, their;
    for (int i = 0; i < turns; ++i) {
        their.push_back(seconds(bare));
        our.push_back(seconds(ours));
    }
    return median(our) / median(their);
}

/// Runs all benchmarks, or those whose name holds one of the words given.
int main(int argc, char** argv) {
    clocks::settleTimeZone();
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    // The offscreen display says of every window what it can't do.
    qputenv("QT_LOGGING_RULES", "default.warning=false");
    const QApplication program(argc, argv);
    const QStringList wanted = QApplication::arguments().mid(1);
    std::sort(benches().begin(), benches().end(),
              [](const Bench& one, const Bench& other) { return qstrcmp(one.name, other.name) < 0; });

    int run = 0, missed = 0;
    for (const Bench& bench : benches()) {
        const auto named = [&](const QString& word) {
            return QString::fromUtf8(bench.name).contains(word, Qt::CaseInsensitive);
        };
        if (!wanted.isEmpty() && std::none_of(wanted.begin(), wanted.end(), named)) continue;
        ++run;
        try {
            const double measured = bench.run();
            const bool met = measured <= bench.aim;
            missed += !met;
            std::printf("%-70s %5.2f  aim %.2f%s\n", bench.name, measured, bench.aim, met ? "" : "  MISSED");
        } catch (const std::exception& error) {
            ++missed;
            std::printf("%-70s failed: %s\n", bench.name, error.what());
        }
        std::fflush(stdout);
    }
    std::printf("%d benchmarks, %d missed their aim\n", run, missed);
    return run > 0 && missed == 0 ? 0 : 1;
}
