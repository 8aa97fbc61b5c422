#pragma once

#include <gtest/gtest.h>
#include <signal.h>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

#include "foundation/connections.h"
#include "foundation/please_wait.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "startup/databases.h"

inline int stepsBeforeKill = 0;

/// One more place at which killedAt() may strike.
inline void stepOfWork() {
    if (--stepsBeforeKill == 0) raise(SIGKILL);
}

/// From now on the moment before each commit of a database file is a step too.
inline void stepAtCommits() {
    CloseAllConnections();
    database::releaseFiles();
    int (*const atOpening)(sqlite3*, char**, const void*) = [](sqlite3* file, char**, const void*) {
        sqlite3_commit_hook(
            file, [](void*) { return stepOfWork(), 0; }, nullptr);
        return SQLITE_OK;
    };
    sqlite3_auto_extension(reinterpret_cast<void (*)()>(atOpening));
    OpenDatabases();
}

/// Runs work in another process, which is killed at its so manyth step: before a file is taken, or a message
/// is shown. False when the work ended first.
inline bool killedAt(int step, const std::function<void()>& work) {
    CloseAllConnections();
    database::releaseFiles();
    const pid_t child = fork();
    if (child == 0) {
        struct Killer : PleaseWait {
            void show(const QString&, const QString&) override { stepOfWork(); }
            void progress(int, int) override {}
            void close() override { stepOfWork(); }
        } killer;
        stepsBeforeKill = step;
        const Provided<PleaseWait> shown(killer);
        const auto taking = files::onTaking([](const QString&, files::Taking) { stepOfWork(); });
        OpenDatabases();
        work();
        _exit(0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    OpenDatabases();
    EXPECT_TRUE(status == 0 || WTERMSIG(status) == SIGKILL) << status;
    return status != 0;
}
