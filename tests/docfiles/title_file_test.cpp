#include "docfiles/title_file.h"

#include <gtest/gtest.h>

#include "docfiles/local_files.h"
#include "platform/values/values.h"
#include "register/history.h"
#include "support/edit_sessions.h"
#include "support/printing.h"

TEST(TitleFile, OtherProgramsFindEveryByteWhereTheyExpectIt) {
    const TestDataSet data;
    for (const char* name :
         {"TITLE", "DWGNO", "ISSUE", "REVDESCRIPTION", "NAMES", "ISSDATE", "PARTNO", "NOTES"})
        glb_FieldDefs.append({.FieldName = name});
    DocRecord document = minutes();
    document.TITLE = "Café: plan";
    document.ISSUE = "ARCHIVED";
    document.ISSDATE = values::unsetDate();
    document.NOTES = "one\ntwo";
    document.DRAWNBY = "MANA\nGER";  // a laptop's data set may hold anything
    ASSERT_TRUE(
        AddHistoryItem(GetDocKey(document), {"02", "03", "05/01/2020", "LEE, EVA", "wider, longer", {}}));
    const auto lines = [](QByteArray text) { return text.replace('|', "\r\n"); };

    CreateWorkingFiles(document);
    QByteArray expected =
        "Vellumark Title File|TITLE1|.|TITLE2|Caf\xE9 plan|TITLE3|.|TITLE|Caf\xE9 plan|"
        "DWGNO|BR-300-A|DWGNO1|BR-300-A|DWGNO2|BR-300-A|SHORTDWG|BR-300-|"
        "ISSUE|ARCHIVED|BANNER|SUPERSEDED|ISSUEDESC|" +
        GetIssueLabel("ARCHIVED").toLatin1() +
        "|REVD|A|REV|A|DRAWNBY|MANA GER|NAMES|MANA GER|ISSDATE|Not-Issued|PARTNO|.|NOTES|one two|";
    for (const char* suffix : {"1", "-CURRENT"})
        expected +=
            QByteArray("REVFROM#|02|REVTO#|03|REVDATE#|05-01-2020|REVBY#|LEE, EVA|REVNOTE#|wider longer|")
                .replace('#', suffix);
    for (int number = 2; number <= 14; ++number)
        expected += QByteArray("REVFROM#|.|REVTO#|.|REVDATE#|.|REVBY#|.|REVNOTE#|.|")
                        .replace('#', QByteArray::number(number));
    EXPECT_EQ(files::read(localFile("FOLIANT.DAT")).toStdString(), lines(expected).toStdString());
    EXPECT_EQ(files::read(localFile("FOLIANT.DHF")), "3,LEE EVA,05-01-2020,wider, longer\r\n");
    database::Connection link(database::Kind::File);
    link.open(localFile("FOLIANT.MDB"));
    EXPECT_EQ(link.value("SELECT [ISSUEDATE] FROM [Titles] WHERE [TITLE] = ?", {document.TITLE}),
              "01-01-1900");

    WriteTitleFile(document, TitleForm::Plain, "C:\\X.V_I");
    EXPECT_EQ(
        files::read("C:\\X.V_I").toStdString(),
        lines(
            "Vellumark Title File|TITLE|Caf\xE9: plan|DWGNO|BR-300-A|ISSUE|ARCHIVED|REVD|A|DRAWNBY|MANA GER|"
            "ISSDATE|01-01-1900|PARTNO||NOTES|one two|")
            .toStdString());
}

TEST(TitleFile, NamesTheDocumentsOwnRevisionAsTheCurrentOne) {
    const TestDataSet data;
    DocRecord document = minutes();
    document.REVDESCRIPTION = "11";
    for (const char* legend : {"9", "10", "11", "12"})
        ASSERT_TRUE(AddHistoryItem(GetDocKey(document), {.Revto = legend}));
    WriteTitleFile(document, TitleForm::Cad, "C:\\Title.DAT");
    EXPECT_TRUE(files::read("C:\\Title.DAT").contains("REVTO-CURRENT\r\n11\r\n"));
}
