#include "platform/files/lines.h"
#include "support/disk_trouble.h"
#include "support/trips_made.h"
#include "transmittals/remote/run.h"
#include "transmittals/remote/travelling_office.h"

using namespace travelling;

namespace {

TEST_F(RemoteWorking, AStoppedTransferLeavesTheRestAsItIs) {
    status.stopAt = "Transferring 2 of 2";
    EXPECT_EQ(out({notes, deck}), "Y-");
    EXPECT_EQ(status.text, "1 not transferred");
    EXPECT_EQ(host(notes).ONLINE, "REMOTE");
    EXPECT_NE(host(deck).ONLINE, "REMOTE");
}

TEST_F(RemoteWorking, ADocumentWhoseFileDoesNotArriveIsNotTransferredAndTheOthersAre) {
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}, false), "Y");
    writeLater(host(notes).DWGFILE, "new");
    files::write(host(notes).FILEDESC + ".XCM", "markup");
    files::createFolder(laptop.bridge + "\\BR-300_01_A.XCM");  // where it would go
    EXPECT_EQ(out({notes, deck}), "-Y") << told().toStdString();
    EXPECT_EQ(host(notes).ONLINE, "ONLINE");
}

TEST_F(RemoteWorking, ALaptopWithoutRoomOpensOneBoxForAllDocuments) {
    const QList<DocKey> documents{notes,
                                  deck,
                                  archived,
                                  {deck.DWGNO, "02", "MAIN"},
                                  {"BR-200-A", "01", "MAIN"},
                                  {"BR-200-B", "01", "MAIN"}};
    for (const DocKey& document : documents)
        files::write(findDocument(document.DWGNO, document.SHEETNO, document.DBSOURCE)->DWGFILE,
                     QByteArray(roomOnDisk + 1, 'x'));
    withFullDisk([&] { EXPECT_EQ(out(documents), "------"); });
    EXPECT_EQ(person.messages.size(), 1) << told().toStdString();
}

TEST_F(RemoteWorking, WhatABoxHasNoRoomForCanBeReadInAFile) {
    Portable portable(LoadDataset(portableName), status);
    remote::Run run(portable, status);
    for (int number = 1; number <= 21; ++number) run.note("It is at " + QString::number(number));
    run.end("Complete", "Noted");
    const QString file = told().section("and 1 more. All of them are in ", 1);
    EXPECT_EQ(files::readLines(file).value(20), "It is at 21") << told().toStdString();
}

TEST(RemoteNumbers, ADocumentThatGotAnotherWhileItWasOutComesBackToThat) {
    for (const bool leftADraftThere : {false, true}) {
        SCOPED_TRACE(leftADraftThere);
        Office office;
        if (leftADraftThere) {
            files::createFolder(office.laptop.bridge);
            writeLater(office.laptop.bridge + '\\' + GetFileNameOfPath(host(deck).DWGFILE), "draft",
                       -48 * hour);
        }
        ASSERT_EQ(office.out({deck}), "Y");
        const DocRecord copy = office.laptop.read(deck.DWGNO).value();
        EXPECT_EQ(copy.DRGNO.endsWith("_2"), leftADraftThere);
        writeLater(copy.FILEDESC + ".XCM", "cloud");
        changeOnHost(deck, "[DWGNO] = 'BR-100-C1', [REVDESCRIPTION] = 'C1'");
        ASSERT_EQ(office.back({deck}), "Y");
        const DocRecord approved = host({"BR-100-C1", "01", "MAIN"});
        EXPECT_EQ(approved.ONLINE + files::read(approved.FILEDESC + ".XCM"), "ONLINEcloud")
            << office.told().toStdString();
        EXPECT_FALSE(findDocument(deck.DWGNO, "01", "MAIN"));
    }
}

TEST_P(RemoteWorkingOnBoth, DocumentsTravelOutAndBackWithWhatWasMadeInTheirFolder) {
    std::optional<MovedToServer> server;
    if (QLatin1String(GetParam()) == u"Server") server.emplace(data);
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    EXPECT_TRUE(Addtofold(notes, deck));
    laptop.execute("INSERT INTO [FOLDERTBL] ([FDWGNO],[FSHEETNO],[CDWGNO],[CSHEETNO]) VALUES (?,?,?,?)",
                   {notes.DWGNO, "01", notes.DWGNO, "01"});  // of an earlier journey
    person.answers = {ask::Answer::Yes};
    ASSERT_EQ(out({notes, deck, hall, scan, archived}), "YYYYY") << told().toStdString();
    EXPECT_EQ(
        told(),
        "The project SCHOOL doesn't exist on the portable data set\r\nCreate a project with this name ?");
    EXPECT_EQ(status.text, "Transfer Complete");
    EXPECT_EQ(laptop.read(hall.DWGNO)->FILEDESC, "P:\\Laptop\\Central\\Projects\\SCHOOL\\SC-100_01_A");
    EXPECT_EQ(laptop.read(scan.DWGNO, "SCAN")->LOCATION, "REMOTE<" + session);
    EXPECT_TRUE(host(deck).LOCATIONNOTE.endsWith(" TO>" + fnComputerName() + " SID>" + session));
    EXPECT_EQ(sessions(), QStringList(3, session));
    EXPECT_EQ(Databases(laptop.set)
                  .connection("MAIN")
                  .value("SELECT [FPROJECT] FROM [FOLDERTBL] WHERE [FDWGNO] = ? AND [CDWGNO] = ?",
                         {notes.DWGNO, notes.DWGNO}),
              "BRIDGE")
        << "or what is made there could be put into no folder";

    workAway();
    laptop.execute("UPDATE [NEWMAIN] SET [TITLE] = 'Changed'");
    writeLater(laptop.read(deck.DWGNO)->FILEDESC + ".XCM", "cloud");
    person.messages.clear();
    ASSERT_EQ(back({notes, hall, scan, archived}), "YYYY") << told().toStdString();
    EXPECT_EQ(person.messages.size(), 1) << "the remarks are our own people's";
    expectWorkOnHost();
    EXPECT_TRUE(told().startsWith(
        "During the import the following were noted\r\n1 Documents added in inbound Transmittal-"))
        << told().toStdString();
    EXPECT_EQ(host(notes).TITLE, "Notes of a meeting");
    EXPECT_EQ(files::read(host(deck).FILEDESC + ".XCM"), "cloud") << "markups come with the folder";
    EXPECT_FALSE(laptop.read(notes.DWGNO));
    EXPECT_EQ(files::set(laptop.bridge + "\\BR-300_01_A"), QStringList())
        << "who gets the laptop next isn't to see it";

    EXPECT_EQ(back({deck}, false), "Y");
    EXPECT_EQ(sessions(), QStringList());
    session = "AGAIN";
    EXPECT_EQ(out({deck, notes}), "YY");
    EXPECT_EQ(laptop.read(deck.DWGNO)->LOCATION, "REMOTE<AGAIN");
    EXPECT_EQ(laptop.read(notes.DWGNO)->DRGNO, "BR-300_01_A") << "its own files of last time are taken up";
}
ON_FILES_AND_SERVER(RemoteWorkingOnBoth);

TEST_F(RemoteWorking, ACopyStaysWhereTheOfficeHasGoneBackToAnEarlierBackup) {
    for (const bool hasGoneBack : {true, false}) {
        ASSERT_EQ(out({notes}), "Y");
        const QString copy = laptop.read(notes.DWGNO)->DWGFILE;
        writeLater(host(notes).DWGFILE, hasGoneBack ? "last week's" : "edited",
                   (hasGoneBack ? -200 : 1) * hour);
        EXPECT_EQ(back({notes}), "Y");
        EXPECT_EQ(files::exists(copy), hasGoneBack) << told().toStdString();
        session = "AGAIN";
    }
}

TEST_F(RemoteWorking, BothMayKeepAProjectInOneFolder) {
    DocRecord ours = host(notes);
    const QString base = laptop.bridge + '\\' + ours.DRGNO;
    files::createFolder(laptop.bridge);
    files::move(ours.DWGFILE, base + ours.EXT);
    changeOnHost(notes, "[FILEDESC] = '" + base + '\'');
    ASSERT_EQ(out({notes}), "Y") << told().toStdString();
    const DocRecord copy = laptop.read(notes.DWGNO).value();
    EXPECT_NE(copy.FILEDESC, base) << "whoever edits or deletes it there would do so here";
    laptop.execute("UPDATE [NEWMAIN] SET [FILEDESC] = ?", {base});  // as an earlier version did
    EXPECT_EQ(back({notes}), "Y") << told().toStdString();
    EXPECT_TRUE(files::exists(host(notes).DWGFILE));
}

TEST_F(RemoteWorking, ThePortableDataSetMayBeOnAServerAndSoMayItsHost) {
    const ServerDatabase branch;
    DataSet set = DataSet::in("P:\\Branch", portableName = "Branch");
    set.server = branch.source();
    Databases there(set);
    for (const char* alias : {"CRVDB", "SCANDB", "ARCHDB"}) there.createTables(alias);
    offerDataSet(data.databases, set);
    const MovedToServer server(data);

    person.answers = {ask::Answer::Yes};
    ASSERT_EQ(out({notes, scan, archived}), "YYY") << told().toStdString();
    EXPECT_EQ(sessions(), QStringList(3, session));
    writeLater(Portable(LoadDataset(portableName), status).read(notes).value().DWGFILE, "edited");
    ASSERT_EQ(back({notes, scan, archived}), "YYY") << told().toStdString();
    EXPECT_EQ(files::read(host(notes).DWGFILE), "edited");
    EXPECT_EQ(sessions(), QStringList());
}

TEST_F(RemoteWorking, FoldersThatAreAwayMakeNoLaterCopyOutSlow) {
    const MovedToServer server(data);
    constexpr int folders = 20;
    QList<DocKey> forms;
    for (int number = 1; number <= folders; ++number) {
        DocRecord form = host(notes);
        form.DWGNO = QString("FORM-%1-A").arg(number);
        setFileBase(form, form.FILEDESC + QString::number(number));
        files::write(form.DWGFILE, "form");
        ASSERT_TRUE(fnSaveDoc(form, SaveMode::New));
        forms.append(GetDocKey(form));
        (void)Createfold(form.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_TRUE(Addtofold(forms.last(), deck));
    }
    ASSERT_EQ(out(forms), QString(folders, 'Y')) << told().toStdString();
    const TripsMade trips;
    ASSERT_EQ(out({deck}), "Y") << told().toStdString();
    EXPECT_LE(trips.of(trips::Kind::Statement).filter("FOLDERTBL").size(), 5) << trips;
    Databases there(laptop.set);
    for (const DocKey& form : forms)
        EXPECT_EQ(ReturnRWFolderSubEntries(form, there.connection("MAIN")), QList<DocKey>{deck});
}

TEST(RemoteRefusals, WhatCannotGoOutIsMarkedOnNeitherSide) {
    const Obstacle obstacles[] = {
        {"security clearence", [](Office&) { glb_blnSecEditDoc = false; }},
        {"rights to view", [](Office&) { restrictBridge({.Exist = true}); }},
        {"is in use", [](Office&) { changeOnHost(notes, "[USE] = 'MANAGER'"); }},
        {"is not online", [](Office&) { changeOnHost(notes, "[ONLINE] = 'OFFLINE'"); }},
        {"has no file", [](Office&) { files::remove(host(notes).DWGFILE); }},
        {"came from that data set",
         [](Office& o) {
             changeOnHost(hall, "[ONLINE] = 'REMOTE', [LOCATION] = 'REMOTE<PC1-010124-1200'");
             o.laptop.execute("INSERT INTO [REMOTEFILES] ([SESSION]) VALUES ('PC1-010124-1200')");
         }},
        {"came from that data set",  // copies that stayed after their return
         [](Office& o) {
             changeOnHost(hall, "[LOCATIONNOTE] = 'Brought back SID>PC1-010124-1200'");
             o.laptop.execute("INSERT INTO [REMOTEFILES] ([SESSION]) VALUES ('RETURNED PC1-010124-1200')");
         }},
        {"is itself a copy",  // who is still logged on to the laptop's data set gives that the office's
         [](Office&) { changeOnHost(notes, "[ONLINE] = 'REMOTE', [LOCATION] = 'REMOTE<PC1-010124-1200'"); }},
        {"did not arrive",
         [](Office&) {
             files::move(host(notes).DWGFILE, host(notes).FILEDESC + ".V_I");  // which stays with a delivery
             changeOnHost(notes, "[EXT] = '.V_I'");
         }},
        {"Create a project", [](Office&) { changeOnHost(notes, "[PROJECT] = 'SCHOOL'"); }},
        {"isn't its own",
         [](Office& o) {
             o.laptop.execute("UPDATE [PROJECTBL] SET [PATH] = ?", {glb_strCentralPath + "\\Projects"});
         }},
        {"isn't its own",
         [](Office& o) {
             files::createFolder("C:\\Private");
             o.laptop.execute("UPDATE [PROJECTBL] SET [PATH] = 'C:\\Private'");
         }},
        {"Failed to Connect", [](Office& o) { o.portableName = "Test"; }}};
    for (const auto& [told, arrange] : obstacles) {
        SCOPED_TRACE(told);
        Office office;
        arrange(office);
        const DocRecord before = host(notes);
        EXPECT_EQ(office.out({notes}), "-");
        EXPECT_TRUE((office.told() + office.status.text).contains(told)) << office.told().toStdString();
        EXPECT_TRUE(host(notes) == before);
        EXPECT_FALSE(office.laptop.read(notes.DWGNO));
    }
}

TEST(RemoteRefusals, WhatCannotComeBackStaysInItsSession) {
    const Obstacle obstacles[] = {
        {"rights to change", [](Office&) { restrictBridge({.Exist = true, .View = true}); }},
        {"is in use (MANAGER)", [](Office&) { changeOnHost(notes, "[USE] = 'MANAGER'"); }},
        {"on the portable data set",
         [](Office& o) { o.laptop.execute("UPDATE [NEWMAIN] SET [USE] = 'ENGINEER'"); }},
        {"has an earlier date",
         [](Office& o) { writeLater(o.laptop.read(notes.DWGNO)->DWGFILE, "restored", -48 * hour); }},
        {"its newer file stays", [](Office&) { changeOnHost(notes, "[ISSUE] = 'IN-WORKFLOW'"); }},
        {"has no file", [](Office& o) { files::remove(o.laptop.read(notes.DWGNO)->DWGFILE); }},
        {"isn't whole there", [](Office& o) { writeLater(o.laptop.read(notes.DWGNO)->DWGFILE, {}); }},
        {"isn't whole there",
         [](Office& o) { writeLater(o.laptop.read(notes.DWGNO)->DWGFILE, "PK\3\4 half a text"); }},
        {"isn't its own",
         [](Office& o) { o.laptop.execute("UPDATE [NEWMAIN] SET [FILEDESC] = ?", {host(deck).FILEDESC}); }},
        {"isn't its own",
         [](Office& o) {
             writeLater("C:\\Private.PDF", "salaries");
             o.laptop.execute("UPDATE [NEWMAIN] SET [FILEDESC] = 'C:\\Private', [EXT] = '.PDF'");
         }},
        {"isn't its own", [](Office& o) {
             writeLater("P:\\Private.PDF", "salaries");
             QFile::link(files::native("P:\\Private.PDF"),
                         files::native(o.laptop.read(notes.DWGNO)->FILEDESC + ".001"));
         }}};
    for (const auto& [told, arrange] : obstacles) {
        SCOPED_TRACE(told);
        Office office;
        ASSERT_EQ(office.out({notes}), "Y");
        writeLater(office.laptop.read(notes.DWGNO)->DWGFILE, "edited");
        arrange(office);
        EXPECT_EQ(office.back({notes}), "-");
        EXPECT_TRUE(office.told().contains(told)) << office.told().toStdString();
        EXPECT_EQ(office.status.text, "1 not transferred");
        EXPECT_EQ(files::read(host(notes).DWGFILE), "Notes of a meeting");
        EXPECT_EQ(host(notes).ONLINE, "REMOTE");
        EXPECT_EQ(office.sessions(), QStringList{office.session});
    }
}

TEST_F(RemoteWorking, WhoeverMayOnlyLookAtADocumentBringsBackHisMarkupsAndLocksNothing) {
    restrictBridge({.Exist = true, .View = true});
    glb_strRedlineExt = "XCM";
    glb_blnSecViewMarkup = glb_blnSecCreateMarkup = true;
    const DocRecord before = host(notes);
    ASSERT_EQ(out({notes}), "Y") << told().toStdString();
    EXPECT_TRUE(host(notes) == before) << "colleagues can go on with it";
    EXPECT_TRUE(told().endsWith("\r\nREADER can open there what is closed to him here: BR-300-A Sht. 01"))
        << told().toStdString();
    const DocRecord copy = laptop.read(notes.DWGNO).value();
    writeLater(copy.FILEDESC + ".XCM", "cloud");
    clsRxViewSettings(copy.DWGFILE).Save();
    files::move(before.DWGFILE, before.FILEDESC + ".PDF");  // its file was replaced meanwhile
    changeOnHost(notes, "[EXT] = '.PDF'");
    const DocRecord now = host(notes);
    ASSERT_EQ(back({notes}), "Y") << told().toStdString();
    EXPECT_EQ(files::read(before.FILEDESC + ".XCM"), "cloud");
    EXPECT_FALSE(files::exists(before.DWGFILE));
    EXPECT_TRUE(host(notes) == now);
}

TEST(RemoteLooks, ADocumentThatWasOnlyLookedAtComesBackWithoutAWord) {
    const auto turn = [](const DocRecord& document, int rotation) {
        clsRxViewSettings settings(document.DWGFILE);
        settings.Read();
        settings.values.Rotation = rotation;
        settings.Save();
    };
    for (const char* status : {"ISSUED", "IN-WORKFLOW", "60%-COMPLETE"}) {
        SCOPED_TRACE(status);
        Office office;
        changeOnHost(notes, "[ISSUE] = '" + QString(status) + "'");
        turn(host(notes), 90);
        ASSERT_EQ(office.out({notes}), "Y");
        const DocRecord copy = office.laptop.read(notes.DWGNO).value();
        turn(copy, 180);
        turn(host(notes), 270);
        ASSERT_EQ(office.back({notes}, false), "Y") << office.told().toStdString();
        turn(copy, 90);
        office.session = newSessionName();
        ASSERT_EQ(office.out({deck}), "Y");
        ASSERT_EQ(office.back({deck}), "Y");
        office.session = newSessionName();
        ASSERT_EQ(office.out({notes}), "Y");
        EXPECT_EQ(office.told(), "");
        EXPECT_TRUE(stagedFiles({}).isEmpty());
    }
}

TEST_F(RemoteWorking, NothingIsStoredInPlaceOfAProjectFolderThatIsAway) {
    ASSERT_EQ(out({notes}), "Y");
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "edited");
    const QString folder = files::native(SplitPath(host(notes).FILEDESC).folder.chopped(1));
    ASSERT_TRUE(QDir().rename(folder, folder + " old"));
    EXPECT_EQ(back({notes}), "-");
    EXPECT_TRUE(told().contains("Documents lie there")) << told().toStdString();
    EXPECT_FALSE(QFileInfo::exists(folder));
    ASSERT_TRUE(QDir().rename(folder + " old", folder));
    EXPECT_EQ(back({notes}), "Y");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "edited");
}

TEST_F(RemoteWorking, OnlyItsOwnerBringsBackAChangedDocument) {
    ASSERT_EQ(out({notes}), "Y");
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "edited");
    changeOnHost(notes, "[CHECKED] = 'EVA'");
    EXPECT_EQ(back({notes}), "-");
    EXPECT_TRUE(told().contains("is checked out to EVA")) << told().toStdString();
    changeOnHost(notes, "[CHECKED] = 'No'");
    EXPECT_EQ(back({notes}), "Y");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "edited");
}

TEST_F(RemoteWorking, ALaptopMayKeepItsProjectsElsewhere) {
    files::createFolder("C:\\Jobs");
    laptop.execute("UPDATE [PROJECTBL] SET [PATH] = 'C:\\Jobs'");
    person.answers = {ask::Answer::Yes, ask::Answer::Yes};
    ASSERT_EQ(out({notes, deck}), "YY") << told().toStdString();
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "edited");
    EXPECT_EQ(back({notes, deck}), "YY") << told().toStdString();
    EXPECT_EQ(files::read(host(notes).DWGFILE), "edited");
    EXPECT_TRUE(person.answers.isEmpty()) << "asks once on each way";
}

TEST_F(RemoteWorking, NobodyElsesFileIsLost) {
    const QString stranger = laptop.bridge + "\\BR-300_01_A.TXT";
    files::createFolder(laptop.bridge);
    writeLater(stranger, "stranger");
    ASSERT_EQ(out({notes}), "Y");
    EXPECT_EQ(files::read(stranger), "stranger");
    EXPECT_EQ(files::read(laptop.read(notes.DWGNO)->DWGFILE), "Notes of a meeting");
}

TEST(RemoteRivals, TheLaterFileWinsAndTheOtherIsKept) {
    const struct {
        int office, site;    ///< seconds from now
        bool isKept = true;  ///< what went out; older sessions can only tell by the minute of their name
    } cases[] = {{5, 10}, {10, 5}, {hour, 2 * hour, false}, {2 * hour, hour, false}};
    for (const auto& [officeTime, siteTime, isKept] : cases) {
        SCOPED_TRACE(testing::Message() << officeTime << ' ' << siteTime);
        Office office;
        ASSERT_EQ(office.out({notes}), "Y");
        if (!isKept) BorrowedTable("REMOTEFILES")->execute("DROP TABLE [REMOTEFILES]");
        writeLater(host(notes).DWGFILE, "in the office", officeTime);
        writeLater(office.laptop.read(notes.DWGNO)->DWGFILE, "on site", siteTime);
        writeLater(office.laptop.read(notes.DWGNO)->FILEDESC + ".PDF", "as on site", siteTime);
        ASSERT_EQ(office.back({notes}), "Y");
        const bool siteWins = siteTime > officeTime;
        EXPECT_EQ(files::read(host(notes).DWGFILE), siteWins ? "on site" : "in the office");
        EXPECT_EQ(files::exists(host(notes).FILEDESC + ".PDF"), siteWins) << "it shows the other state";
        const QString kept = office.told().section("the earlier file is at ", 1, 1).section("\r\n", 0, 0);
        EXPECT_TRUE(kept.contains("\\Recycle\\"));
        EXPECT_EQ(files::read(kept), siteWins ? "in the office" : "on site");
    }
}

TEST_F(RemoteWorking, ACopyThatComesBackUnchangedLeavesWhatTheHostHas) {
    ASSERT_EQ(out({notes}), "Y");
    writeLater(host(notes).DWGFILE, "restored", -48 * hour);
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "restored");
    EXPECT_EQ(told(), "");
}

TEST_F(RemoteWorking, TwoWhoTookTheSameDocumentAlongLoseNothing) {
    const PortableDataSet tablet(data, "Tablet", 'Q');
    ASSERT_EQ(out({notes}), "Y");
    portableName = "Tablet";
    const QString first = std::exchange(session, "PC2-010124-1200");
    ASSERT_EQ(out({notes}), "Y");
    EXPECT_TRUE(told().contains("BR-300-A Sht. 01 is out already (" + first)) << told().toStdString();
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "first", 5);
    writeLater(tablet.read(notes.DWGNO)->DWGFILE, "second", 10);

    const QString second = std::exchange(session, first);
    portableName = "Laptop";
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "first");
    EXPECT_EQ(host(notes).ONLINE, "REMOTE") << "the tablet still has it";
    session = second;
    portableName = "Tablet";
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_EQ(files::read(host(notes).DWGFILE), "second");
    EXPECT_EQ(files::read(told().section("the earlier file is at ", 1)), "first");
    EXPECT_EQ(host(notes).ONLINE, "ONLINE");
    EXPECT_FALSE(BorrowedTable("REMOTEFILES")->value("SELECT [DWGNO] FROM [REMOTEFILES]").isValid());
}

TEST_F(RemoteWorking, CopyingOutAgainKeepsWorkThatHasNotComeBack) {
    ASSERT_EQ(out({notes}), "Y");
    const QString away = laptop.read(notes.DWGNO)->DWGFILE;
    writeLater(host(notes).DWGFILE, "corrected", -48 * hour);
    EXPECT_EQ(out({notes}), "Y");
    EXPECT_EQ(files::read(away), "corrected");

    writeLater(away, "on site", 5);
    writeLater(host(notes).DWGFILE, "in the office", 10);
    EXPECT_EQ(out({notes}), "-");
    EXPECT_TRUE(told().contains("changed on both sides")) << told().toStdString();
    EXPECT_EQ(files::read(away), "on site");
}

TEST_F(RemoteWorking, ThePlotOfAnotherStateIsNotPutBesideADrawing) {
    ASSERT_EQ(out({notes}), "Y");
    const DocRecord away = laptop.read(notes.DWGNO).value();
    writeLater(away.DWGFILE, "on site");
    files::write(host(notes).FILEDESC + ".PDF", "as in the office");
    ASSERT_EQ(out({notes}), "Y");
    EXPECT_FALSE(files::exists(away.FILEDESC + ".PDF"));

    changeOnHost(notes, "[ISSUE] = 'ISSUED'");
    files::remove(host(notes).FILEDESC + ".PDF");
    for (const char* type : {".PDF", ".PDF~", ".PLO"}) writeLater(away.FILEDESC + type, "as on site");
    (void)back({notes});
    for (const char* type : {".PDF", ".PDF~", ".PLO"})
        EXPECT_FALSE(files::exists(host(notes).FILEDESC + type));
}

TEST_F(RemoteWorking, WorkOnACopyThatStayedAfterItsReturnIsKept) {
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}, false), "Y");
    const QString away = laptop.read(notes.DWGNO)->DWGFILE;
    writeLater(away, "afterwards", 5);
    writeLater(host(notes).DWGFILE, "in the office", 10);
    session = "PC2-010124-1200";
    ASSERT_EQ(out({notes}), "Y");
    EXPECT_EQ(files::read(away), "in the office");
    EXPECT_EQ(files::read(told().section("the portable data set's file is at ", 1)), "afterwards");
}

TEST_F(RemoteWorking, WorkFromOneLaptopReachesTheCopyThatStayedOnAnother) {
    // The data sets of two laptops may have the same name; a workstation knows one of them.
    const PortableDataSet tablet(data, "Tablet", 'Q');
    const QString first = session, second = newSessionName();
    const auto use = [&](const QString& dataSet, const QString& its) {
        portableName = dataSet;
        session = its;
    };
    EXPECT_NE(first, second) << "both begin in one minute";
    ASSERT_EQ(out({notes}), "Y");
    use("Tablet", second);
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}, false), "Y");
    use("Laptop", first);
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "edited on site", 5);
    ASSERT_EQ(back({notes}, false), "Y");

    use("Tablet", newSessionName());
    ASSERT_EQ(out({notes}), "Y") << told().toStdString();
    const QString away = tablet.read(notes.DWGNO)->DWGFILE;
    EXPECT_EQ(files::read(away), "edited on site");
    writeLater(away, "edited on site, and again", 10);
    ASSERT_EQ(back({notes}), "Y") << told().toStdString();
    EXPECT_EQ(files::read(host(notes).DWGFILE), "edited on site, and again");
}

TEST_F(RemoteWorking, ARevisionReleasedOnTheHostMeanwhileIsNotOut) {
    LoadUserProfile(glb_strUserName = "MANAGER");
    glb_ServerSettings.RealNames = true;
    ASSERT_EQ(out({deck}), "Y");
    ASSERT_TRUE(Releasedb(
        {.document = host(deck), .number = "BR-100-C", .legend = "C", .revision = 3, .reason = "wider"}))
        << told().toStdString();
    const DocRecord next = host({"BR-100-C", "01", "MAIN"});
    EXPECT_EQ(next.ONLINE + next.LOCATION + next.LOCATIONNOTE, "ONLINEONLINEn/a");
    EXPECT_EQ(madeFrom(laptop.read(deck.DWGNO).value(), MadeAs::Revision).LOCATION, "REMOTE<" + session)
        << "what is made from the portable copy comes back with it";
    files::write(laptop.read(deck.DWGNO)->FILEDESC + ".XCM", "A column stands in the door");
    EXPECT_EQ(back({deck}), "Y");
    EXPECT_EQ(host(deck).ONLINE, "ONLINE");
    EXPECT_TRUE(files::exists(host(deck).FILEDESC + ".XCM"));
    EXPECT_TRUE(told().contains("whose next revision doesn't have them")) << told().toStdString();
}

TEST_F(RemoteWorking, SessionsAreNamedByTheClockAndPasswordsAreNotShown) {
    clocks::hold(QDateTime({2024, 12, 31}, {23, 59}));
    EXPECT_EQ(newSessionName(), fnComputerName() + "-311224-2359");
    EXPECT_EQ(newSessionName(), fnComputerName() + "-010125-0000");
    clocks::hold({});
    EXPECT_EQ(withoutPassword("DSN=a;Pwd={x;}}y};UID=u;Database Password = z"),
              "DSN=a;Pwd=********;UID=u;Database Password = ********");
}

}  // namespace
