#include "docfiles/numbers.h"

#include <gtest/gtest.h>

#include "config/state.h"
#include "docfiles/applications.h"
#include "foundation/paths.h"
#include "platform/files/lines.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

TEST(Numbers, GoOnByKind) {
    TestDataSet data;
    glb_ServerSettings.TransPrefix = "TR ";
    data.databases.connection("CRVDB").execute("DELETE FROM [COUNTERTBL]");
    EXPECT_THROW((void)GetNumber("DNO"), Failure);  // never the same number twice, so none without a counter
    data.databases.connection("CRVDB").execute("INSERT INTO [COUNTERTBL] ([DNOCOUNT]) VALUES (41)");
    EXPECT_EQ(GetNumber("DNO"), "D42");
    EXPECT_EQ(GetNumber("DNO"), "D43");
    EXPECT_EQ(GetNumber("TRANSID"), "TR1");
    EXPECT_EQ(GetNumber("INTRANS"), "1");
    EXPECT_THROW((void)GetNumber("dno"), Failure);
    EXPECT_EQ(files::readLines(data.set.centralPath + "\\ErrorLog.txt").size(), 2);
    glb_ServerSettings = {};
}

TEST(Numbers, NameFilesAfterTheirDocuments) {
    const struct {
        QString shortNumber, number, sheet, revision, name;
    } cases[] = {{"", "ABC/100-B", "2", " B ", "ABC-100_02_B"},
                 {"", "A+B-C", "1", "C", "A-B_01_C"},
                 {"X.1", "ABC-B", "K1", "B", "X-1_K1_B"},
                 {"", "", QString(QChar(0)), "", "_01_"},
                 {"", "ABC-100-B", "", "B", "ABC-100__B"},
                 {"", "DWG-0001", "1", "A", "DWG-0001_01_A"},
                 {"", "A-12", "12", "", "A-12_12_"},
                 {"", "A-12-B", "1.1", "B", "A-12_1-1_B"},  // and not as sheet 1, or 1.2
                 {"A:*", "", "..\\", "\"/", "A--_..-_--"}};
    for (const auto& [shortNumber, number, sheet, revision, name] : cases)
        EXPECT_EQ(MakeRealFileName(shortNumber, number, sheet, revision), name);
}

TEST(Numbers, RefuseExactlyTheFileNamesThatAreTaken) {
    TestDataSet data;
    ScriptedPerson person;
    data.databases.connection("CRVDB").execute(
        "UPDATE [NEWMAIN] SET [DRGNO] = 'A+B_01_10' WHERE [DWGNO] = 'BR-300-A'");
    EXPECT_EQ(GetNewFileNo("", "A+B-1", "1", "1"), "A+B_01_1");
    EXPECT_EQ(GetNewFileNo("ignored", "AB", "1", "B"), "AB_01_B");
    EXPECT_EQ(GetNewFileNo("", "DWG-0001", "1", "A"), "DWG-0001_01_A");
    EXPECT_TRUE(person.messages.isEmpty());
    EXPECT_EQ(GetNewFileNo("", "a+b/10", "1", "10"), "");
    EXPECT_EQ(person.messages.value(0).text,
              "The filename trying to be used already exists. It is being prevented");
}

TEST(Numbers, FindDocumentsByTheirFilesAndTheNextSheet) {
    TestDataSet data;
    auto& main = data.databases.connection("CRVDB");
    main.execute("UPDATE [NEWMAIN] SET [DRGNO] = 'D7A1' WHERE [DWGNO] = 'BR-300-A'");
    main.execute("UPDATE [NEWMAIN] SET [DRGNO] = '8B1' WHERE [DWGNO] = 'BR-200-B'");
    main.execute(
        "UPDATE [NEWMAIN] SET [DRGNO] = 'D9A1', [SHEETNO] = '90' WHERE [DWGNO] = 'BR-100-B' AND [SHEETNO] = "
        "'02'");
    main.execute("UPDATE [NEWMAIN] SET [DRGNO] = ? WHERE [DWGNO] = 'BR-100-B' AND [SHEETNO] = '01'",
                 {QString::fromUtf8("Br\u00FCcke_01_B")});
    const QString apart = QString::fromUtf8("Gela\u0308nder_01_A");  // as an earlier version registered it
    main.execute("UPDATE [NEWMAIN] SET [DRGNO] = ? WHERE [DWGNO] = 'SC-100-A'", {apart});
    main.execute("UPDATE [NEWMAIN] SET [DRGNO] = 'Kapı Hauptstraße_01_A' WHERE [DWGNO] = 'BR-200-A'");
    const auto sentAs = [](const QString& file) { return SplitPathUpper(file).file; };  // by e-mail
    const std::pair<QString, QString> cases[] = {{"C:\\x.y\\D7A1.DWG", "BR-300-A"},
                                                 {sentAs("Kapı Hauptstraße_01_A.DWG"), "BR-200-A"},
                                                 {QString::fromUtf8("Bru\u0308cke_01_B.DWG"), "BR-100-B"},
                                                 {sentAs("Brücke_01_B.DWG"), "BR-100-B"},
                                                 {apart + ".DWG", "SC-100-A"},
                                                 {"D8B1.DWG.BAK", "BR-200-B"},
                                                 {"D9A1.DWG", ""},
                                                 {"P-100", "BR-100-B"}};
    for (const auto& [file, number] : cases)
        EXPECT_EQ(FindDocByFileName(file).value_or(DocOfFile()).document.DWGNO, number) << file.toStdString();
    glb_ServerSettings.distlistsheet = "02";
    EXPECT_EQ(GetNextSheetNo(" BR-100-B ", "B"), "03") << "after its draft and the place of a report";
    glb_ServerSettings.distlistsheet.clear();
    EXPECT_EQ(GetNextSheetNo("NEW", "A"), "01");
    main.execute("UPDATE [NEWMAIN] SET [SHEETNO] = '1e9' WHERE [DWGNO] = 'BR-100-B' AND [SHEETNO] = '90'");
    EXPECT_EQ(GetNextSheetNo("BR-100-B", "B"), "02") << "whatever a sender calls his sheets";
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
