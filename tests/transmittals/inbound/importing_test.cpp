#include "transmittals/inbound/receiver.h"

#include <QScopedValueRollback>

#include "config/doc_value.h"
#include "detail/folder_list.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_moves.h"
#include "docfiles/incoming_files.h"
#include "docfiles/local_files.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "docfiles/outdated_files.h"
#include "foundation/connections.h"
#include "foundation/paths.h"
#include "foundation/user.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/check.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/properties.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/check_out.h"
#include "parts/lists.h"
#include "platform/database/file/session.h"
#include "platform/database/reach.h"
#include "platform/drawing/apart/pdf_file.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/files/own_places.h"
#include "register/distribution.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/read.h"
#include "register/references.h"
#include "register/save.h"
#include "support/failure_of.h"
#include "support/kills.h"

using namespace receiving;

namespace {

TEST_F(Receiving, WhatSomebodyTypesForAFileIsStoredWithTheDocumentThatItBecomes) {
    // The solution gives these, and issues what was issued by the sender.
    const QStringList given = {"DWGNO", "SHORTDWGNO", "SHEETNO", "REVDESCRIPTION",
                               "ISSUE", "ISSDATE",    "ISSUEBY", "APPROVED"};
    const struct {
        QString file, solution, becomes, sheet;
    } cases[] = {{"BR-100_01_B.PDF", solutions::nextRevision, "BR-100-C", "01"},
                 {"BR-100_02_B.PDF", solutions::nextSheet, "BR-100-B", "03"},
                 {"BR-300_01_A.TXT", solutions::replace, "BR-300-A", "01"},
                 {"BR-200_01_D.SVG", solutions::latestAtStated, "BR-200-D", "01"}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.file.toStdString());
        delivery.receive({file(one.file, {"VMUSER9", "The sender's"})});
        solve(0, one.solution);
        QStringList typed;
        for (const Property& field : delivery.selectedProperties()) {
            if (field.locked || given.contains(field.key)) continue;
            typed += field.key;
            delivery.editSelected(field.key, field.isDate()            ? "03-04-2005"
                                             : field.key == u"PROJECT" ? "SCHOOL"
                                                                       : "My " + field.key);
        }
        EXPECT_GT(typed.size(), 8);
        solve(0, one.solution);  // once more: ours is another project's now
        delivery.LoadGridXmitIn(*ReadTransmittalInRec(delivery.header().TransID));
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        const DocRecord made = registered(one.becomes, one.sheet);
        for (const QString& key : std::as_const(typed)) {
            const QString value = GetDocValue(key, made);
            EXPECT_TRUE(value.startsWith("My " + key) || value == u"SCHOOL" || value == u"03-04-2005")
                << key.toStdString() << ": " << value.toStdString();
        }
        EXPECT_EQ(made.VMUSER9, "") << "ours counts where nobody has typed anything";
        EXPECT_TRUE(made.DWGFILE.contains("\\School\\")) << made.DWGFILE.toStdString();
        EXPECT_EQ(files::read(made.DWGFILE), one.file.toUtf8());
    }
}

TEST_F(Receiving, ManyFailuresShareOneBox) {
    QStringList gone;
    for (int number = 1; number <= 9; ++number) gone += file(QString("N-%1_01_A.PDF").arg(number));
    delivery.receive(gone);
    for (const QString& one : std::as_const(gone)) files::move(one, one + ".away");
    EXPECT_EQ(runImport(), "0 imported, 9 failed");
    EXPECT_EQ(person.messages.size(), 1);
    EXPECT_EQ(told().count("File not found"), 9);

    // One that can't even be checked takes nothing from the others.
    files::move(gone[8] + ".away", gone[8]);
    desktopDb().execute("PRAGMA ignore_check_constraints = 1");
    desktopDb().execute("UPDATE [ImportMain] SET [REV] = 99999 WHERE [DWGNO] LIKE 'N-8%'");
    EXPECT_EQ(runImport(), "1 imported, 8 failed");
    EXPECT_EQ(told().count("File not found"), 7);
}

TEST_F(Receiving, RemarksFromOutsideThatBearANameOfOursAreToldOnce) {
    const auto draw = [](const QString& path, const QStringList& authors, const QDateTime& drawn = now) {
        QList<drawing::Markup> remarks;
        for (const QString& one : authors) remarks.append({.id = one, .author = one, .drawn = drawn});
        files::write(RemoveExtension(path) + ".XCM", drawing::written(remarks));
        return path;
    };
    const QString theirs =
        "The remarks of ENGINEER, MANAGER that came along were drawn elsewhere, or have been taken off here "
        "since";
    const QDateTime afterwards = QDateTime::currentDateTimeUtc().addSecs(2);
    delivery.receive({draw(file("N-1_01_A.PDF"), {"Engineer", "MANAGER"}),
                      draw(file("N-2_01_A.PDF"), {"ENGINEER ", "O'NEILL"}),
                      draw(file("N-3_01_A.PDF"), {"O'NEILL"}),
                      draw(file("N-4_01_A.PDF"), {"MANAGER"}, afterwards)});
    EXPECT_EQ(runImport(), "4 imported, 0 failed");
    EXPECT_EQ(told(), theirs) << "the last were drawn here, by who looked at what had come";

    for (const QStringList& authors :
         {QStringList{"Engineer", "MANAGER"}, {"Engineer", "MANAGER", "READER"}}) {
        delivery.receive({draw(file("N-1_01_A.PDF"), authors)});
        solve(0, solutions::markUps);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        EXPECT_EQ(told().count("The remarks of READER that"), authors.size() - 2) << "the others come back";
    }
    delivery.receive({draw(file("N-1_01_B.PDF"), {"Engineer", "MANAGER"})});
    solve(0, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_FALSE(told().contains("drawn elsewhere")) << "also with the next revision";
}

TEST_F(Receiving, WhoIsCalledLikeItsDraughtsmanElsewhereIsNoAuthorOfADrawing) {
    delivery.receive({file("N-1_01_A.PDF", {"DRAWNBY", "Engineer", "ISSUE", "ISSUED"})});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    // Remarks on his own draft, which has no history yet, don't make that somebody else's.
    BorrowedTable("HISTORY")->execute("DELETE FROM [HISTORY] WHERE [DWGNO] = 'BR-100-B'");
    files::write("C:\\In\\BR-100_01_B.007", "remarks");
    delivery.receive({file("BR-100_01_B.PDF")});
    solve(0, solutions::markUps);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const DocRecord received = registered("N-1-A"), own = registered("BR-100-B");
    EXPECT_EQ(received.DRAWNBY + own.DRAWNBY, "EngineerENGINEER");
    const QScopedValueRollback user(glb_strUserName, QString("ENGINEER"));
    const QScopedValueRollback right(glb_blnSecApprove, false);
    EXPECT_EQ(objectionTo(Operation::Approve, own), "");
    DocRecord scan = received;
    scan.DBSOURCE = "SCAN";
    ASSERT_TRUE(fnSaveDoc(scan, SaveMode::New));
    for (const QString& number : {received.DWGNO, QString("OUR-7-A")}) {  // somebody corrects that
        DocRecord corrected = received;
        corrected.DWGNO = number;
        ASSERT_TRUE(subSaveDocProperties(received, corrected)) << told().toStdString();
        EXPECT_EQ(objectionTo(Operation::Approve, registered(number)),
                  "You do not have the security rights to Approve this drawing");
    }
}

TEST_F(Receiving, NothingIsStoredInPlaceOfAFolderThatIsAway) {
    delivery.receive({file("N-1_01_A.PDF")});
    const QString projects = files::native(glb_strCentralPath + "\\Projects"),
                  office = files::native(glb_strCentralPath);
    for (const auto& [place, away] :
         {std::pair(projects + "/Bridge", projects + "/Bridge old"), {office, office + " unmounted"}}) {
        ASSERT_TRUE(QDir().rename(place, away));
        person.messages.clear();
        if (place == office) {
            EXPECT_EQ(failureOf([] { files::createFolder(projectFolder()); }), failures::pathNotFound);
        } else {
            EXPECT_EQ(runImport(), "0 imported, 1 failed");
            EXPECT_TRUE(told().contains("Documents lie there"));
        }
        EXPECT_FALSE(QFileInfo::exists(place));
        ASSERT_TRUE(QDir().rename(away, place));
    }
    EXPECT_FALSE(isFolderAway(glb_strCentralPath + "\\Projects\\Br_dge")) << "a new project";
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
}

/// Whoever can write to the share could name any file of this computer.
TEST_F(Receiving, AnOfficeOnAShareHasItsDocumentsOnSomebodysOwnDiskOnlyIfHeKnowsOfThat) {
    const DocRecord notes = registered("BR-300-A");  // lies on C: here
    const QScopedValueRollback<QString> office(glb_strCentralPath, "S:\\Office\\Central");
    const auto store = [] { return true; };
    person.answers = {ask::Answer::No, ask::Answer::No};
    EXPECT_FALSE(relocateSet(notes.FILEDESC, "S:\\Notes", store));
    for (int twice = 0; twice < 2; ++twice) EXPECT_THROW(makeProjectFolder("C:\\Own"), Failure);
    EXPECT_TRUE(files::exists(notes.DWGFILE));
    DocRecord his = notes;  // a row may lead elsewhere by the time that its new file is there
    his.FILEDESC = "C:\\Own\\Pay";
    files::createFolder("C:\\Own");
    files::write("C:\\Own\\Pay.DWG", "private");
    (void)recycleDrawingsOf(his, {});
    EXPECT_TRUE(files::exists("C:\\Own\\Pay.DWG"));
    person.messages.clear();
    person.answers = {ask::Answer::Yes};
    for (const char* place : {"C:\\Mine\\", "C:/Mine/", "S:\\Projects\\"}) requireOfficePlace(place);
    EXPECT_EQ(person.messages.size(), 1) << told().toStdString();

    for (const char* away : {"P:\\Away\\", "\\\\SERVER\\Share\\Away\\"}) requireOfficePlace(away);
    requireOfficePlace("");  // a document that has no file yet
    for (const char* place : {".netrc", "C:letter", "\tS:\\..\\.config\\Mail"})
        EXPECT_THROW(requireOfficePlace(place), Failure) << place;
    EXPECT_THROW(requireOfficePlace("\\proc\\self\\fd\\9"), Failure) << "what this program has opened";
    EXPECT_THROW(requireOfficePlace("S:" + QString("\\a").repeated(30'000)), Failure)
        << "longer than any path";

    // Some offices have projects on another disk, behind a link, which then needs a drive letter.
    const QString drives = QFileInfo(files::native("C:\\")).path();
    const QTemporaryDir disk;
    for (const char* folder : {"/S/Office", "/C/Private"}) ASSERT_TRUE(QDir().mkpath(drives + folder));
    ASSERT_TRUE(QFile::link(disk.path(), drives + "/S/Office/Projects"));
    EXPECT_TRUE(objectionToPlace("S:\\Office\\Projects\\").contains(files::system(disk.path()) + "\r\n"));
    ASSERT_TRUE(QFile::link(disk.path(), drives + "/Q"));
    requireOfficePlace("S:\\Office\\Projects\\");
    EXPECT_EQ(told().count("is on this computer alone:"), 1);
    files::write("S:\\Office\\Projects\\N-1.DWG", "a drawing");
    files::write("C:\\Private\\Pay.PDF", "private");
    ASSERT_TRUE(QFile::link(drives + "/C/Private/Pay.PDF", disk.path() + "/N-1.PDF"));
    EXPECT_THROW(files::copySet("S:\\Office\\Projects\\N-1", "S:\\Office\\N-1"), Failure)
        << "it would be sent with the drawing";
    ASSERT_TRUE(QFile::link(drives, drives + "/H"));  // as one that leads to the person's home
    EXPECT_TRUE(own_places::isOnlyHere(drives + "/H/C/Private/Pay.PDF"));

    // The question names it as what it is, also when a colleague has led a drive's letter there.
    ASSERT_TRUE(QFile::setPermissions(disk.path(), QFile::Permissions(0x7770)) &&
                QFile::link(drives + "/C/Private", disk.path() + "/Plans") &&
                QFile::link(disk.path() + "/Plans", drives + "/R"));
    EXPECT_THROW(requireOfficePlace("C:\\Private\\Pay"), Failure);
    EXPECT_TRUE(told().contains("alone:\r\nC:\\Private\r\n")) << told().toStdString();

    // Nor does a database lead there, or a row's type.
    ASSERT_TRUE(QFile::link(drives + "/C/Private/Pay.PDF", disk.path() + "/TESSER.MDB"));
    EXPECT_EQ(failureOf([&] { database::file::Session{disk.path() + "/TESSER.MDB"}; }),
              failures::invalidArgument);
    DocRecord strange = notes;
    strange.EXT = "\\..\\..\\Pay.PDF";
    completeRead(strange, false);
    EXPECT_EQ(strange.DWGFILE, strange.FILEDESC);
}

TEST_F(Receiving, AFailedImportKeepsItsRowAndLeavesNothingBehind) {
    const auto run = [](const QString& statement) { BorrowedTable("NEWMAIN")->execute(statement); };
    const struct {
        QString name, message;
        std::function<void()> spoil;
    } cases[] = {
        {"A_01_A.PDF", "File not found", [] { files::remove("C:\\In\\A_01_A.PDF"); }},
        {"B_01_A.PDF", "has no folder",
         [&] {
             delivery.SetInXmitDocsValue("PROJECT", "NONE");
             EXPECT_FALSE(delivery.isTicked(0)) << "it is told before the import";
             delivery.toggleTick(0);
         }},
        {"C_01_A.PDF", "other files",
         [&] {
             run("UPDATE [NEWMAIN] SET [FILEDESC] = '" + projectFolder() + "\\C_01_A' WHERE [EXT] = '.TXT'");
         }},
        {"D_01_A.PDF", "other files", [] {}},
        {"E_01_A.PDF", "Document Exists",
         [&] { run("UPDATE [NEWMAIN] SET [DWGNO] = 'E-A' WHERE [EXT] = '.TXT'"); }},
        {"F_01_A.ANOVERLONGTYPE", "can't hold", [] {}},
        {"I_01_A.PDF", "no history",
         [&] {
             run("CREATE TRIGGER [NOHISTORY] BEFORE INSERT ON [HISTORY] BEGIN "
                 "SELECT RAISE(ABORT, 'no history'); END");
         }},
        {"G_01_A.PDF", "rights", [] { glb_blnSecCreateDoc = false; }},
        {"H_01_A.PDF", "ImportDocument:", [&] {
             glb_blnSecCreateDoc = true;
             run("DROP TRIGGER [NOHISTORY]");
             run("DROP TABLE [INTRANSENTRIES]");
         }}};
    files::write(projectFolder() + "\\D_01_A.PDF", "somebody else's");
    const QStringList before = files::list(projectFolder());
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name.toStdString());
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        delivery.receive({file(one.name)});
        one.spoil();
        EXPECT_EQ(runImport(), "0 imported, 1 failed");
        const QString message = told() + column(&ImportFileRecord::COMMENTS);
        EXPECT_TRUE(message.contains(one.message)) << message.toStdString();
        EXPECT_EQ(stagedFiles(delivery.header().TransID).size(), 1);
        EXPECT_EQ(files::list(projectFolder()), before);
        EXPECT_EQ(BorrowedTable("NEWMAIN")->value("SELECT COUNT(*) FROM [NEWMAIN]"), 6);
    }
    EXPECT_EQ(files::read(projectFolder() + "\\D_01_A.PDF"), "somebody else's");
}

TEST_F(Receiving, GoesOnOverTheCopiesOfAnInterruptedImportAndNamesFilesByCounter) {
    delivery.receive({file("N-1_01_A.PDF")});
    files::copy("C:\\In\\N-1_01_A.PDF", projectFolder() + "\\N-1_01_A.PDF");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    glb_ServerSettings.RealNames = false;
    delivery.receive({file("N-2_01_B.PDF", {"REV", "2"})});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("N-2-B").DRGNO, "D1001C1");
}

TEST_F(Receiving, ADrawingWhoseFirstFileToldNoRevisionIsKnownAgain) {
    for (const char* name : {"Kiosk.PDF", "Kiosk_01_2.PDF"}) {
        delivery.receive({file(name)});
        if (name != QString("Kiosk.PDF")) solve(0, solutions::nextRevision);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
    }
    EXPECT_EQ(registered("Kiosk/2").ISSUE + FindDocRegister("Kiosk/1", "01"), "ISSUEDARCH");
    delivery.receive({file("Kiosk_01_4.PDF")});
    solve(0, solutions::latestAtStated);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("Kiosk/4").REVDESCRIPTION, "4");

    delivery.receive({file("A-102.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.receive({file("A-102B.PDF")});
    EXPECT_TRUE(column(&ImportFileRecord::COMMENTS).startsWith("Ok. May be a revision of A-102-A"));
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.receive({file("A-103_A.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.receive({file("\u0410-103_B.PDF")});  // on a Cyrillic keyboard
    EXPECT_TRUE(
        column(&ImportFileRecord::COMMENTS).contains("A-103-A Sht. 01, whose number has other letters"));
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.receive({file("GI-044 Factual Report Edition 1.PDF"), file("GI-044 Soil Report Edition 1.PDF")});
    EXPECT_EQ(runImport(), "2 imported, 0 failed");
    delivery.receive({file("GI-044 Soil Report Edition 2.PDF")});
    EXPECT_TRUE(column(&ImportFileRecord::COMMENTS).startsWith("Ok. May be a revision of GI-044 SOIL"));
    EXPECT_EQ(runImport(), "1 imported, 0 failed");

    // So is one with a title, whichever comes first; but not the letter that is named after it.
    delivery.receive({file("A-1_Roof.PDF"), file("A-1_B_Roof.PDF"), file("A-2_B_Roof.PDF")});
    EXPECT_EQ(runImport(), "2 imported, 1 failed");
    solve(0, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("A-1_ROOF-B").ISSUE, "ISSUED");
    delivery.receive({file("A-2_Cover letter.PDF"), file("A-2_Roof.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS).section("\r\n", 0, 0),
              "Ok. May be a revision of A-2-B Sht. 01. If so, give it that number|May be older than A-2-B");
    delivery.receive({file("A-2 Rev C Sheet 2.PDF"), file("A-2_C-Layout2.PDF"), file("A-2_GF_C.PDF")});
    for (const qsizetype row : {2, 3, 4}) EXPECT_TRUE(delivery.rows()[row].COMMENTS.startsWith("Ok"));

    // Its side file may tell a number that the file isn't named after.
    delivery.receive({file("Baths.PDF", {"DWGNO", "A-102-C", "SHEETNO", "01", "REVD", "Rev C"})});
    EXPECT_TRUE(delivery.rows().last().COMMENTS.startsWith("Ok. May be a revision of A-102-A"));
    delivery.receive({file("00012003A1.PDF", {"DWGNO", "A-102-04-A", "SHEETNO", "01", "REVD", "A"})});
    EXPECT_EQ(delivery.rows().last().COMMENTS, isNew) << "one of a series";
}

TEST_F(Receiving, AFileThatIsNamedLikeOursIsNeverSimplyNew) {
    const struct {
        QStringList ours;  // the first one is revised
        QString next, other;
    } cases[] = {
        {{"SK01", "SK02"}, "SK01A", "SK03"},
        {{"1234-SK-02 Beam"}, "1234-SK-02A Beam", "1234-SK-03 Beam"},
        {{"A-103 Plan Rev C"}, "2231 A-103 Plan Rev D", "2231 A-104 Plan Rev A"},
        {{"CCTP Lot 1", "CCTP Lot 2"}, "CCTP Lot 1 V2", "CCTP Lot 3"},
        {{"2231-(20)-101"}, "2231-(20)-101A", "2231-(20)-102"},
        {{"Fire strategy v1.0"}, "Fire strategy v1.1", "Fire report v1.1"},
        {{"Plan-0101-P01.1"}, "Plan-0101-P01.2", "Plan-0102-P01.1"},
        {{"HBA_5_GR_Index a_OG", "HBA_5_GR_Index a_EG"}, "HBA_5_GR_Index b_OG", {}},
        {{"WJ-8 North elevation", "WJ-8 South elevation as built"}, "WJ-8 North elevation as built", {}},
        {{"WK-8 North elevation", "WK-8 South elevation", "WK-8 Section"},
         "WK-8 Amended North elevation",
         {}},
        {{"TAV. 4 - Pianta rev.01"}, "Tav.4 Pianta_rev02", "Tav.5 Pianta_rev01"},
        {{"Access statement"}, "Access statement updated", "Design and access statement"},
        {{"A-502 Rev A"}, "Revised A-502 Rev B", "Revised A-503 Rev B"},
        {{"Gate plan"}, "Updated gate plan", "Updated gate section"},
        {{"A-520 Rev A"}, "Quay House A-520 Rev B", "Quay House A-521 Rev B"},
        {{"A530 Rev A"}, "A-530 Gate plan Rev B", "A-531 Gate plan Rev B"},
        {{"AR-540 Gate plan Rev A"}, "20270305 AR540 Rev B", "20270305 AR541 Rev B"},
        {{"2026-01-12 Grundriss EG"}, "2026-02-20 Grundriss EG", "2026-02-20 Grundriss OG"},
        {{"05.03.2026 Ansicht Nord"}, "12.03.2026 Ansicht Nord", "12.03.2026 Ansicht Hof"},
        {{"Cost plan 05-03-2026"}, "Cost plan 12-03-2026", "Cost report 12-03-2026"},
        {{"1234-ARC-ZZ-00-DR-A-0101-S2-P01.01"},
         "1234-ARC-ZZ-00-DR-A-0101-S2-P01.02",
         "1234-ARC-ZZ-00-DR-A-0102-S2-P01.01"},
        {{"Grundriss EG 18.01.27"}, "Grundriss EG 18.02.27", "Grundriss OG 18.02.27"},
        {{"Roof plan 18-01-27"}, "Roof plan 18-02-27", "Roof detail 18-02-27"},
        {{"Door schedule 18 Jan 2027"}, "Door schedule 18 Feb 2027", "Window schedule 18 Feb 2027"},
        {{"18.01.27 Schnitt Nord"}, "18.02.27 Schnitt Nord", "18.02.27 Schnitt Hof"},
        {{"18-01-27 Schnitt Ost"}, "18-02-27 Schnitt Ost", "18-02-27 Schnitt Hof"},
        {{"12.03.04 Drains"}, {}, "12.04.04 Drains"},
        {{"ARC-01-02-26"}, {}, "ARC-01-03-26"},
        {{"0412 Harbour Office Refurbishment Second Floor GA 20270118"},
         "0412 Harbour Office Refurbishment Second Floor GA 20270218",
         "0412 Harbour Office Refurbishment First Floor GA 20270218"},
        {{"Plan Nr. P101 Grundriss EG vom 18.01.2027"},
         "Plan Nr. P101 Grundriss EG vom 18.02.2027",
         "Plan Nr. P102 Grundriss OG vom 18.02.2027"},
        {{"20251220 Programme"}, "20260103 Programme", "20260103 Budget"},
        {{"260305 Doors Level 1", "260305 Doors Level 2"}, "260405 Doors Level 1", "260405 Doors Level 3"},
        {{"Fire safety concept for the new town hall at the river"},
         "Fire safety concept for the new town hall at the river April",
         "Fire escape plan of the new town hall at the river"},
        {{"Hall plan 01"}, "Hall plan 02", "Hall section 01"},
        {{"103-A North elevation"}, "103-B North elevation", "104-A North elevation"},
        {{"Stair details, P01"}, "Stair details, P02", "Ramp details, P01"},
        {{"ELE-PE-001-TERREO-R00"}, "ELE-PE-001-TERREO-R01", "ELE-PE-002-SUBSOLO-R01"},
        {{"SD-ALU-001-R1"}, "TWR-SD-ALU-001-R2", "TWR-SD-ALU-003-R1"},
        {{"TC01_North face[1]"}, "STG1_TC01_North face[2]", "STG1_TC02_South face[1]"},
        {{"S-201 C1 Column"}, "S-201 C3 Column", "S-202 C3 Column"},  // or another column
        {{"D.1.1-01 Plan"}, {}, "D.1.1-03 Section"},
        {{"Minutes 2026-03-05", "Minutes 2026-03-12"}, {}, "Minutes 2026-03-19"},
        {{"2231-A-104_DE"}, {}, "2231-A-104_FR"},
        {{"Roof (Sheet 1 of 2)", "Roof (Sheet 2 of 2)"}, "Roof (Sheet 1 of 3)", "Roof (Sheet 3 of 3)"},
        {{"A-601-DE-01 Details Rev A"}, "A-601-DE-01 Details Rev B", "A-601-DE-02 Details Rev B"},
        {{"0412_01_DE_01 Rev A"}, "0412_01_DE_01 Rev B", "0412_01_DE_02 Rev B"},
        {{"A-604-OF-1 Rev A"}, "A-604-OF-1 Rev B", "A-604-OF-2 Rev B"},
        {{"A-606 Level 2 Rev A"}, "A-606 Level 2 Rev B 1 of 1", "A-607 Level 2 Rev B 1 of 1"},
        {{"Elevation-N"}, "Elevation-N_B", "Elevation-S"},
        {{"Ansicht_D"}, "Ansicht_E", {}},
        {{"Hall Plan L1"}, "TWR-Hall Plan L1", "Hall Plan L2"},
        {{"5.01a Werkplan EG"}, "5.01b Werkplan EG", "5.02a Werkplan EG"},
        {{"5.03-a Schnitt"}, "5.03-b Schnitt", "5.04-a Schnitt"},
        {{"MİM-101_A"}, "mim-101_B", "mim-102_B"},
        {{"Elektrik planı Rev 1"}, "ELEKTRİK PLANI Rev 2", "ELEKTRİK DETAYI Rev 2"},
        {{"Übersichtsplan Süd_A"}, "Uebersichtsplan Sued_B", "Uebersichtsplan Nord_B"},
        {{"1234-AE-101_A"}, {}, "1234-A-101_A"},
        {{"HQ-ST-630_IFR_A"}, "HQ-ST-630_IFC_0", "HQ-ST-631_IFC_0"},
        {{"1234-ABC-XX-00-DR-A-0632_IFR_A"},
         "1234-ABC-XX-00-DR-A-0632_IFC_0",
         "1234-ABC-XX-00-DR-A-0633_IFC_0"},
        {{"TR0045_ST-640_A"}, "TR0051_ST-640_B", "TR0051_ST-641_B"},
        {{"T-045 ST-642 Roof Rev A"}, "T-051 ST-642 Roof Rev B", "T-051 ST-643 Roof Rev B"},
        {{"045-ST-644-A"}, "051-ST-644-B", "051-SE-644-B"},
    };
    for (const auto& [ours, next, other] : cases) {
        QStringList files;
        for (const QString& name : ours) files += file(name + ".PDF");
        delivery.receive(files);
        EXPECT_EQ(runImport(), QString("%1 imported, 0 failed").arg(ours.size()));
        const QString number =
            BorrowedTable("NEWMAIN")
                ->value("SELECT [DWGNO] FROM [NEWMAIN] WHERE [SEEDFILE] = ?", {files.first()})
                .toString();
        for (const QString& name : {next, other}) {
            if (name.isEmpty()) continue;
            delivery.receive({file(name + ".PDF")});
            const QString listed = delivery.rows().last().COMMENTS;
            const bool tells = listed.startsWith("Ok. May be a revision of " + number) ||
                               listed.contains("came as: " + ours.first());
            EXPECT_TRUE(name == next ? tells : listed == isNew)
                << name.toStdString() << ": " << listed.toStdString();
            if (name != next || !listed.startsWith("Ok")) continue;
            ASSERT_TRUE(delivery.SelectInXmitDocRow(int(delivery.rows().size()) - 1));
            delivery.editSelected("SHORTDWGNO", number);
            const QString solved = delivery.rows().last().COMMENTS;
            EXPECT_TRUE(solved.contains("Exists") && !solved.startsWith("May be another drawing"))
                << name.toStdString() << ": " << solved.toStdString();
        }
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
    }
}

TEST_F(Receiving, ADrawingWithANumberOfOurOwnIsKnownByTheNameUnderWhichItCame) {
    const auto receiveFile = [&](const QString& name, const QString& project = "BRIDGE") {
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        delivery.SetTransInValue("PROJECT", project);
        delivery.receive({file(name)});
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    };
    const auto comment = [&] { return delivery.rows()[0].COMMENTS; };
    for (const auto& [name, legend] : {std::pair("Roof plan Rev A.PDF", "A"), {"Roof plan Rev B.PDF", "B"}}) {
        receiveFile(name);
        delivery.editSelected("SHORTDWGNO", "QQ-601");
        if (!delivery.selected()->solutions.isEmpty()) delivery.chooseSolution(firstSolution(0));
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        EXPECT_EQ(registered(QString("QQ-601/") + legend, "1").ISSUE, "ISSUED");
    }
    receiveFile("Roof plan Rev C.PDF");
    EXPECT_EQ(comment(), "Ok. May be a revision of QQ-601/B Sht. 1. If so, give it that number");
    delivery.editSelected("SHORTDWGNO", "QQ-602");
    EXPECT_EQ(comment(), isNew) << "somebody knows better";
    receiveFile("Roof plan Rev C.PDF", "SCHOOL");
    EXPECT_EQ(comment(), isNew) << "another house";
    receiveFile("Roof plan.PDF");
    EXPECT_EQ(comment(), isNew) << "each house has one";
    receiveFile("A-603.PDF");
    delivery.editSelected("SHORTDWGNO", "QQ-603");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    files::write("C:\\In\\A-603.PDF", "corrected");
    delivery.receive({"C:\\In\\A-603.PDF"});
    EXPECT_TRUE(comment().startsWith("Ok. May be a revision of QQ-603")) << comment().toStdString();
}

TEST_F(Receiving, ARevisionThatOnlyAPersonCanReadIsNoOlderOne) {
    const QString first = "IV-20 Pohja";
    const auto receiveFrom = [&](const QString& sender, const QString& name) {
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal(sender));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        delivery.receive({file(name + ".PDF")});
        if (!delivery.rows()[0].COMMENTS.startsWith("Ok. May be a revision of IV-20 POHJA-")) return;
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.editSelected("SHORTDWGNO", "IV-20 POHJA");
    };
    for (const QString& name : {first, first + " korj 1", first + " korj 2", first + " A"}) {
        receiveFrom("Lund", name);
        EXPECT_FALSE(column(&ImportFileRecord::COMMENTS).contains("older")) << name.toStdString();
        if (name != first) solve(0, solutions::nextRevision);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
    }
    EXPECT_EQ(files::read(registered("IV-20 POHJA-D").DWGFILE), (first + " A.PDF").toUtf8());
    receiveFrom("Lund", first + " A");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "Has come already");
    receiveFrom("Lund", first + " korj 1");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "May be older than IV-20 POHJA-D");

    // Another firm may number its drawings alike.
    receiveFrom("Renn & Sons", first + " korj 4");
    const QString told = delivery.rows()[0].COMMENTS;
    EXPECT_TRUE(told.contains("came as: " + first + " A") && told.contains("drawn by: Lund"))
        << told.toStdString();
    EXPECT_FALSE(delivery.selected()->solutions.contains(solutions::latestAtStated));
}

TEST_F(Receiving, WhatComesAgainUnderItsNameIsNoOlderRevision) {
    int week = 0;
    for (const char* name : {"A-1 Programme.TXT", "A-1 Programme.TXT", "A-1 Programme (1).TXT"}) {
        files::write(file(name), QByteArray("week ") + char('1' + week++));
        delivery.receive({"C:\\In\\" + QString(name)});
        EXPECT_FALSE(delivery.rows()[0].COMMENTS.contains("OLDER"));
        if (week > 1) solve(0, solutions::nextRevision);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
    }
    EXPECT_EQ(files::read(registered("A-1 PROGRAMME-C").DWGFILE), "week 3");
    delivery.receive({"C:\\In\\A-1 Programme (1).TXT"});
    files::write(file("A-1 Programme.TXT"), "week 1");
    delivery.receive({"C:\\In\\A-1 Programme.TXT"});  // the first mail once more
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "Has come already|Has come already");

    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    for (const char* plotted : {"first", "again", "as .PDF"}) {
        const QString name = plotted == QString("as .PDF") ? "A-3 Roof.PDF" : "A-3 Roof.DWG";
        files::write(file(name), plotted);
        delivery.receive({"C:\\In\\" + name});
        if (plotted != QString("first"))
            solve(0, name.endsWith(".PDF") ? solutions::markUps : solutions::nextRevision);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
    }
    EXPECT_EQ(files::read(registered("A-3 ROOF-B").FILEDESC + ".PDF"), "as .PDF");
    for (const char* name :
         {"A-2-A.PDF", "A-2-B Cover letter.PDF", "A-2-A_JS comments.PDF", "A-2-A_Approved.PDF"}) {
        delivery.receive({file(name)});
        EXPECT_EQ(firstSolution(0) == solutions::nextSheet, name != QString("A-2-A.PDF")) << name;
        if (name != QString("A-2-A.PDF")) solve(0, solutions::nextSheet);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
    }
    delivery.receive({file("A-2-B Cover letter.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "Has come already") << "as sheet 02";
    EXPECT_EQ(registered("A-2-A", "02").ISSUE + ' ' + registered("A-2-A", "03").ISSUE, "ISSUED REGISTERED")
        << "a copy with remarks isn't in force";
}

TEST_F(Receiving, WhatIsSentTogetherIsNoRevisionOfEachOther) {
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    const QStringList pairs[] = {{"Part 1", "Part 2"}, {"existing", "proposed"}, {"furniture", "lighting"}};
    int number = 600;
    for (const QStringList& pair : pairs) {
        const QString drawing = QString("A-%1").arg(++number);
        const auto named = [&](const QString& revision, int at) {
            return drawing + "_Rev" + revision + '_' + pair[at] + ".PDF";
        };
        delivery.receive({file(named("A", 0)), file(named("A", 1))});
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        solve(0, firstSolution(0));
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        for (const int at : {0, 1})
            EXPECT_EQ(files::read(registered(drawing + "-A", QString("0%1").arg(at + 1)).DWGFILE),
                      named("A", at).toUtf8());
        delivery.receive({file(named("B", 1))});
        EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "May be a revision of " + drawing + "-A Sht. 02");
        solve(0, solutions::cancel);
        (void)runImport();
    }

    delivery.receive({file("A-610_RevA_Roof.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    delivery.receive({file("A-610_RevA_Roof plan.PDF")});
    EXPECT_EQ(firstSolution(0), solutions::nextRevision) << "may be corrected";
    solve(0, solutions::cancel);
    (void)runImport();

    // What may be the end of a number is no revision, either, if all come together.
    const QStringList series[] = {{"ISO-1001-01", "ISO-1001-02", "ISO-1001-03"},
                                  {"Treppe_A", "Treppe_B"},
                                  {"23-118_TOPO_2D", "23-118_TOPO_3D"},
                                  {"A-640_B_A1", "A-640_B_A3"}};
    for (const QStringList& names : series) {
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        QStringList files;
        for (const QString& name : names) files += file(name + ".PDF");
        delivery.receive(files);
        (void)runImport();
        for (qsizetype at = 1; at < names.size(); ++at) {
            EXPECT_EQ(firstSolution(0), solutions::nextSheet) << names.first().toStdString();
            solve(0, solutions::nextSheet);
            EXPECT_EQ(runImport(), "1 imported, 0 failed");
        }
    }
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    delivery.receive({file("ISO-1001-04.PDF")});
    EXPECT_EQ(firstSolution(0), solutions::nextSheet) << "somebody has told that they are a series";
    solve(0, solutions::cancel);
    (void)runImport();

    delivery.receive({file("Rampe_A.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    DocRecord dropped = PrepareImportRec(file("Rampe_B.PDF"));
    EXPECT_EQ(subCheckImportStatus(dropped)->notice, "");
    {
        const ChosenFiles both({"C:\\In\\Rampe_A.PDF", dropped.SEEDFILE});
        EXPECT_EQ(subCheckImportStatus(dropped)->notice, "May be another drawing");
    }

    // So have the houses of a project drawings of one number. Other folders only tell of the delivery.
    const auto deliver = [&](const QStringList& paths, const QString& text) {
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        QStringList files;
        for (const QString& path : paths) {
            files::createFolder("C:\\In\\" + path.section('\\', 0, -2));
            files += file(path);
            files::write(files.last(), (path + text).toUtf8());
        }
        delivery.receive(files);
    };
    deliver({"North\\Plans\\A-653_A.PDF", "South\\Plans\\A-653_A.PDF"}, "first");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(firstSolution(0), solutions::nextSheet);
    solve(0, solutions::cancel);
    (void)runImport();
    deliver({"House 1\\A-650_A.PDF", "House 2\\A-650_A.PDF"}, "first");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(firstSolution(0), solutions::nextSheet);
    solve(0, solutions::nextSheet);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    deliver({"House 1\\Roof\\A-652_A.PDF"}, "first");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    deliver({"House 2\\A-650_B.PDF"}, "second");
    EXPECT_TRUE(delivery.rows().first().COMMENTS.startsWith("May be a revision of A-650-A Sht. 02"));
    solve(0, solutions::cancel);
    (void)runImport();
    for (const char* path : {"House 3\\A-650_A.PDF", "House 4\\PDF\\A-650_A.PDF",
                             "House 6\\Roof\\A-652_A.PDF", "House 5\\DWG\\A-650_A.DWG"}) {
        deliver({path}, "next month");
        EXPECT_EQ(firstSolution(0), solutions::nextSheet) << path;
        solve(0, solutions::cancel);
        (void)runImport();
    }
    deliver({"Old\\A-651_A.PDF", "House 1\\A-651_B.PDF"}, "both");
    (void)runImport();
    EXPECT_EQ(firstSolution(0), solutions::nextRevision);
    solve(0, solutions::cancel);
    (void)runImport();
    const std::pair<const char*, const char*> again[] = {
        {"Transmittal 12\\Roof of the boathouse.PDF", "Transmittal 13\\Roof of the boathouse.PDF"},
        {"Pier Issue 1\\Ramp.PDF", "Pier Issue 2\\Ramp.PDF"},
        {"Tender\\Mooring.PDF", "Construction\\Mooring.PDF"}};
    for (const auto& [first, second] : again) {
        deliver({first}, "first");
        EXPECT_EQ(runImport(), "1 imported, 0 failed") << first;
        deliver({second}, "second");
        EXPECT_EQ(firstSolution(0), solutions::nextRevision) << second;
        solve(0, solutions::cancel);
        (void)runImport();
    }
    deliver({"1660-01.PDF", "1660-02.PDF"}, "first");
    (void)runImport();
    solve(0, solutions::nextSheet);
    (void)runImport();
    deliver({"1660-01.PDF"}, "second");
    EXPECT_EQ(firstSolution(0), solutions::nextRevision) << "the same name tells more than the series";
    solve(0, solutions::cancel);
    (void)runImport();

    // A scanner counts from 1 each day.
    for (const char* name : {"Scan0001.PDF", "image001.PNG"})
        for (const char* text : {"of today", "of tomorrow"}) {
            ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
            delivery.SetTransInValue("PROJECT", "BRIDGE");
            const QString scan = file(name);
            files::write(scan, text);
            delivery.receive({scan});
            if (text == QString("of tomorrow")) solve(0, firstSolution(0));
            EXPECT_EQ(runImport(), "1 imported, 0 failed");
            EXPECT_EQ(files::read(registered(QString(name).section('.', 0, 0) + "/1").DWGFILE), "of today");
        }

    // Nor does a paper follow the drawing that it is about, whoever has drawn that.
    const struct {
        const char* name;
        bool isAbout;
        QString titleOfSheet{};
    } papers[] = {{"BR-100 Rev C Calculation.PDF", true, "BR-100 Calculation"},
                  {"BR-100 Rev C Areas.XLSX", true, "BR-100 Areas"},
                  {"BR-100_02_B.PDF", false, registered("BR-100-B", "02").TITLE},
                  {"BR-100-C Weld map.PDF", true},
                  {"BR-100-C.XLSX", true},
                  {"BR-100 Rev C.PDF", false},
                  {"BR-100-C Deck.PDF", false},
                  {"BR-100-C issued for construction-Layout1.PDF", false},
                  {"BR-300 Rev B Notes of a meeting.DOCX", false}};
    QString sheet = registered("BR-100-B", "02").SHEETNO;
    for (const auto& [name, isAbout, title] : papers) {
        delivery.receive({file(name)});
        EXPECT_EQ(firstSolution(0) == solutions::nextSheet, isAbout) << name;
        solve(0, title.isEmpty() ? solutions::cancel : solutions::nextSheet);
        (void)runImport();
        if (title.isEmpty()) continue;
        sheet = QString("0%1").arg(sheet.toInt() + 1);
        EXPECT_EQ(registered("BR-100-B", sheet).TITLE, title) << name;
    }
}

TEST_F(Receiving, ASheetIsTheNextRevisionOfThatSheet) {
    delivery.receive({file("A-6-01-A.PDF"), file("A-6-02-A.PDF")});
    EXPECT_EQ(runImport(), "2 imported, 0 failed");
    for (const char* name :
         {"A-6 Rev B sht 2", "A-6 Sheet 2 of 3 Rev B", "A-6 Rev B 2 of 2", "A-6 Rev B Sheet 3"}) {
        SCOPED_TRACE(name);
        const bool isNext = !QString(name).endsWith('3');
        delivery.receive({file(name + QString(".PDF"))});
        EXPECT_EQ(
            delivery.rows()[0].COMMENTS,
            isNext ? "Ok. May be a revision of A-6-A Sht. 02. If so, give it that number and sheet" : isNew);
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.editSelected("SHORTDWGNO", "A-6");
        EXPECT_TRUE(delivery.rows()[0].COMMENTS.startsWith("May be another sheet"));
        delivery.editSelected("SHEETNO", "02");
        EXPECT_EQ(firstSolution(0) == solutions::nextRevision, isNext);
        solve(0, solutions::cancel);
        (void)runImport();
    }
}

TEST_F(Receiving, WhatAColleagueHasDrawnIsNotTheFirstToGiveWay) {
    delivery.receive({file("A-1-A.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    person.answers = {ask::Answer::Yes};
    auto release = PrepareRevision(registered("A-1-A"));
    ASSERT_TRUE(release);
    release->reason = "wider";
    ASSERT_TRUE(Releasedb(*release));
    delivery.receive({file("A-1-B.PDF")});
    EXPECT_EQ(firstSolution(0), solutions::replace) << "it is still revision A";
    files::write(registered("A-1-B").DWGFILE, "wider");
    const auto isWarned = [&] {
        return firstSolution(0) == solutions::cancel &&
               column(&ImportFileRecord::COMMENTS).startsWith("Worked on here");
    };
    EXPECT_TRUE(isWarned());
    DocRecord wider = registered("A-1-B");
    person.answers = {ask::Answer::Yes};
    ASSERT_TRUE(IssueDoc(wider, IssuedFrom::Desktop)) << told().toStdString();
    EXPECT_TRUE(isWarned()) << "its sender has made another revision B";
}

TEST_F(Receiving, WorkOnASendersDraftIsNotTheFirstToGiveWayEither) {
    delivery.SetTransInValue("ISSUE", "60%-COMPLETE");
    const QString sent = file("A-1-A.TXT");
    delivery.receive({sent});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    files::write(sent, "corrected");
    delivery.receive({sent});
    EXPECT_EQ(firstSolution(0), solutions::replace);

    clocks::hold({});
    DocRecord draft = registered("A-1-A");
    ASSERT_EQ(checkOut(draft, {.sourceBase = draft.FILEDESC, .edits = true}), CheckedOut::Done);
    files::write(workingBase() + ".TXT", "gone on with here");
    ASSERT_EQ(CheckInDoc(ReadSessionRecord().value(), {}), CheckedIn::Done) << told().toStdString();
    EXPECT_EQ(firstSolution(0), solutions::cancel);
    EXPECT_TRUE(column(&ImportFileRecord::COMMENTS).startsWith("Worked on here"));
}

TEST_F(Receiving, RemarksInAnEarlierPlotAreKeptWhenItsDrawingComesWithANewOne) {
    delivery.SetTransInValue("ISSUE", "60%-COMPLETE");
    delivery.receive({file("A-1-A.DWG")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const QByteArray written = pdfWith(pdfRemark);
    files::write(registered("A-1-A").FILEDESC + ".PDF~", written);
    files::write("C:\\In\\A-1-A.DWG", "corrected");
    delivery.receive({"C:\\In\\A-1-A.DWG", file("A-1-A.PDF")});
    solve(0, solutions::replace);
    (void)told();
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const QString place = told().section("It is at ", 1).section('|', 0, 0);
    EXPECT_TRUE(files::exists(place) && files::read(place) == written) << place.toStdString();
}

TEST_F(Receiving, ARevisionThatWasReplacedHereIsOlderWhateverItsLegend) {
    const std::pair<QString, QString> cases[] = {{"A-1-P02.PDF", "A-1-C01.PDF"},
                                                 {"A-2 12-03-2007.PDF", "A-2 05-04-2007.PDF"},
                                                 {"A-3 Draft.PDF", "A-3 Final.PDF"}};
    const auto receiveAlone = [&](const QString& name) {
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        delivery.receive({file(name)});
    };
    for (const auto& [first, next] : cases) {
        receiveAlone(first);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        receiveAlone(next);
        solve(0, firstSolution(0));
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        receiveAlone(first);
        EXPECT_TRUE(column(&ImportFileRecord::COMMENTS).startsWith("Older than A-")) << first.toStdString();
        EXPECT_EQ(firstSolution(0), solutions::cancel);
    }
    receiveAlone("A-1-P03.PDF");
    EXPECT_EQ(firstSolution(0), solutions::cancel) << "it may be from before C01";
}

TEST_F(Receiving, WhatIsDownloadedAgainIsTheSameDocumentAndAnotherPhotographIsNot) {
    for (const char* name : {"Programme.TXT", "Costs.TXT", "Quay.JPG", "Scan (1).PDF", "Part(1).PDF"})
        delivery.receive({file(name)});
    EXPECT_EQ(runImport(), "5 imported, 0 failed");
    delivery.receive({file("Programme (1).TXT"), file("Costs(1).TXT"), file("Quay (1).JPG"),
                      file("Scan (2).PDF"), file("Part(2).PDF")});
    EXPECT_EQ(column(&ImportFileRecord::DWGNO), "Programme/1|Costs/1|Quay (1)/1|Scan (2)/1|Part(2)/1");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS),
              "Document Exists (Issued)|Document Exists (Issued)|" + isNew + '|' + isNew + '|' + isNew);
}

TEST_F(Receiving, ACopyBesideItsOriginalDoesNotTakeItsPlace) {
    delivery.receive({file("A-1 Roof (1).PDF"), file("A-1 Roof.DWG"), file("A-1 Roof.PDF"),
                      file("Copy of A-1 Roof.PDF"), file("Scan (1).PDF"), file("Hall.PDF"), file("Hall.SKB"),
                      file("Hall.SKP")});
    EXPECT_EQ(
        column(&ImportFileRecord::SHORTFILE),
        "A-1 Roof.DWG|A-1 Roof.PDF|Scan (1).PDF|Hall.SKP|Hall.PDF|A-1 Roof (1).PDF|Copy of A-1 Roof.PDF");
    EXPECT_EQ(runImport(), "3 imported, 0 failed");
    EXPECT_EQ(registered("A-1 ROOF-A").EXT.toUpper(), ".DWG");
}

TEST_F(Receiving, WhatOnlyDescribesAFileComesAlongWithIt) {
    for (const char* type : {".ndw", ".plt", ".dwf"})
        desktopDb().execute("INSERT INTO [AppsTable] ([APPNAME],[EXT],[TYPE]) VALUES ('X', ?, 'EDIT')",
                            {type});
    delivery.receive({file("Map.pgw"), file("Map.png"), file("N-5_01_A.bmp"), file("N-5_01_A.csv"),
                      file("N-5_01_A.dwg"), file("N-5_01_A.pdf"), file("N-6_01_A.csv"), file("N-6_01_A.pdf"),
                      file("N-7_01_A.ndw"), file("N-7_01_A.pdf"), file("N-8_01_A.pdf"), file("N-8_01_A.plt"),
                      file("N-9_01_A.pdf"), file("N-9_01_A.svg"), file("N-13_01_A.3dm"),
                      file("N-13_01_A.docx"), file("N-13_01_A.dwg"), file("N-14_01_A.xlsx")});
    EXPECT_EQ(runImport(), "8 imported, 0 failed");
    QString types;
    for (const char* number : {"Map/1", "N-5-A", "N-6-A", "N-7-A", "N-8-A", "N-9-A", "N-13-A", "N-14-A"})
        types += registered(number).EXT;
    EXPECT_EQ(types, ".png.dwg.pdf.ndw.pdf.pdf.dwg.xlsx");
    EXPECT_TRUE(files::exists(registered("Map/1").FILEDESC + ".pgw"));

    // Offices draw in all sorts of programs, and get such files from others, too.
    delivery.receive({file("N-10_01_A.tcw"), file("N-11_01_A.svg"), file("N-12_01_A.pdf")});
    EXPECT_EQ(runImport(), "3 imported, 0 failed");
    delivery.receive({file("N-10_01_B.pdf"), file("N-10_01_B.tcw"), file("N-11_01_B.pdf"),
                      file("N-11_01_B.svg"), file("N-12_01_B.dwf"), file("N-12_01_B.pdf"),
                      // A letter or a list of its name says what has changed.
                      file("N-5_01_B.docx"), file("N-5_01_B.dwg"), file("N-5_01_B.pdf"),
                      file("N-6_01_B.docx"), file("N-6_01_B.pdf"), file("N-8_01_B.dwg"), file("N-8_01_B.pdf"),
                      file("N-14_01_B.docx"), file("N-14_01_B.xlsx")});
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE),
              "N-10_01_B.tcw|N-10_01_B.pdf|N-11_01_B.svg|N-11_01_B.pdf|N-12_01_B.pdf|N-12_01_B.dwf|"
              "N-5_01_B.dwg|N-5_01_B.docx|N-5_01_B.pdf|N-6_01_B.pdf|N-6_01_B.docx|N-8_01_B.dwg|N-8_01_B.pdf|"
              "N-14_01_B.xlsx|N-14_01_B.docx");
}

TEST_F(Receiving, WhatWasDrawnOnADocumentStaysThereWhenAnotherGetsItsFile) {
    const DocRecord ours = registered("BR-300-A");
    files::write(ours.FILEDESC + ".XCM", "");
    delivery.receive({ours.DWGFILE});
    solve(0, solutions::nextSheet);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const DocRecord made = registered("BR-300-A", "02");
    EXPECT_EQ(files::read(made.DWGFILE), files::read(ours.DWGFILE));
    EXPECT_FALSE(files::exists(made.FILEDESC + ".XCM"));
    EXPECT_TRUE(files::exists(ours.FILEDESC + ".XCM"));

    const DocRecord deck = registered("BR-100-B");
    files::write(deck.FILEDESC + ".XCM", "on the deck");
    files::remove(ours.FILEDESC + ".XCM");
    delivery.receive({deck.DWGFILE});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("DWGNO", ours.DWGNO);
    solve(0, solutions::replace);
    EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
    EXPECT_EQ(files::read(registered(ours.DWGNO).DWGFILE), files::read(deck.DWGFILE));
    EXPECT_FALSE(files::exists(ours.FILEDESC + ".XCM"));
}

TEST_F(Receiving, ADrawingIsKnownAgainUnderTheNameOfItsFiles) {
    const struct {
        QString ours, file, told, next;
    } cases[] = {{"J/100/B", "J-100_01_C.PDF", "", "J/100/C"},
                 {"J.200-B", "J-200_01_C.PDF", "", "J.200-C"},
                 {"J-300-B", "Elevation.PDF", "J/300/C", "J-300-C"},
                 {"J/400/B", "J-400-C.PDF", "", "J/400/C"}};
    BorrowedTable("NEWMAIN", "ARCH")
        ->execute("INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[REVDESCRIPTION]) VALUES ('J-400-A','01','A')");
    const BorrowedTable documents("NEWMAIN");
    for (const auto& [ours, name, told, next] : cases) {
        documents->execute("UPDATE [NEWMAIN] SET [DWGNO] = ?, [DRGNO] = ? WHERE [TITLE] = 'Deck, plan'",
                           {ours, MakeRealFileName({}, ours, "01", "B")});
        const QStringList fields = {"DWGNO", told, "SHEETNO", "1", "REVD", "C"};
        delivery.receive({file(name, told.isEmpty() ? QStringList() : fields)});
        solve(0, solutions::nextRevision);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        EXPECT_EQ(registered(next).ISSUE + FindDocRegister(ours, "01"), "ISSUEDARCH") << next.toStdString();
        documents->execute("UPDATE [NEWMAIN] SET [REVDESCRIPTION] = 'B' WHERE [DWGNO] = ?", {next});
    }

    // The name of a copy has signs that nobody sees, and its number is typed as the list shows it.
    const QString view = QString::fromUtf8("\u05DE\u05D1\u05D8"), marked = QString::fromUtf8("\u200F") + view;
    delivery.receive({file(marked + "_C.PDF")});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("SHORTDWGNO", marked);
    EXPECT_EQ(delivery.rows()[0].DWGNO, view + "/C");
}

TEST_F(Receiving, NumbersThatDontTellTheirRevisionAllGetIn) {
    QStringList drawings;
    for (const QString number : {"DWG-0001", "DWG-0002", "DWG-0003"})
        drawings += file(number + ".PDF", {"DWGNO", number, "SHEETNO", "01", "REVD", "A", "TITLE", number});
    delivery.receive(drawings);
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), isNew + '|' + isNew + '|' + isNew);
    EXPECT_EQ(runImport(), "3 imported, 0 failed") << told().toStdString();

    // Some end in it by chance: the second would pass for the next revision of the first.
    const auto deliver = [&](const QList<std::pair<QString, QString>>& list) {
        QStringList files;
        for (const auto& [number, legend] : list)
            files += file(number + "_" + legend + ".PDF",
                          {"DWGNO", number, "SHEETNO", "01", "REVD", legend, "TITLE", number});
        delivery.receive(files);
    };
    deliver({{"KH-101", "1"}, {"KH-102", "2"}});
    EXPECT_EQ(runImport(), "2 imported, 0 failed") << told().toStdString();
    deliver({{"KH-101", "2"}});
    solve(0, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
    EXPECT_EQ(registered("KH-101/2").TITLE + registered("KH-102/2").TITLE, "KH-101KH-102");
    deliver({{"KH-201", "01"}, {"KH-202", "02"}});
    EXPECT_EQ(runImport(), "2 imported, 0 failed") << told().toStdString();

    // The third has the number of the first, which is archived.
    for (const char* legend : {"A", "B", "C"}) {
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        deliver({{"KH-X", legend}});
        const QString first = firstSolution(0);
        EXPECT_EQ(first, *legend == 'A' ? "" : solutions::nextRevision)
            << column(&ImportFileRecord::COMMENTS).toStdString();
        if (!first.isEmpty()) solve(0, first);
        EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
    }
    EXPECT_EQ(registered("KH-X/C").REVDESCRIPTION, "C");
}

TEST_F(Receiving, AKilledImportIsFinishedByRepeatingIt) {
    const QString id = delivery.header().TransID;
    int step = 0;
    for (bool killed = true; killed;) {
        const QString stem = QString("N%1").arg(++step);
        SCOPED_TRACE(stem.toStdString());
        delivery.receive({file(stem + "_01_A.PDF")});
        ASSERT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
        file(stem + "_01_B.XCM");
        delivery.receive({file(stem + "_01_B.PDF")});
        solve(0, solutions::nextRevision);
        killed = killedAt(step, [&] {
            stepAtCommits();
            runImport();
        });
        delivery.LoadGridXmitIn(*ReadTransmittalInRec(id));
        runImport();
        EXPECT_TRUE(delivery.rows().isEmpty()) << told().toStdString();
        EXPECT_EQ(files::list(projectFolder(), stem + "_01_B.*"),
                  QStringList({stem + "_01_B.PDF", stem + "_01_B.XCM"}));
        EXPECT_EQ(files::read(registered(stem + "-B").DWGFILE), (stem + "_01_B.PDF").toUtf8());
        QString revisions;
        for (const HistoryItem& one : historyOf({stem + "-B", "01", "MAIN"})) revisions += one.Revto;
        EXPECT_EQ(revisions, "AB");
        EXPECT_EQ(LoadTransInEntries(id).size(), 2 * step);
    }
    EXPECT_GT(step, 8);
}

TEST_F(Receiving, ReplaceTakesTheRealPathAndCancelChangesNoDocument) {
    const QString deep = QString(130, 'a') + '\\' + QString(130, 'b') + '\\';
    files::createFolder("C:\\In\\" + deep);
    delivery.receive({file(deep + "BR-300_01_A.TXT"), file("BR-100_02_B.PDF"), file("BR-200_01_B.SVG")});
    solve(0, solutions::replace);
    solve(1, solutions::cancel);
    delivery.toggleTick(2);
    const DocRecord kept = registered("BR-100-B", "02");
    EXPECT_EQ(runImport(), "1 imported, 1 failed");
    EXPECT_EQ(told(), "Cant find import file record or non-compliant");
    EXPECT_TRUE(files::read(registered("BR-300-A").DWGFILE).endsWith("b\\BR-300_01_A.TXT"));
    EXPECT_EQ(registered("BR-100-B", "02"), kept);
    EXPECT_TRUE(historyOf(GetDocKey(kept)).isEmpty());
    EXPECT_EQ(LoadTransInEntries(delivery.header().TransID).value(1).action, "Cancel");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), "BR-200_01_B.SVG");
}

TEST_F(Receiving, ASolutionHoldsOnlyForTheRevisionForWhichItWasChosen) {
    delivery.receive({file("BR-100_01_C.PDF"), file("BR-100_01_D.PDF")});
    for (const int row : {0, 1}) solve(row, solutions::nextRevision);
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [DWGNO] = 'BR-100-C', [REVDESCRIPTION] = 'C', [TITLE] = 'A colleague''s' "
        "WHERE [DWGNO] = 'BR-100-B' AND [SHEETNO] = '01'");
    delivery.toggleTick(1);
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_TRUE(
        told().startsWith("BR-100-C Sht. 01 was not imported, because what it clashes with has changed"));
    EXPECT_EQ(registered("BR-100-C").TITLE + delivery.rows()[0].ACTION, "A colleague's");
    EXPECT_EQ(delivery.rows()[0].COMMENTS.section('\r', 0, 0), "Document Exists (Issued)");

    // Somebody else who goes on with the same delivery doesn't decide what this person imports.
    solve(0, solutions::cancel);
    ImportFileRecord theirs = delivery.rows()[0];
    theirs.ACTION = solutions::nextSheet;
    SaveFileEntry(theirs);
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_EQ(delivery.rows()[0].ACTION, solutions::nextSheet);

    for (const int row : {0, 1}) solve(row, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 1 failed") << "the sender's C has become D, and his D would be E";
    EXPECT_EQ(files::read(registered("BR-100-D").DWGFILE), "BR-100_01_C.PDF");
    solve(0, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(files::read(registered("BR-100-E").DWGFILE), "BR-100_01_D.PDF");

    // Whoever looks at the row before he imports it.
    delivery.receive({file("BR-100_01_F.PDF")});
    solve(0, solutions::nextRevision);
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [DWGNO] = 'BR-100-G', [REVDESCRIPTION] = 'G' WHERE [DWGNO] = 'BR-100-E'");
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    EXPECT_FALSE(delivery.isTicked(0));
}

TEST_F(Receiving, WhatAColleagueHasTakenInMeanwhileStaysThoughAPortalGivesAllFilesOneDate) {
    const DocRecord ours = registered("BR-300-A");
    const auto store = [&](const QByteArray& content) {
        files::write(ours.DWGFILE, content);
        QFile stored(files::native(ours.DWGFILE));
        ASSERT_TRUE(stored.open(QFile::ReadWrite) && stored.setFileTime(now, QFile::FileModificationTime));
    };
    store("first");
    delivery.receive({file("BR-300_01_A.TXT")});
    solve(0, solutions::replace);
    store("a colleague's");
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_EQ(files::read(ours.DWGFILE), "a colleague's");
}

TEST_F(Receiving, TheLaterOfTwoRevisionsComesInForceAlsoWhenItStandsFirst) {
    delivery.receive({file("BR-100_01_D.PDF"), file("BR-100_01_C.PDF")});
    solve(0, solutions::latestAtStated);
    solve(1, solutions::nextRevision);
    EXPECT_EQ(runImport(), "2 imported, 0 failed");
    EXPECT_EQ(files::read(registered("BR-100-D").DWGFILE), "BR-100_01_D.PDF");
}

TEST_F(Receiving, TwoFilesOfOneRevisionDontMakeTwo) {
    delivery.receive({file("BR-100_01_C - comments.PDF"), file("BR-100_01_C.PDF"),
                      file("BR-100_01_E - comments.PDF"), file("BR-100_01_E.PDF")});
    for (const int row : {0, 2}) solve(row, solutions::nextRevision);
    for (const int row : {1, 3}) solve(row, solutions::latestAtStated);
    EXPECT_EQ(runImport(), "2 imported, 2 failed");
    EXPECT_EQ(told().count("what it clashes with has changed"), 2);
    EXPECT_EQ(files::read(registered("BR-100-E").DWGFILE), "BR-100_01_E.PDF");
    solve(1, solutions::nextSheet);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
}

TEST_F(Receiving, ADraftThatHasJustComeIsNotReplacedByTheNextRevisionOfItsDelivery) {
    QFile ours(files::native(registered("BR-200-B").DWGFILE));
    ASSERT_TRUE(ours.open(QFile::Append) &&
                ours.setFileTime(QDate(2020, 1, 1).startOfDay(), QFile::FileModificationTime));
    delivery.SetTransInValue("ISSUE", "60%-COMPLETE");
    delivery.receive({file("BR-200_01_B.SVG"), file("BR-200_01_C.SVG")});
    for (const int row : {0, 1}) solve(row, solutions::replace);
    EXPECT_EQ(runImport(), "1 imported, 1 failed");
    EXPECT_EQ(files::read(registered("BR-200-B").DWGFILE), "BR-200_01_B.SVG");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE) + column(&ImportFileRecord::ACTION), "BR-200_01_C.SVG");
}

TEST_F(Receiving, ADrawingAndThePdfOfItStayTogetherAlsoWhenTheyComeInTwoFolders) {
    files::createFolder("C:\\In\\Dwg");
    files::createFolder("C:\\In\\Pdf");
    delivery.SetTransInValue("ISSUE", "60%-COMPLETE");
    delivery.receive({file("Dwg\\BR-200_01_B.DWG"), file("Pdf\\BR-200_01_B.PDF")});
    while (!delivery.rows().isEmpty()) {
        solve(0, solutions::replace);
        ASSERT_EQ(runImport(), "1 imported, 0 failed");
    }
    EXPECT_EQ(files::list(projectFolder(), "BR-200_01_B.*"),
              QStringList({"BR-200_01_B.DWG", "BR-200_01_B.PDF"}))
        << "the draft was an .SVG";

    delivery.SetTransInValue("ISSUE", "ISSUED");
    delivery.receive({file("Dwg\\N-1_01_A.DWG"), file("Pdf\\N-1_01_A.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_TRUE(delivery.rows()[0].COMMENTS.contains("\"Only Import Mark Up Files\" puts yours beside it."));
    solve(0, solutions::markUps);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(files::read(registered("N-1-A").FILEDESC + ".PDF"), "Pdf\\N-1_01_A.PDF");

    // Some write the title behind one of them only.
    delivery.receive({file("N-2 Rev A.DWG"), file("N-2 Rev A Roof.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_TRUE(
        delivery.rows()[0].COMMENTS.contains("If yours shows that drawing, \"Only Import Mark Up Files\""));
    EXPECT_EQ(firstSolution(0), solutions::markUps);
    solve(0, solutions::markUps);
    person.answers = {ask::Answer::Yes};
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(files::read(registered("N-2-A").FILEDESC + ".PDF"), "N-2 Rev A Roof.PDF");
}

TEST_F(Receiving, OfTwoFilesOfOneNameTheirFoldersTellWhetherTheyAreOneDrawing) {
    for (const char* folder : {"House A", "House B"}) files::createFolder(QString("C:\\In\\") + folder);
    delivery.receive({file("House A\\N-3.PDF"), file("House B\\N-3.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_TRUE(
        delivery.rows()[0].COMMENTS.contains("from the folder \"House A\", and yours from \"House B\""))
        << delivery.rows()[0].COMMENTS.toStdString();

    // Their names tell no number by which they could be one drawing, and each delivery has its day.
    files::createFolder("C:\\In\\House A 2026-03-05");
    solve(0, solutions::cancel);
    delivery.receive({file("House A\\Ground floor.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.receive({file("House B\\Ground floor.PDF"), file("House A 2026-03-05\\Ground floor.PDF")});
    EXPECT_EQ(firstSolution(0), solutions::nextSheet) << "house A keeps its plan";
    solve(0, solutions::cancel);
    EXPECT_EQ(firstSolution(1), solutions::nextRevision);
}

TEST_F(Receiving, ARevisionThatMayHaveBeenStoredKeepsItsFile) {
    delivery.receive({file("BR-100_01_B.PDF")});
    solve(0, solutions::nextRevision);
    const qsizetype before = files::list(projectFolder(), "*.PDF").size();
    const auto other = files::onTaking([&](const QString&, files::Taking) {
        if (files::list(projectFolder(), "*.PDF").size() <= before) return;
        BorrowedTable("NEWMAIN")->execute(
            "UPDATE [NEWMAIN] SET [ISSUE] = 'ISSUED_' WHERE [DWGNO] = 'BR-100-B'");
        database::leftInDoubt();  // the line has gone dead
    });
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_EQ(files::list(projectFolder(), "*.PDF").size(), before + 1);
}

TEST_F(Receiving, WhatWouldReplaceAnIssuedDocumentWaitsForSomebodyWhoMayReleaseIt) {
    delivery.receive({file("BR-100_01_B.PDF")});
    solve(0, solutions::nextRevision);
    LoadUserProfile(glb_strUserName = "ENGINEER");
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    EXPECT_EQ(delivery.selected()->solutions,
              QStringList({solutions::nextSheet, solutions::markUps, solutions::cancel}));
    EXPECT_TRUE(delivery.rows()[0].COMMENTS.contains("you do not have the rights to release it"));
    EXPECT_TRUE(delivery.rows()[0].COMMENTS.contains("makes your file another sheet of BR-100-B"));
    EXPECT_EQ(runImport(), "0 imported, 0 failed");
    delivery.toggleTick(0);
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_EQ(registered("BR-100-B").ISSUE, "ISSUED");
    solve(0, solutions::nextSheet);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("BR-100-B", "03").ISSUE, "ISSUED");
}

TEST_F(Receiving, AFileGetsTheNumberInTheListWhateverArchivedDrawingItMayGoOnWith) {
    delivery.receive({file("N-7-B FINAL.PDF")});
    const QString ours = delivery.rows()[0].DWGNO;
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    DocRecord first = registered(ours);
    ASSERT_TRUE(AddDistributionItem(GetDocKey(first), {.Name = "CLIENT"}) && archiveDocument(first));
    delivery.receive({file("N-7 - Section B-B - Rev C.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS),
              "Ok. May be a revision of " + ours + " Sht. 01. If so, give it that number");
    const QString listed = delivery.rows()[0].DWGNO;
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_TRUE(LoadDistributionList(GetDocKey(registered(listed))).isEmpty());
}

TEST_F(Receiving, ANextRevisionGoesOnWithThePartsListThatOnlyTheArchiveHas) {
    glb_ServerSettings.PartsEnabled = true;
    const auto parts = [](const QString& number) { return GetPartsListRows({number, "01", "MAIN"}).size(); };
    delivery.receive({file("N-1_01_A.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    DocRecord obsolete = registered("N-1-A");
    ASSERT_TRUE(UpdatePartsListRow(GetDocKey(obsolete), {"P-1", "1", 4}, ListAction::New));
    ASSERT_TRUE(archiveDocument(obsolete));
    EXPECT_EQ(parts("N-1-A"), 0);
    delivery.receive({file("N-1_01_B.PDF")});
    const BorrowedTable history("HISTORY");
    history->execute(
        "CREATE TRIGGER [NOHISTORY] BEFORE INSERT ON [HISTORY] BEGIN SELECT RAISE(ABORT, 'no history'); END");
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_EQ(parts("N-1-B"), 0) << "there is no such document";
    history->execute("DROP TRIGGER [NOHISTORY]");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(parts("N-1-B"), 1);

    // One that was moved there alone has left its list behind.
    obsolete = registered("N-1-B");
    ASSERT_TRUE(archiveDocument(obsolete, {.relations = false}));
    delivery.receive({file("N-1_01_C.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(parts("N-1-C"), 1);
}

TEST_F(Receiving, NewDocumentsWaitForNobodyWhoChangesTheParts) {
    glb_ServerSettings.PartsEnabled = true;
    database::Connection tool(database::Kind::File);
    tool.open(databaseFile(LogicalDb::Parts));
    tool.execute("BEGIN IMMEDIATE");
    delivery.receive({file("N-1_01_A.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    DocRecord typed{.DWGNO = "N-2-A",
                    .EXT = ".PDF",
                    .REVDESCRIPTION = "A",
                    .SHEETNO = "01",
                    .PROJECT = "BRIDGE",
                    .SEEDFILE = file("Begun.PDF")};
    EXPECT_TRUE(subRegisterDoc(typed));
}

TEST_F(Receiving, ADraftThatAColleagueHasTakenInIsNoNewerOne) {
    const QString draft = file("N-1_01_A.PDF");
    const auto listedAs = [&](const QString& status) {
        EXPECT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.editSelected("ISSUE", status);
        return delivery.rows()[0].COMMENTS.section('\r', 0, 0);
    };
    delivery.receive({draft});
    EXPECT_EQ(listedAs("REGISTERED"), isNew);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.receive({draft});
    EXPECT_EQ(listedAs("REGISTERED"), "Has come already");
    EXPECT_EQ(listedAs("ISSUED"), "Document Exists (Non-Issued)") << "it can be issued with that";
    EXPECT_EQ(listedAs("90%-COMPLETE"), "Document Exists (Non-Issued)") << "that says how far it has got";
    solve(0, solutions::replace);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("N-1-A").ISSUE, "90%-COMPLETE");
}

TEST_F(Receiving, ADocumentIsKnownAgainWhateverAColleagueHasCorrected) {
    const auto receive = [&](const QString& place, const QString& title, const QString& solution = {}) {
        files::createFolder(place);
        files::write(place + "N-1_01_A.PDF", title.toUtf8());
        delivery.receive({place + "N-1_01_A.PDF"});
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.editSelected("TITLE", title);
        delivery.editSelected("ISSUE", "REGISTERED");
        if (!solution.isEmpty()) solve(0, solution);
        EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
    };
    receive("C:\\In\\", "Roof");
    const DocRecord shown = registered("N-1-A");
    receive("C:\\In\\Corrected\\", "Roof, east wing", solutions::replace);
    const DocRecord corrected = registered("N-1-A");
    EXPECT_EQ(corrected.TITLE, "Roof, east wing");
    EXPECT_EQ(objectionToAnother(shown, corrected), "");

    // The next one may be like it in all that people see.
    ASSERT_TRUE(SendToRecycle(corrected));
    receive("C:\\In\\", "Roof");
    EXPECT_TRUE(objectionToAnother(shown, registered("N-1-A")).contains("is another document now"));
}

TEST_F(Receiving, ADocumentIsKnownAgainAlsoWhereTheDatabaseNumbersItsRows) {
    {
        const BorrowedTable documents("NEWMAIN", "MAIN");
        documents->catalogue().dropColumn("NEWMAIN", "UI");
        documents->catalogue().addColumn("NEWMAIN", {"UI", database::Type::Long, 0, true});
    }
    for (const int last : {0, 40000}) {
        SCOPED_TRACE(last);
        if (last > 0)
            BorrowedTable("NEWMAIN", "MAIN")->execute("UPDATE [sqlite_sequence] SET [seq] = ?", {last});
        const auto add = [&](const QString& title) {
            DocRecord typed{.DWGNO = "N-2-A",
                            .TITLE = title,
                            .EXT = ".PDF",
                            .REVDESCRIPTION = "A",
                            .SHEETNO = "01",
                            .PROJECT = "BRIDGE",
                            .SEEDFILE = file(title + ".PDF")};
            EXPECT_TRUE(subRegisterDoc(typed));
            return typed;
        };
        const DocRecord made = add("Roof"), shown = registered("N-2-A");
        EXPECT_EQ(objectionToAnother(made, shown), "") << "it is to be opened now";
        ASSERT_TRUE(SendToRecycle(shown));
        add("Cellar");
        EXPECT_NE(objectionToAnother(shown, registered("N-2-A")), "");
        ASSERT_TRUE(SendToRecycle(registered("N-2-A")));
    }
}

TEST_F(Receiving, OfTwoRevisionsInOneDeliveryOnlyOneGetsInForce) {
    delivery.receive({file("N-1_01_A.PDF"), file("N-1_01_B.pdf")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), isNew + '|' + isNew);
    EXPECT_EQ(runImport(), "1 imported, 1 failed");
    EXPECT_EQ(told(), "");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), "N-1_01_B.pdf");
    EXPECT_TRUE(column(&ImportFileRecord::COMMENTS).contains("related Document Exists (Issued)"));
    solve(0, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(FindDocRegister("N-1-A", "01") + registered("N-1-B").ISSUE, "ARCHISSUED");
    EXPECT_EQ(registered("N-1-B").EXT, ".PDF") << "as before: applications are known by it";

    // Somebody archives the obsolete one before the next has come. Its folders and recipients get that one
    // all the same.
    const auto legends = [](const QString& number) {
        QStringList found;
        for (const HistoryItem& step : historyOf({number, "01", "MAIN"})) found += step.Revto;
        return found.join(' ');
    };
    const DocKey folder{"BR-300-A", "01", "MAIN"}, next{"N-1-C", "01", "MAIN"};
    DocRecord obsolete = registered("N-1-B");
    ASSERT_TRUE(AddDistributionItem(GetDocKey(obsolete), {.Name = "CLIENT", .Actioned = true}));
    const DocKey detail{"BR-200-A", "01", "MAIN"};
    AddReference(GetDocKey(obsolete), detail);
    ASSERT_TRUE(Addtofold(folder, GetDocKey(obsolete)) && archiveDocument(obsolete));
    delivery.receive({file("N-1_01_C.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(ReturnFolderSubEntries(folder), QList{next});
    const DistributionItem waits = LoadDistributionList(next).value(0);
    EXPECT_TRUE(waits.Name == "CLIENT" && !waits.Actioned);
    EXPECT_EQ(legends("N-1-C"), "A B C") << "for the revision table on the drawing";

    // Also one that comes as a draft, and is issued here or by its sender.
    for (const QString legend : {"D", "E"}) {
        DocRecord last = registered(legend == u"D" ? "N-1-C" : "N-1-D");
        ASSERT_TRUE(archiveDocument(last));
        delivery.SetTransInValue("ISSUE", "60%-COMPLETE");
        delivery.receive({file("N-1_01_" + legend + ".PDF")});
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        DocRecord draft = registered("N-1-" + legend);
        EXPECT_TRUE(LoadDistributionList(GetDocKey(draft)).isEmpty());
        EXPECT_EQ(legends("N-1-" + legend), legend == u"D" ? "A B C D" : "A B C D E");
        if (legend == u"D") {
            EXPECT_EQ(ReturnRefs(GetDocKey(draft)), QList{detail});
            BorrowedTable("REFERENCE")->execute("DELETE FROM [REFERENCE] WHERE [DWGNO] = 'N-1-D'");
            ASSERT_TRUE(IssueDoc(draft, IssuedFrom::Workflow));
            EXPECT_EQ(ReturnRefs(GetDocKey(draft)), QList<DocKey>()) << "the draft shows it no more";
        } else {
            delivery.SetTransInValue("ISSUE", "ISSUED");
            delivery.receive({file("N-1_01_E.PDF")});
            solve(0, solutions::replace);
            EXPECT_EQ(runImport(), "1 imported, 0 failed");
        }
        EXPECT_EQ(ReturnFolderSubEntries(folder), QList{GetDocKey(draft)});
        EXPECT_EQ(LoadDistributionList(GetDocKey(draft)).size(), 1);
    }

    // A wrong one is deleted, with what has been filed in it or taken out of it meanwhile.
    const DocKey earlier{"N-1-E", "01", "MAIN"},
        papers[] = {{"BR-100-B", "01", "MAIN"}, {"BR-200-A", "01", "MAIN"}, {"BR-100-B", "02", "MAIN"}};
    ASSERT_TRUE(Createfold("N-1-E", "01", "BRIDGE", "MAIN") && Addtofold(earlier, papers[0]) &&
                Addtofold(earlier, papers[2]));
    delivery.receive({file("N-1_01_G.PDF")});
    solve(0, solutions::latestAtStated);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const DocKey right{"N-1-G", "01", "MAIN"};
    ASSERT_TRUE(Addtofold(right, papers[1]));
    removeFolderRow({.folder = right, .document = papers[2], .isEntry = true});
    ASSERT_TRUE(SendToRecycle(registered("N-1-G")));
    EXPECT_EQ(ReturnFolderSubEntries(folder), (QList<DocKey>{{"N-1-E", "01", "ARCH"}}));
    delivery.receive({file("N-1_01_G.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(ReturnFolderSubEntries(folder), QList{right});
    EXPECT_EQ(ReturnFolderSubEntries(right), (QList{papers[1], papers[0]}));
    const QList<FolderRow> listed = Loadfolders(registered("N-1-G").PROJECT, "MAIN");
    EXPECT_TRUE(std::ranges::any_of(listed, [&](const FolderRow& row) { return row.folder == right; }));
    EXPECT_EQ(LoadDistributionList(right).size(), 1);
}

}  // namespace
