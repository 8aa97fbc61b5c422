#include "foundation/file_helpers.h"

#include <gtest/gtest.h>

#include "foundation/logs.h"
#include "foundation/machine.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

class FileHelpers : public testing::Test {
protected:
    TestDrives drives;
    ScriptedPerson person;
};

TEST_F(FileHelpers, SayWhyAFileIsNotThere) {
    files::write("C:\\EMPTY.TXT", "");
    QString message = "old";
    EXPECT_TRUE(fnFileExists("C:\\empty.txt", &message));
    EXPECT_FALSE(fnFileExists("C:\\NO\\FILE.TXT", &message));
    EXPECT_EQ(message, "");
    const QString impossible = QString("C:\\A") + QChar(0);
    EXPECT_FALSE(fnFileExists(impossible, &message));
    EXPECT_EQ(message, "Unable to access file:" + impossible);
}

TEST_F(FileHelpers, DeleteOnlyWhatMayGo) {
    files::write("C:\\A.TXT", "1");
    files::setReadOnly("C:\\A.TXT", true);
    files::createFolder("C:\\FOLDER");
    EXPECT_FALSE(fnDeleteFile("C:\\A.TXT"));
    EXPECT_FALSE(fnDeleteFile("C:\\FOLDER"));
    EXPECT_FALSE(fnDeleteFile("C:\\MISSING.TXT"));
    files::setReadOnly("C:\\A.TXT", false);
    EXPECT_TRUE(fnDeleteFile("C:\\A.TXT"));
    EXPECT_FALSE(files::exists("C:\\A.TXT"));
}

TEST_F(FileHelpers, CopyOnlyAsFarAsAsked) {
    files::write("C:\\A.TXT", "new");
    EXPECT_FALSE(subFileCopy("C:\\A.TXT", "C:\\P\\Q\\B.TXT", false, true));
    EXPECT_FALSE(subFileCopy("C:\\MISSING.TXT", "C:\\P\\Q\\B.TXT", true, true));
    EXPECT_FALSE(files::folderExists("C:\\P"));
    EXPECT_TRUE(subFileCopy("C:\\A.TXT", "C:\\P\\Q\\B.TXT", true, true));

    files::write("C:\\P\\Q\\B.TXT", "old");
    EXPECT_TRUE(subFileCopy("C:\\A.TXT", "C:\\P\\Q\\B.TXT", true, false));
    EXPECT_EQ(files::read("C:\\P\\Q\\B.TXT"), "old");

    // A target that can't be replaced is no copy; the person may free it and try again.
    person.answers = {ask::Answer::Retry, ask::Answer::Cancel};
    EXPECT_FALSE(subFileCopy("C:\\A.TXT", "\\proc\\version", true, true));
    ASSERT_EQ(person.messages.size(), 2);
    EXPECT_EQ(person.messages[0].title, "Unable to copy file");
    EXPECT_EQ(person.messages[0].buttons, ask::Buttons::RetryCancel);
    EXPECT_TRUE(person.messages[0].text.startsWith("The file is in use\r\nClose application then"));
}

TEST_F(FileHelpers, ReportAPathThatCannotBeMade) {
    EXPECT_TRUE(CreateFolderPath("C:\\A\\B\\FILE.TXT"));
    EXPECT_TRUE(files::folderExists("C:\\A\\B"));
    EXPECT_FALSE(files::folderExists("C:\\A\\B\\FILE.TXT"));
    EXPECT_FALSE(CreateFolderPath("Q:\\A\\"));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("Unable create path Q:\\A\\\r\n"));
}

TEST_F(FileHelpers, ReadAListOfThreeValues) {
    files::writeLines("C:\\MAP.INI", {"A, 1 ,x", ",2,y", "", "\"B,C\",3", "D"});
    const auto entries = LoadMapFile("C:\\MAP.INI");
    ASSERT_EQ(entries.size(), 3);
    EXPECT_EQ(entries[0].MapExtra, "x");
    EXPECT_EQ(FindMapValue("A", entries), "1");
    EXPECT_EQ(FindMapValue("B,C", entries), "3");
    EXPECT_EQ(FindMapValue("a", entries), "");
    EXPECT_TRUE(LoadMapFile("C:\\MISSING.INI").isEmpty());
    files::writeLines("C:\\ENDLESS.INI", QStringList(2000, "A,1"));
    EXPECT_LT(LoadMapFile("C:\\ENDLESS.INI").size(), 2000);
}

TEST_F(FileHelpers, TheErrorLogKeepsALineAnEntry) {
    clocks::hold(QDateTime({2024, 6, 20}, {9, 5, 7}));
    for (const QString folder : {"", "  ", "c:"}) {
        glb_strCentralPath = folder;
        WriteErrorLog("Nowhere", "text");
    }
    EXPECT_FALSE(files::exists("C:\\ErrorLog.txt"));

    glb_strCentralPath = "C:\\CENTRAL ";
    WriteErrorLog("NoFolder", "text");
    files::createFolder("C:\\CENTRAL");
    WriteErrorLog("SaveIt", Failure("It's\r\nbroken", 70), "while saving");
    WriteErrorLog("SaveIt", "done");
    const QString begin = "'20/06/24 09:05:07','" + fnComputerName() + "','SaveIt',";
    EXPECT_EQ(
        files::readLines("C:\\CENTRAL\\ErrorLog.txt"),
        QStringList({begin + "'while saving','70','It's broken'", begin + "'done','0','Not an error'"}));

    WriteSQLLog("SQLSearchByADO", "SELECT 1", "MAIN");
    EXPECT_EQ(files::readLines("C:\\CENTRAL\\SQL-Log.txt"), QStringList({"SQLSearchByADO,MAIN,SELECT 1"}));
    glb_strCentralPath.clear();
    clocks::hold({});
}

TEST_F(FileHelpers, AFailedStepIsReportedAndTheNextOneRuns) {
    EXPECT_FALSE(attempt(
        "ShowIt:", [] { throw Failure("no window", 1); }, ask::Icon::Exclamation));
    EXPECT_TRUE(attempt("ShowIt:", [] {}));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "ShowIt:no window");
    EXPECT_THROW(attempt("ShowIt:", [] { throw EndProgram(); }), EndProgram);
}
