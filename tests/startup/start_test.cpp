#include "startup/start.h"

#include <gtest/gtest.h>

#include <QDir>

#include "foundation/report.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/programs/single_copy.h"
#include "startup/log_on.h"
#include "startup/run_value.h"
#include "startup/workstation.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

/// A person at the log-on window who takes the given ends one after the other.
class FakeWindow : public LogOnWindow {
public:
    End ask(const QString& user, const QString& password) override {
        asked += glb_strDataPath + " " + user + "/" + password;
        if (!moveTo.isEmpty() && moveToDataSet(std::exchange(moveTo, {}))) return End::OtherDataSet;
        return logOnWith("Engineer", "engineer") ? End::LoggedOn : End::Left;
    }
    void close() override { ++closed; }
    QString moveTo;
    QStringList asked;
    int closed = 0;
};

class FakeDesktop : public Desktop {
public:
    void show(const QString& reference) override {
        shown += reference;
        userFile = ReadCurrentUserFile();
    }
    [[nodiscard]] bool isOpen() const override { return false; }
    QStringList shown;
    QString userFile;
};

class StartTest : public testing::Test {
protected:
    ~StartTest() override {
        glb_strSwitch.clear();
        glb_strUserName.clear();
        glb_blnCmdLineStart = false;
    }
    void start(const QString& line = {}) { Main({.logOn = window, .desktop = &desktop}, line); }

    TestDataSet data;
    ScriptedPerson person;
    FakeWindow window;
    FakeDesktop desktop;
};

}  // namespace

TEST_F(StartTest, RunsTheDesktopAndRemembersWhoWorkedHere) {
    start();
    EXPECT_EQ(desktop.shown, QStringList(""));
    EXPECT_EQ(desktop.userFile, "ENGINEER");
    EXPECT_TRUE(glb_blnSecEditDoc && glb_ServerSettings.DocumentSecurity && !glb_FieldDefs.isEmpty());
    EXPECT_EQ(ReadCurrentUserFile(), "");
    EXPECT_EQ(lastUser(), "ENGINEER");
    EXPECT_EQ(glb_strDataSetName, data.set.name);
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(StartTest, RunsAnUpdateOnlyIfAnAdministratorHasPutItThere) {
    const QString update = data.set.centralPath + "\\VMUPDATE.EXE", trace = data.set.centralPath + "\\RAN";
    files::write(update, "#!/bin/sh\ntouch '" + files::native(trace).toUtf8() + "'\n");
    const bool byAdministrator = QFileInfo(files::native(update)).ownerId() == 0;
    constexpr QFile::Permissions own = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    for (const auto& [permissions, runs] :
         {std::pair(own | QFile::WriteOther, false), {own, byAdministrator}}) {
        QFile::setPermissions(files::native(update), permissions);
        person.messages.clear();
        start();
        EXPECT_EQ(files::exists(trace), runs);
        EXPECT_EQ(person.messages.isEmpty(), runs);
        CloseAllConnections();
    }
    // Another program isn't started in its place, whatever it is called.
    files::remove(trace);
    files::copy(update, data.set.centralPath + "\\VMUPDATE");
    QFile::setPermissions(files::native(data.set.centralPath + "\\VMUPDATE"), own);
    QFile::setPermissions(files::native(update), QFile::ReadOwner);
    start();
    EXPECT_FALSE(files::exists(trace));
}

TEST_F(StartTest, AnotherDataSetBeginsAnew) {
    const DataSet other = DataSet::in("C:\\Other", "Other");
    createFolders(other);
    Databases otherDatabases(other);
    otherDatabases.create();
    otherDatabases.insert(
        "CRVDB", {"NAMESTBL", {"Name", "UserType", "Password"}, {{"Engineer", "VMUSER", "engineer"}}});
    offerDataSet(data.databases, other);
    window.moveTo = "Other";
    start();
    EXPECT_EQ(window.asked, QStringList({data.set.dataPath + " /", other.dataPath + " /"}));
    EXPECT_EQ(window.closed, 2);  // the second time because the desktop is there
    EXPECT_EQ(glb_strDataSetName, "Other");
    EXPECT_EQ(desktop.shown.size(), 1);
}

TEST_F(StartTest, GoesBackFromADataSetThatCannotBeOpened) {
    const DataSet other = DataSet::in("C:\\Other", "Other");
    createFolders(other);
    Databases(other).create();
    offerDataSet(data.databases, other);
    files::remove(other.dataPath + "\\ARCHDB.MDB");
    window.moveTo = "Other";
    EXPECT_THROW(start(), EndProgram);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("Main ARCHDB Database Missing"));
    CloseAllConnections();
    start();
    EXPECT_EQ(glb_strDataSetName, data.set.name);
}

TEST_F(StartTest, ASecondCopyIsRefusedUnlessItHasASwitch) {
    const programs::SingleCopy running(data.set.localPath, [] { return answerToOtherCopies("READER"); });
    EXPECT_THROW(start(), EndProgram);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "A previous version is already running");
    EXPECT_EQ(person.messages[0].icon, ask::Icon::Critical);
    EXPECT_TRUE(window.asked.isEmpty());

    start("/open");  // no switch in this letter case: logs on, and does nothing
    EXPECT_EQ(glb_strUserName, "READER");
    EXPECT_TRUE(window.asked.isEmpty() && desktop.shown.isEmpty());
    EXPECT_EQ(ReadCurrentUserFile(), "READER");

    start("/OPEN [SELECT_BC_ID=12/345][USERNAME=SMITH][PASSWORD=x y]");
    EXPECT_EQ(window.asked, QStringList(data.set.dataPath + " SMITH/x y"));
    EXPECT_EQ(desktop.shown, QStringList("12/345"));
    EXPECT_TRUE(glb_blnCmdLineStart);
    EXPECT_EQ(person.messages.size(), 1);
}

TEST_F(StartTest, LeavesWhatIsEditedAtAnotherComputerAlone) {
    // Where homes lie on a server, both have the same local folder.
    QFile lock(files::native(data.set.localPath) + "/.~running.lock");
    ASSERT_TRUE(lock.open(QFile::WriteOnly));
    lock.write("1\nvlmarkdesk\nPC-7\n\n\n");
    lock.close();
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    EXPECT_THROW(start(), EndProgram);
    EXPECT_TRUE(window.asked.isEmpty() && lock.exists());
    start();
    EXPECT_EQ(desktop.shown.size(), 1);
    EXPECT_FALSE(lock.exists());
    ASSERT_EQ(person.messages.size(), 2);
    EXPECT_TRUE(person.messages[0].text.contains("PC-7"));
    start();
    EXPECT_EQ(person.messages.size(), 2);
}

TEST_F(StartTest, TakesOverNoLogOnFromAnotherDataSet) {
    const auto store = [&](const QVariant& id) {
        data.databases.connection("CRVDB").execute("UPDATE [SERVERSETTINGS] SET [DataSetId] = ?", {id});
    };
    // A link leads to the data set, and can be turned to a copy of it.
    const QString link = files::native(data.set.dataPath), own = link + " of the office", copy = link + " 2";
    const auto turnTo = [&](const QString& folder) {
        QFile::remove(link);
        ASSERT_TRUE(QFile::link(folder, link));
    };
    store("one");
    ASSERT_TRUE(QDir().rename(link, own) && QDir().mkdir(copy) &&
                QFile::copy(own + "/CRVDB.MDB", copy + "/CRVDB.MDB"));
    const struct {
        QString place, id;  // of the data set that the running copy has opened
        const char* user;
    } cases[] = {
        {copy, "one", "ENGINEER"}, {own, "two", "ENGINEER"}, {own, "", "ENGINEER"}, {own, "one", "MANAGER"}};
    for (const auto& [place, id, user] : cases) {
        turnTo(own);
        store(id);
        turnTo(place);
        noteDataSet();
        turnTo(own);
        const programs::SingleCopy running(data.set.localPath,
                                           [answer = answerToOtherCopies("MANAGER")] { return answer; });
        store("one");
        start("/open");
        EXPECT_EQ(glb_strUserName, user) << place.toStdString();
    }
    EXPECT_EQ(window.asked.size(), 3);
}

TEST_F(StartTest, TheNameInForceIsTheRowsAndItsProfileMustBeWhole) {
    ASSERT_TRUE(logOnWith(" reader ", "reader"));
    EXPECT_EQ(glb_strUserName, "READER");
    // A group could have held a restriction.
    data.databases.connection("CRVDB").execute("DROP TABLE [GROUPTABLE]");
    start();
    EXPECT_TRUE(desktop.shown.isEmpty());
    ASSERT_FALSE(person.messages.isEmpty());
    EXPECT_EQ(person.messages.last().text, "Vellumark is stopping because no valid user name was found");
}

TEST_F(StartTest, KeepsAServersPasswordFromOtherAccounts) {
    const auto othersRead = [](const QString& path) {
        return QFile::permissions(files::native(path)).testAnyFlags(QFile::ReadGroup | QFile::ReadOther);
    };
    const QString desktopFile = databaseFile(LogicalDb::Desktop);
    for (const QString& file : {providerFile(), desktopFile})
        QFile::setPermissions(files::native(file), QFile::ReadOwner | QFile::WriteOwner | QFile::ReadOther);
    OpenDatabases();
    EXPECT_TRUE(othersRead(desktopFile)) << "accounts may share what holds no password";

    ASSERT_TRUE(fnSaveProvider("Driver=X;Pwd=secret", "%", "_", "AUTO"));
    EXPECT_FALSE(othersRead(providerFile()));
    desktopDb().execute("UPDATE [DATASET2K] SET [PROVIDER] = 'DSN=X; Password =secret'");
    OpenDatabases();
    for (const char* end : {"", "-wal"}) EXPECT_FALSE(othersRead(desktopFile + end)) << end;
    glb_strProvider.clear();
}

TEST_F(StartTest, ReadsGroupsWithoutShowingAPassword) {
    EXPECT_EQ(GetRunValue("[A=1][B=2]", "B"), "2");
    EXPECT_EQ(GetRunValue("[A=1]", "a"), "");
    EXPECT_TRUE(person.messages.isEmpty());
    EXPECT_EQ(GetRunValue("[A=1][PASSWORD=secret", "PASSWORD"), "");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("Error Finding Runvalue [A=1]"));
    EXPECT_FALSE(person.messages[0].text.contains("secret"));
}

TEST_F(StartTest, ReadsHowFarTheViewerRefinesPictures) {
    const auto setting = [&](const QStringList& lines) {
        files::writeLines(data.set.localPath + "\\VIEWSETTINGS.INI", lines);
        return ReadImageRefineSetting();
    };
    EXPECT_EQ(ReadImageRefineSetting(), "");
    EXPECT_EQ(setting({"* [IMAGEREFINE] 9", "[IMAGEREFINE] 2", " [IMAGEREFINE]=31 "}), "31");
    EXPECT_EQ(setting({"[IMAGEREFINE] 2", "[IMAGEREFINE]"}), "");
}
