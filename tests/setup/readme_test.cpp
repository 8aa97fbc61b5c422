#include <gtest/gtest.h>

#include <QProcess>

#include "foundation/db_access.h"
#include "platform/files/files.h"
#include "setup/run_newdataset.h"
#include "startup/databases.h"
#include "startup/log_on.h"
#include "startup/state.h"
#include "startup/user_profile.h"
#include "startup/workstation.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

namespace {

QString root() {
    return QCoreApplication::applicationDirPath() + "/../../..";
}

/// The commands that the README gives for an office, in their order. What it shows of a settings file is
/// none.
QString commands() {
    QFile readme(root() + "/README.md");
    EXPECT_TRUE(readme.open(QFile::ReadOnly));
    QString commands, block;
    bool office = false;
    for (const QString& line : QString::fromUtf8(readme.readAll()).split('\n')) {
        if (line.startsWith("## ")) office = line == "## Setting up an office" || line == "## Over the years";
        if (office && line.startsWith("    ")) {
            block += line.mid(4) + '\n';
            continue;
        }
        if (!block.startsWith('[')) commands += block;
        block.clear();
    }
    return commands;
}

}  // namespace

TEST(Readme, ItsCommandsSetUpAnOfficeInWhichPeopleCanLogOn) {
    const TestDrives drives;
    const QString share = drives.folder() + "/share";
    ASSERT_TRUE(QDir().mkpath(share));
    QProcess shell;
    shell.setWorkingDirectory(root());
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("HOME", drives.folder());
    shell.setProcessEnvironment(environment);
    // Passwords are typed, and the desktop isn't started.
    shell.start("bash", {"-euc",
                         "n=build/desktop/setup/newdataset/newdataset\n"
                         "build/desktop/setup/newdataset/newdataset() { command $n \"$@\" <<<secret; }\n"
                         "build/desktop/vlmarkdesk() { :; }\n" +
                             commands().replace("/srv/office", share)});
    ASSERT_TRUE(shell.waitForFinished(100'000));
    ASSERT_EQ(shell.exitCode(), 0) << shell.readAllStandardError().constData();
    EXPECT_TRUE(files::exists(files::system(share + "/Office/Central/PLINTH.DAT")));
    EXPECT_EQ(QDir(drives.folder() + "/backup").entryList(QDir::Dirs | QDir::NoDotAndDotDot).size(), 1);

    qputenv("VELLUMARK_DRIVES", QFile::encodeName(drives.folder() + "/drives"));
    ScriptedPerson person;
    ReadWorkstationConfig();
    EXPECT_EQ(glb_strCentralPath, "S:\\Office\\Central");
    EXPECT_FALSE(logOnWith("ANN", "wrong"));
    for (const char* name : {"MANAGER", "ANN"}) {
        EXPECT_TRUE(logOnWith(name, "secret")) << name;
        EXPECT_TRUE(LoadUserProfile(name)) << name;
    }
    CloseAllConnections();
    CloseTesser();
}
