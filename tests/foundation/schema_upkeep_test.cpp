#include "foundation/schema_upkeep.h"

#include <gtest/gtest.h>

#include "foundation/connections.h"
#include "foundation/state.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

using database::Type;

class SchemaUpkeep : public testing::Test {
protected:
    SchemaUpkeep() {
        glb_strDbKind = "ADOACCESS";
        glb_strCentralPath = "C:\\CENTRAL";
        files::createFolder(glb_strCentralPath);
        for (const LogicalDb which : {LogicalDb::Archive, LogicalDb::Desktop}) {
            setDatabaseFile(which, "C:\\" + databaseFileName(which));
            database::createFile(databaseFile(which));
        }
    }
    ~SchemaUpkeep() override {
        CloseAllConnections();
        glb_strDbKind.clear();
        glb_strCentralPath.clear();
    }
    static database::Connection& archive() { return openedConnectionTo(LogicalDb::Archive); }

    TestDrives drives;
    ScriptedPerson person;
};

TEST_F(SchemaUpkeep, WhatIsMissingIsAddedOnce) {
    const database::Column column{"FAO", Type::Text, 30};
    EXPECT_FALSE(fnDoesFieldExist("ARCH", "TRANSTBL", column, false));
    EXPECT_FALSE(DoesTableExist("ARCH", "TRANSTBL"));
    EXPECT_FALSE(fnDoesFieldExist("archdb", "TRANSTBL", column, true));
    EXPECT_TRUE(fnDoesFieldExist("ARCH", "TransTbl", {"fao"}, false));
    EXPECT_FALSE(connectionTo(LogicalDb::Archive).isOpen());

    EXPECT_FALSE(DoesTableExist("DESKTOP", "DATASET2K", true));
    EXPECT_TRUE(DoesTableExist("DESKTOPDB", "DATASET2K"));
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(SchemaUpkeep, ATextColumnGetsAnotherWidthAndKeepsItsTexts) {
    fnDoesFieldExist("ARCH", "T", {"A", Type::Text, 5}, true);
    archive().execute("INSERT INTO [T] ([A]) VALUES (?)", {"12345"});
    const auto width = [] { return archive().catalogue().column("T", "A")->width; };

    EXPECT_TRUE(fnDoesFieldExist("ARCH", "T", {"A", Type::Text, 60}, false));
    EXPECT_EQ(width(), 5);
    EXPECT_TRUE(fnDoesFieldExist("ARCH", "T", {"A", Type::Text, 60}, true));
    EXPECT_EQ(width(), 60);

    // Nothing is cut: the width stays and the log says so.
    EXPECT_TRUE(fnDoesFieldExist("ARCH", "T", {"A", Type::Text, 3}, true));
    EXPECT_EQ(width(), 60);
    EXPECT_EQ(archive().value("SELECT [A] FROM [T]"), "12345");
    const QStringList log = files::readLines("C:\\CENTRAL\\ErrorLog.txt");
    ASSERT_EQ(log.size(), 1);
    EXPECT_TRUE(log[0].contains("','fnRedefineFieldSize','Resizing ARCH-T-A','"));
}

TEST_F(SchemaUpkeep, ColumnsAreRenamedAndCopied) {
    archive().catalogue().createTable("T", {{"A", Type::Text, 5}, {"B", Type::Text, 5}});
    EXPECT_FALSE(fnCopyColumn("ARCH", "T", "A", "B"));
    archive().execute("INSERT INTO [T] ([A]) VALUES ('x')");
    EXPECT_TRUE(fnCopyColumn("ARCH", "T", "A", "B"));
    fnRenameField("ARCH", "T", "B", "C");
    EXPECT_EQ(archive().value("SELECT [C] FROM [T]"), "x");
    fnRenameField("ARCH", "T", "MISSING", "D");
    fnSetFieldProperty("ARCH", "T", "C", false);
    EXPECT_FALSE(archive().catalogue().column("T", "C")->nullable);
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(SchemaUpkeep, AFailureToAddIsReported) {
    setDatabaseFile(LogicalDb::Archive, "C:\\NOWHERE\\ARCHDB.MDB");
    EXPECT_FALSE(fnDoesFieldExist("ARCH", "T", {"A", Type::Text, 5}, true));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.contains("C:\\NOWHERE\\ARCHDB.MDB"));
}
