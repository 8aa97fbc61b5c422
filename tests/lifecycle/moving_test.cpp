#include <QDir>
#include <QProcess>
#include <QTimer>

#include "detail/folder_list.h"
#include "docfiles/file_copies.h"
#include "docfiles/kept_reports.h"
#include "docfiles/outdated_files.h"
#include "docfiles/utilities.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "lifecycle/access/administration.h"
#include "lifecycle/access/locks.h"
#include "lifecycle/batch/plot.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/placed_items.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "parts/lists.h"
#include "platform/drawing/apart/pdf_file.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/zip/zip.h"
#include "register/distribution.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/references.h"
#include "register/save.h"
#include "register/trustees.h"
#include "revising.h"
#include "startup/operations.h"
#include "support/data_set.h"
#include "support/scripted_person.h"

using namespace revising;
using enum ask::Answer;

namespace {

void saveTomorrow(const QString& path, const QByteArray& content) {
    files::write(path, content);
    QFile file(files::native(path));
    ASSERT_TRUE(file.open(QFile::ReadWrite) &&
                file.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime));
}

class Moving : public testing::Test {
protected:
    Moving() {
        logOn("MANAGER");
        files::createFolder(medium);
    }
    TestDataSet data;
    ScriptedPerson person;
    const QString medium = "C:\\Disc";
};

TEST_F(Moving, OnlyASupervisorClearsLocks) {
    const QString lock = glb_strCentralPath + "\\REGS\\BRIDGE.LOC";
    files::createFolder(glb_strCentralPath + "\\REGS");
    files::write(lock, "JONES");
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [USE] = 'BY JONES' WHERE [DWGNO] = 'BR-300-A'");
    const std::function<void()> ways[] = {clearRegisterLocks, [] { clearLock(stored("BR-300-A")); },
                                          clearFileLocks};
    for (const bool supervisor : {false, true})
        for (const auto& clear : ways) {
            glb_blnSecSuper = supervisor;
            person.answers = {Yes};
            clear();
            EXPECT_TRUE(supervisor || (files::exists(lock) && stored("BR-300-A").USE == "BY JONES"));
        }
    EXPECT_FALSE(files::exists(lock));
    EXPECT_EQ(stored("BR-300-A").USE, "NO");
}

TEST_F(Moving, OnlyItsOwnerOrASupervisorMakesADocumentPublic) {
    glb_ServerSettings.Owners = true;
    changed("BR-300-A", &DocRecord::CHECKED, "ENGINEER");
    for (const auto& [user, owner] : {std::pair("READER", "ENGINEER"), {"ENGINEER", "No"}}) {
        logOn(user);
        glb_blnSecEditDoc = true;
        makePublic(stored("BR-300-A"));
        EXPECT_EQ(stored("BR-300-A").CHECKED, owner) << user;
    }
    // In capitals, as owners are kept, his name is another.
    logOn("Weiß");
    glb_blnSecEditDoc = true;
    person.texts = {glb_strUserName};
    setOwner(stored("BR-300-A"));
    EXPECT_EQ(stored("BR-300-A").CHECKED, "WEISS");
    EXPECT_EQ(objectionTo(Operation::ReplaceFile, stored("BR-300-A")), "");
    makePublic(stored("BR-300-A"));
    EXPECT_EQ(stored("BR-300-A").CHECKED, "No");
}

TEST_F(Moving, TheStatusLocksFields) {
    const struct {
        const char *status, *source, *key;
        bool checker, locked;
    } cases[] = {
        {"ISSUED", "MAIN", "TITLE", false, true},     {"ISSUED", "MAIN", "TITLE", true, false},
        {"ISSUED_", "MAIN", "VMUSER8", false, false}, {"IN-WORKFLOW", "MAIN", "VMUSER10", true, true},
        {"ISSUED", "SCAN", "PROJECT", false, false},  {"READY_FOR_REISSUE", "MAIN", "ISSUE", false, false},
        {"ARCHIVED", "ARCH", "ISSUE", true, true},    {"REGISTERED", "MAIN", "DwgNo", true, true},
        {"REGISTERED", "MAIN", "Ext", true, true},    {"SCANNED", "SCAN", "USE", true, true},
        {"REGISTERED", "MAIN", "APP", false, false}};
    for (const auto& one : cases) {
        glb_blnSecCheck = one.checker;
        EXPECT_EQ(!lockOnField({.ISSUE = one.status, .DBSOURCE = one.source}, one.key).isEmpty(), one.locked)
            << one.status << ' ' << one.key;
    }
}

TEST_F(Moving, AProjectChangeMovesTheFileOnlyWithItsRow) {
    const DocRecord read = stored("BR-300-A");
    DocRecord edited = read;
    edited.PROJECT = "SCHOOL";
    changed("BR-300-A", &DocRecord::USE, "BY ENGINEER");
    EXPECT_FALSE(subSaveDocProperties(read, edited));
    changed("BR-300-A", &DocRecord::USE, read.USE);
    logOn("READER");
    EXPECT_FALSE(subSaveDocProperties(read, edited));
    EXPECT_TRUE(files::exists(read.DWGFILE));
    EXPECT_TRUE(files::list(*fnGetProjectPath("SCHOOL"), "*.TXT").isEmpty());

    logOn("MANAGER");
    DocRecord deleted = read;  // and its number was given to the one that is there now
    deleted.TITLE = "Fence";
    deleted.DATE = read.DATE.addDays(-1);
    EXPECT_FALSE(subSaveDocProperties(deleted, edited));
    changed("BR-300-A", &DocRecord::NOTES, "Written meanwhile");
    ASSERT_TRUE(Createfold("BR-300-A", "01", "BRIDGE", "MAIN") &&
                Addtofold(GetDocKey(read), {"BR-200-B", "01", "MAIN"}));
    ASSERT_TRUE(subSaveDocProperties(read, edited));
    EXPECT_TRUE(Loadfolders("BRIDGE", "MAIN").isEmpty());
    EXPECT_EQ(Loadfolders("SCHOOL", "MAIN").size(), 2);
    const DocRecord moved = stored("BR-300-A");
    EXPECT_TRUE(moved.FILEDESC.startsWith(*fnGetProjectPath("SCHOOL")));
    EXPECT_TRUE(files::exists(moved.DWGFILE) && !files::exists(read.DWGFILE));
    EXPECT_EQ(moved.NOTES, "Written meanwhile");
}

TEST_F(Moving, NobodyIsToldThatAFileWasMovedThatIsMissing) {
    glb_blnSecDel = true;
    const DocRecord notes = stored("BR-300-A"), scanned = stored("OLD-1", "SCAN");
    for (const DocRecord& document : {notes, scanned}) files::remove(document.DWGFILE);
    person.answers = {Yes, Yes, Yes};
    DocRecord edited = scanned;
    EXPECT_FALSE(subMoveScanToMain(scanned, edited));
    EXPECT_TRUE(subRecycleDoc(notes));
    ASSERT_EQ(person.messages.size(), 5);
    for (const int told : {1, 2, 4})
        EXPECT_TRUE(person.messages[told].text.contains("can't be found")) << told;
}

TEST_F(Moving, WhoRecyclesADocumentIsToldWhoHasIt) {
    glb_blnSecDel = true;
    ASSERT_TRUE(AddDistributionItem({"BR-300-A", "01", "MAIN"}, {.Name = "SITE", .Actioned = true}));
    ASSERT_TRUE(AddDistributionItem({"BR-300-A", "01", "MAIN"}, {.Name = "CLIENT"}));
    person.answers = {No};
    EXPECT_FALSE(subRecycleDoc(stored("BR-300-A")));
    const QString question = person.messages.first().text;
    EXPECT_TRUE(question.contains("SITE") && !question.contains("CLIENT")) << question.toStdString();
}

TEST_F(Moving, WhatLiesOnAMediumAloneStaysThere) {
    glb_blnSecDel = true;
    for (const auto& [number, source] : {std::pair("BR-300-A", "MAIN"), {"OLD-1", "SCAN"}}) {
        const DocRecord online = stored(number, source);
        ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Disc 7"}).done);
        files::remove(online.DWGFILE);
    }
    EXPECT_FALSE(relocate(stored("BR-300-A"), {Relocation::Recommission}).done);
    EXPECT_EQ(stored("BR-300-A").LOCATIONNOTE, "Disc 7");
    person.answers = {Yes, Yes, Yes};
    const DocRecord scanned = stored("OLD-1", "SCAN");
    DocRecord edited = scanned;
    EXPECT_FALSE(subMoveScanToMain(scanned, edited));
    EXPECT_EQ(stored("OLD-1", "SCAN").ONLINE, "OFFLINE");
    EXPECT_TRUE(subRecycleDoc(stored("BR-300-A")));
    EXPECT_FALSE(person.messages.last().text.contains("has moved the file"))
        << person.messages.last().text.toStdString();
}

TEST_F(Moving, AnotherMediumIsNotTakenForTheOneThatHoldsTheDocument) {
    const DocRecord online = stored("BR-300-A");
    const auto insert = [&](const QByteArray& content, int days) {
        const QString place = stored("BR-300-A").LOCATION + online.EXT;
        files::write(place, content);
        QFile file(files::native(place));
        ASSERT_TRUE(
            file.open(QFile::ReadWrite) &&
            file.setFileTime(QDateTime::currentDateTime().addDays(days), QFile::FileModificationTime));
    };
    ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Disc 7"}).done);
    files::remove(online.DWGFILE);
    insert("as of last year", -300);
    const BatchOutcome wrong = relocate(stored("BR-300-A"), {Relocation::BringOnline});
    EXPECT_TRUE(wrong.reason.contains("another medium, Disc 7")) << wrong.reason.toStdString();
    EXPECT_EQ(stored("BR-300-A").LOCATIONNOTE, "Disc 7");
    insert("gone on with there", 1);
    EXPECT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).done);
    EXPECT_EQ(files::read(online.DWGFILE), "gone on with there");
}

TEST_F(Moving, AnEarlierStickIsNotTakenForTheOneThatHoldsTheLatestWork) {
    for (const char* type : {".TXT", ".XCM"}) {
        const DocRecord online = stored("BR-300-A");
        files::write(online.FILEDESC + type, "first trip");
        ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Stick", true}).done);
        ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).done);
        saveTomorrow(online.FILEDESC + type, "second trip");
        ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::TakeOffline, medium, "Stick", true}).done);
        const QString there = stored("BR-300-A").LOCATION + type;
        files::write(there, "first trip");
        EXPECT_FALSE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).done) << type;
        saveTomorrow(there, "work");
        EXPECT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).done) << type;
        EXPECT_EQ(files::read(online.FILEDESC + type), "work");
    }
}

TEST_F(Moving, FilesKeepTheirNameWhereTheRowHasNone) {
    const DocRecord read = changed("BR-300-A", &DocRecord::DRGNO, "");
    DocRecord document = read;
    document.PROJECT = "SCHOOL";
    ASSERT_TRUE(subSaveDocProperties(read, document));
    EXPECT_EQ(GetFileNameOfPath(document.FILEDESC), GetFileNameOfPath(read.FILEDESC));
    person.answers = {Yes};
    ASSERT_TRUE(archiveOnRequest(document));
    const DocRecord archived = stored("BR-300-A", "ARCH");
    EXPECT_EQ(GetFileNameOfPath(archived.FILEDESC), GetFileNameOfPath(read.FILEDESC));
    EXPECT_TRUE(files::exists(archived.DWGFILE));
}

TEST_F(Moving, NoDocumentTakesAFileOrItsPlaceFromAnotherThatNamesIt) {
    const DocRecord read = stored("BR-300-A");
    const QByteArray content = files::read(read.DWGFILE);
    const auto otherNames = [](const QString& base) { changed("BR-200-B", &DocRecord::FILEDESC, base); };
    otherNames(read.FILEDESC);
    DocRecord edited = read;
    edited.PROJECT = "SCHOOL";
    EXPECT_FALSE(subSaveDocProperties(read, edited));
    files::write(medium + "\\New.TXT", "collected");
    DocRecord document = read;
    person.answers = {Yes};
    EXPECT_FALSE(CollectFile(document, [&] { return medium + "\\New.TXT"; }));
    EXPECT_EQ(files::read(read.DWGFILE), content);

    otherNames(*fnGetProjectPath("SCHOOL") + '\\' + GetFileNameOfPath(read.FILEDESC));
    EXPECT_FALSE(subSaveDocProperties(read, edited)) << "whose file may be away";

    ASSERT_TRUE(relocate(read, {Relocation::TakeOffline, medium, "Disc 7"}).done);
    otherNames(read.FILEDESC);
    files::write(read.DWGFILE, "another's");
    EXPECT_FALSE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).done);
    EXPECT_EQ(files::read(read.DWGFILE), "another's");
}

TEST_F(Moving, NothingIsStoredInThePlaceOfAProjectsFolderThatIsAway) {
    glb_blnSecDel = glb_blnSecCreateDoc = true;
    const QString folder = *fnGetProjectPath("BRIDGE");
    files::write(medium + "\\New.TXT", "collected");
    ASSERT_TRUE(relocate(stored("BR-200-B"), {Relocation::TakeOffline, medium, "Disc 7"}).done);
    ASSERT_TRUE(QDir().rename(files::native(folder), files::native(folder + " (old)")));
    const std::pair<const char*, std::function<void()>> ways[] = {
        {"a file that is collected",
         [&] {
             DocRecord notes = stored("BR-300-A");
             EXPECT_FALSE(CollectFile(notes, [&] { return medium + "\\New.TXT"; }));
         }},
        {"one that comes back online",
         [] { EXPECT_FALSE(relocate(stored("BR-200-B"), {Relocation::BringOnline}).done); }},
        {"a scan",
         [] {
             const DocRecord scanned = stored("OLD-1", "SCAN");
             DocRecord edited = scanned;
             edited.PROJECT = "BRIDGE";
             EXPECT_FALSE(subMoveScanToMain(scanned, edited));
             EXPECT_TRUE(files::exists(scanned.DWGFILE));
         }},
        {"a report", [&] {
             const report::Document report("Parts List");
             EXPECT_THROW(RegisterPreview(report, {"Parts List", "BR-100-B", "PL", stored("BR-100-B")}),
                          Failure);
         }}};
    for (const auto& [what, store] : ways) {
        person.answers = {Yes};
        store();
        EXPECT_FALSE(files::folderExists(folder)) << what;
        if (files::folderExists(folder)) QDir(files::native(folder)).removeRecursively();
    }

    // People make room on the disk once all has been taken off line.
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [ONLINE] = 'OFFLINE' WHERE [PROJECT] = 'BRIDGE'");
    EXPECT_TRUE(relocate(stored("BR-200-B"), {Relocation::BringOnline}).done);
    EXPECT_TRUE(files::exists(stored("BR-200-B").DWGFILE));
}

TEST_F(Moving, AFieldThatSomebodyElseHasChangedIsReplacedOnlyAfterAnAnswer) {
    const DocRecord read = stored("BR-300-A");
    DocRecord edited = read;
    edited.TITLE = "Mine";
    changed("BR-300-A", &DocRecord::TITLE, "Theirs");
    changed("BR-300-A", &DocRecord::NOTES, "Written meanwhile");
    person.answers = {No, Yes};
    EXPECT_FALSE(subSaveDocProperties(read, edited));
    EXPECT_TRUE(person.messages.value(0).text.contains("is now \"Theirs\""));
    EXPECT_EQ(stored("BR-300-A").TITLE, "Theirs");
    ASSERT_TRUE(subSaveDocProperties(read, edited));
    EXPECT_EQ(stored("BR-300-A").TITLE + stored("BR-300-A").NOTES, "MineWritten meanwhile");

    const DocRecord before = stored("BR-300-A");
    changed("BR-300-A", &DocRecord::ISSUE, "ISSUED");
    edited = before;
    edited.TITLE = "Of an issued document";
    EXPECT_FALSE(subSaveDocProperties(before, edited));
}

TEST_F(Moving, WhoCorrectsWhatIsInForceIsToldOfItsNextRevision) {
    glb_blnSecCheck = true;
    const DocRecord read = changed("BR-200-A", &DocRecord::TITLE, "Parapte");
    for (const char* next : {"Parapte", "Parapet and lamps"}) {  // somebody may have corrected it there
        changed("BR-200-B", &DocRecord::TITLE, next);
        DocRecord edited = changed("BR-200-A", &DocRecord::TITLE, "Parapte");
        edited.TITLE = "Parapet";
        person.messages.clear();
        ASSERT_TRUE(subSaveDocProperties(read, edited));
        EXPECT_EQ(person.messages.size(), next == read.TITLE) << next;
    }
}

TEST_F(Moving, AScannedDocumentFollowsItsLegendAndComesToTheMainRegister) {
    const DocRecord read = stored("OLD-1", "SCAN");
    DocRecord rival = read, edited = read;
    rival.DWGNO = "OLD-2";
    rival.FILEDESC += "X";
    ASSERT_TRUE(fnSaveDoc(rival, SaveMode::New));
    const DocKey scan = GetDocKey(read), minutes{"BR-300-A", "01", "MAIN"}, oldDeck{"BR-100-A", "01", "ARCH"};
    ASSERT_TRUE(AddHistoryItem(scan, {"0", "1", "01-02-1970", "SMITH", "First Issue"}) &&
                AddDevHistoryItem(scan, {"1", "01-02-1970", "10:00", "SMITH", "Sketch"}) &&
                AddDistributionItem(scan, {"CLIENT", "01/02/1970", "Sent", false, true, "T-1"}) &&
                Createfold("OLD-1", "01", "BRIDGE", "SCAN") && Addtofold(scan, minutes));
    AddReference(scan, minutes);
    SetDocTrustee("READER", "P", "OLD-1", "01", {true, true});
    for (const DocKey& holder : {minutes, oldDeck}) {
        AddReference(holder, scan);
        ASSERT_TRUE(Addtofold(holder, scan));
    }
    struct : PlacedItems {
        void move(const DocKey& from, const DocKey& to) override { moves += from.DWGNO + '>' + to.DWGNO; }
        QString moves;
    } items;
    const Provided<PlacedItems> equipment(items);
    edited.REVDESCRIPTION = "2";
    ASSERT_TRUE(subSaveDocProperties(read, edited));
    EXPECT_EQ(items.moves, "OLD-1>OLD-2~1");
    EXPECT_EQ(stored("OLD-2~1", "SCAN").REVDESCRIPTION, "2~1");
    EXPECT_EQ(ReturnRefs(minutes), (QList<DocKey>{{"OLD-2~1", "01", "SCAN"}}));

    person.answers = {Yes};
    ASSERT_TRUE(subMoveScanToMain(DocRecord(edited), edited));
    EXPECT_EQ(countOf("NEWMAIN", "SCAN", "OLD-2~1"), 0);
    EXPECT_TRUE(files::exists(stored("OLD-2~1").DWGFILE) && !files::exists(read.DWGFILE));

    const DocKey main{"OLD-2~1", "01", "MAIN"};
    EXPECT_EQ(historyOf(main).value(0).Revby + LoadDistributionList(main).value(0).TransID, "SMITHT-1");
    EXPECT_EQ(countOf("DEVHISTORY", "MAIN", main.DWGNO), 1);
    EXPECT_EQ(docTrustees(main.DWGNO, "01").size(), 1);
    EXPECT_TRUE(fnIsFolder(main.DWGNO, "01", "MAIN"));
    EXPECT_EQ(ReturnRefs(main) + ReturnFolderSubEntries(main), (QList<DocKey>{minutes, minutes}));
    for (const DocKey& holder : {minutes, oldDeck})
        EXPECT_EQ(ReturnRefs(holder) + ReturnFolderSubEntries(holder), (QList<DocKey>{main, main}));
    for (const char* table : {"HISTORY", "DEVHISTORY", "DISTRIBUTION", "REFERENCE"})
        EXPECT_EQ(
            BorrowedTable(table, "SCAN")->value("SELECT COUNT(*) FROM [" + QString(table) + ']').toInt(), 0)
            << "the next scan of that number must not get them: " << table;
}

TEST_F(Moving, AnIssuedScanComesInForceOnlyWhereNoOtherRevisionIs) {
    for (const auto& [number, status] :
         {std::pair("PIER-0", "ISSUED"), std::pair("BR-100-0", "REGISTERED")}) {
        DocRecord scan = stored("OLD-1", "SCAN");
        scan.DWGNO = number;
        scan.REVDESCRIPTION = "0";
        scan.ISSUE = "ISSUED";
        setFileBase(scan, medium + '\\' + number);
        files::write(scan.DWGFILE, "scan");
        ASSERT_TRUE(fnSaveDoc(scan, SaveMode::New));
        ASSERT_TRUE(UpdatePartsListRow(GetDocKey(scan), {"P-1", "1", 4}, ListAction::New));
        DocRecord edited = stored(number, "SCAN");
        person.answers = {Yes};
        ASSERT_TRUE(subMoveScanToMain(DocRecord(edited), edited));
        EXPECT_EQ(stored(number).ISSUE, status) << number;
    }
}

TEST_F(Moving, ScansWhoseNumbersEndInTheirRevisionsByChanceStayTwoDrawings) {
    glb_ServerSettings.PartsEnabled = true;
    for (const auto& [number, legend] : {std::pair("KH-101", "1"), std::pair("KH-102", "2")}) {
        DocRecord scan = stored("OLD-1", "SCAN");
        scan.DWGNO = number;
        scan.REVDESCRIPTION = legend;
        scan.ISSUE = "ISSUED";
        setFileBase(scan, medium + '\\' + number);
        files::write(scan.DWGFILE, number);
        ASSERT_TRUE(fnSaveDoc(scan, SaveMode::New));
        ASSERT_TRUE(UpdatePartsListRow(GetDocKey(scan), {"P-1", "1", 4}, ListAction::New));
        DocRecord edited = stored(number, "SCAN");
        person.answers = {ask::Answer::No, Yes};
        ASSERT_TRUE(subMoveScanToMain(DocRecord(edited), edited));
        EXPECT_EQ(edited.DWGNO, QString(number) + '/' + legend);
        EXPECT_EQ(stored(edited.DWGNO).ISSUE, "ISSUED") << person.messages.last().text.toStdString();
        EXPECT_EQ(GetPartsListRows(GetDocKey(edited)).size(), 1);
        EXPECT_EQ(GetPartsListRows(GetDocKey(scan)).size(), 0) << "the next document of its number gets none";
    }
}

TEST_F(Moving, AScanTakesNothingFromTheDrawingWhoseNumberItHad) {
    glb_ServerSettings.PartsEnabled = true;
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [DWGNO] = 'OLD-1' WHERE [DWGNO] = 'BR-300-A'");
    const DocKey drawing{"OLD-1", "01", "MAIN"};
    ASSERT_TRUE(UpdatePartsListRow(drawing, {"P-1", "1", 4}, ListAction::New));
    SetDocTrustee("MANAGER", "P", "OLD-1", "01", TrusteeRights::all());
    struct : PlacedItems {
        void move(const DocKey&, const DocKey&) override { ADD_FAILURE() << "they may be the drawing's"; }
    } items;
    const Provided<PlacedItems> equipment(items);
    const DocRecord read = stored("OLD-1", "SCAN");
    DocRecord edited = read;
    edited.REVDESCRIPTION = "2";
    ASSERT_TRUE(subSaveDocProperties(read, edited));
    for (const QString& number : {QString("OLD-1"), edited.DWGNO}) {
        EXPECT_EQ(docTrustees(number, "01").size(), 1) << number.toStdString();
        EXPECT_EQ(GetPartsListRows({number, "01", "MAIN"}).size(), 1) << number.toStdString();
    }
}

TEST_F(Moving, EquipmentFindsTheRevisionInForceThoughOneWasDeletedBefore) {
    struct : PlacedItems {
        void move(const DocKey& from, const DocKey& to) override { moves += from.DWGNO + '>' + to.DWGNO; }
        QStringList moves;
    } items;
    const Provided<PlacedItems> equipment(items);
    DocRecord right = stored("BR-100-B");
    person.answers = {Yes, Yes};
    ASSERT_TRUE(subRecycleDoc(right));
    right.SEEDFILE = medium + "\\right.PDF";
    files::write(right.SEEDFILE, "%PDF-1.4 the right one\n%%EOF");
    ASSERT_TRUE(subRegisterDoc(right, {.original = {{"BR-100-A", "01", "ARCH"}}}));
    EXPECT_EQ(items.moves, QStringList({"BR-100-B>BR-100-A", "BR-100-A>BR-100-B"}));
}

TEST_F(Moving, CollectingNeedsAKnownKindOfFile) {
    DocRecord document = stored("BR-300-A");
    files::setReadOnly(document.DWGFILE, true);  // somebody looks at it
    person.answers = {Yes, Yes, Yes};
    for (const QString extension : {".QQQ", ".TXT ", ".PDF"}) {
        files::write(medium + "\\New" + extension.trimmed(), "collected");
        EXPECT_EQ(CollectFile(document, [&] { return medium + "\\New" + extension; }), extension == ".PDF");
    }
    EXPECT_EQ(files::read(stored("BR-300-A").DWGFILE), "collected");
    EXPECT_FALSE(files::exists(document.FILEDESC + ".TXT")) << "it would be sent out beside the new one";
    EXPECT_TRUE(person.messages.last().text.contains("BR-300_01_A.TXT of BR-300-A Sht. 01 is at "));

    // A large one that came compressed. Windows go on painting while it is copied.
    const QByteArray large(64 << 20, 'x');
    files::write(medium + "\\Large.PDF", large);
    zips::pack({medium + "\\Large.PDF"}, medium + "\\Large.ZIP", {});
    bool painted = false;
    const QObject window;  // no event comes after it
    const auto copying = files::onTaking([&](const QString& path, files::Taking) {
        if (path.endsWith("BR-300_01_A.PDF")) QTimer::singleShot(0, &window, [&] { painted = true; });
    });
    person.answers = {Yes};
    EXPECT_TRUE(CollectFile(document, [&] { return medium + "\\Large.ZIP"; }));
    EXPECT_EQ(files::read(stored("BR-300-A").DWGFILE), large);
    EXPECT_TRUE(painted);

    files::write(medium + "\\Wrong.PDF", "another drawing");
    person.answers = {Yes};
    EXPECT_TRUE(CollectFile(document, [&] { return medium + "\\Wrong.PDF"; }));
    const QString kept = person.messages.last().text.section(" is at ", 1).trimmed();
    EXPECT_TRUE(files::exists(kept) && files::read(kept) == large) << "nobody could go back to it";

    // What an application has saved beside the document becomes the document.
    person.answers = {Yes};
    files::write(document.FILEDESC + ".TXT", "saved as");
    EXPECT_TRUE(CollectFile(document, [&] { return document.FILEDESC + ".TXT"; }));
    EXPECT_EQ(files::read(stored("BR-300-A").DWGFILE), "saved as");

    // A colleague takes it over while a file is being chosen.
    person.answers = {Yes};
    EXPECT_FALSE(CollectFile(document, [&] {
        changed("BR-300-A", &DocRecord::CHECKED, "ENGINEER");
        return medium + "\\New.PDF";
    }));
}

/// The document is open somewhere. He tries again the next day, and somebody has freed it by then.
TEST_F(Moving, WhoCollectsAFileAtTheSecondTryReplacesNoColleaguesWork) {
    DocRecord document = stored("BR-300-A");
    struct Away : ScriptedPerson {
        ask::Answer message(const ask::Message& box) override {
            if (box.buttons != ask::Buttons::RetryCancel) return ScriptedPerson::message(box);
            isOpen = false;
            saveTomorrow(file, "the colleague's");
            return Retry;
        }
        QString file;
        bool isOpen = true;
    } away;
    away.file = document.DWGFILE;
    away.answers = {Yes};
    const auto program = files::onTaking([&](const QString& path, files::Taking how) {
        if (away.isOpen && how == files::Taking::Changed && path == files::native(away.file))
            throw Failure("It is open", failures::permissionDenied);
    });
    files::write(medium + "\\New.TXT", "collected");
    EXPECT_FALSE(CollectFile(document, [&] { return medium + "\\New.TXT"; }));
    EXPECT_FALSE(away.isOpen);
    EXPECT_EQ(files::read(away.file), "the colleague's");
}

TEST_F(Moving, OfflineAndBackReplacesNoStrangerAndNeedsTheMedium) {
    const DocRecord online = stored("BR-300-A");
    const QByteArray content = files::read(online.DWGFILE);
    files::write(medium + "\\BR-300_01_A.TXT", "a stranger");
    const QString markup = online.FILEDESC + ".XCM";
    files::write(markup, "remarks");
    {
        QFile file(files::native(markup));
        ASSERT_TRUE(file.open(QFile::ReadWrite) &&
                    file.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime));
    }
    const BatchOutcome taken = relocate(online, {Relocation::TakeOffline, medium, "Disc 7"});
    ASSERT_TRUE(taken.done);
    EXPECT_TRUE(taken.remark.contains("BR-300_01_A_2.TXT")) << "else he works on the stranger";
    files::write(markup, "later remarks");
    const DocRecord offline = stored("BR-300-A");
    EXPECT_EQ(offline.ONLINE + offline.LOCATIONNOTE, "OFFLINEDisc 7");
    EXPECT_EQ(files::read(medium + "\\BR-300_01_A.TXT"), "a stranger");

    files::remove(online.DWGFILE);
    files::move(offline.LOCATION + ".TXT", medium + "\\Elsewhere");
    EXPECT_FALSE(relocate(offline, {Relocation::BringOnline}).done);
    EXPECT_EQ(stored("BR-300-A").ONLINE, "OFFLINE");
    files::move(medium + "\\Elsewhere", offline.LOCATION + ".TXT");
    files::write("C:\\Letter.PDF", "private");
    const QString link = files::native(offline.LOCATION + ".PDF");
    ASSERT_TRUE(QFile::link(files::native("C:\\Letter.PDF"), link));
    EXPECT_TRUE(relocate(offline, {Relocation::BringOnline}).reason.contains("is a link"));
    EXPECT_FALSE(files::exists(online.FILEDESC + ".PDF")) << "whoever had the medium has chosen it";
    QFile::remove(link);
    ASSERT_TRUE(relocate(offline, {Relocation::BringOnline}).done);
    EXPECT_EQ(files::read(markup), "later remarks");
    EXPECT_EQ(stored("BR-300-A").ONLINE, "ONLINE");
    EXPECT_EQ(files::read(online.DWGFILE), content);
}

TEST_F(Moving, WhoTakesADrawingAlongAgainFindsItUnderItsName) {
    const QString named = medium + "\\BR-300_01_A", office = stored("BR-300-A").DWGFILE;
    const auto takeAlong = [&] {
        EXPECT_TRUE(relocate(stored("BR-300-A"), {Relocation::TakeOffline, medium, "Stick", true}).done);
        return files::read(named + ".TXT");
    };
    (void)takeAlong();
    saveTomorrow(named + ".TXT", "drawn on site");
    EXPECT_FALSE(relocate(stored("BR-300-A"), {Relocation::TakeOffline, medium, "Stick", true}).done);
    ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).done);
    files::write(office, "drawn at the office");
    EXPECT_EQ(takeAlong(), "drawn at the office") << "his work on the other one would never come home";
    EXPECT_EQ(files::read(named + "_2.TXT"), "drawn on site");

    ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::Recommission}).done);
    files::write(office, "drawn later");
    EXPECT_EQ(takeAlong(), "drawn later");
}

TEST_F(Moving, ADrawingOnAStickGivesWayToNoneThatHasGotItsNumberSince) {
    (void)changed("BR-300-A", &DocRecord::DRGNO, "1234");  // as where files are called by a count
    const auto takeAlong = [&](const QString& number) {
        EXPECT_TRUE(relocate(stored(number), {Relocation::TakeOffline, medium, "Stick", true}).done);
    };
    takeAlong("BR-300-A");
    const QByteArray approved = files::read(stored("BR-300-A").DWGFILE);
    (void)changed("BR-300-A", &DocRecord::DWGNO, "BR-300-1");
    DocRecord next = stored("BR-300-1");
    next.DWGNO = "BR-300-A";
    next.DRGNO = "1235";
    next.ONLINE = next.LOCATION = "ONLINE";
    setFileBase(next, SplitPath(next.FILEDESC).folder + "\\1235");
    files::write(next.DWGFILE, "another drawing");
    ASSERT_TRUE(fnSaveDoc(next, SaveMode::New));
    takeAlong("BR-300-A");
    EXPECT_EQ(files::read(stored("BR-300-1").LOCATION + ".TXT"), approved);
    EXPECT_EQ(files::read(stored("BR-300-A").LOCATION + ".TXT"), "another drawing");
}

TEST_F(Moving, ADocumentStaysOnlineWhereItsPlaceOffLineCouldNotBeNoted) {
    const QString folder = medium + ('\\' + QString(120, 'x')).repeated(2);
    files::createFolder(folder);
    const BatchOutcome outcome = relocate(stored("BR-300-A"), {Relocation::TakeOffline, folder, "Disc 7"});
    EXPECT_TRUE(!outcome.done && outcome.reason.contains("can't hold")) << outcome.reason.toStdString();
    EXPECT_EQ(stored("BR-300-A").ONLINE, "ONLINE");
    EXPECT_EQ(files::list(folder), QStringList());
}

TEST_F(Moving, WorkDoneOffLineComesBackWithoutThePlotFromBeforeAndNeverInPart) {
    const DocRecord online = stored("BR-300-A");
    const QByteArray content = files::read(online.DWGFILE);
    const auto changeThere = [](const QByteArray& work) {
        saveTomorrow(stored("BR-300-A").LOCATION + ".TXT", work);
    };
    files::write(online.FILEDESC + ".PDF", "plot");
    ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Disc 7"}).done);
    for (const QByteArray& part : {QByteArray(), QByteArray("PK\3\4 half a text")}) {
        changeThere(part);
        EXPECT_FALSE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).done);
        EXPECT_EQ(files::read(online.DWGFILE), content);
    }

    changeThere("work");
    glb_ServerSettings.PartsEnabled = true;
    files::write(stored("BR-300-A").LOCATION + ".PLO", "1,P-100,2\r\n");
    const QString plot = stored("BR-300-A").LOCATION + ".PDF";
    saveTomorrow(plot, "%PDF-1.4 half a plot");
    files::write(online.DWGFILE, "what a colleague did meanwhile");
    const BatchOutcome outcome = relocate(stored("BR-300-A"), {Relocation::BringOnline});
    EXPECT_TRUE(outcome.remark.contains("Extract parts")) << outcome.remark.toStdString();
    EXPECT_EQ(files::read(online.DWGFILE), "work");
    EXPECT_TRUE(outcome.remark.contains("stays at " + plot)) << outcome.remark.toStdString();
    const QString kept = outcome.remark.section(" is at ", 1).section("\r\n", 0, 0);
    EXPECT_EQ(files::read(kept), "what a colleague did meanwhile") << outcome.remark.toStdString();
    EXPECT_TRUE(plotOf(online.DWGFILE).isEarlier);

    ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::TakeOffline, medium, "Disc 7"}).done);
    const QString there = stored("BR-300-A").LOCATION + ".TXT";
    files::write(there, "earlier work");
    files::write(stored("BR-300-A").LOCATION + ".PDF", "its plot");
    saveTomorrow(online.DWGFILE, "what a colleague did later");
    EXPECT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).remark.contains("stays at " + there));
    EXPECT_EQ(files::read(online.DWGFILE), "what a colleague did later");
    EXPECT_FALSE(files::exists(online.FILEDESC + ".PDF")) << "people would be sent it as what that shows";
}

TEST_F(Moving, WhatIsIssuedOrBeingSignedComesBackOnlineAsItWas) {
    for (const char* status : {"ISSUED", "IN-WORKFLOW"}) {
        const DocRecord online = changed("BR-300-A", &DocRecord::ISSUE, status);
        const QByteArray content = files::read(online.DWGFILE);
        files::write(online.FILEDESC + ".XCM", "remarks");
        ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Disc 7"}).done);
        const DocRecord offline = stored("BR-300-A");
        saveTomorrow(offline.LOCATION + ".TXT", "something else");
        files::write(offline.LOCATION + ".XCM", "later remarks");
        const BatchOutcome outcome = relocate(offline, {Relocation::BringOnline});
        ASSERT_TRUE(outcome.done);
        EXPECT_TRUE(outcome.remark.contains("its newer file stays at " + offline.LOCATION + ".TXT"))
            << status;
        EXPECT_EQ(files::read(online.DWGFILE), content) << status;
        EXPECT_EQ(files::read(online.FILEDESC + ".XCM"), "later remarks") << "people go on marking it up";
        for (const char* type : {".TXT", ".XCM"}) files::remove(offline.LOCATION + type);

        ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::TakeOffline, medium, "Disc 7"}).done);
        const QString print = stored("BR-300-A").LOCATION + ".PDF";
        files::write(print, "a print with somebody's remarks");
        EXPECT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).remark.contains(print)) << status;
        EXPECT_FALSE(files::exists(online.FILEDESC + ".PDF")) << "everybody would see it as the drawing";
        for (const char* type : {".TXT", ".XCM", ".PDF"}) files::remove(print.chopped(4) + type);

        ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::TakeOffline, medium, "Disc 7"}).done);
        saveTomorrow(print.chopped(4) + ".TXT", "something else");
        files::write(print, "a print with somebody's remarks");
        files::write(print.chopped(4) + ".JBS", drawing::written({}) + status);  // of somebody who has left
        EXPECT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).remark.contains(print)) << status;
        EXPECT_TRUE(files::exists(online.FILEDESC + ".JBS")) << status;
        files::remove(online.FILEDESC + ".JBS");
        for (const char* type : {".TXT", ".XCM", ".PDF", ".JBS"}) files::remove(print.chopped(4) + type);
    }
}

TEST_F(Moving, RemarksInAPlotThatStayOnTheMediumAreNamed) {
    const DocRecord online = stored("BR-300-A");
    for (const QString status : {"REGISTERED", "ISSUED"}) {
        files::write(online.FILEDESC + ".PDF", pdfWith({}));
        const DocRecord document = changed("BR-300-A", &DocRecord::ISSUE, status);
        ASSERT_TRUE(relocate(document, {Relocation::TakeOffline, medium, "Stick", true}).done);
        const QString plot = stored("BR-300-A").LOCATION + ".PDF";
        saveTomorrow(plot, pdfWith(pdfRemark));
        if (status != u"ISSUED") saveTomorrow(online.DWGFILE, "what a colleague did meanwhile");
        EXPECT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).remark.contains(plot))
            << status.toStdString();
        EXPECT_EQ(files::read(online.FILEDESC + ".PDF"), pdfWith({})) << status.toStdString();
    }
}

TEST_F(Moving, MarkupsFromSiteAreNamedWhereTheNextRevisionHasBegunWithoutThem) {
    for (const QString status : {"ISSUED", "ISSUED_"}) {
        const DocRecord document = changed("BR-300-A", &DocRecord::ISSUE, status);
        ASSERT_TRUE(relocate(document, {Relocation::TakeOffline, medium, "Stick", true}).done);
        saveTomorrow(stored("BR-300-A").LOCATION + ".XCM", status.toUtf8());
        const QString told = relocate(stored("BR-300-A"), {Relocation::BringOnline}).remark;
        EXPECT_EQ(told.contains("next revision doesn't have them"), status == u"ISSUED_")
            << told.toStdString();
        EXPECT_EQ(files::read(document.FILEDESC + ".XCM"), status.toUtf8());
    }
}

TEST_F(Moving, RemarksThatWereErasedMeanwhileDontComeBackFromAMedium) {
    glb_strRedlineExt = "XCM";
    glb_blnSecViewMarkup = glb_blnSecCreateMarkup = true;
    const DocRecord online = stored("BR-300-A");
    const QString erased = online.FILEDESC + ".XCM", drawnThere = online.FILEDESC + ".002";
    files::write(erased, "dealt with there");
    ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Stick", true}).done);
    files::remove(stored("BR-300-A").LOCATION + ".XCM");
    const QString told = relocate(stored("BR-300-A"), {Relocation::BringOnline}).remark;
    EXPECT_FALSE(files::exists(erased));
    EXPECT_EQ(files::read(told.section("They are at ", 1)), "dealt with there") << "it may be another stick";

    files::write(erased, "dealt with");
    ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Stick", true}).done);
    files::remove(erased);
    files::write(stored("BR-300-A").LOCATION + ".002", "from site");
    ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).done);
    EXPECT_FALSE(files::exists(erased));
    EXPECT_EQ(files::read(drawnThere), "from site");
}

TEST_F(Moving, WhatWasChangedOnADiscAfterItsIssueIsNamed) {
    const DocRecord issued = changed("BR-300-A", &DocRecord::ISSUE, "ISSUED");
    for (const bool isChanged : {false, true}) {
        ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::TakeOffline, medium, "Disc 7"}).done);
        files::remove(issued.DWGFILE);
        if (isChanged) saveTomorrow(stored("BR-300-A").LOCATION + ".TXT", "something else");
        const BatchOutcome outcome = relocate(stored("BR-300-A"), {Relocation::BringOnline});
        ASSERT_TRUE(outcome.done);
        EXPECT_EQ(outcome.remark.contains("has been changed since"), isChanged)
            << outcome.remark.toStdString();
    }
}

TEST_F(Moving, WhatLiesOnADiscAloneComesBackWithAllThatLayBesideIt) {
    changed("BR-300-A", &DocRecord::CHECKED, "ENGINEER");
    const DocRecord online = stored("BR-300-A");
    const QStringList types = {".TXT", ".PDF", ".XCM"};
    // A plot may need a password, or be damaged: nobody is shown another one for that.
    for (const QString& type : types.mid(1)) files::write(online.FILEDESC + type, "%PDF-1.4 beside it");
    ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Disc 7"}).done);
    for (const QString& type : types) files::remove(online.FILEDESC + type);
    const BatchOutcome outcome = relocate(stored("BR-300-A"), {Relocation::BringOnline});
    EXPECT_TRUE(outcome.done);
    EXPECT_EQ(outcome.remark, QString()) << outcome.remark.toStdString();
    for (const QString& type : types)
        EXPECT_TRUE(files::exists(online.FILEDESC + type)) << type.toStdString();

    // His drawing isn't replaced by others, so the work waits there for him.
    ASSERT_TRUE(relocate(stored("BR-300-A"), {Relocation::TakeOffline, medium, "Disc 7"}).done);
    saveTomorrow(stored("BR-300-A").LOCATION + ".TXT", "work");
    EXPECT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).reason.contains("ENGINEER"));
    logOn("ENGINEER");
    EXPECT_TRUE(relocate(stored("BR-300-A"), {Relocation::BringOnline}).done);
    EXPECT_EQ(files::read(online.DWGFILE), "work");
}

TEST_F(Moving, WorkOnAMediumOfWhichNothingWasNotedIsNamed) {
    const DocRecord online = stored("BR-300-A");
    ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Stick", true}).done);
    BorrowedTable("REMOTEFILES")->execute("DELETE FROM [REMOTEFILES] WHERE [EXT] IS NOT NULL");
    const QString there = stored("BR-300-A").LOCATION + ".TXT";
    files::write(there, "drawn on site");
    saveTomorrow(online.DWGFILE, "drawn at the office");
    const BatchOutcome outcome = relocate(stored("BR-300-A"), {Relocation::BringOnline});
    EXPECT_TRUE(outcome.remark.contains("stays at " + there)) << outcome.remark.toStdString();
}

TEST_F(Moving, APdfDocumentFromAMediumIsNamedWhereTheOfficeHasALaterOne) {
    const DocRecord online = changed("BR-300-A", &DocRecord::EXT, ".PDF");
    files::write(online.FILEDESC + ".PDF", pdfWith({}));
    ASSERT_TRUE(relocate(online, {Relocation::TakeOffline, medium, "Stick", true}).done);
    const QString there = stored("BR-300-A").LOCATION + ".PDF";
    files::write(there, pdfWith(" "));
    saveTomorrow(online.FILEDESC + ".PDF", pdfWith("  "));
    const BatchOutcome outcome = relocate(stored("BR-300-A"), {Relocation::BringOnline});
    EXPECT_TRUE(outcome.remark.contains("stays at " + there)) << outcome.remark.toStdString();
}

TEST_F(Moving, ABatchArchivesNothingInUseInAWorkflowOrWithoutTheRight) {
    const RelocationOrder order{Relocation::MoveToArchive};
    EXPECT_TRUE(relocate(changed("BR-300-A", &DocRecord::ACTIVEWFID, "ISN-1"), order).inWorkflow);
    EXPECT_FALSE(relocate(changed("BR-200-B", &DocRecord::USE, "BY ENGINEER"), order).done);
    logOn("ENGINEER");
    EXPECT_FALSE(relocate(stored("SC-100-A"), order).done);
    logOn("MANAGER");
    ASSERT_TRUE(relocate(stored("SC-100-A"), order).done);
    EXPECT_TRUE(stored("SC-100-A", "ARCH").NOTES.contains("Moved to Archived"));
    EXPECT_TRUE(files::exists(glb_strCentralPath + "\\OLDIDG\\SC-100_01_A.PDF"));
    files::remove(stored("BR-300-A").DWGFILE);
    const BatchOutcome outcome = relocate(changed("BR-300-A", &DocRecord::ACTIVEWFID, ""), order);
    EXPECT_TRUE(outcome.done && outcome.remark.contains("without its file"));
    // Who issues drawings needn't be a supervisor for that.
    glb_blnSecSuper = false;
    EXPECT_TRUE(archiveInBatch(stored("BR-100-B")).done);
}

TEST_F(Moving, TheViewerLetsGoOfAFileBeforeItIsFoundInUse) {
    const DocRecord document = stored("BR-300-A");
    QProcess reader;
    reader.setStandardInputFile(files::native(document.DWGFILE));
    reader.start("sleep", {"60"});
    ASSERT_TRUE(reader.waitForStarted());
    const auto viewer = files::onTaking([&](const QString& path, files::Taking) {
        if (path != files::native(document.DWGFILE)) return;
        reader.kill();
        reader.waitForFinished();
    });
    EXPECT_TRUE(archiveInBatch(document).done);
}

struct ThreePages : PrintEngine {
    int open(const QString&, bool) override { return 3; }
    void print(int page, const QString& watermark) override {
        if (page == jammed) throw Failure("Paper jam");
        printed.append(QString::number(page) + watermark);
    }
    void finish() override {}
    int jammed = 0;
    QStringList printed;
};

TEST_F(Moving, APlotIsRecordedOnlyWhenEveryPageWasPrinted) {
    const DocRecord document = stored("BR-300-A");
    const PlotOrder order{.utility = internalPlot,
                          .attention = attentionText({"JOANN", "ANN", "JOANN"}),
                          .range = "2,3",
                          .copies = 2};
    ThreePages jamming, sound;
    jamming.jammed = 3;
    EXPECT_FALSE(plotDocument(document, order, jamming).done);
    EXPECT_EQ(countOf("DISTRIBUTION", "MAIN", "BR-300-A"), 0);
    ASSERT_TRUE(AddDistributionItem(GetDocKey(document), {.Name = "READER"}));
    PlotOrder oneEach = order;
    oneEach.attention += "READER;";
    const BatchOutcome outcome = plotDocument(document, oneEach, sound);
    ASSERT_TRUE(outcome.done);
    EXPECT_TRUE(outcome.remark.endsWith("for READER")) << "he goes on waiting";
    EXPECT_EQ(sound.printed,
              (QStringList{"2Copy for JOANN", "2Copy for ANN", "3Copy for JOANN", "3Copy for ANN"}));
    EXPECT_EQ(countOf("DISTRIBUTION", "MAIN", "BR-300-A"), 3);
    for (const auto& [range, pages] :
         {std::pair{"2 - 3", "23"}, {"3", "3"}, {"all", "123"}, {"1,2,3", ""}, {"2 to 3", ""}, {"", ""}}) {
        ThreePages engine;
        const PlotOrder some{.utility = internalPlot, .watermark = false, .range = range};
        const bool done = plotDocument(document, some, engine).done;
        EXPECT_EQ(done, *pages != 0) << range;
        EXPECT_EQ(engine.printed.join(QString()), pages) << range;
    }

    for (const auto& [line, done] :
         {std::pair{"true <INFILE>", true}, {"false <INFILE>", false}, {"true <OUTFILE>", false}}) {
        desktopDb().execute("INSERT INTO [UTILITY] ([NAME],[RUNLINE],[outputtype]) VALUES (?,?,'.PLT')",
                            {line, line});
        EXPECT_EQ(plotDocument(document, {.utility = line}, sound).done, done) << line;
    }
    EXPECT_TRUE(plotDocument(document, {.utility = ""}, sound).reason.contains("plots .TXT files"));
    EXPECT_EQ(countOf("DISTRIBUTION", "MAIN", "BR-300-A"), 3) << "a print for nobody in particular";
}

TEST_F(Moving, UtilitiesGetADocumentOfAnotherTypeOnlyFromWhoTrustsIt) {
    DocRecord document = stored("BR-300-A");
    document.EXT = ".STEPS";
    files::write(document.FILEDESC + document.EXT, "echo run >> RUN.TXT");
    desktopDb().execute(
        "INSERT INTO [UTILITY] ([NAME],[RUNLINE],[WorkDir]) VALUES ('Run','sh <INFILE>','C:\\')");
    desktopDb().execute("UPDATE [AppsTable] SET [IssueCommand] = 'Run' WHERE [APPNAME] = 'NOTE'");
    ThreePages printer;
    person.answers = {No, No};
    EXPECT_FALSE(RunIssueCommand(document));
    EXPECT_FALSE(plotDocument(document, {.utility = "Run"}, printer).done);
    EXPECT_FALSE(files::exists("C:\\RUN.TXT")) << "what a colleague has written";
    person.answers = {Yes};
    EXPECT_TRUE(plotDocument(document, {.utility = "Run"}, printer).done);
    EXPECT_TRUE(files::exists("C:\\RUN.TXT"));
}

TEST_F(Moving, LocksThatStayAndProgramsThatAreMissingAreNamed) {
    const QString folder = glb_strCentralPath + "\\REGS\\";
    files::createFolder(folder);
    for (const char* lock : {"A.LOC", "B.LOC"}) files::write(folder + lock, {});
    files::setReadOnly(folder + "A.LOC", true);
    clearRegisterLocks();
    EXPECT_EQ(person.messages.last().text,
              "1 Register/s Unlocked\r\nThese locks could not be deleted: A.LOC");
    runGeneralSetup();
    EXPECT_EQ(person.messages.last().text,
              "Vellumark General Setup (VMCONFIG.EXE) is not installed on this workstation");
}

}  // namespace
