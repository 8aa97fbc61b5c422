#include "reader/bounds.h"

#include <QtGlobal>

#ifdef Q_OS_UNIX
#include <sys/resource.h>
#include <sys/time.h>

void bounds::limitMemory() {
#ifndef __SANITIZE_ADDRESS__  // which reserves terabytes of addresses for itself
    constexpr rlim_t most = rlim_t(3) << 30;
    const rlimit memory{most, most};
    setrlimit(RLIMIT_AS, &memory);
#endif
    const rlimit core{0, 0};
    setrlimit(RLIMIT_CORE, &core);  // a file that ends the process must not leave gigabytes behind
}

void bounds::limitWork(int seconds) {
    const itimerval once{{0, 0}, {seconds, 0}};
    setitimer(ITIMER_PROF, &once, nullptr);  // its signal ends the process
}
#else
// The program that asks waits for half a minute at most, then it ends this one.
void bounds::limitMemory() {}
void bounds::limitWork(int) {}
#endif
