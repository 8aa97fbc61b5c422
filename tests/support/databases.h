#pragma once

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/database/connection.h"
#include "platform/database/data_file.h"
#include "support/database_server.h"
#include "support/printing.h"
#include "support/test_drives.h"

/// A fresh database of each kind, open. Tests on it hold for every kind:
///     TEST_P(EachKind, DoesThis) { db.execute(...); }
class EachKind : public testing::TestWithParam<database::Kind> {
    friend class OtherProcess;

protected:
    EachKind() { db.open(source()); }

    /// What another connection to the same database is opened with.
    [[nodiscard]] QString source() {
        if (GetParam() == database::Kind::Server) {
            if (!m_server) m_server.emplace();
            return m_server->source();
        }
        const QString path = "C:\\TEST.MDB";
        if (!m_made) database::createFile(path);
        m_made = true;
        return path;
    }

private:
    TestDrives m_drives;
    bool m_made = false;
    std::optional<ServerDatabase> m_server;

protected:
    database::Connection db{GetParam()};
};

/// Work on the same database in a process of its own. The test's connection is closed first: open files
/// don't go through the birth of a process.
class OtherProcess {
public:
    /// The work gets an open connection, and a place to write whole numbers to.
    template <typename Test, typename Work>
    OtherProcess(Test& test, Work&& work) {
        const QString source = test.source();
        test.db.close();
        database::releaseFiles();
        if (pipe(m_ends) != 0) throw std::runtime_error("no pipe");
        m_process = fork();
        if (m_process != 0) {
            close(m_ends[1]);
            return;
        }
        int result = 1;
        try {
            database::Connection mine(test.GetParam());
            mine.open(source);
            work(mine, m_ends[1]);
            result = 0;
        } catch (const std::exception& error) {
            std::fprintf(stderr, "in the other process: %s\n", error.what());
        }
        _exit(result);
    }
    ~OtherProcess() {
        if (m_process > 0) kill();
        close(m_ends[0]);
    }
    OtherProcess(const OtherProcess&) = delete;
    OtherProcess& operator=(const OtherProcess&) = delete;

    /// The next number that it wrote; -1 when it has ended.
    [[nodiscard]] int next() {
        int number = -1;
        return read(m_ends[0], &number, sizeof number) == sizeof number ? number : -1;
    }
    /// Waits for its end: 0 when all went well.
    [[nodiscard]] int end() {
        int status = -1;
        waitpid(m_process, &status, 0);
        m_process = -1;
        return status;
    }
    void kill() {
        ::kill(m_process, SIGKILL);
        (void)end();
    }

private:
    int m_ends[2] = {-1, -1};
    pid_t m_process = -1;
};

/// For INSTANTIATE_TEST_SUITE_P: every kind, none left out.
inline const auto everyKind = testing::Values(database::Kind::File, database::Kind::Server);
inline std::string kindName(const testing::TestParamInfo<database::Kind>& kind) {
    return kind.param == database::Kind::File ? "File" : "Server";
}
