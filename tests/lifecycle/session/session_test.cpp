#include <filesystem>

#include "foundation/provided.h"

#include "docfiles/local_files.h"
#include "lifecycle/placed_items.h"
#include "lifecycle/session/at_work.h"
#include "parts/catalogue.h"
#include "parts/lists.h"
#include "parts/services.h"
#include "platform/drawing/apart/pdf_file.h"

using ask::Answer;
using namespace at_work;

TEST_P(SessionOnBoth, AnEditComesBackWithWhatTheApplicationAdded) {
    const QString longNote = "Walls moved" + QString(300, '!');
    const QString base = minutes().FILEDESC;
    for (const char* markup : {".XCM", ".001"}) files::write(base + markup, "old");
    editTextsWith(
        R"(cp "$1" "$1~"; printf edited > "$1"; echo list > "${1%.*}.PLO"; echo x > "${1%.*}.ITL"; kill -9 $$)");
    glb_ServerSettings.Developmentrevisions = true;
    windows.note = [] { return "first"; };
    clocks::hold(QDateTime({2026, 3, 1}, {23, 0}));
    windows.atCheckIn = [&] {
        EXPECT_EQ(minutes().USE, "BY MANAGER");
        EXPECT_EQ(files::read(localFile("DBREC.BIN")).toStdString(),
                  "\"BR-300-A\"\r\n\"01\"\r\n\"MANAGER\"\r\n\"EDIT\"\r\n\"MAIN\"\r\n\"\"\r\n\"Notes of a "
                  "meeting\"\r\n"
                  "\"01/03/2026 23:00:00\"\r\n\"0.9583333333\"\r\n\"" +
                      base.toStdString() + "\"\r\n");
        // Colleagues go on working meanwhile.
        changeMinutes("[TITLE] = 'Renamed'");
        files::write(base + ".XCM", "newer");
        files::remove(base + ".001");
        clocks::hold(QDateTime({2026, 3, 2}, {2, 0}));
        EXPECT_TRUE(checkIn({.status = "40%-COMPLETE", .notes = "done", .developmentNote = longNote}));
    };
    ASSERT_TRUE(open());
    const DocRecord after = minutes();
    EXPECT_EQ(QStringList({after.USE, after.ISSUE, after.NOTES, after.TITLE}),
              QStringList({"NO", "40%-COMPLETE", "done", "Renamed"}));
    EXPECT_EQ(after.IREV, 2);
    const BorrowedTable history("DEVHISTORY", "MAIN");
    EXPECT_EQ(
        history->value("SELECT [reason] FROM " + history.quoted() + " WHERE [Revfrom] = '2'").toString(),
        longNote);
    EXPECT_DOUBLE_EQ(after.TIMETAKEN, 0.125);
    EXPECT_DOUBLE_EQ(GetDocUsageTime("BR-300-A", "01"), 0.125);
    EXPECT_EQ(stored(), "edited");
    EXPECT_EQ(extensionsOf(base), ".PLO .TXT .XCM");
    EXPECT_EQ(files::read(base + ".XCM"), "newer");
    EXPECT_TRUE(isOver());
    EXPECT_EQ(person.messages.size(), 0);
}

TEST_P(SessionOnBoth, AKilledCheckOutLeavesTheDocumentFree) {
    const QByteArray before = stored();
    int step = 1;
    for (bool killed = true; killed; ++step) {
        killed = killedAt(step, [] { open("/OPEN"); });
        if (ReadRecoverInfo()) {
            EXPECT_TRUE(checkIn());
        }
        ASSERT_TRUE(isOver() && isFreeToOpen(minutes()) && stored() == before) << step;
    }
    EXPECT_GT(step, 8);
}

TEST_P(SessionOnBoth, AKilledCheckInLosesNothing) {
    int step = 1;
    for (bool killed = true; killed; ++step) {
        const QByteArray work = "work " + QByteArray::number(step);
        edit(work);
        killed = killedAt(step, [] { (void)checkIn(); });
        if (ReadRecoverInfo()) {
            EXPECT_TRUE(checkIn());
        }
        ASSERT_TRUE(isOver() && isFreeToOpen(minutes()) && stored() == work) << step;
    }
    EXPECT_GT(step, 8);
    EXPECT_EQ(person.messages.size(), 0);
}

TEST_P(SessionOnBoth, AFailedCheckInKeepsWorkRecordAndMark) {
    const QByteArray before = stored(), work(roomOnDisk + 1, 'w');
    const QString folder = files::native(SplitPath(minutes().FILEDESC).folder);
    edit(work);
    const auto expectKept = [&](const char* cause) {
        person.messages.clear();
        EXPECT_FALSE(checkIn()) << cause;
        EXPECT_FALSE(person.messages.isEmpty()) << cause;
        EXPECT_TRUE(files::read(workingBase() + ".TXT") == work) << cause;
        EXPECT_EQ(minutes().USE, "BY MANAGER") << cause;
    };

    withFullDisk([&] { expectKept("full disk"); });
    withReadOnlyFolder(SplitPath(minutes().FILEDESC).folder, [&] { expectKept("read-only folder"); });

    const QString place = QDir::cleanPath(folder);
    ASSERT_TRUE(QDir().rename(place, place + " gone"));
    expectKept("share gone");
    ASSERT_TRUE(QDir().rename(place + " gone", place));

    EXPECT_EQ(stored(), before);
    EXPECT_TRUE(checkIn());
    EXPECT_TRUE(stored() == work && isOver());
}

TEST_P(SessionOnBoth, WorkWaitsForADatabaseThatIsAwayWhenTheEditorCloses) {
    BrokenLine line(data, server);
    struct Patient : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            const ask::Answer answer = ScriptedPerson::message(message);
            if (answer == Answer::Retry && messages.size() == 2) line->mend();
            return answer;
        }
        BrokenLine* line = nullptr;
    } patient;
    patient.line = &line;
    editTextsWith(R"(printf edited > "$1")"
                  "\n" +
                  line.cutting());
    patient.answers = {Answer::Retry, Answer::Retry};
    EXPECT_TRUE(open());
    EXPECT_EQ(patient.messages.size(), 2);
    EXPECT_EQ(stored() + minutes().USE.toUtf8(), "editedNO");

    editTextsWith(R"(printf later > "$1")"
                  "\n" +
                  line.cutting());
    patient.messages.clear();
    patient.answers = {Answer::Cancel};
    EXPECT_TRUE(open());
    EXPECT_EQ(patient.messages.size(), 1);
    EXPECT_EQ(files::read(workingBase() + ".TXT"), "later");

    line.mend();
    EXPECT_EQ(minutes().USE, "BY MANAGER");
    editTextsWith("");
    patient.answers = {Answer::Yes};
    EXPECT_TRUE(open());
    EXPECT_EQ(stored() + minutes().USE.toUtf8(), "laterNO");
}

TEST_P(SessionOnBoth, OfTwoUsersOneEditsAndTheOtherIsTold) {
    glb_ServerSettings.Developmentrevisions = true;
    windows.note = [] {
        changeMinutes("[USE] = 'BY ENGINEER'");
        return "too late";
    };
    person.answers = {Answer::No};
    EXPECT_FALSE(open("/OPEN"));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Document Is in use by BY ENGINEER\r\n Would you like to proceed ");
    EXPECT_EQ(minutes().USE, "BY ENGINEER");
    EXPECT_EQ(minutes().IREV, 0);
    EXPECT_TRUE(isOver());
    EXPECT_FALSE(windows.left);
}

ON_FILES_AND_SERVER(SessionOnBoth);

TEST_F(SessionTest, WorkComesBackWhateverLineBreaksATableToolHasLeftInTheRow) {
    const QString number = "X-1-A\n01\nMANAGER\nVIEW\nMAIN";
    const BorrowedTable documents("NEWMAIN");
    documents->execute(
        "UPDATE " + documents.quoted() + " SET [DWGNO] = ?, [PARTNO] = ? WHERE [DWGNO] = 'BR-300-A'",
        {number, "P-1\r\n"});
    editTextsWith(R"(printf edited > "$1")");
    auto document = findDocument(number, "01", "MAIN");
    ASSERT_TRUE(document && OpenDocNow(*document));
    EXPECT_EQ(files::read(document->DWGFILE), "edited");
    EXPECT_EQ(person.messages.size(), 0);
}

TEST_F(SessionTest, ACheckInIssuesNothing) {
    edit("mine");
    EXPECT_FALSE(checkIn({.status = "ISSUED"}));
    EXPECT_EQ(minutes().ISSUE, "REGISTERED");
    EXPECT_TRUE(ReadSessionRecord());
}

TEST_F(SessionTest, ACheckInTakesAPartsListThatTheApplicationHasWrittenAndNoEarlierOneAgain) {
    glb_ServerSettings.PartsEnabled = true;
    WritePartRec({.PartNo = "A", .DESC = "Bolt", .Group = "N/S"});
    files::move(minutes().DWGFILE, minutes().FILEDESC + ".DWG");
    files::write(minutes().FILEDESC + ".PLO", "1,A,2\r\n");
    changeMinutes("[EXT] = '.DWG'");
    const DocKey sheet = GetDocKey(minutes());
    const auto afterEdit = [&](const QByteArray& list = {}, bool takesIt = true) {
        EXPECT_TRUE(open("/OPEN"));
        if (!list.isEmpty()) files::write(workingBase() + ".PLO", list);
        EXPECT_TRUE(checkIn({.withPartsList = takesIt}));
        return GetPartsListRows(sheet).value(0).quantity;
    };
    EXPECT_EQ(afterEdit(), 2);
    ASSERT_TRUE(setPartsListQuantity(sheet, {"A", "1", 2}, 50));
    EXPECT_EQ(afterEdit(), 50);
    EXPECT_EQ(afterEdit("1,A,2\r\n"), 50) << "many applications write theirs at each save";
    EXPECT_TRUE(person.messages.isEmpty());
    ASSERT_TRUE(UpdatePartsListRow(sheet, {"A", "7", 5}, ListAction::New));
    EXPECT_EQ(afterEdit("1,A,3\r\n"), 3);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.contains("\r\n1 A: 50\r\n7 A: 5\r\n")) << "people have entered these";
    person.messages.clear();
    WritePartRec({.PartNo = "B", .DESC = "Nut", .Group = "N/S"});
    const QByteArray further = "1,A,4\r\n2,B,1\r\n";
    EXPECT_EQ(afterEdit("1,A,6\r\n"), 6);
    EXPECT_EQ(afterEdit("1,A,3\r\n"), 3);
    EXPECT_TRUE(person.messages.isEmpty()) << "a drawing's own rows may change";
    EXPECT_EQ(afterEdit(further, false), 3);
    EXPECT_TRUE(person.messages.value(0).text.contains("Extract parts")) << "later ones may not take it over";
    EXPECT_EQ(afterEdit(further), 4) << "it had not been taken over";
    EXPECT_EQ(GetPartsListRows(sheet).size(), 2);
}

TEST_F(SessionTest, AWriteProtectedWorkingCopyIsStoredWritable) {
    edit("protected by its application");
    files::setReadOnly(workingBase() + ".TXT", true);
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(stored(), "protected by its application");
    EXPECT_FALSE(files::readOnly(minutes().DWGFILE));
    EXPECT_TRUE(isOver());
}

TEST_F(SessionTest, WhoHasSavedAnotherFileThanTheDocumentIsTold) {
    ASSERT_TRUE(open("/OPEN"));
    files::write(workingBase() + ".PDF", "saved as");
    files::write(localFile("My minutes.txt"), "saved as, too");
    qputenv("TZ", "America/New_York");  // where the laptop has been started again
    EXPECT_TRUE(checkIn());
    qunsetenv("TZ");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.contains("BR-300_01_A.PDF\r\n" + localFile("My minutes.txt")));
    for (const QString& saved : {minutes().FILEDESC + ".PDF", localFile("My minutes.txt")})
        files::remove(saved);
    edit("changed");
    files::write(workingBase() + "-Model.pdf", "plotted");  // the first one
    EXPECT_TRUE(checkIn());
    ASSERT_TRUE(open("/OPEN"));
    files::write(workingBase() + "-Model.pdf", "plotted again");
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(minutes().FILEDESC + ".PDF"), "plotted again");
    EXPECT_EQ(person.messages.size(), 1);

    glb_blnSecDel = false;  // who may not collect files
    ASSERT_TRUE(open("/OPEN"));
    files::write(localFile("My minutes.txt"), "saved as");
    EXPECT_TRUE(checkIn());
    EXPECT_TRUE(person.messages.last().text.endsWith("save it as FOLIANT.TXT."));
}

/// The .PDF beside a document is sent along with it.
TEST_F(SessionTest, AnEarlierPlotDoesntPassForOneOfAChangedDocument) {
    const QString plot = minutes().FILEDESC + ".PDF", earlier = plot + '~';
    files::write(plot, "plot 1");
    ASSERT_TRUE(open("/OPEN"));
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(plot), "plot 1") << "nothing has changed";
    QFile::copy(files::native(plot),
                files::native(plot).chopped(3) + "pdf");  // some machines have room for both
    edit("changed");
    EXPECT_TRUE(checkIn());
    EXPECT_FALSE(files::exists(plot));
    EXPECT_EQ(files::read(earlier), "plot 1") << "people can still look at it";
    ASSERT_TRUE(open("/OPEN"));
    files::write(workingBase() + ".PDF", "plotted afterwards");
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(plot), "plotted afterwards");
    EXPECT_EQ(person.messages.size(), 0) << "that is no other document";
    edit("changed again");
    files::write(workingBase() + ".PDF", "plot 2");
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(plot), "plot 2");
    {  // as a sender farther east has packed it
        QFile ahead(files::native(plot));
        ASSERT_TRUE(
            ahead.open(QFile::ReadWrite) &&
            ahead.setFileTime(QDateTime::currentDateTime().addSecs(5 * 3600), QFile::FileModificationTime));
    }
    edit("changed once more");
    files::write(workingBase() + "-Model.pdf", "plot 3");  // as CAD programs name it
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(plot), "plot 3");
    EXPECT_FALSE(files::exists(earlier)) << "this is the latest one";
    edit("changed, and plotted twice");
    files::write(workingBase() + "-Model.pdf", "plot 4");
    files::write(workingBase() + ".pdf", "plot 5");
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(plot), "plot 5");
    files::remove(workingBase() + "-Model.pdf");
    std::filesystem::create_hard_link(files::native(plot).toStdString(),
                                      files::native(earlier).toStdString());
    edit("changed at last");
    EXPECT_TRUE(checkIn());
    EXPECT_FALSE(files::exists(plot)) << "where a disk had made one file of two that are alike";
    edit("changed, while the disk was full");
    files::write(workingBase() + ".PDF", "%PDF-1.4 the first half");
    EXPECT_TRUE(checkIn());
    EXPECT_FALSE(files::exists(plot));
    ASSERT_FALSE(person.messages.isEmpty());
    EXPECT_TRUE(person.messages.last().text.startsWith(
        "The new plot of BR-300-A Sht. 01 is left out. The PDF file ends in"));
    EXPECT_EQ(rescued(".PDF"), "%PDF-1.4 the first half") << "one with a password may be whole";
}

/// He may leave it standing for the night.
TEST_F(SessionTest, AMessageAboutThePlotKeepsNoColleaguesWorkFromStaying) {
    struct Away : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            EXPECT_FALSE(ReadRecoverInfo()) << "the next start would check it in again";
            // Somebody frees the document, and a colleague edits it.
            changeMinutes("[USE] = 'NO'");
            files::write(minutes().DWGFILE, "the colleague's");
            return ScriptedPerson::message(message);
        }
    } away;
    edit("mine");
    files::write(workingBase() + ".PDF", "%PDF-1.4 the first half");
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(away.messages.size(), 1);
    EXPECT_EQ(stored(), "the colleague's");
}

TEST_F(SessionTest, WhoCreatesThePartsOfACheckInIsToldAtOnceWhatTheyLack) {
    struct CreatingParts : TickedList {
        explicit CreatingParts(const ScriptedPerson& asked) : person(asked) {}
        std::optional<QList<qsizetype>> choose(const Question&) override {
            ask::message("A part needs a number, a description and a group");
            told = !person.messages.isEmpty();
            return {};
        }
        const ScriptedPerson& person;
        bool told = false;
    } window(person);
    const Provided<TickedList> provided{window};
    glb_ServerSettings.PartsEnabled = glb_blnSecCreatePart = true;
    files::move(minutes().DWGFILE, minutes().FILEDESC + ".DWG");
    changeMinutes("[EXT] = '.DWG'");
    EXPECT_TRUE(open("/OPEN"));
    files::write(workingBase() + ".PLO", "1,NEW,2\r\n");
    EXPECT_TRUE(checkIn({.withPartsList = true}));
    EXPECT_TRUE(window.told) << "he would press Save in vain";
}

/// Not everybody draws markups: some write into the .PDF itself, with a reader of such files.
TEST_F(SessionTest, RemarksInAPlotStayAndMakeItNoNewOne) {
    const QString plot = minutes().FILEDESC + ".PDF", earlier = plot + '~';
    const auto page = [](const QByteArray& text, const QByteArray& remark = {}) {
        return pdfOf({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
                      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[" + remark + "]>>%" + text});
    };
    const QByteArray remark = "<</Type/Annot/Subtype/FreeText/Rect[9 9 50 50]/Contents(Too weak)>>",
                     letters = "<</Type/Annot/Subtype/Square/Rect[9 9 50 50]/T(SHX Text)/Contents(A)>>";
    const auto plotted = [&](const QByteArray& text) {
        edit(text);
        files::write(workingBase() + ".PDF", page(text, letters));
    };
    const auto toldOf = [&](const QByteArray& content) {
        if (person.messages.isEmpty()) return false;
        const QString told = person.messages.takeLast().text, place = told.section("It is at ", 1);
        return person.messages.isEmpty() && !place.isEmpty() && files::read(place) == content;
    };
    for (const char* state : {"one", "two"}) {
        plotted(state);
        EXPECT_TRUE(checkIn());
    }
    EXPECT_EQ(person.messages.size(), 0) << "nobody has written into them";

    files::write(plot, page("two", remark));
    ASSERT_TRUE(open("/OPEN"));
    files::write(workingBase() + ".PDF", page("two", remark));  // a reader has saved it again
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(person.messages.size(), 0) << "nothing is lost";
    plotted("three");
    EXPECT_TRUE(checkIn());
    EXPECT_TRUE(toldOf(page("two", remark)));
    EXPECT_EQ(files::read(plot), page("three", letters));

    edit("four");
    files::write(plot, page("three", remark));
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(earlier), page("three", remark)) << "it still shows the drawing of before";
    EXPECT_FALSE(files::exists(plot));
    plotted("five");
    EXPECT_TRUE(checkIn());
    EXPECT_TRUE(toldOf(page("three", remark)));

    edit("six");
    files::write(plot, files::read(plot));  // somebody has restored the folder
    QFile restored(files::native(plot));
    ASSERT_TRUE(restored.open(QFile::Append) &&
                restored.setFileTime(QDateTime::currentDateTime().addSecs(9), QFile::FileModificationTime));
    EXPECT_TRUE(checkIn());
    EXPECT_FALSE(files::exists(plot));
    edit("seven");
    files::write(plot, page("seven"));
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(plot), page("seven")) << "some people plot to where the drawing lies";
    EXPECT_EQ(person.messages.size(), 0);
}

#ifndef Q_OS_WIN
TEST_F(SessionTest, TheNewerOfTwoFilesThatDifferInCapitalsIsTheDocument) {
    const auto exported = [](const QByteArray& content) {
        const QFileInfo copy(files::native(workingBase() + ".TXT"));
        QFile twin(copy.path() + '/' + copy.completeBaseName() + ".txt");
        ASSERT_TRUE(twin.open(QFile::WriteOnly) && twin.write(content) == content.size() && twin.flush() &&
                    twin.setFileTime(QDateTime::currentDateTime().addSecs(9), QFile::FileModificationTime));
    };
    ASSERT_TRUE(open("/OPEN"));
    exported("exported");
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(stored() + rescued(), "exported");
    edit("saved first");
    exported("exported again");
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(stored() + rescued(), "exported againsaved first");
    QFile received(files::native(minutes().DWGFILE));
    ASSERT_TRUE(received.open(QFile::ReadWrite) &&
                received.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime));
    received.close();
    ASSERT_TRUE(open("/OPEN"));
    exported("exported at last");
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(stored() + rescued(), "exported at last") << "its sender's clock was ahead";
    EXPECT_TRUE(isOver());
}
#endif

TEST_F(SessionTest, WhoGivesUpChangesIsToldWhenTheDocumentIsNotAsItWas) {
    const auto run = [](const QString& statement) { BorrowedTable("NEWMAIN")->execute(statement); };
    const QByteArray before = stored();
    edit("given up");
    EXPECT_TRUE(abandonSession(ReadSessionRecord().value(), {}));
    EXPECT_EQ(stored() + rescued(), before);
    EXPECT_TRUE(person.messages.isEmpty());

    // The files arrive, and the row can't be stored.
    run("CREATE TRIGGER [held] BEFORE UPDATE ON [NEWMAIN] WHEN NEW.[USE] = 'NO' "
        "BEGIN SELECT RAISE(ABORT, 'held'); END");
    edit("half stored");
    const EditSession asOpened = ReadSessionRecord().value();
    EXPECT_FALSE(checkIn());
    run("DROP TRIGGER [held]");
    EXPECT_TRUE(abandonSession(asOpened, {}));
    EXPECT_TRUE(person.messages.last().text.contains("no longer as it was"));
    EXPECT_EQ(stored() + rescued(), "half storedhalf stored");

    // Somebody has tidied the file away: the working copy is all that is left.
    ASSERT_TRUE(open("/OPEN"));
    files::remove(minutes().DWGFILE);
    EXPECT_TRUE(abandonSession(ReadSessionRecord().value(), {}));
    EXPECT_EQ(rescued(), "half stored");
    EXPECT_TRUE(isOver() && isFreeToOpen(minutes()));
}

TEST_F(SessionTest, WhatAnApplicationHasSavedInPartTakesNoDocumentsPlaceUnasked) {
    const QByteArray before = stored();
    for (const QByteArray& part : {QByteArray(), QByteArray("PK\3\4 half a text")}) {
        edit(part);
        EXPECT_FALSE(checkIn());
        EXPECT_EQ(stored(), before);
        EXPECT_TRUE(abandonSession(ReadSessionRecord().value(), {}));
    }
    edit("PK\3\4 half a text");
    person.answers = {Answer::Yes};
    EXPECT_TRUE(checkIn());
    edit("PK\3\4 the same with more");
    EXPECT_TRUE(checkIn()) << "it was so before";
}

TEST_F(SessionTest, NobodyGivesUpAColleaguesWork) {
    edit("hers");
    LoadUserProfile(glb_strUserName = "ENGINEER");
    glb_blnSecEditDoc = false;
    EXPECT_FALSE(abandonSession(ReadSessionRecord().value(), {}) || checkIn());
    EXPECT_EQ(files::read(workingBase() + ".TXT"), "hers");
    glb_blnSecEditDoc = true;
    EXPECT_TRUE(abandonSession(ReadSessionRecord().value(), {}));
    EXPECT_TRUE(messagesFor("MANAGER").value(0).Message.contains(localFile("Orphans")));
    EXPECT_EQ(rescued(), "hers");
    EXPECT_TRUE(isOver() && isFreeToOpen(minutes()));
}

TEST_F(SessionTest, WhatIsRecycledAtCheckInIsThereAsItWasDrawnLast) {
    struct : PlacedItems {
        void move(const DocKey& from, const DocKey& to) override { moves += from.DWGNO + '>' + to.DWGNO; }
        QString moves;
    } items;
    const Provided<PlacedItems> equipment(items);
    glb_blnSecEditDoc = glb_blnSecDel = true;
    edit("his");
    const QByteArray before = stored();
    const QString bin = data.set.centralPath + "\\Recycle\\" + minutes().DRGNO;
    EXPECT_TRUE(recycleSession(ReadSessionRecord().value()));
    EXPECT_EQ(items.moves, "BR-300-A>") << "equipment leaves it";
    EXPECT_EQ(files::read(bin + ".TXT"), "his");
    EXPECT_EQ(files::read(bin + "_2.TXT"), before);
}

TEST_F(SessionTest, WhoMayOnlyLookAtTheDocumentByNowChecksInAndRecyclesNothing) {
    LoadUserProfile(glb_strUserName = "ENGINEER");
    glb_ServerSettings.DocumentSecurity = glb_blnSecDel = true;
    const QString before = minutes().NOTES;
    edit("his");
    ASSERT_TRUE(mayRecycle(minutes()));
    SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", {.Exist = true, .View = true});
    EXPECT_FALSE(recycleSession(ReadSessionRecord().value()));
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(stored(), "his");

    // A record on his workstation is no permission.
    WriteSessionRecord(EditSession::of(minutes(), true));
    files::write(workingBase() + ".TXT", "made up");
    EXPECT_FALSE(checkIn() || abandonSession(ReadSessionRecord().value(), {.notes = "made up"}));
    EXPECT_EQ(stored() + minutes().NOTES.toUtf8(), "his" + before.toUtf8());

    // Nor does one lead what he may edit to the place of another document.
    const DocRecord own = findDocument("SC-100-A", "01", "MAIN").value(),
                    issued = findDocument("BR-100-B", "01", "MAIN").value();
    const QByteArray content = files::read(issued.DWGFILE);
    forgetSession();
    EditSession elsewhere = EditSession::of(own, true);
    elsewhere.fileDesc = issued.FILEDESC;
    WriteSessionRecord(elsewhere);
    files::write(workingBase() + own.EXT, "made up");
    person.answers = {Answer::Yes};
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(issued.DWGFILE), content);
    EXPECT_EQ(files::read(own.DWGFILE), "made up");
}
