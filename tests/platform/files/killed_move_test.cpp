#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QDeadlineTimer>
#include <QRandomGenerator>

#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "support/test_drives.h"

namespace {

const QStringList extensions = {"DWG", "RDL", "000"};

QByteArray contentOf(const QString& extension) {
    return extension.toUtf8().repeated(50'000);
}

/// Moves the set to and fro in a process of its own, and kills that one: at some moment, or right after a
/// file has arrived, because the moments that matter are few.
void moveUntilKilled(const QString& arriving = {}) {
    const pid_t mover = fork();
    if (mover == 0) {
        for (;;) {
            files::moveSet("C:\\X", "P:\\Y");
            files::moveSet("P:\\Y", "C:\\X");
        }
    }
    if (arriving.isEmpty())
        usleep(useconds_t(QRandomGenerator::global()->bounded(20'000)));
    else
        for (const QDeadlineTimer end(5000); !QFile::exists(arriving) && !end.hasExpired();) continue;
    kill(mover, SIGKILL);
    int end = 0;
    waitpid(mover, &end, 0);
    ASSERT_TRUE(WIFSIGNALED(end) && WTERMSIG(end) == SIGKILL) << "the mover ended by itself";
}

}  // namespace

TEST(KilledMove, LosesNothing) {
    const TestDrives drives("P");
    for (const QString& extension : extensions) files::write("C:\\X." + extension, contentOf(extension));

    int between = 0;
    for (int i = 0; i < 50; ++i) {
        moveUntilKilled(i % 2 == 0 ? QString() : drives.folder() + "/P/Y." + extensions.first());
        for (const QString& extension : extensions) {
            int found = 0;
            for (const QString& path : {"C:\\X." + extension, "P:\\Y." + extension}) {
                if (!files::exists(path)) continue;
                ++found;
                ASSERT_EQ(files::read(path), contentOf(extension)) << qPrintable(path);
            }
            ASSERT_GT(found, 0) << qPrintable(extension);
        }
        if (!files::set("C:\\X").isEmpty() && !files::set("P:\\Y").isEmpty()) ++between;
        files::moveSet("P:\\Y", "C:\\X");
        ASSERT_EQ(files::set("C:\\X").size(), extensions.size());
    }
    EXPECT_GT(between, 0) << "no move was killed in the middle";
}
