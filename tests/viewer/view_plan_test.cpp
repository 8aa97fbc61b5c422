#include "viewer/view_plan.h"

#include <gtest/gtest.h>

#include "platform/files/files.h"
#include "register/read.h"
#include "register/trustees.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class ViewPlanTest : public testing::Test {
protected:
    ViewPlanTest() { glb_blnSecViewDoc = true; }
    ~ViewPlanTest() override { glb_blnSecViewDoc = false; }

    static DocRecord deck() { return *ReadRdb("BR-100-B", "01", "MAIN"); }
    /// Why nothing is shown; empty when something is.
    static QString reason(const ViewPlan& plan) {
        return plan.path.isEmpty() ? plan.title + ": " + plan.reason : "";
    }

    TestDataSet data;
    ScriptedPerson person;
};

}  // namespace

TEST_F(ViewPlanTest, AsksForBothRights) {
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {.Exist = true, .Edit = true});
    glb_ServerSettings.DocumentSecurity = true;
    glb_strUserName = "ENGINEER";
    EXPECT_EQ(reason(planView(deck())),
              "Insufficient\r\nRights: You do not have the rights to view BR-100-B Sht. 01");
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {.Exist = true, .View = true});
    EXPECT_FALSE(reason(planView(deck())).startsWith("Insufficient"));
    glb_blnSecViewDoc = false;
    EXPECT_TRUE(reason(planView(deck())).startsWith("Insufficient"));
    EXPECT_EQ(reason(planView("C:\\X.PDF", ".PDF")),
              "Insufficient\r\nRights: You don't have the right to view documents.");
}

TEST_F(ViewPlanTest, SaysWhyThereIsNothingToSee) {
    const QString missing = data.set.centralPath + "\\MISSING.PDF",
                  model = data.set.centralPath + "\\MODEL.ASM",
                  package = data.set.centralPath + "\\PLANS.ZIP";
    files::write(model, QByteArray("\x01\x02\x00\x03", 4));
    files::write(package, "PK\3\4" + QByteArray(26, '\0') + "PLAN.PDF%PDF-1.4");
    EXPECT_TRUE(reason(planView(package, {})).startsWith("File Unavailable: ZIP files can't be shown here."));
    EXPECT_EQ(reason(planView({}, {})), "File Unavailable: The document has no file.");
    EXPECT_EQ(reason(planView(missing, {})), "File Unavailable: There is no file " + missing);
    EXPECT_EQ(reason(planView(model, {})),
              "File Unavailable: ASM files can't be shown here. No program for them is set up on this "
              "workstation.");
    desktopDb().execute("INSERT INTO [AppsTable] ([APPNAME],[TYPE],[EXT]) VALUES ('MODELLER','EDIT','.ASM')");
    EXPECT_EQ(reason(planView(model, ".asm")),
              "File Unavailable: ASM files can't be shown here.\r\nThey open in MODELLER.");
    files::write(data.set.centralPath + "\\MODEL.PDF", "%PDF-1.4");
    EXPECT_EQ(planView(model, {}).path, data.set.centralPath + "\\MODEL.PDF");
    const QString note = "ASM files can't be shown here. This is the .PDF beside it";
    for (const auto& [seconds, age] : {std::pair(1, "."), std::pair(60, ", which is older.")}) {
        QFile drawing(files::native(model));
        ASSERT_TRUE(
            drawing.open(QFile::Append) &&
            drawing.setFileTime(files::modified(data.set.centralPath + "\\MODEL.PDF").addSecs(seconds),
                                QFile::FileModificationTime));
        drawing.close();
        EXPECT_EQ(planView(model, {}).note, note + age);
    }
}
