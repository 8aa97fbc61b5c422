#include "register/read.h"

#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

TEST(Registers, FindADocumentWhereverItLies) {
    const TestDataSet data;
    EXPECT_EQ(FindDocInRegisters("br-100-b", "01")->DBSOURCE, "MAIN");
    EXPECT_EQ(FindDocInRegisters("BR-100-A", "01")->DBSOURCE, "ARCH");
    EXPECT_EQ(FindDocInRegisters("OLD-1", "01")->DBSOURCE, "SCAN");
    EXPECT_FALSE(FindDocInRegisters("OLD-1", "02"));
    EXPECT_EQ(FindDocRegister("BR-100-A", "01"), "ARCH");

    EXPECT_EQ(GetMainDocByPartNo("P-100"), (DocKey{"BR-100-B", "01", "MAIN"}));
    EXPECT_EQ(FindDocByPartNo("P-999").DWGNO, "");
    const auto document = ReadRdb("BR-100-B", "01", "MAIN");
    EXPECT_EQ(FindDocByFileDesc(document->FILEDESC, false).DWGNO, "BR-100-B");
    EXPECT_EQ(FindDocByFileDesc(document->FILEDESC, true).DWGNO, "");
    EXPECT_EQ(document->DWGFILE, document->FILEDESC + ".PDF");
    EXPECT_TRUE(CheckDocExists("BR-100-B", " 01 "));
    EXPECT_FALSE(CheckDocExists("BR-100-B", ""));
    EXPECT_EQ(fnGetProjectPath(" BRIDGE "), "C:\\Vellumark\\Central\\Projects\\Bridge");
    EXPECT_FALSE(fnGetProjectPath("NONE"));
    {
        const BorrowedTable projects("PROJECTBL");
        projects->execute("UPDATE [PROJECTBL] SET [PATH] = NULL");
    }
    EXPECT_EQ(fnGetProjectPath("BRIDGE"), "") << "the project is there";
    BorrowedTable("PROJECTBL")->execute("UPDATE [PROJECTBL] SET [PATH] = 'Projects\\Bridge'");
    EXPECT_EQ(fnGetProjectPath("BRIDGE"), "") << "that would lie elsewhere for each program";

    // In a file these are two numbers.
    const BorrowedTable documents("NEWMAIN");
    documents->execute("UPDATE [NEWMAIN] SET [DWGNO] = 'Süd 1' WHERE [DWGNO] = 'BR-100-B'");
    documents->execute("UPDATE [NEWMAIN] SET [DWGNO] = 'SÜD 1' WHERE [DWGNO] = 'BR-300-A'");
    const auto both = findDocuments({{"SÜD 1", "01", "MAIN"}, {"Süd 1", "01", "MAIN"}});
    EXPECT_EQ(both[0].value().DWGNO + both[1].value().DWGNO, "SÜD 1Süd 1");
}

TEST(Registers, NameWhatTheyHold) {
    const TestDataSet data;
    EXPECT_EQ(errLoadExistNewMainValues("REVDESCRIPTION", "MAIN"), QStringList({"A", "B"}));
    EXPECT_EQ(
        errLoadExistNewMainValues("DRGTYPE", "MAIN", "[PROJECT] = ? AND [SHEETNO] = ?", {"BRIDGE", "01"}),
        QStringList({"Detail", "Minutes", "Plan"}));

    DocRecord document;
    document.DWGNO = "....";
    EXPECT_EQ(GetDocKey(document).DWGNO, "") << "none is selected";
    EXPECT_EQ(GetDocKey(*ReadRdb("OLD-1", "01", "SCAN")), (DocKey{"OLD-1", "01", "SCAN"}));
}

TEST(Registers, TheLatestRevisionHasTheSameStem) {
    const TestDataSet data;
    const auto latest = FindLatestRevisionDoc("BR-200-A", "01", "A");
    ASSERT_TRUE(latest);
    EXPECT_EQ(latest->document, (DocKey{"BR-200-B", "01", "MAIN"}));
    EXPECT_EQ(latest->legend, "B");
    EXPECT_EQ(FindLatestRevisionDoc("BR-200-A", "01", "")->document.DWGNO, "BR-200-A");
    EXPECT_FALSE(FindLatestRevisionDoc("BR-777-A", "01", "A"));
    EXPECT_FALSE(FindLatestRevisionDoc("B_-200-A", "01", "A")) << "a sign of the number is no wildcard";

    const BorrowedTable documents("NEWMAIN");
    documents->execute(
        "UPDATE [NEWMAIN] SET [DWGNO] = 'BR-200-C4', [REVDESCRIPTION] = 'C4' WHERE [DWGNO] = 'BR-200-B'");
    documents->execute("UPDATE [NEWMAIN] SET [DWGNO] = 'BR-200-EXTRA' WHERE [DWGNO] = 'BR-200-A'");
    EXPECT_EQ(FindLatestRevisionDoc("BR-200-D", "01", "D")->document.DWGNO, "BR-200-C4");
    for (const auto& [before, legend] : {std::pair("EXTRA", "9"), {"C4", "10"}})
        documents->execute(QString("UPDATE [NEWMAIN] SET [DWGNO] = 'BR-200-%1', [REVDESCRIPTION] = '%1' "
                                   "WHERE [DWGNO] = 'BR-200-%2'")
                               .arg(legend, before));
    EXPECT_EQ(FindLatestRevisionDoc("BR-200-11", "01", "11")->document.DWGNO, "BR-200-10");
    documents->execute("UPDATE [NEWMAIN] SET [REVDESCRIPTION] = 'P1' WHERE [DWGNO] = 'BR-200-10'");
    EXPECT_EQ(FindLatestRevisionDoc("BR-200-11", "01", "11")->document.DWGNO, "BR-200-9")
        << "that is revision P1 of another drawing, whose number doesn't tell it";
}

TEST(Registers, ARegisterThatCannotBeReadIsNotAnEmptyOne) {
    const TestDataSet data;
    const ScriptedPerson person;
    {
        const BorrowedTable table("NEWMAIN", "SCAN");
        table->execute("DROP TABLE [NEWMAIN]");
    }
    EXPECT_THROW((void)findDocument("OLD-1", "01", "SCAN"), Failure);
    EXPECT_FALSE(ReadRdb("OLD-1", "01", "SCAN"));
    EXPECT_TRUE(person.messages.last().text.startsWith("ReadRdb:"));
}
