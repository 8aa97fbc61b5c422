#include "config/settings.h"

#include <gtest/gtest.h>

#include <QScopedValueRollback>

#include "config/doc_value.h"
#include "config/interface_layout.h"
#include "config/site_settings.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "platform/files/lines.h"
#include "platform/report/document.h"
#include "platform/settings/installation.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

qint64 change(const QString& table, const QString& statement, const QVariantList& values = {}) {
    const BorrowedTable rows(table, "MAIN");
    return rows->execute(statement, values);
}

}  // namespace

TEST(Settings, OfTheSiteAreReadWhateverTheirColumnsAre) {
    const TestDataSet data;
    const QScopedValueRollback font(glb_strReportFont);  // other tests read what reports say
    const ScriptedPerson person;
    files::writeLines(siteSettingsFile(data.set.centralPath),
                      {"[Site]", "Company=Hollin", "ReportFont=Georgia"});
    LoadServerSettings();
    EXPECT_EQ(glb_strCompany, "Hollin");
    EXPECT_EQ(report::Document().font() + report::Document().headerFont(), "GeorgiaGeorgia");
    files::writeLines(siteSettingsFile(data.set.centralPath),
                      {"[Site]", "ReportFont=" + QString(1'000'000, 'W')});
    LoadServerSettings();
    EXPECT_LT(report::Document().font().size(), 1000) << "no report would ever be finished";
    settings::setInstalled("Company", "Hollin & Marsh");
    change("SERVERSETTINGS",
           "UPDATE [SERVERSETTINGS] SET [ApprovalRequiresChange] = 'True', [InternalDocFormat] = 'HTML'");
    {
        const BorrowedTable settings("SERVERSETTINGS", "MAIN");
        settings->catalogue().dropColumn("SERVERSETTINGS", "NamedPlots");
    }
    LoadServerSettings();
    EXPECT_TRUE(glb_ServerSettings.ProjectSecurity && glb_ServerSettings.ApprovalRequiresChange);
    EXPECT_FALSE(glb_ServerSettings.WORKFLOW);
    EXPECT_EQ(glb_ServerSettings.TransPrefix, "TR");
    EXPECT_EQ(glb_ServerSettings.ReportExt, ".HTM");
    EXPECT_EQ(glb_strPrintFile, data.set.localPath + "\\TEMP\\TEMPPRINT.HTM");
    EXPECT_EQ(glb_strCompany, "Hollin & Marsh");
    EXPECT_TRUE(person.messages.isEmpty());

    for (const char* loss : {"DELETE FROM [SERVERSETTINGS]", "DROP TABLE [SERVERSETTINGS]"}) {
        change("SERVERSETTINGS", loss);
        EXPECT_THROW(LoadServerSettings(), EndProgram) << "nobody would know what is forbidden";
        EXPECT_TRUE(person.messages.last().text.startsWith("Error Loading Server Settings "));
    }
}

TEST(Settings, OfTheUserKeepWhatTheSetUpChangedWhileTheProgramCloses) {
    const TestDataSet data;
    LoadUserSettings("READER");
    EXPECT_EQ(glb_UserDeskSettings.Truncate, 25);
    UserDeskSettings settings = glb_UserDeskSettings;
    settings.Truncate = 50;
    settings.RequiredColour = QColor(1, 2, 3);
    settings.Tray1name = "A caption that is longer than its column";
    settings.Showrefs = true;
    SaveUserSettings("READER", "USER", settings, true);

    settings.Truncate = 75;
    settings.RequiredColour = Qt::white;
    settings.Showrefs = false;
    settings.ToolKey = false;
    SaveUserSettings("READER", "USER", settings, true);
    EXPECT_EQ(
        change("USERSETTINGS", "UPDATE [USERSETTINGS] SET [RefColour] = NULL WHERE [USERNAME] = 'READER'"),
        1);

    LoadUserSettings("READER", "DEFAULT");
    EXPECT_EQ(glb_UserDeskSettings.Truncate, 25);
    LoadUserSettings("READER", "SET");
    EXPECT_EQ(glb_UserDeskSettings.Truncate, 50);
    EXPECT_EQ(glb_UserDeskSettings.RequiredColour, QColor(1, 2, 3));
    EXPECT_EQ(glb_UserDeskSettings.RefColour, QColor(255, 128, 255)) << "not set";
    EXPECT_EQ(glb_UserDeskSettings.Tray1name, "A caption that is longer than");
    EXPECT_FALSE(glb_UserDeskSettings.Showrefs || glb_UserDeskSettings.ToolKey);

    SaveUserSettings("READER", "USER", settings);
    LoadUserSettings("READER", "USER");
    EXPECT_EQ(glb_UserDeskSettings.Truncate, 75);
}

TEST(Settings, OfTheUserFillOnlyWhatHisProfileLeavesEmpty) {
    const TestDataSet data;
    glb_strDeskKind = "MAINT";
    glb_strInterface = glb_strUserType = glb_strRedlineExt = "";
    LoadUserSettings("READER");
    EXPECT_EQ(glb_strDeskKind, "MAINT");
    EXPECT_EQ(QStringList({glb_strInterface, glb_strUserType, glb_strRedlineExt}).join(' '), "DRAW USER XCM");
}

TEST(Settings, DescribeTheFieldsInTheirOrder) {
    const TestDataSet data;
    LoadDataFields();
    ASSERT_GT(glb_FieldDefs.size(), 3);
    EXPECT_EQ(glb_FieldDefs[2].FieldName, "REVDESCRIPTION");
    EXPECT_EQ(GetFieldLabel("REVD"), "Revision");
    EXPECT_EQ(GetFieldLabel("title"), "Title");
    EXPECT_EQ(GetFieldLabel("NEWER"), "NEWER");
}

TEST(Settings, LayOutADeskUpToTheFirstHeadingNone) {
    const TestDataSet data;
    const auto layout = readInterfaceLayout("draw");
    EXPECT_EQ(layout->Style, "DRAWING");
    EXPECT_EQ(documentColumns(layout).size(), 8);
    EXPECT_EQ(documentColumns(layout)[2], (LayoutColumn{"REVD", "Rev"}));

    change("INTERFACE", "UPDATE [INTERFACE] SET [Collabel9] = 'none', [Col9] = 'APP' WHERE [NAME] = 'DRAW'");
    const auto full = documentColumns(readInterfaceLayout("DRAW"));
    EXPECT_EQ(full.size(), 10);
    EXPECT_EQ(full[8], (LayoutColumn{"APP", "none"}));
    EXPECT_EQ(full[9], LayoutColumn());
    EXPECT_EQ(documentColumns(readInterfaceLayout("MISSING")), QList<LayoutColumn>(10));
}
