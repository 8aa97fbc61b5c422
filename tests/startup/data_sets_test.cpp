#include "startup/data_sets.h"

#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "foundation/schema_upkeep.h"
#include "foundation/state.h"
#include "platform/database/data_file.h"
#include "platform/files/files.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

class DataSets : public testing::Test {
protected:
    DataSets() {
        glb_strDbKind = "ADOACCESS";
        setDatabaseFile(LogicalDb::Desktop, "C:\\DESKTOP2000.MDB");
        database::createFile("C:\\DESKTOP2000.MDB");
    }
    ~DataSets() override {
        CloseAllConnections();
        glb_strDbKind.clear();
        EXPECT_TRUE(person.messages.isEmpty());
    }

    static void add(const QString& name, const QString& data, const QString& kind,
                    const QString& product = {}) {
        desktopDb().execute(
            "INSERT INTO [DATASET2K] ([NAME], [CENTRALPATH], [DATAPATH], [DATABASE], [PRODUCTTYPE]) "
            "VALUES (?, 'C:\\CENTRAL', ?, ?, ?)",
            {name, data, kind, product});
    }

    TestDrives drives;
    ScriptedPerson person;
};

TEST_F(DataSets, AreListedAndFound) {
    EXPECT_TRUE(LoadDataSetList().isEmpty());
    EXPECT_TRUE(DoesTableExist("DESKTOP", "DATASET2K"));
    add("Office", "C:\\DATA", "ADO-ACCESS", "X");
    add("Archive", "C:\\OLD", "ADO-SQL");
    EXPECT_EQ(LoadDataSetList(), QStringList({"Archive", "Office"}));
    EXPECT_EQ(LoadDataSetList("OFFICE"), QStringList("Archive"));

    EXPECT_EQ(FindDataSet("c:\\central", "C:\\data", "ADOACCESS"), "Office");
    EXPECT_EQ(FindDataSet("C:\\CENTRAL", "C:\\DATA", "ADOACCESS", "Y"), "");
    EXPECT_EQ(FindDataSet("C:\\CENTRAL", "C:\\OLD", "ADOSQL"), "Archive");
    EXPECT_EQ(FindDataSet("C:\\CENTRAL", "C:\\OLD", "ADOACCESS"), "");
}

TEST_F(DataSets, AreReadWithTheDefaultsOfTheirKind) {
    EXPECT_EQ(LoadDataset("Office").error, "Data Set Office does not exist");
    AddDataSetTable();
    add("Office", " C:\\DATA ", "ADO-ACCESS");
    add("Server", "C:\\DATA", "ADO-SQL");
    desktopDb().execute("UPDATE [DATASET2K] SET [WILDCARD] = '42' WHERE [NAME] = 'Server'");

    const auto dialect = [](const DataSetRecord& set) {
        return QStringList({set.DATAPATH, set.wildcard, set.numWildcard, set.DATEFORMAT, set.error});
    };
    EXPECT_EQ(dialect(LoadDataset("office")), QStringList({"C:\\DATA", "%", "#", "DD/MM/YYYY", ""}));
    EXPECT_EQ(dialect(LoadDataset("Server")), QStringList({"C:\\DATA", "*", "'", "MM/DD/YYYY", ""}));
    EXPECT_EQ(LoadLocalDataset().DATAPATH, "");
    add("My local files", "C:\\OWN", "ADO-ACCESS");
    EXPECT_EQ(LoadLocalDataset().DATAPATH, "C:\\OWN");
}

TEST_F(DataSets, AnOlderTableGetsTheMissingColumns) {
    AddDataSetTable();
    for (const QString column : {"WILDCARD", "DATEFORMAT"})
        desktopDb().catalogue().dropColumn("DATASET2K", column);
    add("Office", "C:\\DATA", "ADO-ACCESS");
    EXPECT_EQ(LoadDataset("Office").DATEFORMAT, "DD/MM/YYYY");
    EXPECT_EQ(desktopDb().catalogue().column("DATASET2K", "DATEFORMAT")->width, 10);
}

TEST_F(DataSets, AnothersDatabasesOpenOnConnectionsOfTheirOwn) {
    files::createFolder("C:\\PORTABLE");
    database::createFile("C:\\PORTABLE\\ARCHDB.MDB");
    DataSetRecord set;
    set.DATABASE = "ADO-ACCESS";
    set.DATAPATH = "C:\\PORTABLE";
    EXPECT_EQ(OpenConnection(set, LogicalDb::Main), nullptr);
    const auto archive = OpenConnection(set, LogicalDb::Archive);
    ASSERT_TRUE(archive && archive->isOpen());
    EXPECT_NE(archive.get(), &connectionTo(LogicalDb::Archive));
    archive->close();
    glb_strDbKind = "ADOSQL";  // this data set's kind says nothing about the other's
    EXPECT_EQ(OpenRWDBTable("NEWMAIN", "ARCH", *archive), "NEWMAIN");
    EXPECT_TRUE(archive->isOpen());
    glb_strDbKind = "ADOACCESS";
}
