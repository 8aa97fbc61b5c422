#pragma once

#include <functional>

/// What must be fast, measured against the least that the same work can take:
///     BENCH("Sorting a list", 1.5) {
///         return bench::ratio([] { ours(); }, [] { bare(); });
///     }
/// The aim is the highest ratio allowed.
namespace bench {

/// How many times as long ours takes as the other: both take turns, and the median of each counts.
[[nodiscard]] double ratio(const std::function<void()>& ours, const std::function<void()>& bare,
                           int turns = 7);

struct Registration {
    Registration(const char* name, double aim, double (*run)());
};

}  // namespace bench

#define BENCH_JOIN(one, other) one##other
#define BENCH_NAME(prefix, line) BENCH_JOIN(prefix, line)
#define BENCH(name, aim)                                                                              \
    static double BENCH_NAME(bench, __LINE__)();                                                      \
    static const bench::Registration BENCH_NAME(registration, __LINE__)(name, aim,                    \
                                                                        BENCH_NAME(bench, __LINE__)); \
    static double BENCH_NAME(bench, __LINE__)()
