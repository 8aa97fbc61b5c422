#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/mount.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>

#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "platform/values/failure.h"
#include "support/failing_calls.h"
#include "support/failure_of.h"
#include "support/test_drives.h"

namespace {
int renamesLeft = -1;
QByteArray unplugged;  ///< the folder of a drive that goes away then; empty when the process dies instead
}  // namespace

namespace {

/// Files change their names step by step, and a process may die, or a drive go away, before any one of these.
const bool isWatched =
    (failing::beforeRename = [] {
        if (renamesLeft-- != 0) return;
        if (unplugged.isEmpty()) raise(SIGKILL);
        renameat(AT_FDCWD, unplugged.constData(), AT_FDCWD, (unplugged + ".gone").constData());
    }) != nullptr;

const QStringList extensions = {"DWG", "RDL", "000"};

/// Moves the set in a process of its own that dies before its n-th rename; false when it came to the end.
bool moveKilledAt(int n) {
    const pid_t mover = fork();
    if (mover == 0) {
        renamesLeft = n;
        files::moveSet("C:\\X", "P:\\Y");
        _exit(0);
    }
    int end = 0;
    waitpid(mover, &end, 0);
    return WIFSIGNALED(end) && WTERMSIG(end) == SIGKILL;
}

}  // namespace

TEST(KilledMove, LosesNothing) {
    int n = 0;
    for (bool killed = true; killed; ++n) {
        const TestDrives drives("P");
        for (const QString& extension : extensions)
            files::write("C:\\X." + extension, "new " + extension.toUtf8());
        files::write("P:\\Y.DWG", "old");
        killed = moveKilledAt(n);

        for (const QString& extension : extensions) {
            const QString from = "C:\\X." + extension, to = "P:\\Y." + extension;
            const QByteArray content = "new " + extension.toUtf8();
            const bool arrived = files::exists(to) && files::read(to) == content;
            EXPECT_TRUE(arrived || files::read(from) == content) << n << qPrintable(extension);
            EXPECT_TRUE(arrived || extension != "DWG" || files::read(to) == "old") << n;
        }
        // Whoever uses the set next finds it all old or all new.
        const QStringList set = files::set("P:\\Y");
        EXPECT_EQ(set.size(), files::read("P:\\Y.DWG") == "old" ? 1 : extensions.size()) << n;
        // The next attempt ends what this one began.
        files::moveSet("C:\\X", "P:\\Y");
        EXPECT_EQ(files::set("P:\\Y").size(), extensions.size());
        EXPECT_EQ(files::set("C:\\X").size(), 0);
    }
    EXPECT_EQ(n, 2 * extensions.size() + 1) << "each member arrives by one rename and leaves by another";
}

TEST(UnpluggedMove, LeavesEveryFileWherePeopleFindIt) {
    bool failed = true;
    for (int n = 0; failed; ++n) {
        const TestDrives drives("P");
        for (const QString& extension : extensions) files::write("C:\\X." + extension, extension.toUtf8());
        unplugged = QFile::encodeName(files::native("C:"));
        renamesLeft = n;
        failed = failureOf([] { files::moveSet("C:\\X", "P:\\Y"); }) != -1;
        renamesLeft = -1;
        QDir().rmdir(unplugged);
        renameat(AT_FDCWD, (unplugged + ".gone").constData(), AT_FDCWD, unplugged.constData());
        unplugged.clear();
        for (const QString& extension : extensions)
            EXPECT_TRUE(files::exists("C:\\X." + extension) || files::exists("P:\\Y." + extension))
                << n << qPrintable(extension);
    }
}

TEST(SetTransfer, IsNoSuccessWhenItsFilesWereNotFound) {
    const TestDrives drives("P");
    EXPECT_EQ(failureOf([] { files::moveSet("P:\\Gone\\X", "C:\\Y"); }), failures::pathNotFound);
    for (const char* name : {"C:\\.X.DWG", "C:\\.X.RDL"}) files::write(name, "drawn");
    files::moveSet("C:\\.X", "P:\\Y");
    EXPECT_EQ(files::set("P:\\Y").size(), 2);
}

TEST(SetTransfer, TakesAllFilesOrNoneWhereverAShareCantBeRead) {
    for (const failing::Calls calls : {failing::Calls::Looking, failing::Calls::Reading})
        for (int call = 1;; ++call) {
            const TestDrives drives("P");
            for (const QString& extension : extensions) files::write("C:\\X." + extension, "drawn");
            failing::begin(QFile::encodeName(drives.folder()),
                           {.calls = calls, .call = call, .reason = call});
            const bool moved = failureOf([] { files::moveSet("C:\\X", "P:\\Y"); }) == -1;
            failing::end();
            const QByteArray struck = failing::struck();
            EXPECT_EQ(files::set("P:\\Y").size(), moved ? extensions.size() : 0) << struck.constData();
            EXPECT_TRUE(moved || files::set("C:\\X").size() == extensions.size()) << struck.constData();
            if (struck.isEmpty()) break;
        }
}

TEST(SetTransfer, SaysThatADiskIsFull) {
    const TestDrives drives("P");
    const QByteArray small = QFile::encodeName(files::native("P:"));
    if (::mount("tmpfs", small.constData(), "tmpfs", 0, "size=64k") != 0)
        GTEST_SKIP() << "only root can make a small disk";
    files::write("C:\\X.DWG", QByteArray(100'000, 'x'));
    EXPECT_EQ(failureOf([] { files::moveSet("C:\\X", "P:\\Y"); }), failures::diskFull);
    EXPECT_TRUE(files::exists("C:\\X.DWG"));

    QFile rest(files::native("P:\\REST"));
    ASSERT_TRUE(rest.open(QFile::WriteOnly | QFile::Unbuffered));
    while (rest.write(QByteArray(4096, 'x')) > 0) {
    }
    EXPECT_EQ(failureOf([] { const files::Lock lock("P:\\X"); }), failures::diskFull);
    rest.close();
    ::umount2(small.constData(), MNT_DETACH);
}
