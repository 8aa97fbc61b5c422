#include "platform/programs/single_copy.h"

#include <gtest/gtest.h>
#include <QFile>
#include <QProcess>

#include "platform/wait/wait.h"
#include "support/printing.h"
#include "support/test_drives.h"

using namespace std::chrono_literals;
using programs::SingleCopy;

TEST(SingleCopy, IsFoundAndAnswersUntilAnotherTakesOver) {
    const TestDrives drives;
    const auto answers = [](const char* text) { return [text] { return QString(text); }; };
    auto first = std::make_unique<SingleCopy>("C:\\Local", answers("SMITH"));
    EXPECT_FALSE(first->anotherRuns());
    EXPECT_FALSE(SingleCopy("C:\\Elsewhere", answers("")).anotherRuns());

    SingleCopy second("c:\\local", answers("JONES"));
    EXPECT_TRUE(second.anotherRuns());
    EXPECT_EQ(second.answerOfOther(), "SMITH");

    first.reset();
    EXPECT_EQ(waits::until([&] { return !second.anotherRuns(); }, 5s), waits::End::Done);
    EXPECT_EQ(SingleCopy("C:\\Local", answers("")).answerOfOther(), "JONES");
}

TEST(SingleCopy, BelievesNoOtherProgram) {
    const TestDrives drives;
    const auto silent = [] { return QString(); };
    QString socket;
    {
        const SingleCopy first("C:\\Local", silent);
        socket = first.socketName();
    }
    QProcess impostor;
    impostor.start("python3",
                   {"-c",
                    "import socket,sys\ns=socket.socket(socket.AF_UNIX);s.bind(sys.argv[1]);s.listen()\n"
                    "print(flush=True);c,_=s.accept();c.send(b'MANAGER\\n');c.recv(1)",
                    socket});
    ASSERT_TRUE(impostor.waitForReadyRead());
    {
        const SingleCopy second("C:\\Local", silent);
        EXPECT_TRUE(second.anotherRuns());
        EXPECT_EQ(second.answerOfOther(), "");
    }
    impostor.waitForFinished();
    QFile::remove(socket);
}
