#include <QScopedValueRollback>

#include "config/state.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/check.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "parts/parts_fixture.h"
#include "platform/values/values.h"
#include "register/activity.h"
#include "register/distribution.h"
#include "submissions/applications.h"
#include "transmittals/remote/travelling_office.h"

using namespace travelling;

namespace {

TEST(RemoteClashes, ADrawingThatTheOfficeHasIssuedOrSupersededMeanwhileWaitsToBeSolved) {
    for (const QString meanwhile :
         {"issued", "superseded", "approved and superseded", "replaced by another type"}) {
        SCOPED_TRACE(meanwhile.toStdString());
        Office office;
        LoadUserProfile(glb_strUserName = "MANAGER");
        ASSERT_EQ(office.out({notes}), "Y");
        if (meanwhile.startsWith("approved"))
            changeOnHost(notes, "[DWGNO] = 'BR-300-X', [REVDESCRIPTION] = 'X'");
        DocKey now{meanwhile.startsWith("approved") ? "BR-300-X" : notes.DWGNO, "01", "MAIN"};
        if (meanwhile.startsWith("replaced")) {
            files::move(host(now).DWGFILE, host(now).FILEDESC + ".PDF");
            changeOnHost(now, "[EXT] = '.PDF'");
        } else {
            changeOnHost(now, "[ISSUE] = 'ISSUED'");
        }
        if (meanwhile.endsWith("superseded")) {
            DocRecord superseded = host(now), successor = superseded;
            ASSERT_TRUE(archiveDocument(superseded)) << office.told().toStdString();
            now.DBSOURCE = "ARCH";
            successor.DWGNO = "BR-300-Y";
            successor.REVDESCRIPTION = "Y";
            successor.DRGNO = successor.FILEDESC = "C:\\Next\\BR-300-Y";
            ASSERT_TRUE(fnSaveDoc(successor, SaveMode::New));
        }

        writeLater(office.laptop.read(notes.DWGNO)->DWGFILE, "edited");
        EXPECT_EQ(office.back({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(
            BorrowedTable("NEWMAIN")->value("SELECT COUNT(*) FROM [NEWMAIN] WHERE [DWGNO] LIKE 'BR-300-%'"),
            1);
        EXPECT_EQ(files::read(host(now).DWGFILE), "Notes of a meeting");
        Delivery delivery;
        delivery.LoadGridXmitIn({});
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        EXPECT_EQ(files::read(delivery.rows().first().file()), "edited");
        EXPECT_TRUE(delivery.selected()->solutions.contains("Import Document at Next Available Rev"));
    }
}

TEST_F(RemoteWorking, OfTwoRevisionsThatNameEachOtherAsPredecessorOneWaitsToBeSolved) {
    ASSERT_EQ(out({notes}), "Y");
    DocRecord made = laptop.read(notes.DWGNO).value();
    for (const QString number : {"SITE-1-A", "SITE-1-B"}) {
        made.TMPOS = std::exchange(made.DWGNO, number) == "SITE-1-A" ? "SITE-1-A" : "SITE-1-B";
        made.REVDESCRIPTION = number.right(1);
        made.DRGNO = number;
        setFileBase(made, laptop.bridge + '\\' + number);
        files::write(made.DWGFILE, "sketch");
        Databases there(laptop.set);
        ASSERT_TRUE(fnRW_WriteToMain(made, SaveMode::New, there.connection("MAIN")));
    }
    EXPECT_EQ(back({{"SITE-1-B", "01", "MAIN"}}), "Y") << told().toStdString();
    EXPECT_TRUE(findDocument("SITE-1-A", "01", "MAIN"));
    EXPECT_TRUE(told().contains("SITE-1-B Sht. 01 clashes")) << told().toStdString();
}

TEST_F(RemoteWorking, WhatWasMadeInNoFolderThatWentAlongIsNamed) {
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    ASSERT_EQ(out({notes, deck}), "YY");
    workAway();
    DocRecord made = laptop.read(sketch.DWGNO).value();
    Databases there(laptop.set);
    for (int number = 1; number <= 12; ++number) {
        made.DWGNO = QString("SITE-%1-A").arg(number + 1, 2, 10, QChar('0'));
        made.DATE = clocks::now().addDays(number == 12 ? -1 : 0);
        ASSERT_TRUE(fnRW_WriteToMain(made, SaveMode::New, there.connection("MAIN")));
    }
    ASSERT_EQ(back({deck}), "Y");
    EXPECT_TRUE(
        told().endsWith("left there: SITE-02-A Sht. 01, SITE-03-A Sht. 01, SITE-04-A Sht. 01, "
                        "SITE-05-A Sht. 01, SITE-06-A Sht. 01, SITE-07-A Sht. 01, SITE-08-A Sht. 01, "
                        "SITE-09-A Sht. 01, SITE-10-A Sht. 01, SITE-11-A Sht. 01 and 1 more"))
        << told().toStdString();
}

const DocKey received{"SITE-20/A", "01", "MAIN"};
const QString file = "C:\\In\\SITE-20_A.TXT";

/// Takes in a drawing whose sender's clock says that it was written so many seconds from now.
void receiveDrawing(int seconds) {
    files::createFolder("C:\\In");
    writeLater(file, "sent", seconds);
    Delivery delivery;
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Steelworks"));
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    delivery.SetTransInValue("ISSUE", "REGISTERED");
    delivery.receive({file});
    delivery.SetInXmitDocsValue("DRGTYPE", "Plan");
    ASSERT_EQ(delivery.RunImport().imported, 1) << delivery.rows().first().COMMENTS.toStdString();
}

TEST_F(RemoteWorking, ADeliveryThatStaysOnTheLaptopIsNamedWheneverItsFilesWereWritten) {
    ASSERT_EQ(out({deck}), "Y");
    logOnTo(laptop.set);
    receiveDrawing(-72 * hour);
    logOnTo(data.set);
    ASSERT_EQ(back({deck}), "Y");
    EXPECT_TRUE(told().endsWith("left there: SITE-20/A Sht. 01")) << told().toStdString();

    session = newSessionName();
    ASSERT_EQ(out({deck}), "Y");
    logOnTo(laptop.set);
    LoadUserProfile(glb_strUserName = "MANAGER");
    DocRecord first = host(received);
    ASSERT_TRUE(IssueDoc(first, IssuedFrom::Workflow)) << told().toStdString();
    ASSERT_TRUE(Releasedb(
        {.document = first, .number = "SITE-20/B", .legend = "B", .revision = 2, .reason = "wider"}))
        << told().toStdString();
    DocRecord next = host({"SITE-20/B", "01", "MAIN"});
    ASSERT_TRUE(IssueDoc(next, IssuedFrom::Workflow)) << told().toStdString();
    DocRecord diary = next;
    diary.DWGNO = "DIARY";
    ASSERT_TRUE(fnSaveDoc(diary, SaveMode::New));
    ASSERT_TRUE(AddLogEntry(diary.DWGNO, diary.SHEETNO, {}, "Checked Out", "VIEW Access"));
    logOnTo(data.set);
    ASSERT_EQ(back({deck}), "Y");
    EXPECT_TRUE(told().endsWith("left there: SITE-20/B Sht. 01")) << told().toStdString();
}

TEST_F(RemoteWorking, WorkOnADrawingComesHomeAlsoWhereItsSendersClockWasAhead) {
    LoadUserProfile(glb_strUserName = "MANAGER");
    receiveDrawing(10 * hour);
    ASSERT_EQ(out({received}), "Y") << told().toStdString();
    files::write(laptop.read(received.DWGNO)->DWGFILE, "edited on site");
    EXPECT_EQ(back({received}), "Y") << told().toStdString();
    EXPECT_EQ(files::read(host(received).DWGFILE), "edited on site");

    DocRecord document = host(received);
    person.answers = {ask::Answer::Yes};
    ASSERT_TRUE(CollectFile(document, [] { return file; })) << told().toStdString();
    const RelocationOrder toStick{Relocation::TakeOffline, "C:\\In", "Stick", true};
    ASSERT_TRUE(relocate(host(received), toStick).done);
    files::write(host(received).LOCATION + ".TXT", "edited at home");
    EXPECT_TRUE(relocate(host(received), {Relocation::BringOnline}).done);
    EXPECT_EQ(files::read(host(received).DWGFILE), "edited at home");
}

TEST_F(RemoteWorking, AReceivedFileThatHasReplacedACopyWhichStayedIsNamedWhateverItsDate) {
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}, false), "Y");
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "corrected by its sender", -72 * hour);
    session = newSessionName();
    ASSERT_EQ(out({deck}), "Y");
    ASSERT_EQ(back({deck}), "Y");
    EXPECT_TRUE(told().endsWith("copy them out again first: BR-300-A Sht. 01")) << told().toStdString();
}

TEST_F(RemoteWorking, WhatComesBackWithAnotherSessionIsNotSaidToStay) {
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    ASSERT_EQ(out({deck}), "Y");
    const QString first = std::exchange(session, newSessionName());
    ASSERT_EQ(out({notes}), "Y");
    workAway();
    session = first;
    ASSERT_EQ(back({deck}), "Y");
    EXPECT_EQ(told(), "");
}

TEST(RemoteClashes, ANewDocumentWhoseNumberTheHostHasUsedWaitsToBeSolved) {
    for (const QString alike :
         {"its title", "its folder", "its title and its folder", "its folder and time"}) {
        SCOPED_TRACE(alike.toStdString());
        const bool hasTitle = alike.contains("title"), isFiled = alike.contains("folder");
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_EQ(office.out({notes}), "Y");
        office.workAway();
        writeLater(office.laptop.read(sketch.DWGNO)->DWGFILE, "sketch");
        if (alike.contains("time")) writeLater(host(hall).DWGFILE, "Hall, plan");
        changeOnHost(hall, "[DWGNO] = '" + sketch.DWGNO + "', [TITLE] = '" +
                               (hasTitle ? host(notes).TITLE : "Hall") + "'");
        if (isFiled) (void)Addtofold(notes, sketch);
        ASSERT_EQ(office.back({notes}), "Y");
        EXPECT_TRUE(office.told().contains("0 Documents added,1 Documents failed in inbound"))
            << office.told().toStdString();
        EXPECT_EQ(files::read(host(sketch).DWGFILE), "Hall, plan");
        EXPECT_EQ(ReturnFolderSubEntries(notes).isEmpty(), !isFiled);
        const auto waiting = stagedFiles({});
        ASSERT_EQ(waiting.size(), 1);
        EXPECT_EQ(files::read(waiting.first().file()), "sketch");

        ASSERT_EQ(office.out({notes}), "Y");
        ASSERT_EQ(office.back({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(stagedFiles({}), waiting);

        Delivery delivery;
        delivery.LoadGridXmitIn(ReadTransmittalInRec(waiting.first().TRANSID).value());
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.chooseSolution(solutions::nextSheet);
        ASSERT_EQ(delivery.RunImport().imported, 1) << office.told().toStdString();
        ASSERT_EQ(office.out({notes}), "Y");
        ASSERT_EQ(office.back({notes}), "Y") << office.told().toStdString();
        EXPECT_TRUE(stagedFiles({}).isEmpty()) << "it is registered as sheet 02";
    }
}

TEST(RemoteClashes, NoWorkGetsToAnotherDocumentThatHasItsNumberNow) {
    for (const QString how : {"restored", "recycled", "restored, revised", "recycled, revised"}) {
        SCOPED_TRACE(how.toStdString());
        Office office;
        changeOnHost(deck, "[ISSUE] = 'REGISTERED'");
        changeOnHost(notes, "[UI] = 1");
        ASSERT_EQ(office.out({notes, deck}), "YY");
        const bool isRevised = how.contains("revised");
        const DocKey key = isRevised ? DocKey{"BR-300-B", "01", "MAIN"} : notes;
        if (isRevised) reviseAway(office.laptop, notes.DWGNO, key.DWGNO, "ISSUED");
        writeLater(office.laptop.read(key.DWGNO)->DWGFILE, "notes of the site");
        writeLater(office.laptop.read(deck.DWGNO)->DWGFILE, "deck of the site");
        const QString unmarked = "[ONLINE] = 'ONLINE', [LOCATION] = 'ONLINE', [LOCATIONNOTE] = 'n/a'";
        if (how.contains("restored")) {  // an older backup knows neither the session nor the notes
            BorrowedTable("REMOTEFILES")->execute("DELETE FROM [REMOTEFILES]");
            changeOnHost(deck, unmarked);
        }
        // It is only called alike, as many a ground floor plan.
        changeOnHost(notes, unmarked + ", [UI] = 2, [DATE] = '2024-05-06 07:08:09'");
        office.person.answers = {ask::Answer::Yes};
        EXPECT_EQ(office.back({key, deck}), "YY") << office.told().toStdString();
        EXPECT_EQ(files::read(host(notes).DWGFILE), "Notes of a meeting");
        EXPECT_EQ(files::read(host(deck).DWGFILE), "deck of the site");
        const auto waiting = stagedFiles({});
        ASSERT_EQ(waiting.size(), 1);
        EXPECT_EQ(files::read(waiting.first().file()), "notes of the site");
    }
}

TEST(RemoteClashes, WorkComesHomeToADocumentThatWasRenamedAndDatedAnewMeanwhile) {
    Office office;
    changeOnHost(notes, "[UI] = 1");
    ASSERT_EQ(office.out({notes}), "Y");
    office.workAway();
    changeOnHost(notes,
                 "[ONLINE] = 'ONLINE', [LOCATIONNOTE] = 'n/a', [TITLE] = 'Minutes', "
                 "[DATE] = '2024-05-06 07:08:09'");
    EXPECT_EQ(office.back({notes}), "Y") << office.told().toStdString();
    EXPECT_EQ(files::read(host(notes).DWGFILE), "edited") << office.told().toStdString();
}

TEST(RemoteTrustees, WhatIsKeptFromOthersOnEitherSideIsNotPublicHere) {
    const QList<Trustee> expected{{"ENGINEER", false, TrusteeRights::all()},
                                  {"MANAGER", false, {.Exist = true, .View = true}}};
    for (const QString made : {"in a folder", "under a taken number", "from a copy", "as a sheet",
                               "as a revision", "as an issued revision"}) {
        SCOPED_TRACE(made.toStdString());
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_EQ(office.out({notes, deck}), "YY");
        office.workAway();
        DocKey key = sketch;
        QList<DocKey> rows{notes};
        const bool isSolved = made == "under a taken number";
        if (made != "in a folder" && !isSolved) {
            office.laptop.execute(
                "UPDATE [NEWMAIN] SET [ONLINE] = 'REMOTE', [LOCATION] = ? WHERE [DWGNO] = ?",
                {"REMOTE<" + office.session, sketch.DWGNO});
            rows.append(sketch);
        }
        const bool isSheet = made == "as a sheet", isRevision = made == "as a revision";
        if (isSheet || isRevision) {
            SetDocTrustee("MANAGER", "P", hall.DWGNO, hall.SHEETNO, expected.last().rights);
            key = isSheet ? DocKey{hall.DWGNO, "02", "MAIN"} : DocKey{"SC-100-B", "01", "MAIN"};
            office.laptop.execute(
                "UPDATE [NEWMAIN] SET [DWGNO] = ?, [SHEETNO] = ?, [REVDESCRIPTION] = ?, [PROJECT] = 'SCHOOL' "
                "WHERE [DWGNO] = ?",
                {key.DWGNO, key.SHEETNO, key.DWGNO.right(1), sketch.DWGNO});
            rows.last() = key;
            DocRecord before = host(hall);
            EXPECT_TRUE(isSheet || archiveDocument(before));
        } else {
            if (made == "as an issued revision") {
                glb_blnSecIssue = glb_blnSecRelease = true;
                key = {"BR-100-C", "01", "MAIN"};
                office.laptop.execute(
                    "UPDATE [NEWMAIN] SET [DWGNO] = 'BR-100-C', [REVDESCRIPTION] = 'C', [ISSUE] = 'ISSUED', "
                    "[TMPOS] = 'BR-100-B' WHERE [DWGNO] = ?",
                    {sketch.DWGNO});
                rows.last() = key;
            }
            office.laptop.execute(
                "INSERT INTO [SECURITYTBL] ([Person],[Type],[Dwgno],[Sheetno],[exist],[View]) VALUES "
                "('MANAGER','P',?,?,-1,-1)",
                {key.DWGNO, key.SHEETNO});
        }
        if (isSolved) writeLater(office.laptop.read(sketch.DWGNO)->DWGFILE, "sketch");
        if (isSolved) changeOnHost(hall, "[DWGNO] = '" + sketch.DWGNO + "', [TITLE] = 'Hall'");
        ASSERT_EQ(office.back(rows), QString(rows.size(), 'Y')) << office.told().toStdString();
        if (isSolved) {
            Delivery delivery;
            delivery.LoadGridXmitIn(ReadTransmittalInRec(stagedFiles({}).value(0).TRANSID).value());
            ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
            delivery.chooseSolution(solutions::nextSheet);
            ASSERT_EQ(delivery.RunImport().imported, 1) << office.told().toStdString();
            key.SHEETNO = "02";
        }
        QList<Trustee> trustees = docTrustees(key.DWGNO, key.SHEETNO);
        std::ranges::sort(trustees, {}, &Trustee::name);
        EXPECT_EQ(trustees, isRevision ? expected.mid(1)
                            : isSolved ? expected.first(1)
                                       : expected)
            << office.told().toStdString();
    }
}

TEST_F(RemoteWorking, WhatIsAddedThereToAPrivateApplicationLiesInItHereAndIsAsPrivate) {
    const QScopedValueRollback<QString> submission(glb_strSubIDField, "VMUSER4");
    for (const DocKey& one : {notes, deck}) changeOnHost(one, "[VMUSER4] = 'SUB1'");
    for (const char* trustee : {"PLANNER", "ENGINEER"})
        SetDocTrustee(trustee, "P", notes.DWGNO, notes.SHEETNO, TrusteeRights::all());
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    ASSERT_TRUE(Addtofold(notes, deck));
    ASSERT_EQ(out({notes, deck}), "YY") << told().toStdString();

    logOnTo(laptop.set);
    files::write("C:\\Visit.PDF", "what the neighbours said");
    DocRecord report = additionTo(host(notes), "C:\\Visit.PDF"), sheet = madeFrom(host(deck), MadeAs::Sheet);
    report.DWGNO = "BR-301-1/A";
    ASSERT_TRUE(subRegisterDoc(report, {.original = {notes, true}})) << told().toStdString();
    ASSERT_TRUE(Addtofold(notes, GetDocKey(report)));
    sheet.SHEETNO = "07";
    sheet.SEEDFILE = host(deck).DWGFILE;
    ASSERT_TRUE(subRegisterDoc(sheet, {.original = {deck, true}})) << told().toStdString();

    logOnTo(data.set);
    ASSERT_EQ(back({notes, deck, GetDocKey(sheet)}), "YYY") << told().toStdString();
    for (const DocRecord& made : {report, sheet})
        EXPECT_TRUE(ReturnFolderSubEntries(notes).contains(GetDocKey(made))) << made.DWGNO.toStdString();
    EXPECT_EQ(docTrustees(report.DWGNO, report.SHEETNO).size(), 2);
}

TEST_F(RemoteWorking, ADocumentThatTheHostHasLostIsRegisteredAgainUnderACleanName) {
    ASSERT_EQ(out({notes}), "Y");
    DocRecord lost = host(notes);
    ASSERT_TRUE(fnSaveDoc(lost, SaveMode::Delete));
    laptop.execute("UPDATE [NEWMAIN] SET [PROJECT] = ?, [DRGNO] = ?", {"..\\Up", "..\\..\\X"});
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    EXPECT_EQ(back({notes}), "-");
    EXPECT_FALSE(findDocument(notes.DWGNO, "01", "MAIN"));
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_TRUE(told().contains("Not at the office any more")) << "it may have been withdrawn";
    EXPECT_EQ(host(notes).FILEDESC, glb_strCentralPath + "\\-Up\\-..-X");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "Notes of a meeting");
}

TEST_F(RemoteWorking, WhatWasMadeInAFolderIsFiledWithItsNextRevision) {
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    ASSERT_EQ(out({notes}), "Y");
    workAway();
    DocRecord replaced = host(notes), next = replaced;
    ASSERT_TRUE(archiveDocument(replaced)) << told().toStdString();
    next.DWGNO = "BR-300-B";
    next.REVDESCRIPTION = "B";
    next.ISSUE = "ISSUED";
    next.ONLINE = next.LOCATION = "ONLINE";
    setFileBase(next, next.FILEDESC + "_B");
    files::write(next.DWGFILE, "next");
    ASSERT_TRUE(fnSaveDoc(next, SaveMode::New));
    (void)back({notes});
    const DocKey now{"BR-300-B", "01", "MAIN"};
    EXPECT_TRUE(ReturnFolderSubEntries(now).contains(sketch)) << told().toStdString();
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [ISSUE] = 'REGISTERED' WHERE [DWGNO] = 'BR-300-B'");
    EXPECT_EQ(folderNow(notes), now) << "some offices issue nothing";
}

TEST_F(RemoteWorking, ALostDocumentDoesNotComeBackUnderANumberThatAnotherHas) {
    ASSERT_EQ(out({archived}), "Y");
    DocRecord lost = host(archived);
    ASSERT_TRUE(fnSaveDoc(lost, SaveMode::Delete));
    changeOnHost(hall, "[DWGNO] = '" + archived.DWGNO + "'");
    EXPECT_EQ(back({archived}), "-");
    EXPECT_FALSE(findDocument(archived.DWGNO, "01", "ARCH"));
    changeOnHost(archived, "[DWGNO] = '" + hall.DWGNO + "'");
    EXPECT_EQ(back({archived}), "Y");
}

TEST(RemoteRevisions, ComeBackAsIfTheyHadBeenMadeHere) {
    const auto release = [](Office&) {
        glb_ServerSettings.RealNames = true;
        LoadUserProfile(glb_strUserName = "MANAGER");
        ASSERT_TRUE(Releasedb(
            {.document = host(deck), .number = "BR-100-C", .legend = "C", .revision = 3, .reason = "wider"}));
        files::write(host({"BR-100-C", "01", "MAIN"}).DWGFILE, "ours");
    };
    const auto signs = [](Office&) {
        glb_blnSecIssue = glb_ServerSettings.WORKFLOW = true;
        BorrowedTable("PROJECTBL")->execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Approval'");
    };
    const auto archives = [](Office&) {
        DocRecord document = host(deck);
        ASSERT_TRUE(archiveDocument(document));
    };
    const struct {
        const char* what;
        QStringList made;  ///< with their statuses, one after the other
        std::function<void(Office&)> meanwhile;
        QString expected;  ///< of the main register
        const char* told = "";
    } cases[] = {
        {"issued", {"C ISSUED"}, [](Office&) { glb_blnSecIssue = true; }, "C ISSUED"},
        {"issued twice", {"C ISSUED", "D ISSUED"}, [](Office&) { glb_blnSecIssue = true; }, "D ISSUED"},
        {"issued, and released again",
         {"C ISSUED", "D RELEASED_FOR_CHANGE"},
         [](Office&) { glb_blnSecIssue = true; },
         "C ISSUED_ D RELEASED_FOR_CHANGE"},
        {"under change", {"C READY_FOR_REISSUE"}, [](Office&) {}, "B ISSUED_ C READY_FOR_REISSUE"},
        {"under change, while the office archives what it is to replace",
         {"C RELEASED_FOR_CHANGE"},
         archives,
         "C REGISTERED"},
        {"issued by somebody who may not do so here, while the office archives what it is to replace",
         {"C ISSUED"},
         archives,
         "C REGISTERED",
         "waits here to be issued"},
        {"issued by somebody who may not do so here",
         {"C ISSUED"},
         [](Office&) {},
         "B ISSUED_ C READY_FOR_REISSUE",
         "waits here to be issued"},
        {"issued where documents are signed here",
         {"C ISSUED"},
         signs,
         "B ISSUED_ C READY_FOR_REISSUE",
         "has to be signed first"},
        {"issued twice where documents are signed here",
         {"C ISSUED", "D ISSUED"},
         signs,
         "B ISSUED_ D READY_FOR_REISSUE",
         "has to be signed first"},
        {"issued on one side, released on the other",
         {"C ISSUED"},
         release,
         "B ISSUED_ C RELEASED_FOR_CHANGE",
         "in inbound Transmittal-"},
        {"released on both sides",
         {"C RELEASED_FOR_CHANGE"},
         release,
         "B ISSUED_ C RELEASED_FOR_CHANGE",
         "in inbound Transmittal-"}};
    for (const auto& [what, made, meanwhile, expected, told] : cases) {
        SCOPED_TRACE(what);
        Office office;
        glb_blnSecRelease = true;
        ASSERT_EQ(office.out({deck}), "Y");
        QString latest = deck.DWGNO;
        for (const QString& revision : made) {
            const QString next = "BR-100-" + revision.section(' ', 0, 0);
            reviseAway(office.laptop, std::exchange(latest, next), next, revision.section(' ', 1));
        }
        meanwhile(office);
        QList<DocKey> rows;
        for (const DocRecord& one :
             Portable(LoadDataset("Laptop"), office.status).documentsOf(office.session))
            rows.append(GetDocKey(one));
        EXPECT_EQ(office.back(rows), QString(rows.size(), 'Y')) << office.told().toStdString();
        EXPECT_TRUE(office.told().contains(told)) << office.told().toStdString();
        EXPECT_EQ(office.sessions(), QStringList());

        QStringList revisions;
        const BorrowedTable documents("NEWMAIN", "MAIN");
        auto row = documents->read(
            "SELECT [REVDESCRIPTION],[ISSUE],[ONLINE] FROM [NEWMAIN] WHERE [DWGNO] LIKE 'BR-100-%' AND "
            "[SHEETNO] = '01' ORDER BY [DWGNO]");
        while (row.next()) {
            revisions.append(row.text(0) + ' ' + row.text(1));
            EXPECT_EQ(row.text(2), "ONLINE");
        }
        EXPECT_EQ(revisions.join(' '), expected);
        const bool clashed = QString(told).contains("inbound");
        EXPECT_EQ(files::read(host({latest, "01", "MAIN"}).DWGFILE), clashed ? "ours" : latest.toUtf8());
        ASSERT_EQ(stagedFiles({}).size(), clashed ? 1 : 0);
        EXPECT_EQ(clashed ? files::read(stagedFiles({}).first().file())
                          : historyOf({latest, "01", "MAIN"}).last().reason.toUtf8(),
                  clashed ? latest.toUtf8() : "WIDER");
    }
}

TEST_F(RemoteWorking, AFormThatIsRevisedAwayKeepsTheReferenceThatItHasGotMeanwhile) {
    glb_blnSecRelease = glb_blnSecIssue = true;
    const QScopedValueRollback field(glb_strBcIDField, QString("VMUSER10"));
    changeOnHost(deck, "[VMUSER10] = ''");
    ASSERT_TRUE(Addtofold(deck, notes));
    ASSERT_EQ(out({deck}), "Y");
    reviseAway(laptop, deck.DWGNO, "BR-100-C", "ISSUED");
    changeOnHost(deck, "[VMUSER10] = '26/117'");
    const DocKey next{"BR-100-C", "01", "MAIN"};
    ASSERT_EQ(back({next}), "Y") << told().toStdString();
    EXPECT_EQ(host(next).VMUSER10, "26/117") << "nothing of it could be taken off the web site";
}

TEST(RemoteRevisions, StayInTheProjectToWhichTheOfficeHasMovedTheirDrawingMeanwhile) {
    const QString school = "C:\\Vellumark\\Central\\Projects\\School";
    for (const QStringList& made :
         {QStringList{"C RELEASED_FOR_CHANGE"}, {"C ISSUED"}, {"C ISSUED", "D ISSUED"}}) {
        Office office;
        glb_blnSecRelease = glb_blnSecIssue = true;
        ASSERT_EQ(office.out({deck}), "Y");
        QString latest = deck.DWGNO;
        for (const QString& revision : made) {
            const QString next = "BR-100-" + revision.section(' ', 0, 0);
            reviseAway(office.laptop, std::exchange(latest, next), next, revision.section(' ', 1));
        }
        DocRecord moved = host(deck);
        moved.PROJECT = "SCHOOL";
        ASSERT_TRUE(subSaveDocProperties(host(deck), moved)) << office.told().toStdString();
        QList<DocKey> rows;
        for (const DocRecord& one :
             Portable(LoadDataset("Laptop"), office.status).documentsOf(office.session))
            rows.append(GetDocKey(one));
        EXPECT_EQ(office.back(rows), QString(rows.size(), 'Y')) << office.told().toStdString();
        for (const QString& revision : made) {
            const QString number = "BR-100-" + revision.section(' ', 0, 0);
            const DocRecord now = host({number, "01", FindDocRegister(number, "01")});
            EXPECT_EQ(now.PROJECT, "SCHOOL") << number.toStdString() << " is open to everybody";
            EXPECT_TRUE(now.FILEDESC.startsWith(school)) << now.FILEDESC.toStdString();
        }
    }
}

TEST_F(RemoteWorking, WhatWasMadeInAFolderComesIntoTheProjectToWhichThatHasBeenMoved) {
    ASSERT_EQ(out({notes}), "Y");
    workAway();
    DocRecord moved = host(notes);
    moved.PROJECT = "SCHOOL";
    ASSERT_TRUE(subSaveDocProperties(host(notes), moved)) << told().toStdString();
    EXPECT_EQ(back({notes}), "Y") << told().toStdString();
    expectWorkOnHost();
    EXPECT_EQ(host(sketch).PROJECT, "SCHOOL") << "everybody could open it";
}

TEST_F(RemoteWorking, ARevisionOfADrawingThatTheOfficeHasArchivedGoesOnFromThat) {
    glb_blnSecRelease = glb_blnSecIssue = glb_ServerSettings.PartsEnabled = true;
    addParts({"BOLT"});
    addRows(deck, {{"BOLT", "1", 8}});
    ASSERT_TRUE(AddDistributionItem(deck, {.Name = "SITE", .Actioned = true}));
    ASSERT_TRUE(Addtofold(notes, deck));
    ASSERT_EQ(out({deck}), "Y");
    reviseAway(laptop, deck.DWGNO, "BR-100-C", "ISSUED");
    DocRecord document = host(deck);
    ASSERT_TRUE(archiveDocument(document)) << told().toStdString();

    const DocKey next{"BR-100-C", "01", "MAIN"};
    ASSERT_EQ(back({next}), "Y") << told().toStdString();
    EXPECT_EQ(host(next).ISSUE, "ISSUED");
    EXPECT_EQ(listOf(next), "1 BOLT 8");
    EXPECT_EQ(ReturnFolderSubEntries(notes), QList{next});
    const QList<DistributionItem> waiting = LoadDistributionList(next);
    ASSERT_EQ(waiting.size(), 1) << "who has the earlier revision needs this one";
    EXPECT_FALSE(waiting.first().Actioned);
}

TEST(RemoteRevisions, BringTheirPartsAndKeepTheEarlierOnesUnlessTheirCadListIsNew) {
    const struct {
        const char* what;
        QList<PartsListRow> listed;
        bool hasCadList, mayEdit;
        QString expected;
        const char* told;
        QList<PartsListRow> before{};  ///< on the earlier revision's list there
    } cases[] = {
        {"typed", {{"BOLT", "ND", 5}}, false, true, "2 NUT 8, ND BOLT 5", "in the earlier revision: BOLT"},
        {"typed without the right",
         {{"BOLT", "ND", 5}},
         false,
         false,
         "1 BOLT 8, 2 NUT 8",
         "(You may not change this parts list): ND BOLT: 5"},
        {"extracted", {{"BOLT", "1", 5}}, true, true, "1 BOLT 5", ""},
        {"typed, not extracted", {{"BOLT", "ND", 5}}, true, true, "ND BOLT 5", "a new parts list"},
        {"not extracted", {}, true, true, "", "came with a new parts list. Press"},
        {"extracted for both",
         {{"BOLT", "1", 5}, {"NUT", "2", 8}},
         true,
         true,
         "1 BOLT 5, 2 NUT 8",
         "",
         {{"BOLT", "1", 5}}},
        {"copied there, struck off here",
         {{"BOLT", "ND", 5}},
         false,
         true,
         "1 BOLT 8, 2 NUT 8",
         "",
         {{"BOLT", "ND", 5}}}};
    for (const QString status : {"READY_FOR_REISSUE", "ISSUED"})
        for (const auto& [what, listed, hasCadList, mayEdit, expected, told, before] : cases) {
            SCOPED_TRACE((status + ", " + what).toStdString());
            Office office;
            glb_blnSecRelease = glb_blnSecIssue = glb_ServerSettings.PartsEnabled = true;
            glb_blnSecEditPartL = mayEdit;
            addParts({"BOLT", "NUT"});
            addRows(deck, {{"BOLT", "1", 8}, {"NUT", "2", 8}});
            ASSERT_EQ(office.out({deck}), "Y");
            reviseAway(office.laptop, deck.DWGNO, "BR-100-C", status);
            const DocKey next{"BR-100-C", "01", "MAIN"};
            for (const auto& [sheet, rows] : {std::pair(deck, before), std::pair(next, listed)})
                for (const PartsListRow& row : rows)
                    Databases(office.laptop.set)
                        .insert("PARTSDB", "PARTSLISTBL",
                                {"DWGNO", "SHEETNO", "PARTNO", "DWLABEL", "QUANTITY"},
                                {sheet.DWGNO, sheet.SHEETNO, row.partNo, row.label, row.quantity});
            if (hasCadList) files::write(office.laptop.read("BR-100-C")->FILEDESC + ".PLO", "1,BOLT,5");
            (void)office.back({next});
            ASSERT_TRUE(findDocument(next.DWGNO, next.SHEETNO, next.DBSOURCE)) << office.told().toStdString();
            EXPECT_EQ(listOf(next), expected);
            EXPECT_TRUE(office.told().contains(told)) << office.told().toStdString();
        }
}

TEST_F(RemoteWorking, PartsThatWereListedOnTheLaptopComeHomeOnce) {
    glb_ServerSettings.PartsEnabled = glb_blnSecEditPartL = glb_blnSecCreatePart = true;
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    ASSERT_EQ(out({notes}), "Y");
    workAway();
    Databases there(laptop.set);
    for (const auto& [sheet, partNo] : {std::pair(notes, "VALVE"), std::pair(sketch, "FILTER")}) {
        there.insert("PARTSDB", "PARTS", {"PARTNO", "DESC", "GROUP"}, {partNo, "DN50", "FITTINGS"});
        there.insert("PARTSDB", "PARTSLISTBL", {"DWGNO", "SHEETNO", "PARTNO", "DWLABEL", "QUANTITY"},
                     {sheet.DWGNO, sheet.SHEETNO, partNo, "ND", 4});
    }
    there.insert("PARTSDB", "PARTS", {"PARTNO", "DESC", "GROUP"}, {"P-1", "Pipe", "FITTINGS"});
    there.insert("PARTSDB", "PARTSLISTBL", {"DWGNO", "SHEETNO", "PARTNO", "DWLABEL", "QUANTITY"},
                 {sketch.DWGNO, sketch.SHEETNO, "P-1", "ND", 1});
    WritePartRec({.PartNo = "P-1", .DESC = "Gasket", .Group = "SEALS"});
    ASSERT_EQ(back({notes}), "Y") << told().toStdString();
    EXPECT_TRUE(told().contains("P-1 (there Pipe, here Gasket)")) << "both sides have used the number";
    EXPECT_TRUE(told().contains("ND VALVE: 4")) << told().toStdString();
    EXPECT_EQ(listOf(notes) + ", " + listOf(sketch), "ND VALVE 4, ND FILTER 4, ND P-1 1");
    for (const char* partNo : {"VALVE", "FILTER"})
        EXPECT_EQ(ReadPartRec(partNo).value_or(PartRec()).DESC, "DN50") << partNo;

    ASSERT_TRUE(DeletePartsList(notes.DWGNO, notes.SHEETNO));
    clocks::hold(clocks::now().addDays(1));
    session = newSessionName();
    person.messages.clear();
    EXPECT_EQ(out({notes}), "Y") << told().toStdString();
    EXPECT_EQ(back({notes}), "Y") << told().toStdString();
    clocks::hold({});
    EXPECT_EQ(listOf(notes) + told(), "") << "struck off since";
}

TEST_F(RemoteWorking, AScanTakesNoPartsAlongOfTheDrawingThatHasItsNumber) {
    glb_ServerSettings.PartsEnabled = glb_blnSecEditPartL = glb_blnSecCreatePart = true;
    const DocKey drawing{scan.DWGNO, scan.SHEETNO, "MAIN"};
    changeOnHost(notes, "[DWGNO] = '" + drawing.DWGNO + "'");
    ASSERT_EQ(out({drawing}), "Y") << told().toStdString();
    Databases there(laptop.set);
    there.insert("PARTSDB", "PARTS", {"PARTNO", "DESC"}, {"VALVE", "DN50"});
    there.insert("PARTSDB", "PARTSLISTBL", {"DWGNO", "SHEETNO", "PARTNO", "DWLABEL", "QUANTITY"},
                 {drawing.DWGNO, drawing.SHEETNO, "VALVE", "ND", 4});
    ASSERT_EQ(out({scan}), "Y") << told().toStdString();
    ASSERT_EQ(back({scan}), "Y") << told().toStdString();
    ASSERT_EQ(back({drawing}), "Y") << told().toStdString();
    EXPECT_EQ(listOf(drawing), "ND VALVE 4") << told().toStdString();
}

TEST_F(RemoteWorking, WhatWasIssuedThereAndIsNoneHereIsNamed) {
    changeOnHost(notes, "[ISSUE] = 'RELEASED_FOR_CHANGE'");
    ASSERT_EQ(out({notes, deck}), "YY");
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "finished");
    laptop.execute("UPDATE [NEWMAIN] SET [ISSUE] = 'ISSUED' WHERE [DWGNO] = ?", {notes.DWGNO});
    EXPECT_EQ(back({notes, deck}), "YY");
    EXPECT_EQ(host(notes).ISSUE, "RELEASED_FOR_CHANGE");
    EXPECT_TRUE(told().contains("BR-300-A Sht. 01 was issued there, and waits here")) << told().toStdString();
    EXPECT_FALSE(told().contains("BR-100-B"));
}

TEST_F(RemoteWorking, ARevisionMadeThereKeepsTheReasonsOfThoseBefore) {
    const DocKey next{"BR-100-C", "01", "MAIN"};
    glb_blnSecRelease = true;
    ASSERT_TRUE(AddHistoryItem(deck, {.Revfrom = "A", .Revto = "B", .reason = "LEVELS CHANGED"}));
    ASSERT_EQ(out({deck}), "Y");
    reviseAway(laptop, deck.DWGNO, next.DWGNO, "RELEASED_FOR_CHANGE");
    const QString issuedThere =
        "INSERT INTO [HISTORY] ([DWGNO],[SHEETNO],[REVFROM],[REVTO],[REASON]) VALUES "
        "(?,'01','A','B','Issued')";
    laptop.execute(issuedThere, {next.DWGNO});
    EXPECT_EQ(back({deck, next}), "YY") << told().toStdString();
    QStringList reasons;
    for (const HistoryItem& step : historyOf(next)) reasons += step.reason;
    EXPECT_EQ(reasons.join(", "), "LEVELS CHANGED, WIDER");
}

TEST_F(RemoteWorking, ARevisionThatLacksWhatTheOfficeHasChangedMeanwhileIsNamed) {
    glb_blnSecRelease = glb_blnSecIssue = true;
    const DocKey next{"BR-300-B", "01", "MAIN"};
    for (const bool isChanged : {false, true}) {
        Office office;
        ASSERT_EQ(office.out({notes}), "Y");
        reviseAway(office.laptop, notes.DWGNO, next.DWGNO, "RELEASED_FOR_CHANGE");
        if (isChanged) writeLater(host(notes).DWGFILE, "changed at the office");
        EXPECT_EQ(office.back({notes, next}), "YY") << office.told().toStdString();
        EXPECT_EQ(office.told().contains("lacks them"), isChanged) << office.told().toStdString();
    }
}

TEST_F(RemoteWorking, OnlyWhatWasMadeThereBringsItsRecipientsAndOnlyOnce) {
    glb_blnSecRelease = glb_blnSecIssue = true;
    const DocKey next{"BR-100-C", "01", "MAIN"};
    const auto listOf = [](const DocKey& document) {
        QStringList rows;
        for (const DistributionItem& one : LoadDistributionList(document))
            rows += one.Name + (one.Actioned ? " got it" : " waits") + one.TransID;
        rows.sort();
        return rows.join(", ");
    };
    const auto listThere = [&](const DocKey& document, const char* name, bool isSent = true) {
        laptop.execute(
            "INSERT INTO [DISTRIBUTION] ([DWGNO],[SHEETNO],[NAME],[DATE],[COMMENT],[ACTIONED],[TRANSID]) "
            "VALUES (?,'01',?,?,'',?,'TR1')",
            {document.DWGNO, name, values::format(clocks::now(), u"dd/mm/yyyy"), isSent});
    };
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    for (const char* name : {"CLIENT", "CONTRACTOR"})
        ASSERT_TRUE(AddDistributionItem(deck, {.Name = name, .Actioned = true}));
    ASSERT_TRUE(AddDistributionItem(notes, {.Name = "CONTRACTOR"}));
    ASSERT_EQ(out({notes, deck}), "YY");
    workAway();
    reviseAway(laptop, deck.DWGNO, next.DWGNO, "ISSUED");
    for (const DocKey& document : {notes, sketch, next}) listThere(document, "CONTRACTOR");
    listThere(next, "CONTRACTOR", false);  // that was a draft
    listThere(next, "CLIENT");
    listThere(notes, "CHECKER", false);
    ASSERT_EQ(back({notes, next, {deck.DWGNO, "01", "ARCH"}}, false), "YYY") << told().toStdString();
    EXPECT_EQ(listOf(notes), "CONTRACTOR waits") << "the office may have issued it since";
    EXPECT_TRUE(told().contains("BR-300-A Sht. 01 was sent there")) << told().toStdString();
    EXPECT_EQ(told().count(" was sent there"), 1) << told().toStdString();
    EXPECT_EQ(listOf(sketch), "CONTRACTOR got it");
    EXPECT_EQ(listOf(next), "CLIENT got it, CONTRACTOR got it, CONTRACTOR waits");

    for (const DocKey& document : {notes, sketch, next}) DeleteDistributionItem(document, "CONTRACTOR");
    clocks::hold(clocks::now().addDays(1));
    session = newSessionName();
    person.messages.clear();
    EXPECT_EQ(out({notes, sketch, next}), "YYY") << told().toStdString();
    EXPECT_EQ(back({notes, sketch, next}, false), "YYY") << told().toStdString();
    clocks::hold({});
    EXPECT_EQ(listOf(notes) + listOf(sketch) + listOf(next), "CLIENT got it");
    EXPECT_EQ(told(), "");
}

TEST(RemoteRefusals, WhatWasMadeAwayNeedsTheSameRightsAsHere) {
    const Obstacle obstacles[] = {{"rights to create", [](Office&) { glb_blnSecCreateDoc = false; }},
                                  {"rights to release", [](Office&) {}},
                                  {"rights to change", [](Office&) {
                                       glb_blnSecRelease = glb_ServerSettings.DocumentSecurity = true;
                                       SetDocTrustee("ENGINEER", "P", deck.DWGNO, deck.SHEETNO,
                                                     {.Exist = true, .View = true});
                                   }}};
    for (const auto& [told, arrange] : obstacles) {
        SCOPED_TRACE(told);
        Office office;
        arrange(office);
        ASSERT_EQ(office.out({deck}), "Y") << office.told().toStdString();
        reviseAway(office.laptop, deck.DWGNO, "BR-100-C", "READY_FOR_REISSUE");
        EXPECT_EQ(office.back({deck, {"BR-100-C", "01", "MAIN"}}), "Y-");
        EXPECT_TRUE(office.told().contains(told)) << office.told().toStdString();
        EXPECT_EQ(host(deck).ISSUE, "ISSUED");
        EXPECT_FALSE(findDocument("BR-100-C", "01", "MAIN"));
        EXPECT_TRUE(office.laptop.read("BR-100-C")) << "it stays there";
    }
}

TEST_F(RemoteWorking, NothingIsFiledInTheFolderOfSomebodyWhoMayOnlyLookAtIt) {
    restrictBridge({.Exist = true, .View = true});
    ASSERT_EQ(out({notes}), "Y");
    workAway();
    EXPECT_EQ(back({notes}), "-");
    EXPECT_TRUE(told().contains("what was made in its folder stays there")) << told().toStdString();
    EXPECT_FALSE(findDocument(sketch.DWGNO, sketch.SHEETNO, "MAIN"));
    EXPECT_FALSE(ReturnFolderSubEntries(notes).contains(sketch));
}

TEST(RemoteParts, AreListedOnceWhateverTheLaptopKeeps) {
    for (const bool deletes : {true, false}) {
        SCOPED_TRACE(deletes);
        Office office;
        glb_ServerSettings.PartsEnabled = glb_blnSecEditPartL = true;
        addParts({"A", "VALVE"});
        addRows(notes, {{"A", "001", 4}});
        const auto listThere = [&](const PartsListRow& row) {
            Databases(office.laptop.set)
                .insert("PARTSDB", "PARTSLISTBL", {"DWGNO", "SHEETNO", "PARTNO", "DWLABEL", "QUANTITY"},
                        {notes.DWGNO, notes.SHEETNO, row.partNo, row.label, row.quantity});
        };
        listThere({"VALVE", "ND", 9});  // left by an earlier journey
        files::write(host(notes).FILEDESC + ".SPL", "Heading");
        ASSERT_EQ(office.out({notes}), "Y") << office.told().toStdString();
        listThere({"A", "002", 5});  // an assembly's own, which come home with it
        listThere({"VALVE", "ND", 4});
        ASSERT_EQ(office.back({notes}, deletes), "Y") << office.told().toStdString();
        EXPECT_EQ(listOf(notes), "001 A 4, ND VALVE 4");

        ASSERT_TRUE(setPartsListQuantity(notes, {"VALVE", "ND", 4}, 6));
        clocks::hold(clocks::now().addDays(1));
        office.session = newSessionName();
        EXPECT_EQ(office.out({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(office.back({notes}, deletes), "Y") << office.told().toStdString();
        clocks::hold({});
        EXPECT_EQ(listOf(notes), "001 A 4, ND VALVE 6") << office.told().toStdString();
    }
}

TEST(RemoteParts, ThatPeopleHaveEnteredComeHomeAlsoBesideAListFromCad) {
    const struct {
        const char *type, *list;
        PartsListRow drawn;
    } cases[] = {{".PLO", "1,BOLT,5", {"BOLT", "1", 5}},
                 {".MPL", "A\nB\nC\nD\n1\tBOLT\t5\t", {"BOLT", "1", 6}},  // a corrected quantity
                 {".SPL", "Heading", {"BOLT", "001", 5}}};
    for (const auto& [type, list, drawn] : cases) {
        SCOPED_TRACE(type);
        Office office;
        glb_ServerSettings.PartsEnabled = glb_blnSecEditPartL = true;
        addParts({"BOLT", "VALVE"});
        files::write(host(notes).FILEDESC + type, list);
        ASSERT_EQ(office.out({notes}), "Y") << office.told().toStdString();
        changeOnHost(notes, "[ISSUE] = 'ISSUED_'");  // released meanwhile
        for (const PartsListRow& row : {drawn, PartsListRow{"VALVE", "7", 2}})
            Databases(office.laptop.set)
                .insert("PARTSDB", "PARTSLISTBL", {"DWGNO", "SHEETNO", "PARTNO", "DWLABEL", "QUANTITY"},
                        {notes.DWGNO, notes.SHEETNO, row.partNo, row.label, row.quantity});
        ASSERT_EQ(office.back({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(listOf(notes), "7 VALVE 2") << office.told().toStdString();
        EXPECT_TRUE(office.told().contains("Change it there, too")) << office.told().toStdString();
    }
}

/// Anybody who can write to the share can put a number into a folder of the office.
TEST(RemoteFolders, LeaveWhatHasGoneOutFromAnotherOffice) {
    Office office;
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    ASSERT_EQ(office.out({notes}), "Y");
    office.workAway();
    office.laptop.execute("UPDATE [NEWMAIN] SET [LOCATION] = 'REMOTE<LAPTOP-010124-1200' WHERE [DWGNO] = ?",
                          {sketch.DWGNO});
    ASSERT_EQ(office.back({notes}), "Y") << office.told().toStdString();
    EXPECT_FALSE(findDocument(sketch.DWGNO, "01", "MAIN")) << office.told().toStdString();
}

TEST(RemoteFolders, FillNoOtherDocumentThatHasTheirNumberNow) {
    for (const bool isApproved : {true, false}) {
        SCOPED_TRACE(isApproved);
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_EQ(office.out({notes}), "Y");
        office.workAway();
        const DocKey approved{"BR-300-1", "01", "MAIN"};
        changeOnHost(notes, "[DWGNO] = '" + approved.DWGNO + "'");
        DocRecord ours = host(approved);
        ASSERT_TRUE(fnSaveDoc(ours, isApproved ? SaveMode::Old : SaveMode::Delete));
        changeOnHost(deck, "[DWGNO] = '" + notes.DWGNO + "', [DATE] = '2024-05-06 07:08:09'");
        EXPECT_EQ(office.back({notes}), isApproved ? "Y" : "-") << office.told().toStdString();
        EXPECT_EQ(ReturnFolderSubEntries(approved).contains(sketch), isApproved);
        EXPECT_FALSE(ReturnFolderSubEntries(notes).contains(sketch)) << office.told().toStdString();
    }
}

TEST(RemoteFolders, DoNotBringWhatOnlyTheOfficeSaysToLieInThem) {
    const DocKey diary{"DIARY-1-A", "01", "MAIN"};
    const struct {
        const char *whose, *place;
        bool isTaken = false;  ///< the office has a document of that number
    } cases[] = {{"her own", "ONLINE"},
                 {"another office's", "REMOTE<LAPTOP-010124-1200"},
                 {"her own beside ours", "ONLINE", true}};
    for (const auto& [whose, place, isTaken] : cases) {
        SCOPED_TRACE(whose);
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_TRUE(Addtofold(notes, diary));
        ASSERT_EQ(office.out({deck}), "Y");
        DocRecord own = office.laptop.read(deck.DWGNO).value();
        own.DWGNO = diary.DWGNO;
        own.ISSUE = "60%-COMPLETE";
        own.DATE = clocks::now();
        own.ONLINE = own.LOCATION = place;
        setFileBase(own, office.laptop.bridge + "\\Diary");
        files::write(own.DWGFILE, "%PDF-1.4");
        Databases there(office.laptop.set);
        ASSERT_TRUE(fnRW_WriteToMain(own, SaveMode::New, there.connection("MAIN")));
        if (isTaken) changeOnHost(hall, "[DWGNO] = '" + diary.DWGNO + "'");

        ASSERT_EQ(office.out({notes}), "Y");
        ASSERT_EQ(office.back({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(findDocument(diary.DWGNO, "01", "MAIN").has_value(), isTaken);
        EXPECT_TRUE(stagedFiles({}).isEmpty()) << office.told().toStdString();
    }
}

}  // namespace
