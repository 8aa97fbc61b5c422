#include "startup/visible_projects.h"

#include <gtest/gtest.h>

#include "config/applications.h"
#include "config/customers.h"
#include "config/settings.h"
#include "foundation/db_access.h"
#include "foundation/user.h"
#include "register/trustees.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class PickLists : public testing::Test {
protected:
    static void change(const QString& table, const QString& statement) {
        const BorrowedTable rows(table, "MAIN");
        rows->execute(statement);
    }

    const TestDataSet data;
    const ScriptedPerson person;
};

}  // namespace

TEST_F(PickLists, OfferWhatIsInUseAndMayBeSeen) {
    EXPECT_EQ(LoadProjectList(Entries::All), QStringList({"BRIDGE", "SCHOOL"}));
    EXPECT_EQ(LoadProjectList(Entries::Enabled), QStringList("BRIDGE"));
    SetProjectTrustee("READER", "P", "BRIDGE", {true});
    EXPECT_EQ(LoadProjectList(Entries::All).size(), 2) << "project security is off";
    glb_ServerSettings.ProjectSecurity = true;
    EXPECT_EQ(LoadProjectList(Entries::All), QStringList("SCHOOL"));

    change("REGISTERS",
           "INSERT INTO [REGISTERS] ([Register],[Enabled],[Locked],[Users]) VALUES ('CIVIL',-1,-1,'READER; "
           "MANAGER'), ('OFFICE',-1,-1,'READER'), ('OLD',0,0,'')");
    EXPECT_EQ(LoadRegisterList(Entries::Enabled), QStringList({"CIVIL", "GENERAL"}));
    EXPECT_EQ(LoadRegisterList(Entries::All), QStringList({"CIVIL", "GENERAL", "OLD"}));

    EXPECT_EQ(LoadBaseDocList(Entries::Enabled, ".txt"), QStringList("A4 Note"));
    EXPECT_EQ(LoadBaseDocList(Entries::Enabled).size(), 4);
    EXPECT_EQ(LoadIssueList(IssueLevels::Issue),
              QStringList({"RELEASED_FOR_CHANGE", "READY_FOR_REISSUE", "ISSUED"}));
    EXPECT_EQ(LoadIssueList(IssueLevels::NonIssue).first(), "REGISTERED");
    EXPECT_EQ(LoadIssueList(IssueLevels::All).size(), 10);
    EXPECT_EQ(LoadUserList("VMUSER"), QStringList({"ENGINEER", "MANAGER", "READER"}));
    EXPECT_EQ(LoadUserList("ALL").size(), 5);
    EXPECT_EQ(LoadDrgTypeList(Entries::Enabled).first(), "Detail");
    EXPECT_EQ(LoadCustomerList(Entries::Enabled), QStringList("TOWN"));
    EXPECT_EQ(ReadCustomer("town")->FullName, "Town Council");
    EXPECT_FALSE(ReadCustomer("CITY"));
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(PickLists, OfferTheOptionsOfTheSitesOwnFields) {
    LoadDataFields();
    change("OPTION1", "UPDATE [OPTION1] SET [Enabled] = 0 WHERE [CODE] = '20'");
    EXPECT_EQ(LoadFieldOptionList("VMUSER1", Entries::All).mid(0, 2),
              QStringList({"Architecture", "Structure"}));
    EXPECT_EQ(LoadFieldOptionList("vmuser1", Entries::Enabled).mid(0, 2),
              QStringList({"Architecture", "Services"}));
    EXPECT_TRUE(LoadFieldOptionList("TITLE", Entries::All).isEmpty());
    EXPECT_TRUE(person.messages.isEmpty());

    change("OPTION1", "DROP TABLE [OPTION1]");
    EXPECT_TRUE(LoadFieldOptionList("VMUSER1", Entries::All).isEmpty());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("Error Loading Options of Discipline "));
}

TEST_F(PickLists, KnowTheApplicationsOfThisWorkstation) {
    EXPECT_EQ(LoadAppList("EDIT"),
              QStringList({"DRAWING", "DXF", "NOTE", "PDF", "PHOTO", "PICTURE", "SCAN"}));
    EXPECT_TRUE(LoadAppList("VIEW").isEmpty());
    desktopDb().execute(
        "INSERT INTO [AppsTable] ([APPNAME],[TYPE],[EXT],[BackColour]) VALUES "
        "('VIEWER','VIEW','.PDF',0), ('CAD','VIEW','.DWG',255)");
    EXPECT_EQ(LoadAppExtList("BOTH"), QStringList({".DWG", ".DXF", ".JPEG", ".JPG", ".PDF", ".PNG", ".SVG",
                                                   ".TIF", ".TIFF", ".TXT"}));
    EXPECT_EQ(GetAppExt("cad"), ".DWG");
    EXPECT_EQ(GetAppExt("NONE"), std::nullopt);
    EXPECT_EQ(GetAppCompressType("PDF"), "INTERNAL");
    EXPECT_EQ(GetAppBackColour("", ".dwg"), QColor(255, 0, 0));
    EXPECT_EQ(GetAppBackColour("VIEWER", ".DWG"), QColor(Qt::white));
    EXPECT_TRUE(BuildAppFileFilter().startsWith("CAD(*.DWG)|*.DWG|DRAWING(*.SVG)|*.SVG|"));

    desktopDb().execute("INSERT INTO [UTILITY] ([NAME],[Compression]) VALUES ('ZIP',-1), ('PLOT',0)");
    EXPECT_EQ(LoadUtilityList(), QStringList({"INTERNAL", "PLOT", "ZIP"}));
    EXPECT_EQ(LoadCompressUtilityList(), QStringList({"INTERNAL", "ZIP"}));
}
