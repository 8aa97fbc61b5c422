#include "docfiles/numbers.h"

#include <gtest/gtest.h>

#include "config/state.h"
#include "docfiles/applications.h"
#include "platform/files/lines.h"
#include "support/data_set.h"
#include "support/printing.h"

TEST(Numbers, GoOnByKind) {
    TestDataSet data;
    glb_ServerSettings.TransPrefix = "TR ";
    data.databases.connection("CRVDB").execute("DELETE FROM [COUNTERTBL]");
    EXPECT_EQ(GetNumber("DNO"), "");  // never the same number twice, so none without a counter
    data.databases.connection("CRVDB").execute("INSERT INTO [COUNTERTBL] ([DNOCOUNT]) VALUES (41)");
    EXPECT_EQ(GetNumber("DNO"), "D42");
    EXPECT_EQ(GetNumber("DNO"), "D43");
    EXPECT_EQ(GetNumber("TRANSID"), "TR1");
    EXPECT_EQ(GetNumber("INTRANS"), "1");
    EXPECT_EQ(GetNumber("dno"), "");
    EXPECT_EQ(files::readLines(data.set.centralPath + "\\ErrorLog.txt").size(), 2);
    glb_ServerSettings = {};
}

TEST(Numbers, NameFilesAfterTheirDocuments) {
    const struct {
        QString shortNumber, number, sheet, revision, name;
    } cases[] = {{"", "ABC/100-B", "2", " B ", "ABC-100_02_B"}, {"", "A+B-C", "1", "C", "A-B_01_C"},
                 {"X.1", "ABC-B", "K1", "B", "X-1_K1_B"},       {"", "", QString(QChar(0)), "", "_01_"},
                 {"", "ABC-100-B", "", "B", "ABC-100__B"},      {"", "A-12", "12", "", "A-12_12_"}};
    for (const auto& [shortNumber, number, sheet, revision, name] : cases)
        EXPECT_EQ(MakeRealFileName(shortNumber, number, sheet, revision), name);
}

TEST(Applications, AreFoundByExtension) {
    const TestDataSet data;
    desktopDb().execute(
        "INSERT INTO [AppsTable] ([APPNAME],[TYPE],[EXT]) VALUES ('LOOK','VIEW','.SVG'), "
        "('SHOW','VIEW','.X')");
    EXPECT_EQ(GetAppNameForExt(".svg"), "DRAWING");
    EXPECT_EQ(GetAppNameForExt(".X"), "SHOW");
    EXPECT_EQ(GetAppNameForExt(".Y"), "");
}
