#include "startup/log_on.h"

#include <gtest/gtest.h>

#include "config/state.h"
#include "foundation/machine.h"
#include "foundation/report.h"
#include "platform/files/lines.h"
#include "startup/workstation.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class FakeWindow : public LogOnWindow {
public:
    End ask(const QString& user, const QString& password) override {
        asked += user + "/" + password;
        return answer;
    }
    void close() override {}
    End answer = End::LoggedOn;
    QStringList asked;
};

class LogOnTest : public testing::Test {
protected:
    LogOnTest() { glb_strUserName.clear(); }
    ~LogOnTest() override {
        glb_strSwitch.clear();
        glb_strUserName.clear();
        glb_ServerSettings = {};
        EXPECT_TRUE(person.messages.isEmpty());
    }

    LogOn logOn(const QString& running = {}) { return LogOnUser(window, "SMITH", "secret", running); }

    TestDataSet data;
    ScriptedPerson person;
    FakeWindow window;
};

}  // namespace

TEST_F(LogOnTest, OnlyUsersWithTheirPasswordGetIn) {
    const struct {
        const char *user, *password;
        bool right;
    } cases[] = {{"ENGINEER", "Engineer", false}, {"ENGINEER", "", false},
                 {"ENGINEER", "manager", false},  {"", "", false},
                 {"NOBODY", "", false},           {"ENGINEER' OR 'A'='A", "", false},
                 {"CLIENT", "", false},    // a recipient
                 {"CHECKERS", "", false},  // a group
                 {"ENGINEER", " engineer ", true}};
    for (const auto& [user, password, right] : cases) {
        EXPECT_EQ(logOnWith(user, password), right) << user << "/" << password;
        EXPECT_EQ(glb_strUserName, right ? user : "");
    }
}

TEST_F(LogOnTest, AStartWithASwitchTakesTheUserOfTheRunningCopyAndNoOther) {
    EXPECT_EQ(logOn("ENGINEER"), LogOn::Done);
    EXPECT_EQ(window.asked, QStringList("SMITH/secret"));

    glb_strSwitch = "/OPEN";
    EXPECT_EQ(logOn("ENGINEER"), LogOn::Done);
    EXPECT_EQ(glb_strUserName, "ENGINEER");
    EXPECT_EQ(window.asked.size(), 1);

    // Without an id, nobody knows whether the copy has opened the same data set.
    noteDataSet();
    EXPECT_EQ(userOfOtherCopy(answerToOtherCopies("ENGINEER")), "ENGINEER");
    data.databases.connection("CRVDB").execute("DROP TABLE [SERVERSETTINGS]");
    noteDataSet();
    EXPECT_EQ(userOfOtherCopy(answerToOtherCopies("ENGINEER")), "");

    // The file that names the user can be written by anybody.
    WriteUserFile();
    window.answer = LogOnWindow::End::Left;
    EXPECT_THROW(logOn(), EndProgram);
    EXPECT_EQ(window.asked.size(), 2);
}

TEST_F(LogOnTest, TheAccountLogsOnWhereTheSiteWantsIt) {
    glb_ServerSettings.WindowsLogin = true;
    qputenv("USERNAME", "pretender");
    data.databases.connection("CRVDB").execute(
        "UPDATE [NAMESTBL] SET [WINDOWSLOGIN] = 'pretender' WHERE [NAME] = 'MANAGER'");
    EXPECT_EQ(logOn(), LogOn::Refused);
    EXPECT_TRUE(window.asked.isEmpty());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages.takeFirst().text,
              "Vellumark has no matching Windows(TM) user for: " + accountName() +
                  "\r\nPlease contact you system administrator to resolve this problem");

    data.databases.connection("CRVDB").execute(
        "UPDATE [NAMESTBL] SET [WINDOWSLOGIN] = ? WHERE [NAME] = 'ENGINEER'", {accountName()});
    EXPECT_EQ(logOn(), LogOn::Done);
    EXPECT_EQ(glb_strUserName, "ENGINEER");
    EXPECT_EQ(window.asked, QStringList("SMITH/"));  // no password is put into the window
    data.databases.connection("CRVDB").execute("UPDATE [NAMESTBL] SET [WINDOWSLOGIN] = ''");
    EXPECT_EQ(FindWindowsLoginUser("").name, "");
}

TEST_F(LogOnTest, MovesToAnotherDataSetOnly) {
    EXPECT_FALSE(moveToDataSet("TEST"));
    DataSet other = DataSet::in("C:\\Other", "Other");
    offerDataSet(data.databases, other);
    EXPECT_TRUE(moveToDataSet("other"));
    EXPECT_EQ(files::readLines(localCfgFile()).mid(0, 3),
              QStringList({data.set.localPath, other.centralPath, other.dataPath}));
    EXPECT_FALSE(moveToDataSet("Nowhere"));
}
