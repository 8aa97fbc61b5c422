#include "register/remote.h"

#include <gtest/gtest.h>

#include "register/read.h"
#include "register/save.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

/// Two data sets, the second of them empty.
class RemoteRegisters : public testing::Test {
protected:
    RemoteRegisters() {
        createFolders(m_set);
        m_databases.create();
    }

    [[nodiscard]] database::Connection& main() { return m_databases.connection("CRVDB"); }

    const TestDataSet data;
    const ScriptedPerson person;

private:
    const DataSet m_set = DataSet::in("C:\\Portable", "Portable");
    Databases m_databases{m_set};
};

}  // namespace

TEST_F(RemoteRegisters, TakeDocumentsAndGiveThemBack) {
    database::Connection& portable = main();
    DocRecord document = *ReadRdb("BR-100-B", "01", "MAIN");
    document.LOCATION = remoteLocation + "S1";
    ASSERT_TRUE(fnRW_WriteToMain(document, SaveMode::Old, portable));
    document.TITLE = "Deck, changed on site";
    ASSERT_TRUE(fnRW_WriteToMain(document, SaveMode::New, portable));
    EXPECT_EQ(fnRW_ReadRdb("BR-100-B", "01", "", portable)->TITLE, document.TITLE);
    EXPECT_EQ(ReadRdb("BR-100-B", "01", "MAIN")->TITLE, "Deck, plan");

    DocRecord second = *ReadRdb("BR-100-B", "02", "MAIN");
    second.LOCATION = remoteLocation + "S10";
    ASSERT_TRUE(fnRW_WriteToMain(second, SaveMode::New, portable));
    EXPECT_EQ(fnRW_LoadRemoteSessions(portable), QStringList({"S1", "S10"}));
    EXPECT_EQ(fnRW_LoadRemoteSessionDocs("S1", portable), (QList<DocKey>{{"BR-100-B", "01", "MAIN"}}));

    EXPECT_TRUE(fnRW_WriteToMain(document, SaveMode::Delete, portable, {"BR-100-B", "01", "ARCH"}));
    EXPECT_TRUE(fnRW_ReadRdb("BR-100-B", "01", "MAIN", portable)) << "archives are left alone";
    EXPECT_TRUE(fnRW_WriteToMain(document, SaveMode::Delete, portable));
    EXPECT_FALSE(fnRW_ReadRdb("BR-100-B", "01", "MAIN", portable));
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(RemoteRegisters, TakeProjectsAndFolders) {
    database::Connection& portable = main();
    EXPECT_FALSE(fnRW_GetProjectPath("BRIDGE", portable));
    EXPECT_TRUE(fnRW_CopyProjectInfo("BRIDGE", "C:\\Portable\\Projects\\BRIDGE", portable));
    EXPECT_FALSE(fnRW_CopyProjectInfo("NONE", "C:\\X", portable));
    EXPECT_EQ(fnRW_GetProjectPath(" bridge", portable), "C:\\Portable\\Projects\\BRIDGE");

    const DocKey folder{"BR-100-B", "01", ""};
    (void)fnRW_Createfold(folder, "", portable);
    (void)fnRW_Createfold(folder, "", portable);
    fnRW_Addtofold(folder, {"BR-200-B", "01", ""}, portable);
    fnRW_Addtofold(folder, {"BR-200-B", "01", "ARCH"}, portable);
    EXPECT_EQ(ReturnRWFolderSubEntries(folder, portable), (QList<DocKey>{{"BR-200-B", "01", "MAIN"}}));
    EXPECT_TRUE(fnRW_LoadRedlineExts(portable).isEmpty());
    EXPECT_TRUE(person.messages.isEmpty());
}
