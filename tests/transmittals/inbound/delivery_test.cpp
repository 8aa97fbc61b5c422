#include "transmittals/inbound/receiver.h"

#include "docfiles/numbers.h"
#include "docfiles/outdated_files.h"
#include "foundation/paths.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/import/check.h"
#include "platform/files/file_set.h"
#include "platform/zip/entries.h"
#include "register/history.h"
#include "register/trustees.h"
#include "transmittals/send/attachments.h"

using namespace receiving;

namespace {

ON_FILES_AND_SERVER(ReceivingOnBoth);

TEST_F(Receiving, AReloadedListKeepsTheOrderInWhichItsFilesCame) {
    for (const char* key : {"5", "9", "10", "49", "100"})
        SaveFileEntry({.StagingKey = key, .TRANSID = delivery.header().TransID});
    delivery.editHeader("TRANSID", delivery.header().TransID);
    EXPECT_EQ(column(&ImportFileRecord::StagingKey), "5|9|10|49|100");
}

TEST_F(Receiving, WhatAColleagueHasWrittenAboutADeliveryStays) {
    delivery.SaveGridXmitIn();
    const QString id = delivery.header().TransID;
    Delivery colleagues;
    colleagues.LoadGridXmitIn(*ReadTransmittalInRec(id));
    colleagues.editHeader("COMMENTS", "Sheet 4 is missing");
    colleagues.editHeader("EXTERNALID", "T-17");
    delivery.editHeader("PROJECT", "SCHOOL");
    const auto stored = [&](const Delivery& one) {
        const InTransRecord now = *ReadTransmittalInRec(id);
        EXPECT_EQ(one.header().Comments + one.header().ExternalID, now.Comments + now.ExternalID);
        return QStringList({now.Project, now.Comments, now.ExternalID}).join('|');
    };
    EXPECT_EQ(stored(delivery), "SCHOOL|Sheet 4 is missing|T-17");
    EXPECT_EQ(told(), "");

    delivery.editHeader("COMMENTS", "Sheet 4 has come");
    person.answers = {ask::Answer::No};
    colleagues.editHeader("COMMENTS", "Sheet 5 is missing");
    EXPECT_TRUE(told().contains("Sheet 4 has come"));
    EXPECT_EQ(stored(colleagues), "SCHOOL|Sheet 4 has come|T-17");

    person.messages.clear();
    for (const char* comment : {"Sheet 5 is missing ", "Sheet 5 has come"})
        colleagues.editHeader("COMMENTS", comment);
    EXPECT_EQ(told(), "") << "nobody else has changed it";
}

TEST_P(ReceivingOnBoth, ADeliveryIsCompletedSurvivesARestartIsImportedAndFoundAgain) {
    delivery.editHeader("PROJECT", "SCHOOL");
    EXPECT_EQ(told(), "") << "there is nothing yet to set to it";
    delivery.SetTransInValue("PROJECT", "");
    file("N-1_01_A.XCM");
    delivery.receive({file("N-1_01_A.PDF"), file("BR-100_1_B.PDF"), file("n-1-01-a.svg")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS),
              "Invalid Project|Document Exists (Issued)|Invalid Project");
    person.answers = {ask::Answer::Yes};
    delivery.editHeader("PROJECT", "BRIDGE");
    EXPECT_EQ(told(), "Would you like to set all Inbound Documents to this value");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS),
              isNew + "|Document Exists (Issued)|Doc No already exists in list");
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
    const struct {
        const char* guarded;
        QStringList files;
        QList<DocKey> made;
    } cases[] = {{"01",
                  {"BR-100_01_B.PDF", "BR-100_07_B.PDF", "BR-100_08_C.PDF"},
                  {{"BR-100-B", "03", {}}, {"BR-100-B", "07", {}}, {"BR-100-C", "08", {}}}},
                 {"02",
                  {"BR-100_01_B Calculation.PDF", "BR-100_17_B.PDF", "BR-100_18_C.PDF"},
                  {{"BR-100-B", "09", {}}, {"BR-100-B", "17", {}}, {"BR-100-C", "18", {}}}}};
    for (const auto& one : cases) {
        BorrowedTable("SECURITYTBL")->execute("DELETE FROM [SECURITYTBL]");
        SetDocTrustee("ENGINEER", "P", "BR-100-B", one.guarded, {true, true});
        for (const QString& name : one.files) delivery.receive({file(name)});
        solve(0, solutions::nextSheet);
        EXPECT_EQ(runImport(), "3 imported, 0 failed");
        for (const DocKey& made : one.made)
            EXPECT_EQ(docTrustees(made.DWGNO, made.SHEETNO).size(), 2)
                << made.DWGNO.toStdString() << made.SHEETNO.toStdString() << ": the old one's and its maker";
    }
    delivery.receive({file("BR-1001_01_A.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_TRUE(docTrustees("BR-1001-A", "01").isEmpty());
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

TEST_F(Receiving, FloorsAboveAndBelowTheGroundStayApart) {
    for (const char* name : {"Plan -1_A.pdf", "Plan +1_A.pdf", "Plan +2_A.pdf", "Plan -2_A.pdf"}) {
        delivery.receive({file(name)});
        EXPECT_EQ(delivery.rows().last().COMMENTS, isNew) << name;
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
    }
    // Nor does what has a drawing's number alone follow one of its floors or sheets.
    for (const char* name : {"N-4_A_GF.pdf", "N-4_A.dwg"}) {
        delivery.receive({file(name)});
        EXPECT_TRUE(delivery.rows().last().COMMENTS.startsWith("Ok")) << name;
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
    }
    const QString sent = Attachments(false, {}).packageMember(registered("PLAN +1-A", "1"));
    EXPECT_TRUE(sent.endsWith("\\PLAN +1_01_A")) << sent.toStdString();
}

TEST_F(Receiving, AFileThatGetsTheNumberOfADrawingOfOursNeedsNoDescription) {
    for (FieldDef& field : glb_FieldDefs) field.FieldRequired |= field.FieldName == u"DRGTYPE";
    delivery.SetTransInValue("PROJECT", {});
    delivery.receive({file("Deck of the bridge.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "Minimum data not entered: Document Type");
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("REVDESCRIPTION", "C");
    delivery.editSelected("SHORTDWGNO", "BR–100");  // as a letter has it
    EXPECT_EQ(staged(0).DWGNO, "BR-100/C");
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [DWGNO] = 'XX–1-A', [REVDESCRIPTION] = 'A' WHERE [DWGNO] = 'BR-300-A'");
    delivery.editSelected("SHORTDWGNO", "XX–1");
    EXPECT_EQ(staged(0).DWGNO, "XX–1/C") << "ours has that dash";
    delivery.editSelected("SHORTDWGNO", "BR-100");
    EXPECT_EQ(staged(0).DRGTYPE + ' ' + staged(0).PROJECT, "Plan BRIDGE");
    EXPECT_TRUE(delivery.selected()->solutions.contains(solutions::nextRevision));
}

TEST_F(Receiving, AFileThatLosesTheNumberOfADrawingOfOursLosesItsDescription) {
    const struct {
        QStringList sent;
        QString described;
    } cases[] = {{{}, "Additional Information||"},
                 {{"TITLE", "Deck, plan", "PARTNO", "P-7", "DRGTYPE", "Plan"}, "Deck, plan|P-7|Plan"}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.described.toStdString());
        delivery.receive({file("BR-100_01_C.PDF", one.sent)});
        const int last = int(delivery.rows().size()) - 1;
        const auto described = [&] {
            return QStringList{staged(last).TITLE, staged(last).PARTNO, staged(last).DRGTYPE}.join('|');
        };
        EXPECT_EQ(described(), one.sent.isEmpty() ? "Deck, plan|P-100|Plan" : one.described);
        ASSERT_TRUE(delivery.SelectInXmitDocRow(last));
        delivery.editSelected("VMUSER9", "Seen");
        delivery.editSelected("SHORTDWGNO", QString("THEIRS-%1").arg(last));
        EXPECT_EQ(described(), one.described);
        EXPECT_EQ(staged(last).PROJECT + staged(last).VMUSER9, "BRIDGESeen");
    }
}

TEST_F(Receiving, WhoeverGoesOnWithAColleaguesDeliveryReadsNoTitleThatIsKeptFromHim) {
    delivery.receive({file("BR-100_01_C.PDF"), file("N-9_01_A.PDF", {"TITLE", "Deck, plan"})});
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("READER", "P", "BR-100-B", "01", TrusteeRights::all());
    const struct {
        QString person, titles;
    } cases[] = {{"ENGINEER", "Additional Information|Deck, plan"},
                 {"READER", "Deck, plan|Deck, plan"},
                 {"ENGINEER", "Additional Information|Deck, plan"},
                 {"MANAGER", "Deck, plan|Deck, plan"}};  // who has listed them
    for (const auto& one : cases) {
        LoadUserProfile(glb_strUserName = one.person);
        delivery.LoadGridXmitIn(delivery.header());
        EXPECT_EQ(column(&ImportFileRecord::TITLE), one.titles);
        EXPECT_EQ(staged(0).TITLE, one.titles.section('|', 0, 0));
        EXPECT_EQ(delivery.rows()[0].COMMENTS.contains("Deck, plan"), one.person != "ENGINEER");
    }
}

TEST_F(Receiving, ARowRepeatsAnotherOnlyForAsLongAsThatIsThere) {
    delivery.receive(
        {file("N-1_01_A.DWG"), file("N-1-01-A.PDF"), file("N-2_01_A.DWG"), file("N-2-01-A.PDF")});
    const QString repeats = "Doc No already exists in list";
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), isNew + '|' + repeats + '|' + isNew + '|' + repeats);
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("SHEETNO", "02");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), isNew + '|' + isNew + '|' + isNew + '|' + repeats);
    EXPECT_EQ(runImport(), "3 imported, 0 failed");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), "Document Exists (Issued)");
}

TEST_F(Receiving, ADrawingOfAnotherProjectIsToldFromOurs) {
    const QString words = "BR-100-B Sht. 01 belongs to the project BRIDGE, not to SCHOOL.";
    delivery.receive({file("BR-100_01_C.PDF")});
    EXPECT_FALSE(delivery.rows()[0].COMMENTS.contains(words));
    solve(0, solutions::nextRevision);
    delivery.editSelected("TITLE", "Deck");
    EXPECT_TRUE(delivery.isTicked(0));
    person.answers = {ask::Answer::Yes};
    delivery.editHeader("PROJECT", "SCHOOL");
    EXPECT_FALSE(delivery.isTicked(0)) << "ours would be superseded by another drawing";
    solve(0, solutions::nextRevision);
    delivery.editSelected("PROJECT", "BRIDGE");
    EXPECT_TRUE(delivery.isTicked(0)) << "the project was wrong, and not the solution";
    delivery.editSelected("PROJECT", "SCHOOL");
    EXPECT_TRUE(delivery.rows()[0].COMMENTS.contains(words));
    delivery.receive({file("BR-100_01_D.PDF")});
    EXPECT_TRUE(delivery.rows()[1].COMMENTS.contains(words));
    delivery.receive({file("BR-100_01_A.PDF")});
    BorrowedTable("NEWMAIN", "ARCH")
        ->execute(
            "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[REVDESCRIPTION],[PROJECT]) "
            "VALUES ('A-101-C','01','C','BRIDGE')");
    delivery.receive({file("A-101_P01.PDF")});
    EXPECT_FALSE(delivery.isTicked(3)) << "it would go on with the archived drawing, for the same people";
    solve(3, solutions::statedRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed") << "somebody may go on with it in another project";
    const QString first = "Another project has this number";
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), QStringList(3, first).join('|'));
}

TEST_F(Receiving, FilesOfOneNameStayTogetherWhenTheirNumberIsCorrected) {
    delivery.receive({file("AR-DR-0101-P01.BAK"), file("AR-DR-0101-P01.DWG"), file("AR-DR-0101-P01.PDF"),
                      file("Thumbs.db"), file("AR-DR-0101-P01.AAE"),
                      file("AR-DR-0101-P01.DWG:Zone.Identifier")});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("SHORTDWGNO", "AR-0101");
    delivery.editSelected("REVD", "P01");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), isNew + "|Comes along with AR-DR-0101-P01.DWG");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_TRUE(delivery.rows().isEmpty());
}

TEST_F(Receiving, APlotThatACadProgramHasNamedComesAlongWithItsDrawing) {
    delivery.receive(
        {file("N-1_A Datasheet.PDF"), file("N-1_A-Layout1.PDF"), file("N-1_A.DWG"), file("N-2_A-Model.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE),
              "N-1_A.DWG|N-2_A-Model.PDF|N-1_A Datasheet.PDF|N-1_A-Layout1.PDF");
    EXPECT_EQ(runImport(), "2 imported, 0 failed");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), "N-1_A Datasheet.PDF");
    EXPECT_EQ(files::read(plotOf(registered("N-1-A").DWGFILE).path), "N-1_A-Layout1.PDF");
    EXPECT_EQ(registered("N-2-A").EXT, ".PDF");
}

TEST_F(Receiving, ADrawingThatComesAsTwoFilesIsOneDocument) {
    const auto receive = [&](const QString& name) {
        delivery.receive({file(name + ".DWG"), file(name + ".PDF")});
        EXPECT_EQ(delivery.rows().last().COMMENTS, "Comes along with " + name + ".DWG");
        ASSERT_TRUE(delivery.SelectInXmitDocRow(1));
        EXPECT_EQ(delivery.selected()->solutions, QStringList(solutions::cancel));
        delivery.toggleTick(1);
    };
    receive("N-1_01_A");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    receive("N-1_01_B");
    solve(0, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const DocRecord made = registered("N-1-B");
    EXPECT_TRUE(files::exists(made.FILEDESC + ".DWG") && files::exists(made.FILEDESC + ".PDF"));
    EXPECT_TRUE(delivery.rows().isEmpty());

    receive("N-1_01_B");
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    EXPECT_EQ(delivery.rows()[0].COMMENTS.section('\r', 0, 0), "Has come already");
    EXPECT_EQ(delivery.selected()->solutions, QStringList({solutions::cancel, solutions::markUps}));
    delivery.chooseSolution(solutions::cancel);
    EXPECT_EQ(runImport(), "0 imported, 0 failed");
    EXPECT_TRUE(delivery.rows().isEmpty());
    EXPECT_EQ(registered("N-1-B"), made);

    file("N-1_01_B.077");  // what the sender has drawn on it
    receive("N-1_01_B");
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    EXPECT_TRUE(delivery.rows()[0].COMMENTS.endsWith("New is what lies beside it:\r\nN-1_01_B.077"));
    delivery.chooseSolution(solutions::markUps);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_TRUE(delivery.rows().isEmpty() && files::exists(made.FILEDESC + ".077"));

    // "Please ignore the .PDF", which leaves the list first, or the .DWG.
    receive("N-2_01_A");
    solve(1, solutions::cancel);
    delivery.toggleTick(0);
    EXPECT_EQ(runImport(), "0 imported, 0 failed");
    delivery.toggleTick(0);
    delivery.receive({file("N-1_01_C.DWG"), file("N-1_01_C.PDF")});
    solve(1, solutions::cancel);
    solve(2, solutions::nextRevision);
    EXPECT_EQ(runImport(), "2 imported, 0 failed");
    EXPECT_FALSE(files::exists(registered("N-2-A").FILEDESC + ".PDF"));
    EXPECT_FALSE(files::exists(registered("N-1-C").FILEDESC + ".DWG"));

    delivery.receive({file("N-4_01_A.DWG"), file("N-4_01_A.PDF")});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(1));
    delivery.editSelected("SHORTDWGNO", "SCHEDULE");
    EXPECT_EQ(runImport(), "2 imported, 0 failed");
    EXPECT_FALSE(files::exists(registered("N-4-A").FILEDESC + ".PDF"));
    EXPECT_FALSE(files::exists(registered("SCHEDULE/A").FILEDESC + ".DWG"));
}

/// Somebody unpacks each delivery into the same folder. Only the first one brings a .PDF, and the last one
/// nothing else.
TEST_F(Receiving, ADocumentTakesNoFileOfItsEarlierRevisionAlong) {
    for (const QString status : {"ISSUED", "60%-COMPLETE"}) {
        const QString name = "N-" + QString::number(status.size()), drawing = file(name + ".DWG"),
                      plot = file(name + ".PDF");
        const auto receive = [&] {
            delivery.receive({drawing, plot});
            ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
            delivery.editSelected("ISSUE", status);
        };
        receive();
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        const bool isIssued = status == u"ISSUED";
        for (const QString revision : {"B", "C"}) {
            files::write(drawing, revision.toUtf8());
            receive();
            solve(0, isIssued ? solutions::nextRevision : solutions::replace);
            EXPECT_EQ(runImport(), "1 imported, 0 failed");
            const DocRecord now = registered(name + '-' + (isIssued ? revision : "A"));
            EXPECT_EQ(files::read(now.DWGFILE), revision.toUtf8());
            EXPECT_TRUE(plotOf(now.DWGFILE).isEarlier) << (status + revision).toStdString();
            EXPECT_TRUE(delivery.rows().isEmpty());
        }
        if (!isIssued) continue;
        files::write(plot, "D");
        delivery.receive({plot});
        solve(0, solutions::nextRevision);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        EXPECT_EQ(registered(name + "-D").EXT, ".PDF");
        EXPECT_FALSE(files::exists(registered(name + "-D").FILEDESC + ".DWG"));
    }
    delivery.receive({"C:\\In\\N-6.DWG", "C:\\In\\N-6.PDF"});
    EXPECT_TRUE(delivery.rows()[0].COMMENTS.startsWith("Has come already"));
}

/// What comes mostly lies in the folder of what has come before.
TEST_F(Receiving, ADocumentTakesNoFileOfItsEarlierRevisionAlongWhenItComesAsAnotherType) {
    const struct {
        QString type, next, status, solution;
        bool isSameDelivery, stays;
        bool isSentAgain = false, isArchived = false;
        QString revision{};
    } cases[] = {{".PDF", ".DWG", "ISSUED", solutions::nextRevision, true, false},
                 {".PDF", ".DWG", "ISSUED", solutions::nextRevision, false, false, false, true},
                 {".PDF", ".DWG", "ISSUED", solutions::nextRevision, false, true, true},
                 {".DWG", ".PDF", "ISSUED", solutions::nextRevision, false, false},
                 {".PDF", ".DWG", "60%-COMPLETE", solutions::replace, false, false},
                 {".DWG", ".PDF", "60%-COMPLETE", solutions::replace, false, false},
                 {".PDF", ".DWG", "60%-COMPLETE", solutions::replace, true, true},
                 // By their names, they are one revision.
                 {".PDF", ".DWG", "60%-COMPLETE", solutions::replace, false, true, false, false, "_01_A"},
                 {".DWG", ".PDF", "60%-COMPLETE", solutions::replace, false, true, false, false, "_01_A"}};
    int number = 0;
    for (const auto& [type, next, status, solution, isSameDelivery, stays, isSentAgain, isArchived,
                      revision] : cases) {
        const QString name = QString("N-%1").arg(++number);
        SCOPED_TRACE(name.toStdString());
        delivery.receive({file(name + revision + type)});
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.editSelected("ISSUE", status);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        ASSERT_TRUE(isSameDelivery || delivery.fnCreateInboundTransmittal("O'Neill Steel"));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        if (isArchived) {
            DocRecord first = registered(name + "-A");
            ASSERT_TRUE(archiveDocument(first));
        }
        QString sent = file(name + revision + next);
        if (isSentAgain) {  // in a folder of its own, with what was there before
            files::createFolder("C:\\Again");
            files::copySet(RemoveExtension(sent), "C:\\Again\\" + name);
            sent = "C:\\Again\\" + name + next;
        }
        delivery.receive({sent});
        if (!revision.isEmpty()) {
            ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
            delivery.editSelected("ISSUE", status);
        }
        solve(0, solution);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        const DocRecord now = registered(name + (solution == solutions::replace ? "-A" : "-B"));
        EXPECT_EQ(now.EXT, next);
        EXPECT_EQ(files::exists(now.FILEDESC + type), stays);
    }
}

TEST_F(Receiving, ADrawingsPlotIsAnEarlierOneThoughTheDeliveryHasBroughtAnothersOfThatName) {
    const auto plan = [](const QString& house, const QString& type) {
        files::createFolder("C:\\In\\House " + house);
        return file("House " + house + "\\Floor plan" + type,
                    {"DWGNO", "H-" + house + "-A", "SHEETNO", "01", "REVDESCRIPTION", "A", "TITLE",
                     "Floor plan", "ISSUE", "60%-COMPLETE"});
    };
    delivery.receive({plan("1", ".DWG"), plan("1", ".PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.receive({plan("2", ".PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    files::remove("C:\\In\\House 1\\Floor plan.PDF");
    files::write("C:\\In\\House 1\\Floor plan.DWG", "corrected");
    delivery.receive({"C:\\In\\House 1\\Floor plan.DWG"});
    solve(0, solutions::replace);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(files::read(registered("H-1-A").DWGFILE), "corrected");
    EXPECT_TRUE(plotOf(registered("H-1-A").DWGFILE).isEarlier);
}

TEST_F(Receiving, ADraftsPlotIsAnEarlierOneWhenItsDrawingWasCorrectedLater) {
    const auto receiveDraft = [&](const QString& path) {
        delivery.receive({path});
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.editSelected("ISSUE", "60%-COMPLETE");
    };
    const QString plot = file("N-1_01_A.PDF");
    QFile plotted(files::native(plot));
    ASSERT_TRUE(plotted.open(QFile::ReadWrite));
    ASSERT_TRUE(plotted.setFileTime(QDateTime::currentDateTime().addDays(-7), QFile::FileModificationTime));
    plotted.close();
    receiveDraft(plot);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    files::remove(plot);
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("O'Neill Steel"));
    receiveDraft(file("N-1_01_A.DWG"));
    solve(0, solutions::replace);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const Plot shown = plotOf(registered("N-1-A").DWGFILE);
    EXPECT_TRUE(shown.path.isEmpty() || shown.isEarlier) << "everybody sees the drawing as it was last week";
}

TEST_F(Receiving, ADrawingLeavesThePlaceBesideItsNewPdfWhateverPaperSizeItHas) {
    const auto receiveFile = [&](const QString& name, const QString& content, const QString& solution) {
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        files::write("C:\\In\\" + name, content.toUtf8());
        delivery.receive({"C:\\In\\" + name});
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.editSelected("ISSUE", "REGISTERED");
        if (solution.isEmpty())
            delivery.editSelected("DSIZE", "A1");
        else
            solve(0, solution);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        files::remove("C:\\In\\" + name);
    };
    receiveFile("N-1_01_A.PDF", "%PDF-1.4 first %%EOF", {});
    receiveFile("N-1_01_A.DWG", "of the first", solutions::markUps);
    const QString drawing = registered("N-1-A").FILEDESC + ".DWG";
    EXPECT_TRUE(files::exists(drawing));
    receiveFile("N-1_01_A.PDF", "%PDF-1.4 second %%EOF", solutions::replace);
    EXPECT_FALSE(files::exists(drawing)) << "clients would get it with the new one";
    EXPECT_TRUE(told().contains("The earlier N-1_01_A.DWG"));
}

TEST_F(Receiving, OurOwnDrawingStaysBesideItsPdfHoweverOftenThatComesBackStamped) {
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [EXT] = '.PDF', [DSIZE] = 'A1' WHERE [DWGNO] = 'BR-200-B'");
    const QString base = registered("BR-200-B").FILEDESC;
    files::write(base + ".PDF", "%PDF-1.4 ours %%EOF");
    files::write(base + ".DWG", "what it was plotted from");
    for (const QByteArray stamp : {"first", "second"}) {
        ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
        files::write("C:\\In\\BR-200_01_B.PDF", "%PDF-1.4 " + stamp + " %%EOF");
        delivery.receive({"C:\\In\\BR-200_01_B.PDF"});
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.editSelected("ISSUE", "REGISTERED");
        solve(0, solutions::replace);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        EXPECT_TRUE(files::read(base + ".PDF").contains(stamp));
        EXPECT_TRUE(files::exists(base + ".DWG")) << stamp.constData();
    }
}

TEST_F(Receiving, ADrawingThatWasMadeOnALaptopIsOurs) {
    delivery.SetTransInValue("COMMENTS", fromRemoteWorking);
    delivery.SaveGridXmitIn();
    delivery.receive({file("N-1_01_A.PDF")});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("ISSUE", "REGISTERED");
    delivery.editSelected("DSIZE", "A1");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const QString drawing = registered("N-1-A").FILEDESC + ".DWG";
    files::write(drawing, "what it was plotted from");
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
    files::write("C:\\In\\N-1_01_A.PDF", "%PDF-1.4 stamped %%EOF");
    delivery.receive({"C:\\In\\N-1_01_A.PDF"});
    solve(0, solutions::replace);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_TRUE(files::exists(drawing));
}

TEST_F(Receiving, WhatCameInsteadOfADrawingTakesNoDrawingsPlace) {
    const QString path = file("BR-100_01_C.PDF");
    const std::pair<QByteArray, QString> cases[] = {
        {{}, "The file is empty"},
        {"\r\n<!DOCTYPE html><title>Log in", "The file is a web page"},
        {"<?xml version=\"1.0\"?>\n<Error><Code>AccessDenied</Code></Error>", "The file is a message"},
        {"\xEF\xBB\xBF<Error><Code>AuthenticationFailed</Code></Error>", "The file is a message"},
        {"{\"error\": \"link expired\"}", "The file is a message"},
        {QByteArray(5000, '\0'), "The file holds nothing but zeros"}};
    delivery.receive({path});
    for (const auto& [content, told] : cases) {
        files::write(path, content);
        delivery.CheckInXmitDocList();
        EXPECT_TRUE(delivery.rows()[0].COMMENTS.startsWith(told)) << told.toStdString();
        EXPECT_EQ(runImport(), "0 imported, 0 failed");
    }
    files::write(path, "It was still on its way");
    solve(0, solutions::nextRevision);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
}

TEST_F(Receiving, WhatHasArrivedInPartWaitsForTheRest) {
    using Parts = QList<std::pair<qsizetype, QByteArray>>;
    const auto fileOf = [](const Parts& parts) {
        QByteArray whole;
        for (const auto& [place, bytes] : parts) whole = whole.leftJustified(place, '\0') + bytes;
        return whole;
    };
    const auto hex = [](const char* figures) { return QByteArray::fromHex(figures); };
    // Each says where the list of its parts is: here it stands at the end.
    const std::pair<qsizetype, QByteArray> list{0x800, "The list of its parts."};
    const QByteArray header = QByteArray::fromBase64(
        "aED495Iqte8Y3Qvx8bvp69+m2zyDDD6ZJF4NHAa3R96zEk3IQ7uLph8DWn0JOCUfXdTL/Jb1RTsTDYkKHNuuMiCaUO5AeDb9Ekky"
        "9p59SdytTxTyREdm0GvEMLcyO6Ei9iKRneGLH9qwypkC");
    const std::pair<QString, QByteArray> cases[] = {
        {"N-3_A.DWG", fileOf({{0, "AC1032"}, {0x80, header}, list})},
        {"N-6_A.TIF", fileOf({{0, hex("49492a00 00080000")}, list})},
        {"N-7_A.TIF", fileOf({{0, hex("4d4d002a 00000800")}, list})},
        {"N-4_A.DWG", fileOf({{0, "AC1015"}, {0x15, hex("01000000 02 00080000")}, list})},
        {"N-5_A.DGN", fileOf({{0, hex("d0cf11e0a1b11ae1")},
                              {0x1e, "\x09"},
                              {0x2c, hex("01000000")},
                              {0x4c, hex("03000000")},
                              list})},
        {"N-1_A.DXF", "  0\r\nSECTION\r\n  2\r\nENTITIES\r\n  0\r\nENDSEC\r\n  0\r\nEOF\r\n"},
        {"N-2_A.DOCX", zips::archiveOf({{"word/document.xml", "<text/>"}})}};
    for (const auto& [name, whole] : cases) {
        files::write(file(name), whole.chopped(30));
        delivery.receive({"C:\\In\\" + name});
        EXPECT_EQ(column(&ImportFileRecord::COMMENTS),
                  "The file ends in the middle: not all of it has arrived");
        EXPECT_EQ(runImport(), "0 imported, 0 failed");
        files::write("C:\\In\\" + name, whole);
        delivery.CheckInXmitDocList();
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
    }
}

TEST_F(Receiving, APlotThatHasNotArrivedWaitsAndThenComesBesideItsDrawing) {
    for (const QString name : {"N-1_A.PDF", "N-2_A-Model.PDF"}) {
        const QString drawing = file(name.left(5) + ".DWG"), plot = file(name);
        files::write(plot, {});
        delivery.receive({drawing, plot});
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), name);
        const QString beside = registered(name.left(3) + "-A").FILEDESC + ".PDF";
        EXPECT_FALSE(files::exists(beside));
        files::write(plot, "It was still on its way");
        solve(0, solutions::markUps);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        EXPECT_EQ(files::read(beside), "It was still on its way");
    }
}

TEST_F(Receiving, RemarksOnADraftDontWaitForWhoeverHasItOpen) {
    const auto use = [](const char* by) {
        BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [USE] = ? WHERE [DWGNO] = 'BR-200-B'", {by});
    };
    for (const auto& [listed, imported] : {std::pair("NO", "BY READER"), std::pair("BY READER", "NO")}) {
        use(listed);
        const QString drawing = file("BR-200_01_B.PDF"), remarks = file("BR-200_01_B.077");
        files::write(remarks, listed);
        delivery.receive({drawing, remarks});
        solve(0, solutions::markUps);
        use(imported);
        EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
        EXPECT_EQ(files::read(registered("BR-200-B").FILEDESC + ".077"), listed);
        EXPECT_TRUE(delivery.rows().isEmpty());
    }
    use("BY READER");
    delivery.receive({file("BR-200_01_B.PDF")});
    solve(0, solutions::replace);
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    use("NO");
    EXPECT_EQ(runImport(), "1 imported, 0 failed") << "he has closed it as it was";
}

TEST_F(Receiving, AFileThatHasTakenThePlaceOfTheReceivedOneWaitsForThePerson) {
    const QString path = file("N-1_01_A.PDF");
    const auto reopen = [&] { delivery.LoadGridXmitIn(delivery.header()); };
    delivery.receive({path});
    QFile stick(files::native(path));
    ASSERT_TRUE(stick.open(QFile::ReadWrite) &&
                stick.setFileTime(files::modified(path).addSecs(3600), QFile::FileModificationTime));
    stick.close();
    delivery.CheckInXmitDocList();
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), isNew) << "the clocks have been changed";

    files::write(path, "the next month's");
    reopen();
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_TRUE(told().startsWith("N-1_01_A.PDF was not imported. This isn't the file that was received"));
    reopen();
    EXPECT_FALSE(delivery.isTicked(0));
    delivery.toggleTick(0);
    reopen();
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(files::read(registered("N-1-A").DWGFILE), "the next month's");

    delivery.receive({file("N-3_01_A.DWG"), file("N-3_01_A.PDF")});
    files::write("C:\\In\\N-3_01_A.PDF", "the next week's plot");
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_TRUE(told().startsWith("N-3_01_A.PDF was not imported."));
    delivery.toggleTick(1);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");

    delivery.receive({file("N-2_01_A.PDF")});
    desktopDb().execute(
        "UPDATE [ImportFile] SET [FILEMARK] = NULL");  // as an earlier version has received it
    reopen();
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
}

TEST_F(Receiving, WhoCancelsAFileBesideADrawingKeepsTheDrawing) {
    delivery.receive({file("N-1_01_A.DWG"), file("N-1_01_A.PDF")});
    delivery.toggleTick(0);  // it still waits for something
    solve(1, solutions::cancel);
    EXPECT_EQ(runImport(), "0 imported, 0 failed");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), "N-1_01_A.DWG");

    delivery.receive({file("N-1_01_A.PDF")});
    solve(1, solutions::cancel);
    delivery.toggleTick(0);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const QList<InTransEntry> receipts = LoadTransInEntries(delivery.header().TransID);
    ASSERT_FALSE(receipts.isEmpty());
    EXPECT_EQ(receipts[0].origfile + receipts[0].action, "N-1_01_A.DWG");
}

TEST_F(Receiving, ANumberThatNoDocumentCanHaveKeepsNoFileOut) {
    delivery.receive({file("Section A-A, ground floor.PDF"), file("Level 1,5 m; draft.PDF"),
                      file("Ground floor with all of its furniture-01-A.PDF")});
    EXPECT_EQ(runImport(), "3 imported, 0 failed") << told().toStdString();
    delivery.receive({file("1.PDF", {"DWGNO", "N,1-A", "SHEETNO", "01", "REVD", "A"})});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    EXPECT_FALSE(findProperty(delivery.selectedProperties(), "DWGNO")->locked);
    delivery.editSelected("DWGNO", "N-1-A");
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS), isNew);
    EXPECT_TRUE(findProperty(delivery.selectedProperties(), "DWGNO")->locked);
}

TEST_F(Receiving, KeepsTransmittalsAndDataSetsApart) {
    delivery.receive({file("N-1_01_A.PDF")});
    const ImportFileRecord first = delivery.rows().first();
    delivery.editHeader("TRANSID", "2");
    EXPECT_TRUE(delivery.rows().isEmpty());
    delivery.receive({first.file()});
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal());
    EXPECT_EQ(delivery.header().TransID, "3");

    delivery.LoadGridXmitIn({});
    delivery.CheckInXmitDocList();
    EXPECT_EQ(column(&ImportFileRecord::TRANSID) + column(&ImportFileRecord::COMMENTS),
              "1|2" + isNew + '|' + isNew);
    EXPECT_THROW(delivery.stage({}, first.file()), Failure);

    const QString own = std::exchange(glb_strDataSetName, "Laptop");
    EXPECT_TRUE(stagedFiles({}).isEmpty());
    saveStaged(first, {.DWGNO = "OTHER"});
    DeleteImportRec(first.StagingKey);
    glb_strDataSetName = own;
    EXPECT_EQ(staged(0).DWGNO, "N-1-A");
}

}  // namespace
