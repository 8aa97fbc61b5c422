#pragma once

#include <gtest/gtest.h>
#include <sys/mman.h>
#include <sys/wait.h>
#include <unistd.h>
#include <QDeadlineTimer>
#include <QThread>
#include <atomic>

#include "foundation/connections.h"
#include "foundation/db_access.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "startup/databases.h"

/// Runs work in two processes, numbered 0 and 1, and gives the numbers of those in which it answered True.
/// They start together, and wait a moment for each other before their first file is copied: by then both
/// have made their checks, unless one keeps the other out.
inline QList<int> atOnce(const std::function<bool(int)>& work) {
    struct Arrivals {
        std::atomic<int> atStart, atFile;
    };
    auto* const arrivals = static_cast<Arrivals*>(
        mmap(nullptr, sizeof(Arrivals), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    const auto meet = [](std::atomic<int>& arrived, int patience) {
        ++arrived;
        for (const QDeadlineTimer end(patience); arrived < 2 && !end.hasExpired();) QThread::usleep(200);
    };
    CloseAllConnections();
    CloseTesser();
    database::releaseFiles();
    pid_t children[2];
    for (const int number : {0, 1}) {
        if ((children[number] = fork()) != 0) continue;
        OpenDatabases();
        bool met = false;
        const auto taking = files::onTaking([&](const QString&, files::Taking how) {
            if (how == files::Taking::Read && !std::exchange(met, true)) meet(arrivals->atFile, 500);
        });
        meet(arrivals->atStart, 60'000);
        _exit(work(number) ? 0 : 1);
    }
    QList<int> succeeded;
    for (const int number : {0, 1}) {
        int status = 0;
        waitpid(children[number], &status, 0);
        EXPECT_TRUE(WIFEXITED(status)) << status;
        if (status == 0) succeeded += number;
    }
    munmap(arrivals, sizeof(Arrivals));
    OpenDatabases();
    return succeeded;
}
