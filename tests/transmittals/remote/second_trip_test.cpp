#include "startup/operations.h"
#include "transmittals/remote/travelling_office.h"

using namespace travelling;

namespace {

/// The notes come back with a sketch that was made in their folder, and then travel again.
struct SecondTrip : Office {
    SecondTrip() {
        clocks::hold(clocks::now().addSecs(60));  // so the second session begins in the minute of the sketch
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        EXPECT_EQ(out({notes}), "Y");
        workAway();
        EXPECT_EQ(back({notes}), "Y");
        EXPECT_EQ(files::read(host(sketch).DWGFILE), "sketch");
        startAgain({notes});
    }
    ~SecondTrip() { clocks::hold({}); }
    void startAgain(const QList<DocKey>& documents) {
        session = newSessionName();
        EXPECT_EQ(out(documents), QString(documents.size(), 'Y')) << told().toStdString();
        person.messages.clear();
    }
};

TEST(RemoteSecondTrip, WhatWasMadeOnTheFirstIsNotRegisteredAgain) {
    for (const char* meanwhile : {"deleted", "approved"}) {
        SCOPED_TRACE(meanwhile);
        SecondTrip office;
        if (DocRecord gone = host(sketch); QLatin1String(meanwhile) == u"deleted")
            ASSERT_TRUE(fnSaveDoc(gone, SaveMode::Delete));
        else
            changeOnHost(sketch, "[DWGNO] = 'SITE-1-1', [REVDESCRIPTION] = '1', [ISSUE] = 'ISSUED'");
        EXPECT_EQ(office.back({notes}), "Y");
        EXPECT_EQ(office.told(), "");
        EXPECT_FALSE(findDocument(sketch.DWGNO, sketch.SHEETNO, "MAIN"));
        EXPECT_TRUE(stagedFiles({}).isEmpty());
    }
}

TEST(RemoteSecondTrip, WorkOnWhatHadComeBackIsNamedAndComesOnceItIsCopiedOutAgain) {
    for (const char* state : {"60%-COMPLETE", "RELEASED_FOR_CHANGE"}) {
        SCOPED_TRACE(state);
        SecondTrip office;
        // It has got another mark here.
        office.laptop.execute("UPDATE [NEWMAIN] SET [UI] = 77, [ISSUE] = ? WHERE [DWGNO] = ?",
                              {state, sketch.DWGNO});
        writeLater(office.laptop.read(sketch.DWGNO)->DWGFILE, "sketch, second week", 2 * hour);
        ASSERT_EQ(office.back({notes}, false), "Y");
        EXPECT_TRUE(office.told().endsWith("out again first: SITE-1-A Sht. 01"))
            << office.told().toStdString();
        office.startAgain({sketch});
        ASSERT_EQ(office.back({sketch}), "Y");
        EXPECT_EQ(files::read(host(sketch).DWGFILE), "sketch, second week");
        EXPECT_EQ(office.told(), "");
    }
}

TEST(RemoteSecondTrip, WhatIsRegisteredAgainIsNoCopyHere) {
    SecondTrip office;
    DocRecord gone = host(sketch);
    ASSERT_TRUE(fnSaveDoc(gone, SaveMode::Delete));
    writeLater(office.laptop.read(sketch.DWGNO)->DWGFILE, "sketch, second week", 2 * hour);
    ASSERT_EQ(office.back({notes}), "Y") << office.told().toStdString();
    glb_blnSecIssue = true;
    EXPECT_EQ(objectionTo(Operation::AskToPublish, host(sketch)), "");
    DocRecord registeredBefore = host(sketch);  // by an earlier version
    registeredBefore.LOCATIONNOTE = office.laptop.read(sketch.DWGNO)->LOCATIONNOTE;
    EXPECT_TRUE(registeredBefore.LOCATIONNOTE.startsWith(broughtBack));
    EXPECT_EQ(objectionTo(Operation::AskToPublish, registeredBefore), "");
}

TEST(RemoteSecondTrip, AnotherOfficesFolderOfThatNumberBringsNothingOfTheFirstOnes) {
    Office office;
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    ASSERT_EQ(office.out({notes}), "Y");
    office.workAway();
    ASSERT_EQ(office.back({notes}), "Y");
    ASSERT_TRUE(findDocument(sketch.DWGNO, "01", "MAIN"));

    // As the other office, which knows nothing of that.
    BorrowedTable("REMOTEFILES")->execute("DELETE FROM [REMOTEFILES]");
    BorrowedTable("FOLDERTBL")->execute("DELETE FROM [FOLDERTBL] WHERE [CDWGNO] = ?", {sketch.DWGNO});
    DocRecord gone = host(sketch);
    ASSERT_TRUE(fnSaveDoc(gone, SaveMode::Delete));
    changeOnHost(notes, "[TITLE] = 'Theirs', [DATE] = '2024-05-06 07:08:09'");
    office.session = newSessionName();
    ASSERT_EQ(office.out({notes}), "Y") << office.told().toStdString();
    ASSERT_EQ(office.back({notes}), "Y") << office.told().toStdString();
    EXPECT_FALSE(findDocument(sketch.DWGNO, "01", "MAIN")) << office.told().toStdString();
    EXPECT_TRUE(stagedFiles({}).isEmpty()) << office.told().toStdString();
}

TEST(RemoteSecondTrip, AFolderThatIsStillAwayBringsNothingThatHasGotTheNumberOfWhatHasComeHome) {
    for (const DocKey& home : {deck, scan}) {
        SCOPED_TRACE(home.DWGNO.toStdString());
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_TRUE(Addtofold(notes, home));
        ASSERT_EQ(office.out({notes, home}), "YY") << office.told().toStdString();
        ASSERT_EQ(office.back({home}), "Y") << office.told().toStdString();

        DocRecord own = office.laptop.read(notes.DWGNO).value();
        own.DWGNO = home.DWGNO;
        own.DBSOURCE = home.DBSOURCE;
        own.TITLE = "Diary";
        own.DATE = clocks::now();
        own.ONLINE = own.LOCATION = "ONLINE";
        setFileBase(own, office.laptop.bridge + "\\Diary");
        files::write(own.DWGFILE, "private");
        Databases there(office.laptop.set);
        ASSERT_TRUE(fnRW_WriteToMain(own, SaveMode::New, there.connection(home.DBSOURCE)));
        ASSERT_EQ(office.back({notes}), "Y") << office.told().toStdString();
        EXPECT_TRUE(stagedFiles({}).isEmpty()) << office.told().toStdString();
        EXPECT_NE(host(home).TITLE, "Diary");
    }
}

TEST(RemoteSecondTrip, AnotherOfficesDrawingOfThatNumberHasNoHistoryOfTheFirstOnes) {
    Office office;
    glb_blnSecRelease = true;
    ASSERT_EQ(office.out({deck}), "Y");
    reviseAway(office.laptop, deck.DWGNO, "BR-100-C", "READY_FOR_REISSUE");
    const DocKey next{"BR-100-C", "01", "MAIN"};
    ASSERT_EQ(office.back({deck, next}), "YY") << office.told().toStdString();
    EXPECT_EQ(historyOf(next).last().reason, "WIDER");
    Databases there(office.laptop.set);
    EXPECT_TRUE(historyOf(BorrowedTable("HISTORY", there.connection("MAIN")), next).isEmpty());
}

TEST_F(RemoteWorking, WhatFollowsItsFolderLiesInItThereToo) {
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    ASSERT_TRUE(Addtofold(notes, deck));
    ASSERT_TRUE(Addtofold(notes, hall));
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(out({deck}), "Y") << told().toStdString();
    Databases there(laptop.set);
    EXPECT_EQ(ReturnRWFolderSubEntries(notes, there.connection("MAIN")), QList<DocKey>{deck});
}

TEST_F(RemoteWorking, WorkOnACopyWaitsWhereTheOfficeHasAnotherTypeInItsPlace) {
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}, false), "Y");
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "edited there");
    const QString kept = host(notes).DWGFILE;
    files::write(host(notes).FILEDESC + ".PDF", "received");
    changeOnHost(notes, "[EXT] = '.PDF'");
    session = newSessionName();
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_EQ(files::read(kept), "Notes of a meeting") << "it would lie hidden behind the .PDF";
    EXPECT_TRUE(told().contains("waits for your decision")) << told().toStdString();
}

TEST_F(RemoteWorking, WhatTheOfficeHasErasedMeanwhileStaysErased) {
    const QString erased = host(notes).FILEDESC + ".002";
    for (const char* when : {"once", "before it was copied out again"}) {
        SCOPED_TRACE(when);
        files::write(erased, "a colleague's markup");
        ASSERT_EQ(out({notes}), "Y");
        files::remove(erased);
        if (QLatin1String(when) != u"once") {
            session = newSessionName();
            ASSERT_EQ(out({notes}), "Y");
        }
        ASSERT_EQ(back({notes}, false), "Y");
        EXPECT_FALSE(files::exists(erased));
    }
    files::write(erased, "a colleague's markup");
    session = newSessionName();
    ASSERT_EQ(out({notes}), "Y");
    for (const QString& file : {erased, host(notes).DWGFILE}) files::remove(file);
    ASSERT_EQ(back({notes}, false), "Y");
    EXPECT_TRUE(files::exists(erased) && files::exists(host(notes).DWGFILE)) << "it went with its drawing";
}

TEST_F(RemoteWorking, MarkupsThatTheirOwnerHasErasedAwayAreErasedHere) {
    glb_strRedlineExt = "XCM";
    glb_blnSecViewMarkup = glb_blnSecCreateMarkup = true;
    const QString own = host(notes).FILEDESC + ".XCM", others = host(notes).FILEDESC + ".002";
    for (const QString& file : {own, others}) files::write(file, "cloud");
    ASSERT_EQ(out({notes}), "Y");
    for (const char* extension : {".XCM", ".002"})
        files::remove(laptop.read(notes.DWGNO)->FILEDESC + extension);
    session = newSessionName();
    ASSERT_EQ(out({notes}), "Y");
    EXPECT_FALSE(files::exists(laptop.read(notes.DWGNO)->FILEDESC + ".XCM"));
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_FALSE(files::exists(own));
    EXPECT_TRUE(files::exists(others));
}

TEST_F(RemoteWorking, MarkupsOfAFolderThatSomebodyHasTidiedAwayThereAreNotErased) {
    glb_strRedlineExt = "XCM";
    glb_blnSecViewMarkup = glb_blnSecCreateMarkup = true;
    const QString own = host(notes).FILEDESC + ".XCM";
    files::write(own, "cloud");
    ASSERT_EQ(out({notes}), "Y");
    for (const char* extension : {".TXT", ".XCM"})
        files::remove(laptop.read(notes.DWGNO)->FILEDESC + extension);
    session = newSessionName();
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_TRUE(files::exists(own));
}

/// It may have come back, and stayed there as well.
void takeDraft(Office& office, bool isBack) {
    changeOnHost(notes, "[ISSUE] = 'RELEASED_FOR_CHANGE'");
    EXPECT_EQ(office.out({notes}), "Y");
    if (isBack) {
        EXPECT_EQ(office.back({notes}, false), "Y");
    }
}

TEST(RemoteSecondTrip, ACopyIsNotReplacedByWhatHasGotItsNumberHereMeanwhile) {
    for (const bool isBack : {true, false}) {
        SCOPED_TRACE(isBack);
        Office office;
        takeDraft(office, isBack);
        changeOnHost(notes, "[DWGNO] = 'BR-300-1'");
        changeOnHost(hall, "[DWGNO] = '" + notes.DWGNO + "', [DATE] = '2024-05-06 07:08:09'");
        office.session = newSessionName();
        EXPECT_EQ(office.out({notes}), "-");
        EXPECT_TRUE(office.told().contains("is another document, Notes of a meeting."))
            << office.told().toStdString();
    }
}

TEST_F(RemoteWorking, TwoThatWentOutTogetherAreKeptApartWhenOneHasGotTheOthersNumberHere) {
    changeOnHost(notes, "[UI] = 7");
    changeOnHost(hall, "[UI] = 8, [PROJECT] = 'BRIDGE', [DATE] = '2024-05-06 07:08:09'");
    ASSERT_EQ(out({notes, hall}), "YY") << told().toStdString();
    changeOnHost(notes, "[DWGNO] = 'BR-300-1'");
    changeOnHost(hall, "[DWGNO] = '" + notes.DWGNO + "'");
    writeLater(laptop.read(notes.DWGNO)->DWGFILE, "edited");
    const QString first = std::exchange(session, newSessionName());
    EXPECT_EQ(out({notes}), "-");
    EXPECT_TRUE(told().contains("is another document, Notes of a meeting")) << told().toStdString();
    session = first;
    EXPECT_EQ(back({notes}), "Y") << told().toStdString();
    EXPECT_EQ(files::read(host({"BR-300-1", "01", "MAIN"}).DWGFILE), "edited");
    EXPECT_NE(files::read(host(notes).DWGFILE), "edited");
}

TEST(RemoteSecondTrip, ACopyIsRenewedAlsoWhenItsDateHasBeenCorrectedHere) {
    for (const bool isBack : {true, false}) {
        SCOPED_TRACE(isBack);
        Office office;
        changeOnHost(notes, "[UI] = 7");
        takeDraft(office, isBack);
        changeOnHost(notes, "[DATE] = '2024-05-06 07:08:09', [ONLINE] = 'ONLINE', [LOCATIONNOTE] = 'n/a'");
        writeLater(host(notes).DWGFILE, "corrected", 2 * hour);
        office.session = newSessionName();
        EXPECT_EQ(office.out({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(files::read(office.laptop.read(notes.DWGNO)->DWGFILE), "corrected");
    }
}

TEST(RemoteSecondTrip, ACopyLearnsThatTheOfficeHasIssuedOrArchivedItsDocument) {
    for (const bool isBack : {true, false}) {
        SCOPED_TRACE(isBack);
        Office office;
        takeDraft(office, isBack);
        changeOnHost(notes, "[ISSUE] = 'ISSUED'");
        office.session = newSessionName();
        ASSERT_EQ(office.out({notes}), "Y");
        EXPECT_EQ(office.laptop.read(notes.DWGNO)->ISSUE, "ISSUED");
        DocRecord superseded = host(notes);
        ASSERT_TRUE(archiveDocument(superseded)) << office.told().toStdString();
        ASSERT_EQ(office.out({deck}), "Y");
        EXPECT_EQ(office.laptop.read(notes.DWGNO)->ISSUE, "ARCHIVED") << "its successor may be there, too";
    }
}

TEST(RemoteSecondTrip, WhatWasDrawnThereDoesNotPassForTheIssuedDrawing) {
    for (const bool isBack : {true, false}) {
        SCOPED_TRACE(isBack);
        Office office;
        takeDraft(office, isBack);
        writeLater(office.laptop.read(notes.DWGNO)->DWGFILE, "drawn there");
        changeOnHost(notes, "[ISSUE] = 'ISSUED'");
        office.session = newSessionName();
        ASSERT_EQ(office.out({notes}), "Y");
        const DocRecord copy = office.laptop.read(notes.DWGNO).value();
        EXPECT_EQ(copy.ISSUE + ' ' + files::read(copy.DWGFILE), "RELEASED_FOR_CHANGE drawn there");
        EXPECT_TRUE(office.told().contains("issued it meanwhile")) << office.told().toStdString();
        EXPECT_EQ(office.sessions(), QStringList{office.session});
    }
}

TEST_F(RemoteWorking, APrintWithRemarksIsNotShownAsTheIssuedDrawing) {
    changeOnHost(notes, "[ISSUE] = 'ISSUED'");
    ASSERT_EQ(out({notes}), "Y");
    const QString print = laptop.read(notes.DWGNO)->FILEDESC + ".PDF";
    files::write(print, "a print that somebody has written on");
    ASSERT_EQ(back({notes}), "Y");
    EXPECT_FALSE(files::exists(host(notes).FILEDESC + ".PDF"));
    EXPECT_TRUE(told().contains("what is new beside it stays at " + print)) << told().toStdString();
}

TEST_F(RemoteWorking, WhatWasReplacedThereDoesNotComeInForceThereAgain) {
    glb_blnSecRelease = glb_blnSecIssue = true;
    ASSERT_EQ(out({deck}), "Y");
    reviseAway(laptop, deck.DWGNO, "BR-100-C", "ISSUED");
    const QString first = std::exchange(session, newSessionName());
    EXPECT_EQ(out({deck, notes}), "-Y");
    EXPECT_TRUE(told().contains("BR-100-B Sht. 01 was archived there")) << told().toStdString();
    EXPECT_FALSE(laptop.read(deck.DWGNO));
    session = first;
    EXPECT_EQ(back({{"BR-100-C", "01", "MAIN"}, {deck.DWGNO, "01", "ARCH"}}), "YY") << told().toStdString();
    EXPECT_EQ(host({"BR-100-C", "01", "MAIN"}).ISSUE, "ISSUED");
}

TEST_F(RemoteWorking, AnotherDocumentThatWasMadeThereUnderTheSameNumberIsLeftAlone) {
    ASSERT_EQ(out({notes}), "Y");
    workAway();
    laptop.execute("UPDATE [NEWMAIN] SET [TITLE] = 'Sketch' WHERE [DWGNO] = ?", {sketch.DWGNO});
    changeOnHost(hall, "[DWGNO] = '" + sketch.DWGNO + "'");
    EXPECT_EQ(out({sketch}), "-");
    EXPECT_TRUE(told().contains("is another document, Sketch")) << told().toStdString();
    EXPECT_EQ(laptop.read(sketch.DWGNO)->TITLE + files::read(laptop.read(sketch.DWGNO)->DWGFILE),
              "Sketchsketch");
}

TEST_F(RemoteWorking, ADocumentThatWasMadeThereUnderTheSameNumberAndTitleIsLeftAlone) {
    ASSERT_EQ(out({notes}), "Y");
    workAway();
    const QString named = "[TITLE] = 'Ground floor plan'",
                  free = ", [LOCATION] = 'ONLINE', [ONLINE] = 'ONLINE'";
    changeOnHost(notes, named + free + ", [LOCATIONNOTE] = 'n/a', [DWGNO] = '" + sketch.DWGNO + "'");
    for (const QString& also : {QString(), QStringLiteral(", [DATE] = NULL")}) {
        changeOnHost(sketch, named + also);
        laptop.execute("UPDATE [NEWMAIN] SET " + named + also + " WHERE [DWGNO] = ?", {sketch.DWGNO});
        EXPECT_EQ(out({sketch}), "-");
        EXPECT_EQ(files::read(laptop.read(sketch.DWGNO)->DWGFILE), "sketch") << told().toStdString();
        EXPECT_TRUE(files::list(glb_strCentralPath + "\\Recycle").isEmpty()) << told().toStdString();
    }
}

TEST_F(RemoteWorking, ACopyFromAnotherOfficeIsLeftAlone) {
    ASSERT_EQ(out({notes}), "Y");
    const QString theirs = fnComputerName() + "-010124-1200";
    laptop.execute("UPDATE [NEWMAIN] SET [LOCATION] = ?", {"REMOTE<" + theirs});
    writeLater(host(notes).DWGFILE, "ours", 2 * hour);
    session.clear();  // this one begins in the same minute
    clocks::hold(QDateTime({2024, 1, 1}, {12, 0}));
    EXPECT_EQ(out({notes}), "-");
    clocks::hold({});
    EXPECT_TRUE(told().contains("from another one (" + theirs)) << told().toStdString();
    EXPECT_EQ(files::read(laptop.read(notes.DWGNO)->DWGFILE), "Notes of a meeting");
}

TEST_F(RemoteWorking, ACopyThatHasStayedFromAnotherOfficeIsLeftAlone) {
    ASSERT_EQ(out({notes}), "Y");
    ASSERT_EQ(back({notes}, false), "Y");
    const QString theirs = laptop.read(notes.DWGNO)->DWGFILE;
    writeLater(theirs, "theirs");
    // Another office has its own document of that number, and hasn't seen that laptop.
    BorrowedTable("REMOTEFILES")->execute("DELETE FROM [REMOTEFILES]");
    changeOnHost(notes, "[TITLE] = 'Salaries', [DATE] = '2024-05-06 07:08:09'");
    writeLater(host(notes).DWGFILE, "ours", 2 * hour);
    session = newSessionName();
    EXPECT_EQ(out({notes}), "-") << told().toStdString();
    EXPECT_EQ(files::read(theirs), "theirs");
    EXPECT_TRUE(files::list(glb_strCentralPath + "\\Recycle").isEmpty()) << told().toStdString();
}

TEST_F(RemoteWorking, ASessionIsNotTakenForAnotherOfficesUnasked) {
    ASSERT_EQ(out({notes}), "Y");
    // As another office's data set, which has neither the session nor the document.
    BorrowedTable("REMOTEFILES")->execute("DELETE FROM [REMOTEFILES]");
    DocRecord document = host(notes);
    ASSERT_TRUE(fnSaveDoc(document, SaveMode::Delete));
    person.answers = {ask::Answer::No, ask::Answer::Yes};
    EXPECT_EQ(back({notes}), "-");
    EXPECT_FALSE(findDocument(notes.DWGNO, "01", "MAIN"));
    EXPECT_EQ(sessions(), QStringList{session});
    EXPECT_EQ(back({notes}), "Y") << told().toStdString();
    EXPECT_TRUE(findDocument(notes.DWGNO, "01", "MAIN"));
}

TEST_F(RemoteWorking, WorkIsNotBroughtBackToACopyOfTheOfficeUnasked) {
    ASSERT_EQ(out({notes}), "Y");
    workAway();
    // The copy has all that the office has, and another name.
    const QString office = hostDataSetName();
    Databases here(data.set);
    database::Connection& offered = here.connection("DESKTOP");
    offered.execute("UPDATE [DATASET2K] SET [NAME] = 'Trial' WHERE [NAME] = ?", {office});
    offered.execute("INSERT INTO [DATASET2K] ([NAME]) VALUES (?)", {office});
    person.answers = {ask::Answer::No};
    EXPECT_EQ(back({notes}), "-");
    EXPECT_TRUE(told().contains("didn't go out from Trial")) << told().toStdString();
    const QString before = std::exchange(session, {});
    EXPECT_EQ(out({notes}), "-") << "it would go on as the copy's";
    EXPECT_TRUE(told().contains("from another one (" + before)) << told().toStdString();
    session = before;

    // The same office may be listed twice, such as by a drive and by its server.
    const QString path =
        offered.value("SELECT [DATAPATH] FROM [DATASET2K] WHERE [NAME] = 'Trial'").toString();
    offered.execute("UPDATE [DATASET2K] SET [DATAPATH] = ? WHERE [NAME] = ?", {path + "\\.", office});
    person.messages.clear();
    EXPECT_EQ(back({notes}), "Y") << told().toStdString();
}

}  // namespace
