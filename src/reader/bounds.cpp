#include "reader/bounds.h"

#include <QtGlobal>

#ifdef Q_OS_UNIX
#include <sys/resource.h>

void bounds::limitMemory() {
    constexpr rlim_t most = rlim_t(3) << 30;
    const rlimit memory{most, most}, core{0, 0};
    setrlimit(RLIMIT_AS, &memory);
    setrlimit(RLIMIT_CORE, &core);  // a file that ends the process must not leave gigabytes behind
}

void bounds::limitWork(int seconds) {
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    rlimit work{};
    getrlimit(RLIMIT_CPU, &work);
    work.rlim_cur = rlim_t(used.ru_utime.tv_sec + used.ru_stime.tv_sec + 1 + seconds);
    setrlimit(RLIMIT_CPU, &work);
}
#else
// The program that asks waits for half a minute at most, then it ends this one.
void bounds::limitMemory() {}
void bounds::limitWork(int) {}
#endif
