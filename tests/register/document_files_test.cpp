#include "register/document_files.h"

#include <gtest/gtest.h>

#include "foundation/db_access.h"
#include "platform/files/files.h"
#include "register/document_marks.h"
#include "register/read.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

TEST(DocumentFiles, AreCopiedAsFarAsAsked) {
    const TestDrives drives;
    ScriptedPerson person;
    const auto write = [](const QStringList& names, const char* content) {
        for (const QString& name : names) files::write("C:\\" + name, content);
    };
    const auto there = [] { return files::list("C:\\Out").join(' '); };
    const QStringList redlines = {"XCM"};
    write({"P_1.2.DWG", "P_1.2.xcm", "P_1.2.V_I", "P_1.DWG"}, "new");

    EXPECT_TRUE(fnMoveFile("C:\\P_1.2", "C:\\Out\\Q.2", {.onlyRedlines = true, .redlineExts = redlines}));
    EXPECT_EQ(there(), "Q.2.xcm");
    files::write("C:\\Out\\Q.2.DWG", "theirs");
    EXPECT_TRUE(fnMoveFile("C:\\P_1.2", "C:\\Out\\Q.2", {.keepExisting = true, .redlineExts = redlines}));
    EXPECT_TRUE(fnMoveFile("C:\\P_1.2", "C:\\Out\\Q.2", {.only = isNewerCopy}));
    EXPECT_EQ(files::read("C:\\Out\\Q.2.DWG"), "theirs");
    EXPECT_TRUE(fnMoveFile("C:\\P_1.2", "C:\\Out\\Q.2", {}));
    EXPECT_EQ(files::read("C:\\Out\\Q.2.DWG"), "new");
    EXPECT_EQ(there(), "Q.2.DWG Q.2.xcm");
    EXPECT_TRUE(files::exists("C:\\P_1.2.DWG"));
    EXPECT_TRUE(person.messages.isEmpty());

    EXPECT_FALSE(fnMoveFile("C:\\P_1.2", " ", {}));
    ASSERT_EQ(person.messages.size(), 2);
    EXPECT_TRUE(person.messages[1].text.startsWith("The Input file location is C:\\P_1.2\r\n"));
    EXPECT_FALSE(fnMoveFile("C:\\P_1.2", "Q:\\Out\\Q", {}));
    EXPECT_EQ(person.messages.last().title, "Vellumark File Error - File Not Recovered");
}

TEST(DocumentFiles, HaveMarkupOfTheirPeople) {
    TestDataSet data;
    EXPECT_EQ(LoadRedlineExts(), QStringList("XCM"));
    data.databases.connection("CRVDB").execute(
        "UPDATE [NAMESTBL] SET [RedlineExt] = '.001' WHERE [RedlineExt] = '.XCM'");
    EXPECT_EQ(LoadRedlineExts(), (QStringList{"XCM", "001"})) << "people who were given none share one";
    const DocRecord document = *ReadRdb("BR-100-B", "01", "MAIN");
    EXPECT_FALSE(fnDocHasRedline(document));
    files::write(document.FILEDESC + ".xcm", "");
    EXPECT_TRUE(fnDocHasRedline(document));
    EXPECT_FALSE(fnDocHasRedline(DocRecord()));

    AddFileDescAlias("C:\\A", "C:\\B");
    const BorrowedTable aliases("ALIAS");
    EXPECT_EQ(aliases->value("SELECT [NewFileDesc] FROM [ALIAS] WHERE [oldfiledesc] = 'C:\\A'"), "C:\\B");
}

TEST(ChangeNotes, NameTheVersionThatTheyReplace) {
    const TestDataSet data;
    {
        const BorrowedTable notes("WORKFLOWDOCS");
        notes->execute(
            "INSERT INTO [WORKFLOWDOCS] ([DocId],[Type],[ComApply],[Document]) VALUES "
            "('N1','ECN','other','XBR-200-A,01,MAIN'), ('N2','ISSUE','no note','BR-200-A,01,MAIN'),"
            "('N3','ECN','wider','BR-100-B,01,MAIN;BR-200-A,01,MAIN'), "
            "('N4','ECN','later','BR-200-A,01,MAIN')");
    }
    const auto note = FindDocEcnWorkflow(*ReadRdb("BR-200-B", "01", "MAIN"));
    ASSERT_TRUE(note);
    EXPECT_EQ(note->DocId + ' ' + note->ComApply, "N3 wider");
    EXPECT_FALSE(FindDocEcnWorkflow(*ReadRdb("BR-100-B", "01", "MAIN"))) << "it has no previous version";
}
