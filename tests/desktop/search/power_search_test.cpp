#include "desktop/search/power_search.h"

#include <gtest/gtest.h>

#include <QFile>

#include "foundation/user.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/state.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class PowerSearch : public testing::Test {
protected:
    ~PowerSearch() override {
        glb_IntCurrentDesktop = 0;
        glb_strDeskKind.clear();
    }

    /// A program that writes down what it was started with.
    static void install() {
        const QString program = files::native("C:\\Vellumark\\Program\\VMSEARCH.EXE");
        QDir().mkpath(QFileInfo(program).path());
        QFile file(program);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write("#!/bin/sh\necho \"$*\" > \"$(dirname \"$0\")/started\"\n");
        file.close();
        file.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    }
    static QStringList started() { return files::readLines("C:\\Vellumark\\Program\\started"); }
    static bool databasesWork() {
        return connectionTo(LogicalDb::Main).isOpen() && connectionTo(LogicalDb::Desktop).isOpen();
    }

    TestDataSet data;
    ScriptedPerson person;
};

}  // namespace

TEST_F(PowerSearch, IsToldTheDeskAndLeavesTheDatabasesOpen) {
    install();
    glb_IntCurrentDesktop = 1;
    EXPECT_TRUE(RunPowerSearch());
    EXPECT_EQ(started(), QStringList("/[DESK=1][USERNAME=MANAGER]"));
    EXPECT_TRUE(databasesWork());

    glb_IntCurrentDesktop = 3;
    EXPECT_FALSE(RunPowerSearch());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Please select a valid desktop tray first");

    glb_strDeskKind = "MAINT";
    EXPECT_TRUE(RunPowerSearch());
    EXPECT_EQ(started(), QStringList("/ITEM"));
}

TEST_F(PowerSearch, ThatIsNotThereIsNamed) {
    EXPECT_FALSE(RunPowerSearch());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.contains("(VMSEARCH.EXE) is not installed"));
    EXPECT_TRUE(databasesWork());
}
