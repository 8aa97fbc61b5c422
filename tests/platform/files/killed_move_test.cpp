#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>

#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "support/test_drives.h"

namespace {
int renamesLeft = -1;
}

/// Takes the place of the system's own: files change their names here, and a process may die before any one
/// of these steps.
extern "C" int rename(const char* from, const char* to) noexcept {
    if (renamesLeft-- == 0) raise(SIGKILL);
    return renameat(AT_FDCWD, from, AT_FDCWD, to);
}

namespace {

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
        // The next attempt ends what this one began.
        files::moveSet("C:\\X", "P:\\Y");
        EXPECT_EQ(files::set("P:\\Y").size(), extensions.size());
        EXPECT_EQ(files::set("C:\\X").size(), 0);
    }
    EXPECT_EQ(n, 2 * extensions.size() + 1) << "each member arrives by one rename and leaves by another";
}
