#include "docfiles/kept_reports.h"

#include <gtest/gtest.h>

#include "config/state.h"
#include "docfiles/local_files.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/user.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trustees.h"
#include "support/at_once.h"
#include "support/data_set.h"
#include "support/failure_of.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class KeptReports : public testing::Test {
protected:
    KeptReports() {
        glb_blnSecCreateDoc = glb_blnSecViewDoc = true;
        about.document = ReadRdb("BR-100-B", "01", "MAIN").value();
        use("HTML", ".HTM");
        glb_ServerSettings.RealNames = true;
        report.paragraph("First");
    }
    ~KeptReports() override {
        glb_ServerSettings = {};
        glb_blnSecCreateDoc = glb_blnSecViewDoc = false;
    }
    static void use(const QString& format, const QString& extension) {
        glb_ServerSettings.InternalDocFormat = format;
        glb_ServerSettings.ReportExt = extension;
    }
    [[nodiscard]] static std::optional<DocRecord> registered() { return ReadRdb("BR-100-B", "PL", "MAIN"); }

    TestDataSet data;
    ScriptedPerson person;
    report::Document report{"Parts List"};
    ReportSubject about{"Parts List", "BR-100-B", "PL"};
};

}  // namespace

TEST_F(KeptReports, AreSavedInEachFormatWhereTheUserWants) {
    const QString proposed = data.set.localPath + "\\EXPORT\\BR-100__B";
    EXPECT_EQ(SavePreview(report, about), proposed + ".HTM");
    EXPECT_TRUE(files::read(proposed + ".HTM").contains("First"));
    EXPECT_EQ(SavePreview(report::Document("Distribution"), about), proposed + "_2.HTM");
    EXPECT_TRUE(files::read(proposed + ".HTM").contains("First"));
    EXPECT_TRUE(person.choices.isEmpty());

    const struct {
        const char *format, *extension, *beginning;
    } cases[] = {{"RTF", ".RTF", "{\\rtf"}, {"PDF", ".PDF", "%PDF"}, {"HTM", ".HTM", "<!DOCTYPE"}};
    for (const auto& [format, extension, beginning] : cases) {
        use(format, extension);
        const QString path = QString("C:\\Mine\\list") + extension;
        person.chosen = {{path}};
        EXPECT_EQ(SavePreview(report, about), path);
        EXPECT_TRUE(files::read(path).toUpper().startsWith(QByteArray(beginning).toUpper())) << format;
        EXPECT_EQ(person.choices.last().title, "Save Preview As");
        EXPECT_EQ(person.choices.last().file, proposed + extension);
    }
    EXPECT_EQ(SavePreview(report, about), "");  // cancelled
}

TEST_F(KeptReports, BecomeASheetOfTheirDocument) {
    about.document.APPROVED = about.document.ACTIVEWFID = about.document.TMPOS = "its own";
    RegisterPreview(report, about);
    const auto document = registered();
    ASSERT_TRUE(document);
    EXPECT_EQ(document->TITLE, "Parts List for Deck, plan");
    EXPECT_EQ(document->ISSUE + document->APPROVED + document->ACTIVEWFID + document->TMPOS,
              "REGISTEREDNot Approved");
    EXPECT_EQ(document->DRGNO, "BR-100-B_PL_");
    EXPECT_TRUE(files::read(document->DWGFILE).contains("First"));
    EXPECT_EQ(ReturnFolderSubEntries({"BR-100-B", "01", "MAIN"}), QList({DocKey{"BR-100-B", "PL", "MAIN"}}));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Report saved under Number BR-100-B sht PL");

    // A No leaves the stored file as it was.
    report.paragraph("Second");
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    about.document.SHEETNO = "09";
    RegisterPreview(report, about);
    EXPECT_EQ(person.messages.last().text,
              "BR-100-B sht PL holds this report already:\r\nParts List for Deck, plan\r\n"
              "Auto Created from sheet 01\r\n\r\nOverwrite it with the Parts List for sheet 09?");
    EXPECT_FALSE(files::read(document->DWGFILE).contains("Second"));
    RegisterPreview(report, about);
    EXPECT_TRUE(files::read(document->DWGFILE).contains("Second"));
    // The next document of that number would begin with it.
    EXPECT_TRUE(ReturnFolderSubEntries({"BR-100-B", "09", "MAIN"}).isEmpty())
        << "a folder without a document";

    glb_ServerSettings.RealNames = false;
    person.answers = {ask::Answer::Yes};
    RegisterPreview(report, about);
    EXPECT_TRUE(registered()->DRGNO.startsWith("D") && registered()->DRGNO.endsWith("A1"));
    EXPECT_TRUE(files::exists(registered()->DWGFILE));
}

/// Such as after a backup has been restored.
TEST_F(KeptReports, ReplaceNoFileThatHasLostItsDocument) {
    RegisterPreview(report, about);
    const QString file = registered()->DWGFILE;
    files::write(file, "annotated");
    BorrowedTable("NEWMAIN")->execute("DELETE FROM [NEWMAIN] WHERE [SHEETNO] = 'PL'");
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    EXPECT_THROW(RegisterPreview(report, about), Failure);
    EXPECT_EQ(files::read(file), "annotated");
    RegisterPreview(report, about);
    EXPECT_TRUE(registered() && files::read(file).contains("First"));
    EXPECT_EQ(files::read(localFile("Orphans") + '\\' + GetFileNameOfPath(file)), "annotated");
}

TEST_F(KeptReports, AreLeftToWhoeverRegistersThemFirst) {
    person.answers = {ask::Answer::Yes, ask::Answer::Yes};
    const QList<int> done = atOnce([&](int) {
        try {
            RegisterPreview(report, about);
        } catch (const Failure&) {
            return false;
        }
        return true;
    });
    EXPECT_EQ(done.size(), 1);
    EXPECT_TRUE(registered() && files::exists(registered()->DWGFILE));
}

TEST_F(KeptReports, StayTheChangeOfTheirIssuedRevisionWhenTheyAreRenewed) {
    RegisterPreview(report, about);
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [ISSUE] = 'RELEASED_FOR_CHANGE', [TMPOS] = 'BR-100-A', [REV] = 2 "
        "WHERE [SHEETNO] = 'PL'");
    report.paragraph("Second");
    person.answers = {ask::Answer::Yes};
    RegisterPreview(report, about);
    const DocRecord renewed = registered().value();
    EXPECT_EQ(renewed.ISSUE + ' ' + renewed.TMPOS + ' ' + renewed.USE, "RELEASED_FOR_CHANGE BR-100-A NO");
    EXPECT_EQ(renewed.REV, 2);
    EXPECT_TRUE(files::read(renewed.DWGFILE).contains("Second"));
}

TEST_F(KeptReports, AreNotRenewedOnceSomebodyHasIssuedThem) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            if (message.buttons != ask::Buttons::Ok)
                BorrowedTable("NEWMAIN")->execute(
                    "UPDATE [NEWMAIN] SET [ISSUE] = 'ISSUED' WHERE [SHEETNO] = 'PL'");
            return ask::Answer::Yes;
        }
    } slow;
    RegisterPreview(report, about);
    report.paragraph("Second");
    EXPECT_NE(failureOf([&] { RegisterPreview(report, about); }), -1);
    EXPECT_EQ(registered()->ISSUE, "ISSUED");
    EXPECT_FALSE(files::read(registered()->DWGFILE).contains("Second"));
}

TEST_F(KeptReports, AreFoundAgainWhenTheirSheetIsLongerThanTheRegisterHolds) {
    about.SHEETNO = "FILES";
    RegisterPreview(report, about);
    EXPECT_EQ(ReturnFolderSubEntries({"BR-100-B", "01", "MAIN"}),
              QList({DocKey{"BR-100-B", "FILE", "MAIN"}}));
    person.answers = {ask::Answer::Yes};
    RegisterPreview(report, about);
    EXPECT_TRUE(person.messages.last().text.contains("Overwrite it"));
}

TEST_F(KeptReports, NeverReplaceAnotherDocumentsFile) {
    const QString base = *fnGetProjectPath("BRIDGE") + '\\' + MakeRealFileName({}, "BR-100-B", "PL", {});
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [FILEDESC] = ?, [EXT] = '.HTM' WHERE [DWGNO] = 'BR-300-A'", {base});
    files::write(base + ".HTM", "notes");
    EXPECT_NE(failureOf([&] { RegisterPreview(report, about); }), -1);
    EXPECT_EQ(files::read(base + ".HTM"), "notes");
}

TEST_F(KeptReports, NeverTakeTheirDocumentsPlace) {
    for (const QString sheet : {"", "01"}) {
        about.SHEETNO = sheet;
        person.answers = {ask::Answer::Yes};
        EXPECT_NE(failureOf([&] { RegisterPreview(report, about); }), -1);
    }
    EXPECT_EQ(ReadRdb("BR-100-B", "01", "MAIN")->TITLE, "Deck, plan");

    about.document.PROJECT = "UNKNOWN";
    about.SHEETNO = "PL";
    RegisterPreview(report, about);
    EXPECT_EQ(person.messages.last().text, "The path for this project could not be found");
    EXPECT_FALSE(registered());
}

TEST_F(KeptReports, NeedTheRightToCreateAndLeaveAProtectedSheetAlone) {
    glb_blnSecCreateDoc = false;
    EXPECT_NE(failureOf([&] { RegisterPreview(report, about); }), -1);
    EXPECT_FALSE(registered());

    glb_blnSecCreateDoc = true;
    RegisterPreview(report, about);
    report.paragraph("Second");
    for (const QString state : {"[USE] = 'BY ENGINEER'", "[USE] = 'NO', [ISSUE] = 'ISSUED'"}) {
        BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET " + state + " WHERE [SHEETNO] = 'PL'");
        person.answers = {ask::Answer::Yes};
        EXPECT_NE(failureOf([&] { RegisterPreview(report, about); }), -1);
        EXPECT_FALSE(files::read(registered()->DWGFILE).contains("Second"));
    }
}

TEST_F(KeptReports, AreAsProtectedAsTheirDocument) {
    glb_ServerSettings.DocumentSecurity = true;
    about.document.ACTIVEWFID = "W1";
    SetDocTrustee("CHECKERS", "G", "BR-100-B", "01", {true, true, true});
    glb_strUserName = "Smith";
    EXPECT_NE(failureOf([&] { RegisterPreview(report, about); }), -1);
    EXPECT_FALSE(registered()) << "by somebody who may not view the document";

    SetDocTrustee("Smith", "P", "BR-100-B", "01", {true, true});
    RegisterPreview(report, about);
    ASSERT_TRUE(registered());
    EXPECT_EQ(registered()->ACTIVEWFID, "");
    QStringList trustees;
    for (const Trustee& one : docTrustees("BR-100-B", "PL"))
        trustees.append(one.name + (one.isGroup ? " group" : "") + (one.rights.Issue ? " all" : ""));
    trustees.sort();
    EXPECT_EQ(trustees, QStringList({"CHECKERS group", "Smith all"}));
}

TEST_F(KeptReports, TakeNoDrawingsPlace) {
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [SHEETNO] = 'PL', [TITLE] = 'Deck, details' WHERE [DWGNO] = 'BR-100-B' AND "
        "[SHEETNO] = '02'");
    person.answers = {ask::Answer::Yes};
    EXPECT_THROW(RegisterPreview(report, about), Failure);
    EXPECT_EQ(registered()->TITLE, "Deck, details");
}

TEST_F(KeptReports, ReplaceADocumentWithTheirSheetNumberOnlyForWhoMayChangeIt) {
    RegisterPreview(report, about);
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [NOTES] = 'Mine' WHERE [SHEETNO] = 'PL'");
    report.paragraph("Second");
    person.answers = {ask::Answer::Yes};
    EXPECT_NE(failureOf([&] { RegisterPreview(report, about); }), -1);
    EXPECT_FALSE(files::read(registered()->DWGFILE).contains("Second"));
}
