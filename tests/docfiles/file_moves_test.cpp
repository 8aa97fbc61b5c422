#include "docfiles/file_moves.h"

#include <gtest/gtest.h>

#include <QProcess>
#include <QTimer>

#include "config/settings.h"
#include "config/state.h"
#include "docfiles/backups.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/reference_check.h"
#include "docfiles/title_file.h"
#include "foundation/user.h"
#include "platform/database/reach.h"
#include "platform/files/lines.h"
#include "register/folders.h"
#include "register/references.h"
#include "register/trustees.h"
#include "support/edit_sessions.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class FileMovesTest : public testing::Test {
protected:
    static void make(const QString& base, const QString& extensions) {
        files::removeSet(base);
        for (const QString& extension : extensions.split(' ', Qt::SkipEmptyParts))
            files::write(base + extension, base.toUtf8());
    }

    TestDataSet data;
    ScriptedPerson person;
};

}  // namespace

TEST_F(FileMovesTest, EachModeCopiesAndDeletesItsShare) {
    const struct {
        MoveMode mode;
        QString before, source, target;
    } cases[] = {{MoveMode::Copy, "", ".DAT .dwg .V_I", ".DAT .dwg"},
                 {MoveMode::Redlines, "", ".DAT .dwg .V_I", ".DAT"},
                 {MoveMode::Clear, "", ".V_I", ".DAT .dwg"},
                 {MoveMode::Clear, ".V_I", "", ".DAT .dwg .V_I"},
                 {MoveMode::Clear2, ".dwg", ".DAT .V_I", ".dwg"}};
    files::write("C:\\A.2.DWG", "another document");
    for (const auto& [mode, before, source, target] : cases) {
        make("C:\\A", ".DAT .dwg .V_I");
        make("C:\\B", before);
        EXPECT_TRUE(MoveFile("c:\\a", " C:\\B ", mode, ".DWG"));
        EXPECT_EQ(extensionsOf("C:\\A"), source);
        EXPECT_EQ(extensionsOf("C:\\B"), target);
    }
    EXPECT_TRUE(files::exists("C:\\A.2.DWG"));
}

TEST_F(FileMovesTest, AMoveThatLeadsNowhereDeletesNothing) {
    make("C:\\A", ".DWG .V_I");
    EXPECT_TRUE(MoveFile("C:\\A", "c:\\a", MoveMode::Clear));
    EXPECT_TRUE(MoveFile("C:\\A", "c:\\a", MoveMode::Clear2));
    EXPECT_FALSE(MoveFile("C:\\A", " ", MoveMode::Clear));
    EXPECT_FALSE(MoveFile("C:\\A", "Q:\\gone\\A", MoveMode::Clear));
    EXPECT_EQ(extensionsOf("C:\\A"), ".DWG .V_I");
    EXPECT_EQ(person.messages.size(), 3);
}

TEST_F(FileMovesTest, TheWindowsPaintWhileMuchIsCopiedOrCompared) {
    for (int number = 0; number < 500; ++number) files::write("C:\\A." + QString::number(number), "x");
    int painted = 0;
    QTimer::singleShot(0, [&] { ++painted; });
    EXPECT_TRUE(MoveFile("C:\\A", "C:\\B", MoveMode::Copy));
    EXPECT_EQ(painted, 1);

    for (const char* large : {"C:\\L.PDF", "C:\\M.PDF"}) {
        files::write(large, "x");
        EXPECT_TRUE(QFile::resize(files::native(large), 150 << 20));
    }
    QTimer::singleShot(0, [&] { ++painted; });
    EXPECT_TRUE(isCopyOf("C:\\L.PDF", "C:\\M.PDF"));
    EXPECT_EQ(painted, 2);
}

TEST_F(FileMovesTest, MarkupsOfEverybodyAreDeleted) {
    BorrowedTable("NAMESTBL")->execute("UPDATE [NAMESTBL] SET [RedlineExt] = '.RON' WHERE [Name] = 'READER'");
    make("C:\\X", ".001 .005 .020 .021 .DWG .rdl .RON .XCM");
    EXPECT_TRUE(DeleteMarkupFiles("C:\\X", ".001"));
    EXPECT_EQ(extensionsOf("C:\\X"), ".001 .021 .DWG")
        << "scanners number their files as markup layers are numbered";

    BorrowedTable("NAMESTBL")->execute("UPDATE [NAMESTBL] SET [RedlineExt] = '.PDF' WHERE [Name] = 'READER'");
    make("C:\\X", ".PDF");
    EXPECT_TRUE(DeleteMarkupFiles("C:\\X", ".DWG"));
    EXPECT_TRUE(files::exists("C:\\X.PDF")) << "whose initials are P.D.F.";
}

TEST_F(FileMovesTest, BackupsBelongToTheirSheet) {
    make("C:\\X", ".DWG .DAT");
    for (const char* sheet : {"01", "1", "01"})
        EXPECT_TRUE(BackupDocFiles("X-1", sheet, sheet, GetBackupNumber(), "C:\\X", ".DWG"));
    const QString folder = data.set.centralPath + "\\BACKDRAW\\";
    EXPECT_EQ(files::read(folder + "BACKDRAW.DAT"), " 3\r\n");
    EXPECT_EQ(backupsOf("X-1", "01").size(), 2);
    DeleteDocBackups("X-1", "01");
    EXPECT_EQ(files::list(folder, "B?.*"), QStringList({"B2.DAT", "B2.DWG"}));
    EXPECT_EQ(backupsOf("X-1", "1").size(), 1);
    files::write(folder + "BACKDRAW.DAT", "0");
    EXPECT_EQ(GetBackupNumber(), "1");
    EXPECT_EQ(GetBackupNumber(), "3") << "the second backup is still there";
    QDir(files::native(folder)).removeRecursively();
    EXPECT_EQ(GetBackupNumber(), "3") << "the list would bring back another drawing as the second backup";
    EXPECT_FALSE(BackupDocFiles("X-1", "1", "none", GetBackupNumber(), "C:\\X", ".PDF"));
    EXPECT_EQ(person.messages.last().text, "Backup file was not created");
}

TEST_F(FileMovesTest, ArchivingIsAllOrNothing) {
    DocRecord document = minutes();
    const DocRecord before = document;
    const QString archive = data.set.centralPath + "\\OLDIDG\\" + document.DRGNO;
    ASSERT_TRUE(ArchiveDocumentRec(document));
    EXPECT_EQ(findDocument("BR-300-A", "01", "ARCH")->FILEDESC, archive);
    EXPECT_EQ(extensionsOf(archive) + '|' + extensionsOf(before.FILEDESC), ".TXT|");

    // The archive has that number now, and its file must survive the second attempt.
    const QByteArray archived = files::read(archive + ".TXT");
    make(before.FILEDESC, ".TXT");
    document = before;
    EXPECT_FALSE(ArchiveDocumentRec(document));
    EXPECT_EQ(document, before);
    EXPECT_EQ(files::read(archive + ".TXT"), archived);
    EXPECT_EQ(extensionsOf(archive + "_2") + '|' + extensionsOf(before.FILEDESC), "|.TXT");
}

/// Some offices free room on their share with such tools.
TEST_F(FileMovesTest, ADocumentThatAToolHasMadeALinkOfGoesOnByItself) {
    DocRecord document = minutes();
    const QString later = document.FILEDESC + "_LATER.TXT", sheet = data.set.centralPath + "\\SHEET.TXT";
    const auto makeLink = [](const QString& from, const QString& to) {
        files::remove(from);
        ASSERT_TRUE(QFile::link(files::native(to), files::native(from)));
    };
    const QByteArray issued = files::read(document.DWGFILE);
    files::write("C:\\FOLIANT.TXT", "the next revision");
    for (const QString& other : {document.DWGFILE, sheet}) {
        files::write(later, issued);
        files::write(other, issued);
        makeLink(later, other);
        files::copy("C:\\FOLIANT.TXT", later);
        EXPECT_EQ(files::read(later), "the next revision");
        EXPECT_EQ(files::read(other), issued);
    }
    makeLink(later, document.DWGFILE);
    ASSERT_TRUE(ArchiveDocumentRec(document));
    EXPECT_EQ(files::read(later), issued);

    // One that somebody has moved to another disk stays there.
    files::createFolder("C:\\Disk 2");
    files::write("C:\\Disk 2\\MOVED.TXT", issued);
    makeLink(later, "C:\\Disk 2\\MOVED.TXT");
    files::copy("C:\\FOLIANT.TXT", later);
    EXPECT_EQ(files::read("C:\\Disk 2\\MOVED.TXT"), "the next revision");
}

TEST_F(FileMovesTest, AnArchivedDocumentHasItsFileAgainWhenThatComesBack) {
    DocRecord document = minutes();
    const QString file = document.DWGFILE, away = document.FILEDESC + " (old).TXT";
    files::move(file, away);
    ASSERT_TRUE(ArchiveDocumentRec(document));
    files::move(away, file);
    EXPECT_TRUE(files::exists(findDocument("BR-300-A", "01", "ARCH")->DWGFILE));
}

TEST_F(FileMovesTest, AnotherProjectTakesTheFilesUnlessItHasSomeOfThatName) {
    const DocRecord before = minutes();
    DocRecord document = before;
    document.PROJECT = "SCHOOL";
    const QString target = data.set.centralPath + "\\Projects\\School\\" + before.DRGNO;
    make(target, ".PDF");
    EXPECT_FALSE(MoveDocToProject(document, before));
    EXPECT_EQ(document.FILEDESC, before.FILEDESC);
    make(target, "");
    QProcess other;
    other.setStandardInputFile(files::native(before.DWGFILE));
    other.start("sleep", {"60"});
    ASSERT_TRUE(other.waitForStarted());
    EXPECT_FALSE(MoveDocToProject(document, before)) << "another program has it open";
    EXPECT_EQ(extensionsOf(target), "");
    other.kill();
    other.waitForFinished();
    EXPECT_TRUE(MoveDocToProject(document, before, [&] { return files::exists(before.DWGFILE); }));
    EXPECT_EQ(document.FILEDESC, target);
    EXPECT_EQ(extensionsOf(target) + '|' + extensionsOf(before.FILEDESC), ".TXT|");
}

TEST_F(FileMovesTest, NeitherACopyNorAMoveReplacesOtherFiles) {
    for (const auto& place : {copyThenStore, relocateSet}) {
        make("C:\\A", ".DWG");
        make("C:\\B", ".DWG");
        EXPECT_FALSE(place("C:\\A", "C:\\B", [] { return true; }));
        EXPECT_EQ(files::read("C:\\A.DWG") + files::read("C:\\B.DWG"), "C:\\AC:\\B");
    }
    for (const auto& place : {duplicateSet, relocateSet})
        EXPECT_FALSE(place("C:\\Renamed\\A", "C:\\C", [] { return true; })) << "its files are elsewhere now";
}

TEST_F(FileMovesTest, AMoveWhoseRowIsNotStoredTakesBackItsOwnCopies) {
    make("C:\\A", ".DWG .XCM");
    files::copy("C:\\A.DWG", "C:\\B.DWG");
    EXPECT_FALSE(relocateSet("C:\\A", "C:\\B", [] { return false; }));
    EXPECT_EQ(extensionsOf("C:\\A") + '|' + extensionsOf("C:\\B"), ".DWG .XCM|.DWG");
    // Where nobody knows whether it was stored, they stay for it.
    EXPECT_FALSE(relocateSet("C:\\A", "C:\\B", [] {
        database::leftInDoubt();
        return false;
    }));
    EXPECT_EQ(extensionsOf("C:\\A") + '|' + extensionsOf("C:\\B"), ".DWG .XCM|.DWG .XCM");
}

TEST_F(FileMovesTest, WhoTriesAgainLeavesWhatAColleagueHasMovedThereMeanwhile) {
    struct Colleague : ScriptedPerson {
        ask::Answer message(const ask::Message& box) override {
            if (box.buttons != ask::Buttons::RetryCancel) return ScriptedPerson::message(box);
            program.kill();
            program.waitForFinished();
            files::move("C:\\A.DWG", "C:\\B.DWG");
            return ask::Answer::Retry;
        }
        QProcess program;
    } colleague;
    make("C:\\A", ".DWG");
    colleague.program.setStandardInputFile(files::native("C:\\A.DWG"));
    colleague.program.start("sleep", {"60"});
    ASSERT_TRUE(colleague.program.waitForStarted());
    EXPECT_FALSE(relocateSet("C:\\A", "C:\\B", [] { return false; }));
    EXPECT_EQ(extensionsOf("C:\\B"), ".DWG");
}

TEST_F(FileMovesTest, RecyclingDeletesRowsOnlyAfterTheFilesHaveMoved) {
    LoadDataFields();
    const DocRecord document = minutes();
    const DocKey folder{"BR-100-B", "01", "MAIN"}, originals{"BR-200-B", "01", "MAIN"};
    ASSERT_TRUE(Addtofold(folder, GetDocKey(document)));
    const DocKey scan{document.DWGNO, document.SHEETNO, "SCAN"};
    ASSERT_TRUE(Addtofold(originals, scan));
    const QString bin = data.set.centralPath + "\\Recycle";
    QDir().rmdir(files::native(bin));
    files::write(bin, "in the way");
    EXPECT_FALSE(SendToRecycle(document));
    files::remove(bin);
    changeMinutes("[USE] = 'BY ENGINEER'");
    EXPECT_FALSE(SendToRecycle(document));
    EXPECT_EQ(person.messages.size(), 2);
    EXPECT_TRUE(files::exists(minutes().DWGFILE));
    EXPECT_EQ(ReturnFolderSubEntries(folder).size(), 1);

    files::write(document.FILEDESC + ".DAT", "survey points");
    EXPECT_TRUE(SendToRecycle(minutes()));
    EXPECT_EQ(files::read(bin + '\\' + document.DRGNO + ".DAT"), "survey points");
    EXPECT_TRUE(isOthersData(bin + '\\' + document.DRGNO + ".DAT") &&
                !isOthersData(bin + '\\' + document.DRGNO + " TITLE.DAT"));
    EXPECT_EQ(minutes().DWGNO, "");
    EXPECT_EQ(ReturnFolderSubEntries(folder).size(), 0);
    EXPECT_EQ(ReturnFolderSubEntries(originals), QList{scan});
    EXPECT_EQ(extensionsOf(bin + '\\' + document.DRGNO) + '|' + extensionsOf(document.FILEDESC),
              ".DAT .TXT|");
}

TEST_F(FileMovesTest, ReferencesMustBeIssued) {
    DocRecord drawing = minutes();
    drawing.EXT = ".dwg";
    EXPECT_TRUE(CheckRefs2k(drawing));
    const std::pair<DocKey, bool> added[] = {{{"EXTERNAL", "", "EXTERNAL"}, false},
                                             {{"BR-100-B", "01", "MAIN"}, true},
                                             {{"BR-200-B", "01", "MAIN"}, false}};
    for (const auto& [reference, ok] : added) {
        AddReference(GetDocKey(drawing), reference);
        EXPECT_EQ(CheckRefs2k(drawing), ok) << reference.DWGNO.toStdString();
    }
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text,
              "The Document :BR-300-A Sht. 01 has a \r\nreference document BR-200-B Sht. 01\r\nwhich is not "
              "issued ");
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("MANAGER", "P", "BR-200-B", "01", TrusteeRights::all());
    glb_strUserName = "ENGINEER";
    EXPECT_FALSE(CheckRefs2k(drawing));
    EXPECT_FALSE(person.messages[1].text.contains("BR-200"));

    for (const QString sheet : {"01", "02", "03", "04", "05", "06"}) {
        BorrowedTable("NEWMAIN")->execute(
            "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[ISSUE]) VALUES ('NEW',?,'REGISTERED')", {sheet});
        AddReference(GetDocKey(drawing), {"NEW", sheet, "MAIN"});
    }
    EXPECT_FALSE(CheckRefs2k(drawing));
    EXPECT_EQ(person.messages.size(), 3) << "nobody can close a box for each";
}
