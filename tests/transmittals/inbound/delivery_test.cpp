#include "transmittals/inbound/delivery.h"

#include "config/settings.h"
#include "docfiles/numbers.h"
#include "docfiles/packages.h"
#include "foundation/provided.h"
#include "foundation/user.h"
#include "lifecycle/create/import_check.h"
#include "platform/clock/clock.h"
#include "platform/database/reach.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "platform/zip/zip.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/read.h"
#include "register/trustees.h"
#include "support/both_kinds.h"
#include "support/kills.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "transmittals/services.h"

namespace {

const QDateTime now(QDate(2007, 3, 5), QTime(15, 30));

class Receiver {
protected:
    ~Receiver() { clocks::hold({}); }

    void begin() {
        clocks::hold(now);
        LoadDataFields();
        for (FieldDef& field : glb_FieldDefs) field.FieldRequired &= field.FieldName != u"DRGTYPE";
        LoadUserProfile("MANAGER");
        glb_ServerSettings.RealNames = true;
        BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [DRAWINGREGISTER] = 'GENERAL'");
        files::createFolder("C:\\In");
        files::writeLines(glb_strCentralPath + "\\SEPARATOR.TXT", {"-"});
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("O'Neill Steel"));
        delivery.SetTransInValue("project", "BRIDGE");
    }
    /// A file whose content is its name, with a side file when there are fields for one.
    static QString file(const QString& name, const QStringList& fields = {}) {
        const QString path = "C:\\In\\" + name;
        files::write(path, name.toUtf8());
        if (!fields.isEmpty())
            files::writeLines(path.section('.', 0, -2) + ".V_I", QStringList("Title File") + fields);
        return path;
    }
    QString column(QString ImportFileRecord::*member) const {
        QStringList texts;
        for (const ImportFileRecord& row : delivery.rows()) texts += (row.*member).section('\r', 0, 0);
        return texts.join('|');
    }
    DocRecord staged(int row) const { return ReadImportRec(delivery.rows().at(row).StagingKey).value(); }
    void solve(int row, const QString& solution) {
        ASSERT_TRUE(delivery.SelectInXmitDocRow(row));
        ASSERT_TRUE(delivery.selected()->solutions.contains(solution)) << solution.toStdString();
        delivery.chooseSolution(solution);
    }
    QString runImport() {
        const auto [imported, failed] = delivery.RunImport();
        return QString("%1 imported, %2 failed").arg(imported).arg(failed);
    }
    QString told() {
        QStringList texts;
        for (const ask::Message& message : std::exchange(person.messages, {})) texts += message.text;
        return texts.join('|');
    }
    static DocRecord registered(const QString& number, const QString& sheet = "01") {
        return findDocument(number, sheet, "MAIN").value();
    }
    static QString projectFolder() { return glb_strCentralPath + "\\Projects\\Bridge"; }

    ScriptedPerson person;
    Delivery delivery;
};

class Receiving : public testing::Test, public Receiver {
protected:
    void SetUp() override { begin(); }
    TestDataSet data;
};

class ReceivingOnBoth : public OnBothKinds, public Receiver {
protected:
    void SetUp() override { begin(); }
};
ON_FILES_AND_SERVER(ReceivingOnBoth);

TEST_F(Receiving, AReloadedListKeepsTheOrderInWhichItsFilesCame) {
    for (const char* key : {"5", "9", "10", "49", "100"})
        SaveFileEntry({.StagingKey = key, .TRANSID = delivery.header().TransID});
    delivery.editHeader("TRANSID", delivery.header().TransID);
    EXPECT_EQ(column(&ImportFileRecord::StagingKey), "5|9|10|49|100");
}

TEST_F(Receiving, ManyFailuresShareOneBox) {
    QStringList gone;
    for (int number = 1; number <= 9; ++number) gone += file(QString("N-%1_01_A.PDF").arg(number));
    delivery.receive(gone);
    for (const QString& one : std::as_const(gone)) files::remove(one);
    EXPECT_EQ(runImport(), "0 imported, 9 failed");
    EXPECT_EQ(person.messages.size(), 1);
    EXPECT_EQ(told().count("File not found"), 9);

    // One that can't even be checked takes nothing from the others.
    files::write(gone[8], "here again");
    desktopDb().execute("PRAGMA ignore_check_constraints = 1");
    desktopDb().execute("UPDATE [ImportMain] SET [REV] = 99999 WHERE [DWGNO] LIKE 'N-8%'");
    EXPECT_EQ(runImport(), "1 imported, 8 failed");
    EXPECT_EQ(told().count("File not found"), 7);
}

TEST_F(Receiving, ADrawingIsNotRegisteredAsItsMarkups) {
    delivery.receive({file("N-1_01_A.XCM"), file("N-1_01_A.dwg")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("N-1-A").DWGFILE, projectFolder() + "\\N-1_01_A.dwg");
}

TEST_P(ReceivingOnBoth, ADeliveryIsCompletedSurvivesARestartIsImportedAndFoundAgain) {
    delivery.SetTransInValue("PROJECT", "");
    file("N-1_01_A.XCM");
    delivery.receive({file("N-1_01_A.PDF"), file("BR-100_1_B.PDF"), file("n-1-01-a.svg")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS),
              "Invalid Project|Document Exists (Issued)|Invalid Project");
    person.answers = {ask::Answer::Yes};
    delivery.editHeader("PROJECT", "BRIDGE");
    EXPECT_EQ(told(), "Would you like to set all Inbound Documents to this value");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS),
              "Ok|Document Exists (Issued)|Doc No already exists in list");
    solve(1, solutions::nextRevision);

    const QString id = delivery.header().TransID;
    delivery = Delivery();
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal());
    EXPECT_TRUE(delivery.rows().isEmpty());
    delivery.editHeader("TRANSID", id);
    EXPECT_EQ(delivery.GetTransInValue("PROJECT") + delivery.GetTransInValue("COMMENTS"), "BRIDGEN/A");
    EXPECT_EQ(runImport(), "2 imported, 0 failed");
    EXPECT_EQ(told(), "");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), "n-1-01-a.svg");

    const DocRecord added = registered("N-1-A");
    EXPECT_EQ(QStringList({added.DWGFILE, added.ISSUE, added.ONLINE, added.DRAWNBY, added.NOTES}).join('|'),
              projectFolder() + "\\N-1_01_A.PDF|ISSUED|ONLINE|O'Neill Steel|Received: 05/03/2007");
    EXPECT_TRUE(files::exists(added.FILEDESC + ".XCM") && files::exists("C:\\In\\N-1_01_A.PDF"));
    EXPECT_EQ(historyOf(GetDocKey(added)).value(0).reason, "Upleveled by inbound transmittal:" + id);
    EXPECT_EQ(files::read(registered("BR-100-C").DWGFILE), "BR-100_1_B.PDF");
    EXPECT_EQ(registered("BR-100-C").ISSUEBY, "MANAGER");
    EXPECT_EQ(registered("BR-100-C").ISSDATE.date(), files::modified("C:\\In\\BR-100_1_B.PDF").date());
    EXPECT_EQ(FindDocRegister("BR-100-B", "01"), "ARCH");
    const QList<InTransEntry> log = LoadTransInEntries(id);
    ASSERT_EQ(log.size(), 2);
    EXPECT_EQ(QStringList({log[1].Dwgno, log[1].origfile, log[1].action}).join('|'),
              "BR-100-C|BR-100_1_B.PDF|" + solutions::nextRevision);

    const QDate day = now.date();
    const std::pair<InTransCriteria, int> searches[] = {{{}, 1},
                                                        {{.From = "o'n%eel"}, 1},
                                                        {{.TransID = id, .From = "Smith"}, 0},
                                                        {{.last = day}, 1},
                                                        {{.first = day.addDays(1)}, 0},
                                                        {{.first = day.addDays(1), .last = day}, 1}};
    for (const auto& search : searches)
        EXPECT_EQ(DoTransInSearch(search.first).size(), search.second) << &search - searches;
    EXPECT_EQ(told(), "The dates you entered are out of order so are being swapped");
}

TEST_F(Receiving, ANewSheetOfAProtectedDocumentIsProtectedToo) {
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {true, true});
    delivery.receive({file("BR-100_01_B.PDF")});
    solve(0, solutions::nextSheet);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(docTrustees("BR-100-B", "03").size(), 2) << "the old one's and its maker";
}

TEST_F(Receiving, BuildsEachRecordFromItsNameOrItsSideFile) {
    delivery.SetTransInValue("COMMENTS", "Urgent");
    const QString outside =
        file("Kiosk.SVG", {"DWGNO", "..\\..\\K-A", "SHEETNO", "02", "REVD", "A", "TITLE", "Kiosk", "DRGNO",
                           "..\\..\\x", "FILEDESC", "C:\\x", "EXT", "\\..\\y"});
    delivery.receive({file("PLAN.V2.DWG"), file("ABCDEFGHIJKLMNOPQRSTUVWXYZ.PDF"), outside,
                      "C:\\In\\Kiosk.V_I", "C:\\In\\Gone.PDF", file("README")});
    EXPECT_TRUE(told().startsWith("AddUnknownFileToTransIn:"));
    const QString inner = file("Packed.PDF", {"DWGNO", "P-1-A", "SHEETNO", "01", "REVD", "A", "EXT", ".PDF"});
    zips::pack({inner, "C:\\In\\Packed.V_I"}, "C:\\In\\One.vzp", PackagePassword());
    files::remove(inner);
    delivery.receivePackage("C:\\In\\One.vzp");

    EXPECT_EQ(column(&ImportFileRecord::DWGNO),
              "PLAN/1|CDEFGHIJKLMNOPQRSTUVWXYZ/1|..\\..\\K-A|README/1|P-1-A");
    EXPECT_EQ(staged(0).TITLE + '|' + staged(0).NOTES, "Additional Information|Urgent. Received: 05/03/2007");
    EXPECT_EQ(staged(2).TITLE, "Kiosk");
    EXPECT_EQ(runImport(), "5 imported, 0 failed");
    EXPECT_EQ(registered("..\\..\\K-A", "02").DWGFILE, projectFolder() + "\\------K_02_A.SVG");
    EXPECT_EQ(files::read(registered("README/1").DWGFILE), "README");
    EXPECT_EQ(files::read(registered("P-1-A").DWGFILE), "Packed.PDF");
}

TEST_F(Receiving, ADocumentThatWasSentCompressedIsRegisteredItself) {
    const QString plan = file("Quay.PDF"), other = file("Notes.PDF");
    zips::pack({plan}, "C:\\In\\Z-1_01_A.ZIP", {});
    zips::pack({plan, file("Quay.XCM")}, "C:\\In\\Z-2_01_A.zip", {});
    zips::pack({plan, other}, "C:\\In\\Z-3_01_A.ZIP", {});
    zips::pack({file("Z-5_01_B.PDF"), file("._Z-5_01_B.PDF")}, "C:\\In\\Z-5_01_B.pdf.zip", {});  // by a Mac
    delivery.receive({"C:\\In\\Z-1_01_A.ZIP", "C:\\In\\Z-2_01_A.zip", "C:\\In\\Z-3_01_A.ZIP",
                      file("Z-4_01_A.ZIP"), "C:\\In\\Z-5_01_B.pdf.zip"});
    const QString unpacked = delivery.rows()[0].PATH;
    EXPECT_EQ(runImport(), "5 imported, 0 failed");
    EXPECT_EQ(files::read(registered("Z-5-B").DWGFILE), "Z-5_01_B.PDF");
    EXPECT_EQ(files::read(registered("Z-1-A").DWGFILE), "Quay.PDF");
    EXPECT_EQ(files::read(registered("Z-2-A").DWGFILE), "Quay.PDF");
    EXPECT_TRUE(files::exists(registered("Z-2-A").FILEDESC + ".XCM"));
    EXPECT_EQ(registered("Z-3-A").EXT, ".ZIP") << "several documents";
    EXPECT_EQ(files::read(registered("Z-4-A").DWGFILE), "Z-4_01_A.ZIP") << "no archive at all";
    EXPECT_FALSE(files::folderExists(unpacked));
    EXPECT_TRUE(files::exists("C:\\In\\Z-1_01_A.ZIP"));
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

TEST_F(Receiving, WhatMakesNoSenseInSideFilesIsToldOnceAndNothingHides) {
    const QString first = file("N-1_01_A.PDF"), second = file("N-2_01_A.PDF", {"REV", "1e308", "SCALE"});
    files::write("C:\\In\\N-1_01_A.V_I",
                 "\xEF\xBB\xBFTitle File\nTITLE\nPl\u202E"
                 "an\x01 of\u200E \u200Bthe\u00A0quay\nDWGNO\nN\u200B-1-A\n"
                 "SHEETNO\n01\nREVD\nA\nDATE\n99/99/9999\nISSDATE\n\u202Esoon\n");
    delivery.receive({first, second, file(QString::fromUtf8("Nu\u0308\n3_01_A.PDF"))});
    EXPECT_EQ(told(),
              "Import file has an unexpected value\r\nN-1_01_A.V_I: DATE 99/99/9999\r\n"
              "N-1_01_A.V_I: ISSDATE soon\r\nN-2_01_A.V_I: REV 1e308\r\nN-2_01_A.V_I: SCALE ");
    EXPECT_EQ(staged(0).DWGNO + '|' + staged(0).TITLE, QString::fromUtf8("N-1-A|Plan of\u200E the quay"));
    EXPECT_EQ(staged(2).DWGNO, QString::fromUtf8("N\u00DC 3-A"));
    EXPECT_EQ(runImport(), "3 imported, 0 failed");
}

TEST_F(Receiving, AStatusIsTheSendersOrElseTheDeliverys) {
    delivery.SetTransInValue("ISSUE", "20%-COMPLETE");
    QStringList files = {file("N-1_01_A.PDF"), file("N-2_01_A.PDF", {"TITLE", "No status"})};
    for (const QString status : {"ISSUED", "ISSUED_", "60%-COMPLETE", "READY_FOR_REISSUE"})
        files += file(QString("N-%1_01_A.PDF").arg(files.size() + 1),
                      {"ISSUE", status, "ISSUEBY", "O'NEILL", "ISSDATE", "05-03-2007"});
    delivery.receive(files);
    EXPECT_EQ(runImport(), "6 imported, 0 failed") << told().toStdString();
    QStringList statuses;
    for (int n = 1; n <= files.size(); ++n) statuses += registered(QString("N-%1-A").arg(n)).ISSUE;
    EXPECT_EQ(statuses.join(' '), "20%-COMPLETE 20%-COMPLETE ISSUED ISSUED 60%-COMPLETE REGISTERED");
    EXPECT_EQ(registered("N-3-A").ISSUEBY + values::format(registered("N-3-A").ISSDATE, u" dd-mm-yyyy"),
              "O'NEILL 05-03-2007");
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
    // A blank at its end makes no markup of a drawing. Outsiders' markups replace each other with a word.
    for (const char* marks : {"first", "second"}) {
        const QString drawing = file("BR-100_01_B.PDF");
        QFile::rename(files::native(drawing), files::native(drawing) + ' ');
        files::write("C:\\In\\BR-100_01_B.007", marks);
        import(drawing + ' ', solutions::markUps);
    }
    EXPECT_EQ(files::read(deck.FILEDESC + ".007"), "second");
    EXPECT_TRUE(told().contains(".007 of BR-100-B Sht. 01 is at"));
    EXPECT_NE(files::read(deck.DWGFILE), "BR-100_01_B.PDF");
    import(file("BR-300_01_A.ANOVERLONGTYPE"), solutions::replace);
    EXPECT_TRUE(told().contains("can't hold"));
    EXPECT_TRUE(files::exists(registered("BR-300-A").DWGFILE));

    // The databases tell these letters apart, and the files' names don't.
    const QString plan = QString::fromUtf8("\u00DCbersicht"), other = QString::fromUtf8("\u00FCbersicht");
    import(file("1.TXT", {"DWGNO", plan + "-A", "SHEETNO", "01", "REVD", "A"}), {});
    EXPECT_TRUE(isNamedByAnother({}, projectFolder() + '\\' + other + "_01_A"));
}

TEST_F(Receiving, AnEditChangesTheDocumentShownAndVoidsTheSolutionOfAnotherNumber) {
    delivery.receive({file("BR-300_01_A.TXT"), file("N-2_01_A.PDF"), file("N-3_01_A.PDF")});
    solve(0, solutions::replace);
    files::remove("C:\\In\\N-3_01_A.PDF");
    EXPECT_FALSE(delivery.SelectInXmitDocRow(2));
    delivery.toggleTick(1);
    delivery.SetInXmitDocsValue("ISSUE", "REGISTERED");
    delivery.editSelected("TITLE", "Minutes");
    EXPECT_EQ(staged(0).TITLE + staged(0).ISSUE + staged(1).ISSUE + staged(2).ISSUE,
              "MinutesREGISTEREDREGISTEREDISSUED");
    EXPECT_EQ(column(&ImportFileRecord::TITLE), "Minutes|Additional Information|Additional Information");
    EXPECT_TRUE(delivery.isTicked(0) && !delivery.isTicked(1));

    const QStringList edits[] = {{"REVDESCRIPTION", "C", "BR-300-C"},   {"SHORTDWGNO", "XY-7", "XY-7/C"},
                                 {"REVDESCRIPTION", "D", "XY-7/D"},     {"DWGNO", "DWG-0001", "DWG-0001"},
                                 {"REVDESCRIPTION", "E", "DWG-0001/E"}, {"SHORTDWGNO", "", ""}};
    for (const QStringList& edit : edits) {
        delivery.editSelected(edit[0], edit[1]);
        EXPECT_EQ(staged(0).DWGNO, edit[2]);
        EXPECT_EQ(delivery.rows().first().ACTION, "");
    }
    EXPECT_EQ(delivery.rows().first().COMMENTS, "Minimum data not entered: Document No.");
}

TEST_F(Receiving, AFailedImportKeepsItsRowAndLeavesNothingBehind) {
    const auto run = [](const QString& statement) { BorrowedTable("NEWMAIN")->execute(statement); };
    const struct {
        QString name, message;
        std::function<void()> spoil;
    } cases[] = {
        {"A_01_A.PDF", "File not found", [] { files::remove("C:\\In\\A_01_A.PDF"); }},
        {"B_01_A.PDF", "has no folder", [&] { delivery.SetInXmitDocsValue("PROJECT", "NONE"); }},
        {"C_01_A.PDF", "another has this file name", [&] { run("UPDATE [NEWMAIN] SET [DRGNO] = 'C_01_A'"); }},
        {"D_01_A.PDF", "other files", [] {}},
        {"E_01_A.PDF", "Document Exists",
         [&] { run("UPDATE [NEWMAIN] SET [DWGNO] = 'E-A' WHERE [EXT] = '.TXT'"); }},
        {"F_01_A.ANOVERLONGTYPE", "can't hold", [] {}},
        {"G_01_A.PDF", "rights", [] { glb_blnSecCreateDoc = false; }},
        {"H_01_A.PDF", "ImportDocument:", [&] {
             glb_blnSecCreateDoc = true;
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

TEST_F(Receiving, NumbersThatDontTellTheirRevisionAllGetIn) {
    QStringList drawings;
    for (const QString number : {"DWG-0001", "DWG-0002", "DWG-0003"})
        drawings += file(number + ".PDF", {"DWGNO", number, "SHEETNO", "01", "REVD", "A", "TITLE", number});
    delivery.receive(drawings);
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "Ok|Ok|Ok");
    EXPECT_EQ(runImport(), "3 imported, 0 failed") << told().toStdString();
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
    EXPECT_EQ(registered("BR-100-C").TITLE + delivery.rows()[0].ACTION, "A colleague's");
    EXPECT_EQ(delivery.rows()[0].COMMENTS.section('\r', 0, 0), "Document Exists (Issued)");

    for (const int row : {0, 1}) solve(row, solutions::nextRevision);
    EXPECT_EQ(runImport(), "2 imported, 0 failed") << "the second follows the first of the same delivery";
    EXPECT_EQ(files::read(registered("BR-100-E").DWGFILE), "BR-100_01_D.PDF");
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
    EXPECT_EQ(runImport(), "0 imported, 0 failed");
    delivery.toggleTick(0);
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_EQ(registered("BR-100-B").ISSUE, "ISSUED");
    solve(0, solutions::nextSheet);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(registered("BR-100-B", "03").ISSUE, "ISSUED");
}

TEST_F(Receiving, OfTwoRevisionsInOneDeliveryOnlyOneGetsInForce) {
    delivery.receive({file("N-1_01_A.PDF"), file("N-1_01_B.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "Ok|Ok");
    EXPECT_EQ(runImport(), "1 imported, 1 failed");
    EXPECT_EQ(told(), "");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), "N-1_01_B.PDF");
    EXPECT_TRUE(column(&ImportFileRecord::COMMENTS).contains("related Document Exists (Issued)"));
    solve(0, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(FindDocRegister("N-1-A", "01") + registered("N-1-B").ISSUE, "ARCHISSUED");
}

TEST_F(Receiving, KeepsTransmittalsAndDataSetsApart) {
    delivery.receive({file("N-1_01_A.PDF")});
    const ImportFileRecord first = delivery.rows().first();
    delivery.editHeader("TRANSID", "2");
    EXPECT_TRUE(delivery.rows().isEmpty());
    delivery.receive({file("N-1_01_A.PDF")});
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal());
    EXPECT_EQ(delivery.header().TransID, "3");

    delivery.LoadGridXmitIn({});
    delivery.CheckInXmitDocList();
    EXPECT_EQ(column(&ImportFileRecord::TRANSID) + column(&ImportFileRecord::COMMENTS), "1|2Ok|Ok");
    EXPECT_THROW(delivery.stage({}, first.file()), Failure);

    const QString own = std::exchange(glb_strDataSetName, "Laptop");
    EXPECT_TRUE(stagedFiles({}).isEmpty());
    saveStaged(first, {.DWGNO = "OTHER"});
    DeleteImportRec(first.StagingKey);
    glb_strDataSetName = own;
    EXPECT_EQ(staged(0).DWGNO, "N-1-A");
}

struct NumberingApplications : Applications {
    QString fnGetAppContactEmail(const DocKey&) override { return {}; }
    QString applicationReference(const DocRecord&) override { return {}; }
    QString submissionIdField() override { return "VMUSER4"; }
    QString subGetNewAttNo(const DocKey&, const QString& suffix, int offset) override {
        return QString("APP-%1-1/%2").arg(first + offset).arg(suffix);
    }
    int first = 2;
};

TEST_F(Receiving, AConsultationBringsMarkupsBackAndFilesNewDocumentsUnderTheApplication) {
    NumberingApplications applications;
    const Provided<Applications> provided(applications);
    DocRecord application = registered("BR-300-A");
    application.VMUSER4 = "S77";
    const DocRecord marked = registered("BR-100-B"), unmarked = registered("BR-100-B", "02");
    ASSERT_TRUE(AddHistoryItem(GetDocKey(marked), {.Revfrom = "A", .Revto = "B", .reason = "Wider deck"}));
    const QByteArray drawing = files::read(marked.DWGFILE);
    delivery.addToApplication(application);
    for (const char* name : {"Service.XML", "Old.002"}) file(name);
    delivery.receiveConsultation("C:\\In");
    EXPECT_EQ(delivery.header().TransID, "1");

    for (const QString& name :
         QStringList{marked.DRGNO + ".PDF", marked.DRGNO + ".001", marked.DRGNO + ".XCM",
                     unmarked.DRGNO + ".PDF", "ConsultationComments.TXT", "Site.010"})
        file(name);
    delivery.receiveConsultation("C:\\In");
    EXPECT_EQ(ReadTransmittalInRec("2").value().From, "Parley Folder:C:\\In");
    EXPECT_EQ(column(&ImportFileRecord::DWGNO), "BR-100-B|BR-100-B|BR-100-B|APP-2-1/1|APP-3-1/1");
    delivery = Delivery();
    delivery.LoadGridXmitIn(*ReadTransmittalInRec("2"));
    EXPECT_EQ(runImport(), "4 imported, 0 failed");
    EXPECT_EQ(told(), "");
    EXPECT_TRUE(delivery.rows().isEmpty());

    EXPECT_TRUE(files::exists(marked.FILEDESC + ".001") && files::exists(marked.FILEDESC + ".XCM"));
    EXPECT_EQ(files::read(marked.DWGFILE), drawing);
    EXPECT_EQ(historyOf(GetDocKey(marked)).value(0).reason, "Wider deck");
    EXPECT_EQ(ReturnFolderSubEntries(GetDocKey(application)).size(), 2);
    const DocRecord site = registered("APP-3-1/1");
    EXPECT_EQ(site.TITLE + '|' + site.VMUSER4 + '|' + site.DRAWNBY,
              "Site.010 Added on 05/03/2007|S77|MANAGER");

    delivery.addToApplication(application);
    applications.first = 4;
    delivery.receiveConsultation("C:\\In");
    EXPECT_EQ(staged(3).DWGNO + '|' + staged(3).TITLE, "APP-2-1/1|Vellumark Parley Online Comments");
    const QByteArray earlier = files::read(registered("APP-2-1/1").DWGFILE);
    files::write("C:\\In\\ConsultationComments.TXT", "of the second round");
    (void)runImport();
    EXPECT_EQ(files::read(registered("APP-2-1/1").DWGFILE), "of the second round");
    const QString where = told().section("The earlier comments are at ", 1).section("\r\n", 0, 0).trimmed();
    EXPECT_EQ(files::read(where), earlier) << where.toStdString();

    // Links, and names that would be one, show nobody else's files.
    files::write("C:\\Private.PDF", "salaries");
    files::createFolder("C:\\Back");
    const QString secret = files::native("C:\\Private.PDF"), folder = files::native("C:\\Back\\");
    files::write("C:\\Back\\" + marked.DRGNO + ".PDF", drawing);
    for (const QString& name : {QString("Plan.PDF"), marked.DRGNO + ".004"})
        ASSERT_TRUE(QFile::link(secret, folder + '/' + name));
    ASSERT_TRUE(QFile::copy(secret, folder + "/x\\..\\..\\Private.PDF"));
    delivery.receiveConsultation("C:\\Back");
    EXPECT_EQ(column(&ImportFileRecord::DWGNO), "BR-100-B");
    EXPECT_EQ(told(), "These are links to other folders, and are left out:\r\nPlan.PDF");
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_TRUE(told().contains(".004 is a link")) << told().toStdString();
    EXPECT_FALSE(files::exists(marked.FILEDESC + ".004"));

    person.answers = {ask::Answer::No};
    delivery.receive({"C:\\Back\\Plan.PDF"});
    EXPECT_EQ(told(),
              "These are links to other folders:\r\nPlan.PDF\r\nTake in the files that they lead to ?");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), marked.DRGNO + ".PDF");

    application.PROJECT = "SCHOOL";
    delivery.addToApplication(application);
    delivery.receive({file("Later.PDF")});
    EXPECT_EQ(staged(int(delivery.rows().size()) - 1).PROJECT, "SCHOOL") << "not the delivery's";
}

}  // namespace
