#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/database/connection.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "support/test_drives.h"

using namespace database;

namespace {

const QString path = "C:\\CRVDB.MDB";

void add(Connection& db, int number) {
    db.execute("INSERT INTO [NUMBERS] VALUES (?)", {number});
}

/// Another program, begun before this one opens any file. Each time it is told to, it opens the file, stores
/// a number and closes the file again.
class OtherProgram {
public:
    OtherProgram() {
        int tell[2], answer[2];
        EXPECT_EQ(pipe(tell) + pipe(answer), 0);
        m_process = fork();
        if (m_process == 0) {
            close(tell[1]);
            for (int number = 0; read(tell[0], &number, sizeof number) == sizeof number;) {
                {
                    Connection db(Kind::File);
                    db.open(path);
                    add(db, number);
                }
                releaseFiles();
                if (write(answer[1], "x", 1) != 1) break;
            }
            _exit(0);
        }
        close(tell[0]);
        close(answer[1]);
        m_tell = tell[1];
        m_answer = answer[0];
    }
    ~OtherProgram() {
        close(m_tell);
        close(m_answer);
        waitpid(m_process, nullptr, 0);
    }
    OtherProgram(const OtherProgram&) = delete;
    OtherProgram& operator=(const OtherProgram&) = delete;

    void store(int number) const {
        char done = 0;
        EXPECT_EQ(write(m_tell, &number, sizeof number), ssize_t(sizeof number));
        EXPECT_EQ(read(m_answer, &done, 1), 1);
    }

private:
    pid_t m_process = -1;
    int m_tell = -1, m_answer = -1;
};

}  // namespace

// The last program to close a file clears its journal away. It must not take itself for the last one because
// this one has closed the same file, or read it, while another connection went on with it.
TEST(TwoPrograms, KeepWhatEachOfThemStores) {
    const struct {
        const char* name;
        std::function<void()> use;
    } cases[] = {
        {"nothing", [] {}},
        {"a second connection",
         [] {
             Connection second(Kind::File);
             second.open(path);
         }},
        {"a copy", [] { files::copy(path, "C:\\COPY.MDB"); }},
    };
    for (const auto& [name, use] : cases) {
        SCOPED_TRACE(name);
        const TestDrives drives;
        createFile(path);
        {
            Connection db(Kind::File);
            db.open(path);
            db.execute("CREATE TABLE [NUMBERS] ([N] LONG)");
        }
        releaseFiles();
        const OtherProgram other;
        {
            Connection db(Kind::File);
            db.open(path);
            add(db, 1);
            use();
            other.store(2);
            add(db, 3);
            other.store(4);
            add(db, 5);
        }
        releaseFiles();
        Connection db(Kind::File);
        db.open(path);
        EXPECT_EQ(db.value("SELECT COUNT(*) FROM [NUMBERS]").toInt(), 5);
        EXPECT_EQ(db.value("PRAGMA integrity_check"), "ok");
    }
}
