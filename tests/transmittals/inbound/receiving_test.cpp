#include "transmittals/inbound/receiver.h"

#include <QScopedValueRollback>

#include "config/state.h"
#include "detail/history_list.h"
#include "docfiles/numbers.h"
#include "docfiles/outdated_files.h"
#include "docfiles/packages.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/import/check.h"
#include "parts/parts_desk.h"
#include "platform/drawing/apart/pdf_file.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/values/values.h"
#include "platform/zip/zip.h"
#include "register/document_marks.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/save.h"
#include "register/trustees.h"
#include "support/trips_made.h"
#include "transmittals/inbound/unlisted_files.h"
#include "transmittals/services.h"
#include "viewer/file_settings.h"

using namespace receiving;

namespace {

TEST_F(Receiving, ADrawingIsNotRegisteredAsItsMarkups) {
    delivery.receive({file("N-1_01_A.XCM"), file("N-1_01_A.dwg")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("N-1-A").DWGFILE, projectFolder() + "\\N-1_01_A.dwg");

    const QString elsewhere = file("N-2_01_A.AB1");
    files::write(elsewhere, drawing::written({{.id = "1", .author = "SOMEBODY"}}));
    delivery.receive({elsewhere, file("N-2_01_A.dwg")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("N-2-A").DWGFILE, projectFolder() + "\\N-2_01_A.dwg");
}

TEST_F(Receiving, BuildsEachRecordFromItsNameOrItsSideFile) {
    const QScopedValueRollback<QString> submission(glb_strSubIDField, "VMUSER4"),
        reference(glb_strBcIDField, "VMUSER10");
    delivery.SetTransInValue("COMMENTS", "Urgent");
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [PARTNO] = 'PA-1' WHERE [DWGNO] = 'BR-300-A'");
    const QString outside =
        file("Kiosk.SVG",
             {"DWGNO",   "..\\..\\K-A", "SHEETNO",  "02",      "REVD",   "A",       "TITLE",   "Kiosk",
              "DRGNO",   "..\\..\\x",   "FILEDESC", "C:\\x",   "EXT",    "\\..\\y", "VMUSER4", "SUB1",
              "VMUSER5", "Timber",      "VMUSER10", "26/0141", "PARTNO", "PA-1"});
    clsRxViewSettings(outside).Save();
    delivery.receive({file("PLAN.V2.DWG"), file("ABCDEFGHIJKLMNOPQRSTUVWXYZ.PDF"), outside,
                      "C:\\In\\Kiosk.V_I", "C:\\In\\KIOSK.XML", "C:\\In\\Gone.PDF", file("README"),
                      file("1.2 Site plan.PDF")});
    EXPECT_TRUE(told().startsWith("AddUnknownFileToTransIn:"));
    glb_ServerSettings.PartsEnabled = true;
    data.databases.insert("PARTSDB", "PARTS", {"PARTNO", "DESC"}, {"PA-2", "Pump"});
    const QString inner =
        file("Packed.PDF", {"DWGNO", "P-1-A", "SHEETNO", "01", "REVD", "A", "EXT", ".PDF", "PARTNO", "PA-2",
                            "NOTES", "Pile 3 has moved Received: 01/03/2007"});
    zips::pack({inner, "C:\\In\\Packed.V_I"}, "C:\\In\\One.vzp", PackagePassword());
    files::remove(inner);
    delivery.receivePackage("C:\\In\\One.vzp");

    EXPECT_EQ(column(&ImportFileRecord::DWGNO),
              "PLAN/1|ABCDEFGHIJKLMNOPQRSTUVWX/1|..\\..\\K-A|README/1|1.2 Site plan/1|P-1-A");
    EXPECT_EQ(staged(0).TITLE + '|' + staged(0).NOTES, "Additional Information|Urgent. Received: 05/03/2007");
    const DocRecord kiosk = staged(2);
    EXPECT_EQ(kiosk.TITLE + '|' + kiosk.VMUSER4 + '|' + kiosk.VMUSER5 + '|' + kiosk.VMUSER10,
              "Kiosk||Timber|")
        << "nobody puts his drawing into another one's application";
    EXPECT_EQ(kiosk.PARTNO, "") << "or in the place of our part's";
    EXPECT_EQ(runImport(), "6 imported, 0 failed");
    EXPECT_EQ(registered("..\\..\\K-A", "02").DWGFILE, projectFolder() + "\\------K_02_A.SVG");
    EXPECT_EQ(files::read(registered("README/1").DWGFILE), "README");
    EXPECT_EQ(files::read(registered("P-1-A").DWGFILE), "Packed.PDF");
    EXPECT_EQ(registered("P-1-A").NOTES, "Pile 3 has moved\r\nUrgent. Received: 05/03/2007");
    EXPECT_EQ(registered("P-1-A").PARTNO, "") << "our pump has no drawing yet";
}

TEST_F(Receiving, ASendersDrawingIsThatOfNoPartOfOurs) {
    glb_ServerSettings.PartsEnabled = true;
    const QStringList part = {"TITLE", "Their valve", "PARTNO", "PA-9"};
    delivery.receive({file("N-7_01_A.PDF", part), file("BR-100_01_C.PDF", part)});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(1));
    delivery.editSelected("SHORTDWGNO", "N-8");
    EXPECT_EQ(runImport(), "2 imported, 0 failed");
    data.databases.insert("PARTSDB", "PARTS", {"PARTNO", "DESC"}, {"PA-9", "Bracket"});
    EXPECT_EQ(visibleDrawingOf("PA-9").DWGNO, "") << "nobody has drawn the bracket yet";
    delivery.receive({file("Scan.PDF")});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    for (const auto& [field, value] : {std::pair("PARTNO", "PA-9"), {"SHORTDWGNO", "N-9"}})
        delivery.editSelected(field, value);
    EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
    EXPECT_EQ(visibleDrawingOf("PA-9").DWGNO, "N-9/1") << "somebody here says that he has";

    // It came with the number of ours, and needs another one.
    delivery.receive({file("Pier.PDF", {"DWGNO", "BR-100-C", "SHEETNO", "01", "REVD", "C", "TITLE", "Pier",
                                        "PARTNO", "P-100"})});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("SHORTDWGNO", "AA-1");
    EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
    EXPECT_EQ(registered("AA-1/C").PARTNO, "");

    // A part's drawing is the lowest of its sheets.
    const DocKey ours = visibleDrawingOf("P-100");
    delivery.receive({file("Cover.PDF", {"DWGNO", ours.DWGNO, "SHEETNO", "00", "REVD", "B", "TITLE", "Cover",
                                         "PARTNO", "P-100"})});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(visibleDrawingOf("P-100").SHEETNO, ours.SHEETNO);
}

TEST_F(Receiving, OnlyFilesOfTheSameNameAreReadToTellWhatComesAlong) {
    delivery.receive({file("N-6_01_A.PDF"), file("N-7_01_A.PDF")});
    file("N-6_01_A.XML");
    for (int number = 0; number < 30; ++number) file(QString("Model %1.xml").arg(number));
    const TripsMade trips;
    const QHash<QString, QStringList> found = unlistedFiles(delivery.rows());
    EXPECT_EQ(found.value(delivery.rows().first().StagingKey), QStringList("N-6_01_A.XML"));
    EXPECT_LT(trips.of(trips::Kind::File).size(), 10) << trips;
}

TEST_F(Receiving, ANewFileIsListedSoonAlsoFarFromTheServer) {
    const MovedToServer server(data);
    constexpr int count = 10;
    QStringList files;
    for (int number = 0; number <= count; ++number) files += file(QString("N-%1_01_A.PDF").arg(number));
    delivery.receive({files.takeFirst()});  // what servers have for columns is remembered
    const TripsMade trips;
    delivery.receive(files);
    EXPECT_EQ(delivery.rows().size(), count + 1);
    EXPECT_LE(trips.toServer(), 22 * count) << trips;
}

TEST_F(Receiving, WhatAReaderAddsToTheNameOfADrawingIsNoRevision) {
    delivery.receive({file("BR-100_01_B (marked).PDF"), file("br-100_01_b_JS.pdf"),
                      file("BR-100_01_C final.PDF"), file("NO-100_01_B (marked).PDF"),
                      file("BR-100_01_as built.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::DWGNO),
              "BR-100-B|BR-100-B|BR-100-C|NO-100_01_B (MARKED)-A|BR-100_01_AS BUILT-A");
}

TEST_F(Receiving, RemarksOnAnEarlierRevisionLeaveThePdfAndThePartsOfTheOneInForce) {
    const auto import = [&](const QString& revision, const QString& solution) {
        delivery.receive({"C:\\In\\N-5_01_" + revision + ".dwg"});
        if (!solution.isEmpty()) solve(0, solution);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
    };
    for (const char* revision : {"A", "B"})
        for (const char* type : {".dwg", ".PDF", ".PLO"}) file(QString("N-5_01_") + revision + type);
    import("A", {});
    import("B", solutions::nextRevision);
    const QString base = registered("N-5-B").FILEDESC;
    const auto toldOfPdf = [&] { return told().contains("N-5_01_A.PDF shows revision A and is left out"); };
    for (const char* remarks : {"first", "second"}) {
        files::write("C:\\In\\N-5_01_A.007", remarks);
        import("A", solutions::markUps);
        EXPECT_EQ(files::read(base + ".007"), remarks);
        for (const QString type : {".PDF", ".PLO"})
            EXPECT_EQ(files::read(base + type), "N-5_01_B" + type.toLatin1());
        EXPECT_EQ(toldOfPdf(), remarks == QLatin1String("second"));
        files::write("C:\\In\\N-5_01_A.PDF", "with remarks");
    }
}

/// The calculation has come before the drawing that it is for.
TEST_F(Receiving, TheListNamesTheDocumentThatWouldGiveWay) {
    delivery.receive({file("N-8 Calculation.pdf")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const QString ours = registered("N-8 CALCULATION-A").DWGNO;
    delivery.receive({file("N-8_A.pdf")});
    EXPECT_TRUE(delivery.rows().first().COMMENTS.contains("Doc No. " + ours))
        << delivery.rows().first().COMMENTS.toStdString();
}

/// Everybody is shown and sent the .PDF of a drawing that he can't open.
TEST_F(Receiving, APdfWithRemarksIsNeverShownInTheDrawingsPlace) {
    const QStringList drawn = {file("N-5_01_A.dwg"), file("N-5_01_A.PDF")};
    delivery.receive(drawn);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const QString plot = registered("N-5-A").FILEDESC + ".PDF";
    files::write(drawn[1], "with remarks");
    delivery.receive(drawn);
    solve(0, solutions::markUps);
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_TRUE(told().endsWith("cancel N-5_01_A.dwg, and then choose \"Use Next Sheet Number\" for it"));
    EXPECT_EQ(files::read(plot), "N-5_01_A.PDF");
    solve(0, solutions::cancel);
    EXPECT_EQ(runImport(), "0 imported, 0 failed");
    solve(0, solutions::nextSheet);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(files::read(registered("N-5-A", "02").DWGFILE), "with remarks");

    // Only a person can know a better plot from a scribbled one.
    files::write(drawn[1], "a better plot");
    delivery.receive(drawn);
    person.answers = {ask::Answer::Yes};
    solve(0, solutions::markUps);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(files::read(plot), "a better plot");

    // The sender has gone on with his drawing, and ours has no .PDF yet.
    files::remove(plot);
    files::write(drawn[0], "drawn later");
    delivery.receive(drawn);
    solve(0, solutions::markUps);
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_FALSE(files::exists(plot));
    solve(0, solutions::cancel);
    EXPECT_EQ(runImport(), "0 imported, 0 failed");

    // What comes back from a consultation is no other form of the drawing, where that has none here either.
    files::createFolder("C:\\Back");
    for (const char* type : {".PDF", ".PDF~"})
        files::write(QString("C:\\Back\\N-5_01_A") + type, "with remarks");
    delivery.addToApplication(registered("BR-300-A"));
    delivery.receiveConsultation("C:\\Back");
    EXPECT_EQ(runImport(), "0 imported, 2 failed");
    EXPECT_TRUE(plotOf(registered("N-5-A").DWGFILE).path.isEmpty());

    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("READER", "P", "N-5-A", "01", TrusteeRights::all());
    LoadUserProfile(glb_strUserName = "ENGINEER");
    delivery.receiveConsultation("C:\\Back");
    EXPECT_TRUE(delivery.rows().isEmpty()) << "he may not know of it";
    EXPECT_TRUE(told().contains("somebody with other rights"));
}

TEST_F(Receiving, OnlyWhoHasMadeADrawingSendsItsPdfUnasked) {
    delivery.receive({file("N-5_01_A.dwg"), file("N-6_01_A.dwg"), file("N-7_01_A.dwg")});
    EXPECT_EQ(runImport(), "3 imported, 0 failed");
    delivery.receive({file("N-5_01_A.PDF")});
    solve(0, solutions::markUps);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(told(), "");

    delivery.SetTransInValue("FROM", "Builder");
    delivery.receive({file("N-6_01_A.PDF"), file("N-7_01_A.PDF")});
    // He may also be a colleague of theirs, who sends hundreds: it is asked once.
    for (const bool isColleague : {false, true}) {
        for (const int row : {0, 1}) solve(row, solutions::markUps);
        person.answers = {isColleague ? ask::Answer::Yes : ask::Answer::No};
        EXPECT_EQ(runImport(), isColleague ? "2 imported, 0 failed" : "0 imported, 2 failed");
        const QString asked = told();
        EXPECT_TRUE(asked.startsWith("N-6_01_A.PDF may hold remarks")) << "a print that he has changed";
        EXPECT_EQ(asked.count("Put what Builder sends beside the drawings of O'Neill Steel ?"), 1);
        for (const char* number : {"N-6-A", "N-7-A"})
            EXPECT_EQ(files::exists(registered(number).FILEDESC + ".PDF"), isColleague) << number;
    }
}

/// It shows the drawing as it was when he looked at both.
TEST_F(Receiving, NoPdfIsPutBesideADrawingThatWasStoredWhileSomebodyWasAskedAboutIt) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            if (message.buttons == ask::Buttons::YesNo) {
                files::write(drawing, "a wall was moved");
                outdatePlot(drawing, {});
            }
            return ScriptedPerson::message(message);
        }
        QString drawing;
    } slow;
    const QStringList drawn = {file("N-5_01_A.dwg"), file("N-5_01_A.PDF")};
    delivery.receive(drawn);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [ISSUE] = 'REGISTERED' WHERE [DWGNO] = 'N-5-A'");
    slow.drawing = registered("N-5-A").DWGFILE;
    files::write(drawn[1], "a better plot");
    delivery.receive(drawn);
    solve(0, solutions::markUps);
    slow.answers = {ask::Answer::Yes};
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_TRUE(plotOf(slow.drawing).isEarlier) << "everybody would see the earlier drawing";
    EXPECT_TRUE(slow.messages.last().text.contains("has stored N-5-A Sht. 01 meanwhile"))
        << slow.messages.last().text.toStdString();
}

/// Only the sender knows whether his C01 follows P02. The list has them by their names.
TEST_F(Receiving, RevisionsOfTwoSeriesDontReplaceEachOtherUnasked) {
    delivery.receive({file("N-13_01_P01.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.receive({file("N-13_01_C01.PDF"), file("N-13_01_P02.PDF")});
    for (const int row : {0, 1}) solve(row, solutions::latestAtStated);
    EXPECT_EQ(runImport(), "1 imported, 1 failed");
    EXPECT_TRUE(told().contains("N-13-P02 Sht. 01 was not imported"));
    EXPECT_EQ(registered("N-13-C01").ISSUE, "ISSUED");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "May be older than N-13-C01");
    solve(0, solutions::latestAtStated);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("N-13-P02").ISSUE, "ISSUED");
}

/// A reader of PDF files saves remarks under the drawing's own name.
TEST_F(Receiving, APdfThatSomebodyHasWrittenIntoIsOfferedAsADraftBesideTheDrawing) {
    const QString path = file("N-12_01_A.PDF");
    files::write(path, pdfWith({}));
    delivery.receive({path});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    for (const QByteArray& issued :
         {pdfWith({}) + "\n", pdfWith("<</Type/Annot/Subtype/Stamp/Rect[9 9 50 50]>>")}) {
        files::write(path, issued);
        delivery.receive({path});
        EXPECT_EQ(firstSolution(0), solutions::nextRevision) << "nobody has written into it";
        solve(0, solutions::cancel);
        runImport();
    }
    files::write(path, pdfWith(pdfRemark));
    delivery.receive({path});
    EXPECT_EQ(firstSolution(0), solutions::nextSheet);
    EXPECT_EQ(delivery.rows().first().COMMENTS.section('\r', 0, 0), "May be a copy with remarks");
    solve(0, solutions::nextSheet);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("N-12-A", "02").ISSUE, "REGISTERED");
}

TEST_F(Receiving, RemarksOnAnEarlierRevisionAreToldWhenANoteComesWithThem) {
    delivery.receive({file("N-5_01_A.dwg")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.receive({file("N-5_01_B.dwg")});
    solve(0, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    file("N-5_01_A.XCM");
    delivery.receive({file("N-5_01_A.PDF"), file("N-5_01_A.TXT")});
    person.answers = {ask::Answer::Yes};
    solve(0, solutions::markUps);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const QString text = told();
    EXPECT_TRUE(text.contains("N-5_01_A.PDF shows revision A and is left out")) << text.toStdString();
    EXPECT_TRUE(text.contains("The remarks on revision A are now on N-5-B Sht. 01")) << text.toStdString();
}

/// From there it would go out to the next client.
TEST_F(Receiving, ASendersProgramsAndLettersLieBesideADrawingOnlyIfSomebodyWantsThat) {
    const QString drawing = file("N-5_01_A.dwg");
    delivery.receive({drawing});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const QString base = registered("N-5-A").FILEDESC;
    for (const bool isWanted : {false, true}) {
        for (const char* type : {".XCM", ".hta", ".txt"}) file("N-5_01_A" + QString(type));
        delivery.receive({drawing});
        person.answers = {isWanted ? ask::Answer::Yes : ask::Answer::No};
        solve(0, solutions::markUps);
        EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
        EXPECT_TRUE(files::exists(base + ".XCM"));
        for (const char* type : {".hta", ".txt"}) EXPECT_EQ(files::exists(base + type), isWanted) << type;
    }
}

TEST_F(Receiving, NoSenderSaysHowHisDrawingIsMeasured) {
    const QString drawing = file("N-5_01_A.pdf");
    clsRxViewSettings theirs(drawing);
    theirs.values.Calibration = 1.1;
    theirs.Save();
    delivery.receive({drawing});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_FALSE(files::exists(registered("N-5-A").FILEDESC + ".XML"));

    // A list of references has the type of a building component.
    const QString component = file("N-6_01_A.rfa");
    files::write(component, QByteArray("a wall\0", 7));
    delivery.receive({component});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
}

/// The history of N_25-B is looked for under the name of his file, and gets into its title block.
TEST_F(Receiving, NoSenderSaysWhoHasRevisedOurDrawings) {
    DocRecord ours = registered("BR-300-A");
    ours.DWGNO = "N_25-B";
    ours.REVDESCRIPTION = "B";
    ours.FILEDESC = projectFolder() + "\\N_25_01_B";
    ASSERT_TRUE(fnSaveDoc(ours, SaveMode::New));
    const QString drawing = file("Plan.pdf", {"DWGNO", "N-01", "SHEETNO", "25", "REVD", "01"});
    files::writeLines("C:\\In\\Plan.HST", {"A", "B", "01-02-2007", "MANAGER", "Issued for construction"});
    delivery.receive({drawing});
    EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
    EXPECT_TRUE(registered("N-01", "25").FILEDESC.endsWith("\\N_25_01"));
    EXPECT_TRUE(LoadIssueHistory(ours).isEmpty());
}

TEST_F(Receiving, WhatIsMadeFromOneOfOurDrawingsIsMeasuredLikeIt) {
    for (const char* source : {"MAIN", "SCAN"}) {
        DocRecord ours = registered("BR-300-A");
        ours.DWGNO = QString("M-1-") + source;
        ours.DBSOURCE = source;
        ours.FILEDESC = "C:\\In\\" + ours.DWGNO;
        ours.DWGFILE = ours.FILEDESC + ours.EXT;
        files::write(ours.DWGFILE, "measured");
        ASSERT_TRUE(fnSaveDoc(ours, SaveMode::New));
        clsRxViewSettings settings(ours.DWGFILE);
        settings.values.Calibration = 1.1;
        settings.Save();
        EXPECT_EQ(filesArrivingWith(ours.DWGFILE).size(), 2) << source;
    }
}

TEST_F(Receiving, DrawingsWithLongNamesHaveNumbersOfTheirOwn) {
    delivery.receive(
        {file("Unit 1 proposed ground floor plan.PDF"), file("Unit 2 proposed ground floor plan.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::DWGNO), "Uni 1 pro gro flo pla/1|Uni 2 pro gro flo pla/1");

    const QString plan = "Proposed north%1 elevation of the main building";
    const QString deep = "C:\\In\\" + (QString(99, 'f') + '\\').repeated(3) + plan.arg("east") + ".PDF";
    files::createFolder(SplitPath(deep).folder);
    files::move(file(plan.arg("east") + ".PDF"), deep);
    delivery.receive({deep});
    EXPECT_EQ(runImport(), "3 imported, 0 failed");
    delivery.receive({file(plan.arg("west") + ".PDF"), file(plan.arg("east") + " (1).PDF")});
    const QString other = "The one within Vellumark came as: " + plan.arg("east");
    EXPECT_TRUE(delivery.rows().value(0).COMMENTS.startsWith("May be another drawing") &&
                delivery.rows().value(0).COMMENTS.contains(other));
    EXPECT_FALSE(delivery.rows().value(1).COMMENTS.contains(other));
    const QString slab = "4711-H%1-LPH5-TWP-SCHALPLAN-EG-001_%2.PDF";
    delivery.receive({file("Ground floor plan Rev A.PDF"), file("Grundriss 1.OG_A.PDF"), file("Küche_A.PDF"),
                      file(slab.arg(1).arg("A")), file("A-152 Long section_A.PDF"),
                      file("Stairs.PDF", {"DWGNO", "PLAN A-153-A", "SHEETNO", "01", "REVD", "A"})});
    EXPECT_EQ(runImport(), "6 imported, 0 failed");
    delivery.receive({file(slab.arg(2).arg("B"))});
    EXPECT_TRUE(delivery.rows().last().COMMENTS.startsWith("May be another drawing"));
    for (const auto& [first, second] : {std::pair("Door 12-L.PDF", "Door 12-R.PDF"),
                                        {"A-7_S.PDF", "A-7_E.PDF"},
                                        {"Schnitt_A.PDF", "Schnitt_B.PDF"},
                                        {"Pile_P01.PDF", "Pile_P02.PDF"}}) {
        delivery.receive({file(first)});
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        delivery.receive({file(second)});
        EXPECT_TRUE(delivery.rows().last().COMMENTS.startsWith("May be another drawing")) << second;
    }
    solve(int(delivery.rows().size()) - 1, solutions::nextSheet);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    files::write("C:\\In\\Pile_P02.PDF", "corrected");
    delivery.receive({"C:\\In\\Pile_P02.PDF"});
    EXPECT_TRUE(delivery.rows().last().COMMENTS.startsWith("May be a revision of PILE-P01 Sht. 02"));
    ASSERT_TRUE(delivery.SelectInXmitDocRow(int(delivery.rows().size()) - 1));
    delivery.editSelected("SHEETNO", "02");
    EXPECT_TRUE(delivery.rows().last().COMMENTS.contains("related Document Exists (Issued)"));
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    for (const char* next : {"Ground%20floor%20plan%20Rev%20B.PNG", "Grundriss 1.OG_B.PDF",
                             "Ku\u0308che_B.PDF", "4711-H1-LPH5-TWP-SCHALPLAN-EG-001_B Slab.PDF",
                             "A-152 Long section_B.PDF", "Plan A-153 Rev B.PDF"}) {
        delivery.receive({file(next)});
        EXPECT_TRUE(delivery.rows().last().COMMENTS.startsWith("The document does not exist but a related"))
            << next;
    }
}

TEST_F(Receiving, AFileThatAnEarlierVersionHasNumberedOtherwiseIsKnownAgain) {
    const QString minutes =
        file("Minutes 2026 12 01.PDF", {"DWGNO", "Minutes 2026 12 01/1", "SHEETNO", "01"});
    delivery.receive({minutes});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    files::remove(RemoveExtension(minutes) + ".V_I");
    delivery.receive({minutes});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "Has come already");
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("SHORTDWGNO", "M-1");
    EXPECT_TRUE(delivery.rows().last().COMMENTS.startsWith("Ok")) << "somebody wants it under two numbers";
}

TEST_F(Receiving, WhatManyNamesBeginWithIsTheNumberOfAJob) {
    const auto memoIsSaidToBe = [&](const QString& file) {
        delivery.receive({file});
        return delivery.rows().last().COMMENTS;
    };
    DocRecord letter = registered("BR-100-B");
    for (int number = 0; number < 50; ++number) {
        letter.DWGNO = QString("HQ-2011 LETTER %1-B").arg(number);
        ASSERT_TRUE(fnSaveDoc(letter, SaveMode::New));
        if (number == 0) {
            EXPECT_TRUE(memoIsSaidToBe(file("HQ-2011 Memo.PDF")).startsWith("Ok. May be a revision"));
        }
    }
    EXPECT_EQ(memoIsSaidToBe(file("HQ-2011 Menu.PDF")), isNew);
}

TEST_F(Receiving, ADocumentThatWasSentCompressedIsRegisteredItself) {
    const QString plan = file("Quay.PDF"), other = file("Notes.PDF");
    zips::pack({plan}, "C:\\In\\Z-1_01_A.ZIP", {});
    zips::pack({plan, file("Quay.XCM")}, "C:\\In\\Z-2_01_A.zip", {});
    zips::pack({file("Quay.DWG"), file("Quay.XCM"), file("Quay.PLO"), file("Quay.JBL"), file("Quay.TXT")},
               "C:\\In\\Z-7_01_A.zip", {});  // with its report, and no program here opens the drawing
    zips::pack({plan, other}, "C:\\In\\Z-3_01_A.ZIP", {});
    zips::pack({file("Z-5_01_B.PDF"), file("._Z-5_01_B.PDF")}, "C:\\In\\Z-5_01_B.pdf.zip", {});  // by a Mac
    zips::pack({other}, "C:\\In\\attachments.zip", {});
    zips::pack({file("BR-100_01_C.PDF")}, "C:\\In\\download-20260328-001.zip", {});
    const QString empty = file("Zeros.PDF");
    ASSERT_TRUE(QFile::resize(files::native(empty), (1 << 30) + 1));
    zips::pack({empty}, "C:\\In\\Z-6_01_A.ZIP", {});
    delivery.receive({"C:\\In\\Z-1_01_A.ZIP", "C:\\In\\Z-2_01_A.zip", "C:\\In\\Z-3_01_A.ZIP",
                      file("Z-4_01_A.ZIP"), "C:\\In\\Z-5_01_B.pdf.zip", "C:\\In\\Z-6_01_A.ZIP",
                      "C:\\In\\Z-7_01_A.zip", file("Z-8_01_A.rar"), "C:\\In\\attachments.zip",
                      "C:\\In\\download-20260328-001.zip"});
    EXPECT_EQ(delivery.rows().last().DWGNO, "BR-100-C") << "a revision of ours";
    EXPECT_TRUE(delivery.rows()[2].COMMENTS.startsWith("Ok. It stays packed")) << "several documents";
    EXPECT_TRUE(delivery.rows()[7].COMMENTS.startsWith("Ok. It stays packed")) << "of another program";
    const QString unpacked = delivery.rows()[0].PATH;
    EXPECT_EQ(runImport(), "8 imported, 0 failed");
    EXPECT_EQ(files::read(registered("Notes/1").DWGFILE), "Notes.PDF");
    EXPECT_EQ(files::read(registered("Z-7-A").DWGFILE), "Quay.DWG");
    EXPECT_EQ(files::read(registered("Z-5-B").DWGFILE), "Z-5_01_B.PDF");
    EXPECT_EQ(files::read(registered("Z-1-A").DWGFILE), "Quay.PDF");
    EXPECT_EQ(files::read(registered("Z-2-A").DWGFILE), "Quay.PDF");
    EXPECT_TRUE(files::exists(registered("Z-2-A").FILEDESC + ".XCM"));
    EXPECT_EQ(registered("Z-3-A").EXT, ".ZIP") << "several documents";
    EXPECT_EQ(registered("Z-6-A").EXT, ".ZIP") << "a file that would take long to unpack";
    EXPECT_FALSE(findDocument("Z-4-A", "01", "MAIN")) << "no archive at all";
    EXPECT_FALSE(files::folderExists(unpacked));
    EXPECT_TRUE(files::exists("C:\\In\\Z-1_01_A.ZIP"));
}

TEST_F(Receiving, ADrawingInAnArchiveKeepsItsNumberUnlessTheArchiveTellsABetterOne) {
    const struct {
        QString archive, inside, number;
    } cases[] = {{"Rev_C", "BR-100_01_C", "BR-100-C"},
                 {"Z-11_01_A", "Z-11_01_B", "Z-11-B"},
                 {"BR-300_01_B", "Plan 1 Rev B", "BR-300-B"},
                 {"102_A", "Plan1_A", "102-A"},
                 {"1234_C", "A-101_C", "A-101-C"},
                 {"0815_B", "A-12_B", "0815-B"},  // ours
                 {"Steelwork Rev A", "S-205_A", "S-205-A"},
                 {"Ticket office Rev D", "S-207", "S-207-D"},
                 {"Foundation Rev B", "Plan 1 Rev B", "FOUNDATION-B"},
                 {"Roof_plan", "Layout1", "ROOF_PLAN-A"},
                 {"TR-0045_B", "BR-100_B", "BR-100-B"},    // ours
                 {"Harbour Rev B", "S-206_B", "S-206-B"},  // though an earlier one was registered so
                 {"Tender_P02", "0413_P02", "0413-P02"},
                 {"1234-A-105 Rev B", "Detail 3 Rev B", "1234-A-105-B"},
                 {"Z-9_01_A", "D1234A1", "Z-9-A"},
                 {"Structural_drawings", "S-101", "S-101-A"},
                 {"2026-03-28_drawings", "S-104", "S-104-A"},
                 {"WeTransfer_2026-03-28", "S-106", "S-106-A"},
                 {"Z-10", "Plan", "Z-10-A"},
                 {"Z-12_01_A", "Plan_A", "Z-12-A"}};
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [DWGNO] = '0815-A', [DRGNO] = '0815_01_A' WHERE [DWGNO] = 'BR-200-B'");
    BorrowedTable("NEWMAIN", "ARCH")
        ->execute("INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[REVDESCRIPTION]) VALUES ('HARBOUR-A','01','A')");
    for (const auto& [archive, inside, number] : cases) {
        const QString path = "C:\\In\\" + archive + ".zip";
        zips::pack({file(inside + ".PDF")}, path, {});
        delivery.receive({path});
        EXPECT_EQ(delivery.rows().last().DWGNO, number) << archive.toStdString();
    }
}

TEST_F(Receiving, AnArchiveThatCannotBeUnpackedIsNoRevisionOfADrawing) {
    const QString drawing = file("BR-300_01_B.PDF"), half = "C:\\In\\BR-300_01_C.ZIP";
    zips::pack({drawing}, "C:\\In\\BR-300_01_B.ZIP", "secret");
    zips::pack({drawing}, half, {});
    files::write(half, files::read(half).chopped(30));
    delivery.receive({"C:\\In\\BR-300_01_B.ZIP", half});
    for (int row = 0; row < 2; ++row) {
        ASSERT_TRUE(delivery.SelectInXmitDocRow(row));
        EXPECT_EQ(delivery.selected()->solutions, QStringList(solutions::cancel));
        EXPECT_TRUE(delivery.rows().at(row).COMMENTS.startsWith("The ZIP file has a password, is damaged"));
    }
}

TEST_F(Receiving, WhatIsNamedLikeTheNextRevisionButMayBeNoneIsNotTakenForItUnseen) {
    const QString next = "\r\nThe document does not exist", draft = "May not be in force" + next;
    const std::pair<const char*, QString> cases[] = {
        {"BR-900 Rev A.EML", "Ok. It is a whole mail"},
        {"BR-901 Rev A Draft.PDF", "Ok. May not be in force\r\n"},
        {"BR-100 Rev C.EML", "Mail or archive" + next},
        {"BR-100_C_NOT FOR CONSTRUCTION.PDF", draft},
        {"BR-100_C ungültig.PDF", draft},
        {"BR-100_C_İPTAL.PDF", draft},
        {"BR-100 Rev C Draft.PDF", draft},
        {"Superseded\\BR-902 Rev A.PDF", "Ok. May not be in force\r\n"},
        {"_Old\\BR-100 Rev C.PDF", draft},
        {"Old Town Hall\\BR-100 Rev C.PDF", "The document does not exist"},
        {"BR-100 Rev C Draftsman's copy.PDF", "May be another drawing" + next}};
    for (const char* folder : {"Superseded", "_Old", "Old Town Hall"})
        files::createFolder(QString("C:\\In\\") + folder);
    for (const auto& [name, told] : cases) {
        delivery.receive({file(name)});
        const QString& comment = delivery.rows().last().COMMENTS;
        EXPECT_TRUE(comment.startsWith(told)) << name << ": " << comment.toStdString();
    }
}

TEST_F(Receiving, WhatNoSideFileSaysIsTakenFromOurRevision) {
    LoadDataFields();  // a type must be filled in
    delivery.SetTransInValue("PROJECT", {});
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [DRGTYPE] = 'Plan' WHERE [DWGNO] = 'BR-300-A'");
    const DocRecord ours = registered("BR-300-A");
    delivery.receive({file("BR-300_01_A.TXT"), file("BR-300_01_B.TXT"), file("NEW-1_01_A.TXT")});
    for (const int row : {0, 1}) {
        EXPECT_EQ(staged(row).TITLE + '|' + staged(row).DRGTYPE + '|' + staged(row).PROJECT,
                  ours.TITLE + "|Plan|" + ours.PROJECT);
        EXPECT_TRUE(delivery.rows()[row].COMMENTS.contains("Exists")) << "only the revision is in question";
    }
    EXPECT_TRUE(delivery.rows()[2].COMMENTS.startsWith("Minimum data not entered"));
}

TEST_F(Receiving, APackageThatIsSelectedWithItsTransmittalStaysInTheList) {
    delivery.receive({file("TR4-1.HTML"), file("TR4-1.VZP")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS),
              isNew + "|A package: select it without other files to list its documents");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), "TR4-1.VZP");
    EXPECT_FALSE(files::exists(registered("TR4-1", "1").FILEDESC + ".VZP"));
    solve(0, solutions::cancel);
    EXPECT_EQ(runImport(), "0 imported, 0 failed");
    EXPECT_TRUE(delivery.rows().isEmpty());
}

TEST_F(Receiving, WhoStopsAPackageKeepsTheDocumentsThatAreListed) {
    struct : StatusLine {
        void show(const QString&) override {}
        void progress(int, const QString&) override {}
        bool stopWanted() override { return ++asked > 2; }
        int asked = 0;
    } line;
    Delivery stopped(&line);
    ASSERT_TRUE(stopped.fnCreateInboundTransmittal("Smith"));
    QStringList packed;
    for (const QString name : {"A", "B", "C", "D"}) {
        packed += file(name + ".PDF", {"DWGNO", name + "-1", "EXT", ".PDF"});
        packed += "C:\\In\\" + name + ".V_I";
    }
    zips::pack(packed, "C:\\In\\four.VZP", PackagePassword());
    stopped.receivePackage("C:\\In\\four.VZP");
    ASSERT_EQ(stopped.rows().size(), 2);
    const QString unpacked = stopped.rows().first().PATH;
    EXPECT_EQ(files::list(unpacked).join(' '), "A.PDF A.V_I B.PDF B.V_I");

    // What is unpacked stays for as long as a document of it waits, and no longer.
    DeleteImportRec(stopped.rows().first().StagingKey);
    EXPECT_EQ(files::list(unpacked).size(), 4);
    DeleteImportRec(stopped.rows().last().StagingKey);
    EXPECT_FALSE(files::folderExists(unpacked));
    EXPECT_TRUE(files::exists("C:\\In\\four.VZP"));

    line.asked = 0;
    stopped.receiveConsultation("C:\\In");
    EXPECT_EQ(stopped.rows().size(), 2);
}

TEST_F(Receiving, WhatWaitsHereStaysAfterABackupOfTheOfficeWasRestored) {
    const BorrowedTable counters("COUNTERTBL");
    const QVariant deliveries = counters->value("SELECT [InTransId] FROM " + counters.quoted()),
                   files = counters->value("SELECT [InTransCount] FROM " + counters.quoted());
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
    delivery.receive({file("W-1_01_A.PDF"), file("W-2_01_A.PDF")});
    const QString waiting = delivery.header().TransID;

    counters->execute("UPDATE " + counters.quoted() + " SET [InTransId] = ?, [InTransCount] = ?",
                      {deliveries, files});
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Jones"));
    delivery.receive({file("J-1_01_A.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), "J-1_01_A.PDF");
    delivery.SetTransInValue("TRANSID", waiting);
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), "W-1_01_A.PDF|W-2_01_A.PDF");
}

TEST_F(Receiving, WhatMakesNoSenseInSideFilesIsToldOnceAndNothingHides) {
    const QString first = file("N-1_01_A.PDF"),
                  second = file("N-2_01_A.PDF", {"NOTES", QString(1 << 20, 'W'), "REV", "1e308", "SCALE"});
    files::write("C:\\In\\N-1_01_A.V_I",
                 "\xEF\xBB\xBFTitle File\nTITLE\nPl\u202E"
                 "an\x01 of\u200E \u200Bthe\u00A0quay\nDWGNO\nN\u200B-1-A\n"
                 "SHEETNO\n01\nREVD\nA\nDATE\n99/99/9999\nISSDATE\n\u202Esoon\n");
    delivery.receive({first, second, file(QString::fromUtf8("Nu\u0308\n3_01_A.PDF"))});
    EXPECT_EQ(told(),
              "Import file has an unexpected value\r\nN-1_01_A.V_I: DATE 99/99/9999\r\n"
              "N-1_01_A.V_I: ISSDATE soon\r\nN-2_01_A.V_I: NOTES " +
                  QString(60, 'W') + "\r\nN-2_01_A.V_I: REV 1e308\r\nN-2_01_A.V_I: SCALE ");
    EXPECT_EQ(staged(0).DWGNO + '|' + staged(0).TITLE, "N-1-A|Plan of the quay");
    EXPECT_EQ(staged(2).DWGNO, QString::fromUtf8("N\u00DC 3-A"));
    EXPECT_EQ(runImport(), "3 imported, 0 failed");
}

TEST_F(Receiving, AStatusIsTheSendersUnlessTheDeliveryIsToBeChecked) {
    const std::pair<QString, QString> cases[] = {
        {"ISSUED", "ISSUED ISSUED ISSUED ISSUED 60%-COMPLETE REGISTERED ISSUED x APPROVED"},
        {"20%-COMPLETE",
         "20%-COMPLETE 20%-COMPLETE 20%-COMPLETE 20%-COMPLETE 60%-COMPLETE REGISTERED "
         "20%-COMPLETE 20%-COMPLETE"}};
    const QString cut = "ISSUED" + QString(100, ' ') + 'x';
    for (const auto& [chosen, expected] : cases) {
        delivery.SetTransInValue("ISSUE", chosen);
        const QString number = "N" + chosen.left(1) + "-%1";
        QStringList files = {file(number.arg(1) + "_01_A.PDF"),
                             file(number.arg(2) + "_01_A.PDF", {"TITLE", "No status"})};
        for (const QString& status :
             QStringList{"ISSUED", "ISSUED_", "60%-COMPLETE", "READY_FOR_REISSUE", cut, "APPROVED"})
            files += file(number.arg(files.size() + 1) + "_01_A.PDF",
                          {"ISSUE", status, "ISSUEBY", "O'NEILL", "ISSDATE", "05-03-2007"});
        delivery.receive(files);
        EXPECT_EQ(runImport(), "8 imported, 0 failed") << told().toStdString();
        QStringList statuses;
        for (int n = 1; n <= files.size(); ++n) statuses += registered(number.arg(n) + "-A").ISSUE;
        EXPECT_EQ(statuses.join(' '), expected);
    }
    delivery.receive({file("N-9_01_A.PDF")});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("ISSUE", "ISSUED");
    delivery.editSelected("SHORTDWGNO", "N-10");
    EXPECT_EQ(staged(0).ISSUE, "ISSUED") << "of this one, somebody knows better";
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const DocRecord issued = registered("NI-3-A");
    EXPECT_EQ(issued.ISSUEBY + values::format(issued.ISSDATE, u" dd-mm-yyyy"), "O'NEILL 05-03-2007");
    delivery.SetTransInValue("ISSUE", "ISSUED");
    delivery.receive({file("BR-300_01_A.TXT")});
    EXPECT_TRUE(delivery.rows().last().COMMENTS.contains("Replace issues the one within Vellumark with it"))
        << "a draft";
}

TEST_F(Receiving, AProjectThatOnlyItsSenderKnowsIsTheDeliverys) {
    delivery.receive({file("N-1_01_A.PDF", {"PROJECT", "Harbour 21"}),
                      file("N-2_01_A.PDF", {"PROJECT", "SCHOOL"}), file("N-3_01_A.PDF")});
    EXPECT_EQ(staged(0).PROJECT + ' ' + staged(1).PROJECT + ' ' + staged(2).PROJECT, "BRIDGE SCHOOL BRIDGE");
    delivery.SetTransInValue("PROJECT", {});
    delivery.receive({file("N-4_01_A.PDF", {"PROJECT", "Harbour 21"})});
    EXPECT_EQ(delivery.rows()[3].COMMENTS, "The project Harbour 21 has no folder here");

    const QString inSchool = file("N-5_01_A.PDF", {"PROJECT", "School"});
    glb_ServerSettings.ProjectSecurity = true;
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    for (const auto& [name, project] : {std::pair{"READER", "SCHOOL"}, {"MANAGER", "BRIDGE"}}) {
        SetProjectTrustee(name, "P", project, TrusteeRights::all());
        delivery.receive({inSchool});
        const int row = int(delivery.rows().size()) - 1;
        EXPECT_EQ(staged(row).PROJECT, "BRIDGE") << project;
        ASSERT_TRUE(delivery.SelectInXmitDocRow(row));
        delivery.editSelected("DWGNO", "N-6-A");
        EXPECT_EQ(staged(row).PROJECT, "BRIDGE") << project;
        RemoveProjectTrustees("READER", "SCHOOL");
    }
    RemoveProjectTrustees("MANAGER", "BRIDGE");
    SetProjectTrustee("READER", "P", "SCHOOL", TrusteeRights::all());
    glb_ServerSettings.DocumentSecurity = true;
    delivery.receive({inSchool});
    EXPECT_EQ(staged(int(delivery.rows().size()) - 1).PROJECT, "School") << "MANAGER sees all documents";
}

TEST_F(Receiving, NoRegisterThatItsSenderNamesKeepsADrawingFromBeingSigned) {
    glb_ServerSettings.WORKFLOW = true;
    const BorrowedTable registers("REGISTERS"), projects("PROJECTBL");
    registers->execute("INSERT INTO [REGISTERS] ([REGISTER]) VALUES ('CIVIL')");
    registers->execute("UPDATE [REGISTERS] SET [WORKFLOW] = 'Approval'");
    registers->execute("INSERT INTO [REGISTERS] ([REGISTER]) VALUES ('SKETCHES')");
    delivery.SetTransInValue("REGISTER", "GENERAL");
    delivery.receive({file("N-1_01_A.PDF", {"REGISTER", "Their plans", "ISSUE", "60%-COMPLETE"}),
                      file("N-2_01_A.PDF", {"REGISTER", "Civil", "ISSUE", "60%-COMPLETE"}),
                      file("N-3_01_A.PDF", {"ISSUE", "60%-COMPLETE"}),
                      file("N-4_01_A.PDF", {"REGISTER", "Sketches", "ISSUE", "60%-COMPLETE"})});
    registers->execute("UPDATE [REGISTERS] SET [WORKFLOW] = ''");
    projects->execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Approval' WHERE [PROJECT] = 'BRIDGE'");
    delivery.receive({file("N-5_01_A.PDF", {"PROJECT", "SCHOOL", "ISSUE", "60%-COMPLETE"})});
    registers->execute("UPDATE [REGISTERS] SET [WORKFLOW] = 'Approval' WHERE [REGISTER] <> 'SKETCHES'");
    projects->execute("UPDATE [PROJECTBL] SET [WORKFLOW] = ''");
    EXPECT_EQ(runImport(), "5 imported, 0 failed") << told().toStdString();
    for (const auto& [number, name] : {std::pair{"N-1-A", "GENERAL"},
                                       {"N-2-A", "Civil"},
                                       {"N-3-A", "GENERAL"},
                                       {"N-4-A", "GENERAL"},
                                       {"N-5-A", "GENERAL"}}) {
        EXPECT_EQ(registered(number).DRAWINGREGISTER, name);
        EXPECT_EQ(registered(number).PROJECT, "BRIDGE");
        EXPECT_EQ(fnGetDocWorkFlowName(registered(number)), "Approval") << number;
    }
}

TEST_F(Receiving, ATypeThatOnlyItsSenderKnowsIsChosenHereWhereTypesTellWhoSigns) {
    glb_ServerSettings.WORKFLOW = true;
    for (FieldDef& field : glb_FieldDefs) field.FieldRequired |= field.FieldName == u"DRGTYPE";
    const QString theirs = file("N-1_01_A.PDF", {"DRGTYPE", "GA plan"}),
                  ours = file("N-2_01_A.PDF", {"DRGTYPE", "plan"});
    delivery.receive({theirs});
    EXPECT_EQ(staged(0).DRGTYPE, "GA plan") << "nobody signs here";
    BorrowedTable("DRGTYPETBL")
        ->execute("UPDATE [DRGTYPETBL] SET [WORKFLOW] = 'Approval' WHERE [Drgtype] = 'Plan'");
    delivery = Delivery();
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("O'Neill Steel"));
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    delivery.receive({theirs, ours});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "Minimum data not entered: Document Type|" + isNew);
    EXPECT_EQ(staged(1).DRGTYPE, "plan");
}

TEST_F(Receiving, NoStrangeFileNameTakesADocumentsFileAway) {
    const auto import = [&](const QString& path, const QString& solution) {
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        delivery.receive({path});
        if (!solution.isEmpty()) solve(0, solution);
        std::ignore = delivery.RunImport();
    };
    const DocRecord deck = registered("BR-100-B");
    // A blank at its end makes no markup of a drawing. Outsiders' markups replace each other with a word, and
    // so do the user's own.
    const QString own = ".MAN";
    BorrowedTable("NAMESTBL")
        ->execute("UPDATE [NAMESTBL] SET [RedlineExt] = ? WHERE [Name] = 'MANAGER'", {own});
    for (const char* marks : {"first", "second"}) {
        const QString drawing = file("BR-100_01_B.PDF");
        QFile::rename(files::native(drawing), files::native(drawing) + ' ');
        for (const QString& type : {QString(".007"), own}) files::write("C:\\In\\BR-100_01_B" + type, marks);
        import(drawing + ' ', solutions::markUps);
    }
    const QString texts = told();
    for (const QString& type : {QString(".007"), own}) {
        EXPECT_EQ(files::read(deck.FILEDESC + type), "second");
        EXPECT_TRUE(texts.contains(type + " of BR-100-B Sht. 01 is at")) << texts.toStdString();
    }
    EXPECT_NE(files::read(deck.DWGFILE), "BR-100_01_B.PDF");
    const DocRecord minutes = registered("BR-300-A");
    const QStringList before = files::list(projectFolder());
    for (const char* type : {".ANOVERLONGTYPE", ".PDFCOM1:"}) {
        import(file(QString("BR-300_01_A") + type), solutions::replace);
        EXPECT_TRUE(told().contains("can't hold")) << type;
        EXPECT_EQ(registered("BR-300-A").DWGFILE, minutes.DWGFILE);
        EXPECT_EQ(files::list(projectFolder()), before);
    }

    // The databases tell these letters apart, and the files' names don't.
    const QString plan = QString::fromUtf8("\u00DCbersicht"), other = QString::fromUtf8("\u00FCbersicht");
    import(file("1.TXT", {"DWGNO", plan + "-A", "SHEETNO", "01", "REVD", "A"}), {});
    EXPECT_TRUE(isNamedByAnother({}, projectFolder() + '\\' + other + "_01_A"));
}

}  // namespace
