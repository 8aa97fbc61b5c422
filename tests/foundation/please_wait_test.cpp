#include "foundation/please_wait.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QTimer>

#include "foundation/state.h"
#include "platform/programs/program.h"
#include "support/long_program.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

struct RecordingWindow : PleaseWait {
    Provided<PleaseWait> here{*this};
    void show(const QString& message, const QString& animation) override {
        seen += message.section("\r\n", 0, 0) + "|" + animation;
    }
    void progress(int value, int maximum) override { seen += QString("%1/%2").arg(value).arg(maximum); }
    void close() override { seen += "closed"; }
    QStringList seen;
};

}  // namespace

TEST(PleaseWait, ShowsMessagesWithTheirAnimation) {
    Displaymes("Nobody is there");
    RecordingWindow window;
    ChangeWaitMessage("Nobody is waiting");
    glb_strCentralPath = "C:\\CENTRAL ";
    Displaymes("One", "COPY");
    Displaymes("Two", "copy");
    Displaymes("Three", "WAIT");
    ChangeWaitMessage("Four");
    ShowWaitProgress(3, 10);
    Displaymes({});
    EXPECT_EQ(window.seen, QStringList({"One|C:\\CENTRAL\\MOVIES\\FILECOPY.AVI", "Two|", "Three|", "Four|",
                                        "3/10", "closed"}));
    glb_strCentralPath.clear();
}

TEST(PleaseWait, AProgramIsWaitedForUntilItEndsOrThePersonStops) {
    RecordingWindow window;
    ScriptedPerson person;
    glb_strWaitTitle = "Vellumark Self Updates";
    EXPECT_TRUE(RunProgramAndWait({"true", {}}));
    EXPECT_EQ(window.seen, QStringList({"Vellumark is monitoring the Vellumark Self Updates|", "closed"}));

    QElapsedTimer since;
    since.start();
    QTimer::singleShot(50, [] { programs::stopWaiting(); });
    EXPECT_TRUE(RunProgramAndWait(longProgram()));
    EXPECT_LT(since.elapsed(), 10'000);
    // Stopping that wait leaves the next one alone.
    since.start();
    EXPECT_TRUE(RunProgramAndWait({"sleep", {"0.3"}}));
    EXPECT_GE(since.elapsed(), 300);

    EXPECT_FALSE(RunProgramAndWait({"C:\\NOWHERE\\VMUPDATE.EXE", {}}));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("RunProgramAndWait:"));
    EXPECT_EQ(window.seen.last(), "closed");
    glb_strWaitTitle.clear();
}

TEST(PleaseWait, TheWindowOfAWaitComesBackAfterAWaitInsideIt) {
    RecordingWindow window;
    QTimer::singleShot(0, [] {
        glb_strWaitTitle = "helper";
        EXPECT_TRUE(RunProgramAndWait({"true", {}}));
        programs::stopWaiting();
    });
    glb_strWaitTitle = "editor";
    EXPECT_TRUE(RunProgramAndWait(longProgram()));
    const QString monitoring = "Vellumark is monitoring the ";
    EXPECT_EQ(window.seen, QStringList({monitoring + "editor|", monitoring + "helper|",
                                        monitoring + "editor|", "closed"}));
    glb_strWaitTitle.clear();
}

TEST(PleaseWait, TheViewerIsWaitedForButNotForEver) {
    QElapsedTimer since;
    since.start();
    QTimer::singleShot(50, [] { glb_intViewStatus = 1; });
    WaitForViewStatus(30);
    EXPECT_LT(since.elapsed(), 15'000);
    glb_intViewStatus = 0;
    WaitForViewStatus(0);
    EXPECT_LT(since.elapsed(), 15'000);
}
