#include <QProcess>

#include "docfiles/session/open_editors.h"

#include "docfiles/local_files.h"
#include "lifecycle/session/at_work.h"

using ask::Answer;
using namespace at_work;

TEST_F(SessionTest, WorkThatWouldOverwriteAnothersIsRescued) {
    const struct {
        std::function<void()> meanwhile;
        const char* mark;
    } cases[] = {{[] { changeMinutes("[USE] = 'BY ENGINEER'"); }, "BY ENGINEER"},
                 {[] { changeMinutes("[ISSUE] = 'ISSUED'"); }, "NO"},
                 {[] { changeMinutes("[ISSUE] = 'ISSUED_'"); }, "NO"},
                 {[] { changeMinutes("[ISSUE] = 'ARCHIVED'"); }, "NO"},
                 {[] { changeMinutes("[ONLINE] = 'OFFLINE'"); }, "NO"},
                 {[] {  // the office was restored, and has given the number to another document
                      changeMinutes("[USE] = 'NO', [TITLE] = 'Cellar', [DATE] = '2099-01-01 00:00:00'");
                  },
                  "NO"},
                 {[] { files::write(minutes().DWGFILE, "somebody else's"); }, "NO"}};
    // His application may also keep the file open, and he comes back to that question the next morning.
    struct Away : ScriptedPerson {
        Answer message(const ask::Message& box) override {
            if (box.buttons != ask::Buttons::RetryCancel) return ScriptedPerson::message(box);
            application.kill();
            application.waitForFinished();
            meanwhile();
            theirs = stored();
            return Answer::Retry;
        }
        QProcess application;
        std::function<void()> meanwhile;
        QByteArray theirs;
    } away;
    for (const auto& [meanwhile, mark] : cases)
        for (const bool isOpen : {false, true}) {
            changeMinutes("[USE] = 'NO', [ISSUE] = 'REGISTERED', [ONLINE] = 'ONLINE', [TITLE] = 'Minutes'");
            files::write(minutes().DWGFILE, "as it was");
            edit("mine");
            away.meanwhile = meanwhile;
            if (isOpen) {
                away.application.setStandardInputFile(files::native(workingBase() + ".TXT"));
                away.application.start("sleep", {"60"});
                ASSERT_TRUE(away.application.waitForStarted());
            } else {
                meanwhile();
                away.theirs = stored();
            }
            EXPECT_TRUE(checkIn({.notes = "What I did to "}));
            EXPECT_EQ(stored(), away.theirs);
            EXPECT_EQ(rescued(), "What I did to mine");
            EXPECT_EQ(minutes().USE, mark);
            EXPECT_TRUE(isOver());
        }
}

/// Other programs write no SESSION.JSN, and a disk may not give it back.
TEST_F(SessionTest, WhatIsDrawnOnACopyToLookAtIsKeptWhoeverHasRecordedTheSession) {
    changeMinutes("[ISSUE] = 'ISSUED'");
    const struct {
        QString type;
        QByteArray drawn;
    } saves[] = {{".TXT", ""}, {".TXT", "drawn on it"}, {".NEW", "saved as its application proposes"}};
    for (const bool isRecordedByUs : {true, false})
        for (const auto& [type, drawn] : saves) {
            const QString copy = workingBase() + type;
            person.answers = {Answer::Yes};
            ASSERT_TRUE(open("/OPEN"));
            if (!isRecordedByUs) files::remove(localFile("SESSION.JSN"));
            person.messages.clear();
            files::write(workingBase() + ".DWL", "the lock of an application that is still open");
            if (!drawn.isEmpty()) {
                files::write(copy, drawn);
                QFile late(files::native(copy));
                ASSERT_TRUE(
                    late.open(QIODevice::ReadWrite) &&
                    late.setFileTime(QDateTime::currentDateTime().addSecs(2), QFile::FileModificationTime));
            }
            EXPECT_TRUE(checkIn());
            EXPECT_EQ(rescued(type), drawn) << isRecordedByUs;
            EXPECT_EQ(person.messages.size(), drawn.isEmpty() ? 0 : 1);
            EXPECT_TRUE(isOver());
        }
}

TEST_F(SessionTest, AFileThatHasOnlyGotAnotherTimeIsStillTheOneThatWasOpened) {
    edit("mine");
    QFile moved(files::native(minutes().DWGFILE));
    ASSERT_TRUE(moved.open(QFile::ReadWrite) &&
                moved.setFileTime(QDateTime::currentDateTime().addSecs(3600), QFile::FileModificationTime));
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(stored(), "mine");
}

TEST_F(SessionTest, NoDocumentIsFreedWhileItsWorkLiesWhereItNoLongerIs) {
    struct Mover : PleaseWait {
        void show(const QString& text, const QString&) override {
            if (text.startsWith("Updating")) changeMinutes("[FILEDESC] = 'C:\\Elsewhere\\Notes'");
        }
        void progress(int, int) override {}
        void close() override {}
    } mover;
    const Provided<PleaseWait> shown(mover);
    edit("mine");
    EXPECT_FALSE(checkIn());
    EXPECT_EQ(minutes().USE, "BY MANAGER");
    EXPECT_EQ(files::read(workingBase() + ".TXT"), "mine");
}

TEST_F(SessionTest, WorkGoesToTheDocumentsNewPlaceUnlessThePersonIsToldWhereItLies) {
    const QString before = minutes().FILEDESC, now = "C:\\Elsewhere\\Minutes";
    edit("mine");
    files::createFolder("C:\\Elsewhere");
    files::copySet(before, now);  // whoever has moved the project deletes its old folder later
    changeMinutes("[FILEDESC] = '" + now + '\'');
    person.answers = {ask::Answer::Yes};
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(files::read(before + ".TXT"), "mine");
    ASSERT_EQ(person.messages.size(), 2);
    EXPECT_EQ(person.messages[0].defaultButton, 2);
    EXPECT_TRUE(person.messages[1].text.contains(now) && person.messages[1].text.endsWith(before));

    changeMinutes("[FILEDESC] = '" + before + '\'');
    edit("mine again");
    changeMinutes("[FILEDESC] = '" + now + '\'');
    files::copySet(before, now);
    person.messages.clear();
    person.answers = {ask::Answer::No};
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(stored(), "mine again");
    EXPECT_EQ(person.messages.size(), 1);
}

TEST_F(SessionTest, WorkThatAnApplicationLostWhileSavingIsAskedForAndKept) {
    const QString copy = workingBase() + ".TXT", half = copy + ".tmp";
    const auto unfinished = [] {
        const QString folder = localFile("Orphans");
        QByteArray content;
        for (const QString& name : files::list(folder, "BR-300-A_01_*.TXT.tmp"))
            content += files::read(folder + '\\' + name);
        (void)rescued();
        return content;
    };
    const QByteArray before = stored();
    const struct {
        std::function<void()> save;
        bool asks;
        QByteArray stored;
    } cases[] = {{[&] { files::remove(copy); }, true, before},
                 {[&] { files::write(copy, ""); }, true, ""},
                 {[] {}, false, "saved before"}};
    for (const auto& [save, asks, expected] : cases) {
        files::write(minutes().DWGFILE, before);
        edit("saved before");
        files::write(half, "saved last");
        QFile late(files::native(half));  // a fast disk gives both the same time
        ASSERT_TRUE(late.open(QIODevice::ReadWrite) &&
                    late.setFileTime(QDateTime::currentDateTime().addSecs(1), QFile::FileModificationTime));
        late.close();
        save();
        person.messages.clear();
        if (asks) {
            person.answers = {Answer::No};
            EXPECT_FALSE(checkIn());
            EXPECT_EQ(person.messages.value(0).defaultButton, 2);
            EXPECT_EQ(stored(), before);
            EXPECT_EQ(minutes().USE, "BY MANAGER");
            EXPECT_TRUE(files::exists(half));
            person.answers = {Answer::Yes};
        }
        EXPECT_TRUE(checkIn());
        EXPECT_EQ(stored(), expected);
        EXPECT_TRUE(person.messages.last().text.contains(localFile("Orphans")));
        EXPECT_EQ(unfinished(), "saved last");
        EXPECT_TRUE(isOver() && isFreeToOpen(minutes()) && !files::exists(half));
    }
}

TEST_F(SessionTest, AnUnfinishedSaveIsKeptAlsoIfTheSendersClockWasAhead) {
    QFile received(files::native(minutes().DWGFILE));
    ASSERT_TRUE(received.open(QIODevice::ReadWrite) &&
                received.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime));
    received.close();
    ASSERT_TRUE(open("/OPEN"));
    files::write(workingBase() + ".TXT.tmp", "a day's work");
    EXPECT_TRUE(checkIn());
    EXPECT_FALSE(files::exists(workingBase() + ".TXT.tmp"));
    const QStringList kept = files::list(localFile("Orphans"), "BR-300-A_01_*.TXT.tmp");
    ASSERT_EQ(kept.size(), 1);
    EXPECT_EQ(files::read(localFile("Orphans\\" + kept[0])), "a day's work");
}

TEST_F(SessionTest, ALateSaveOfAnotherDocumentIsKeptUnderItsNumber) {
    editTextsWith("exit 0");
    ASSERT_TRUE(open());
    DocRecord drawing = minutes();
    drawing.DWGNO = "BR-302-A";
    drawing.EXT = ".SVG";
    drawing.APP = "DRAWING";
    setFileBase(drawing, minutes().FILEDESC + 'D');
    files::write(drawing.DWGFILE, "lines");
    files::write(drawing.FILEDESC + ".TXT", "the drawing's own text");
    ASSERT_TRUE(fnSaveDoc(drawing, SaveMode::New));

    const std::function<bool()> ends[] = {[] { return checkIn(); },
                                          [] { return abandonSession(ReadSessionRecord().value(), {}); }};
    for (const auto& end : ends) {
        person.messages.clear();
        glb_strSwitch = "/OPEN";
        ASSERT_TRUE(OpenDocNow(drawing));
        files::write(workingBase() + ".TXT", "late minutes");
        files::write(workingBase() + ".SVG", "more lines");
        files::write(workingBase() + ".SPL", "travels along");
        EXPECT_TRUE(end());
        EXPECT_EQ(files::read(drawing.FILEDESC + ".TXT"), "the drawing's own text");
        EXPECT_EQ(files::list(localFile("Orphans"), "BR-300-A_01_*.TXT").size(), 1);
        EXPECT_EQ(rescued(), "late minutes");
        EXPECT_TRUE(person.messages.value(0).text.startsWith("BR-300-A Sht. 01 was saved"));
        EXPECT_TRUE(isOver());
    }
    EXPECT_EQ(extensionsOf(drawing.FILEDESC), ".SPL .SVG .TXT");
    EXPECT_EQ(files::read(drawing.DWGFILE), "more lines");
}

TEST_F(SessionTest, APlotIsStoredAlsoWhileAnotherPdfIsStillOpen) {
    const QString plot = minutes().FILEDESC + ".PDF";
    DocRecord leaflet = minutes();
    leaflet.DWGNO = "BR-303-A";
    leaflet.EXT = ".PDF";
    setFileBase(leaflet, minutes().FILEDESC + 'L');
    files::write(leaflet.DWGFILE, "%PDF leaflet");
    ASSERT_TRUE(fnSaveDoc(leaflet, SaveMode::New));
    noteEditor(leaflet);
    for (const QByteArray saved : {"%PDF plot", "%PDF leaflet, with a remark", "%PDF plot 2"}) {
        const bool isPlot = saved.contains("plot");
        edit("drawn for " + saved);
        files::write(workingBase() + ".PDF", saved);
        EXPECT_TRUE(checkIn());
        EXPECT_EQ(files::exists(plot) && files::read(plot) == saved, isPlot) << saved.toStdString();
    }
    EXPECT_EQ(files::list(localFile("Orphans"), "BR-303-A_01_*.PDF").size(), 1);
}

TEST_F(SessionTest, ADocumentNamedLikeASideFileSurvives) {
    for (const QString extension : {".DAT", ".MDB"}) {
        changeMinutes("[EXT] = '" + extension + "'");
        files::write(minutes().DWGFILE, "measured");
        ASSERT_TRUE(open("/OPEN"));
        files::append(workingBase() + extension, " again");
        EXPECT_TRUE(checkIn());
        EXPECT_EQ(stored(), "measured again");
    }
}

TEST_F(SessionTest, LeftoversAreRescuedNotOverwritten) {
    files::write(workingBase() + ".TXT", "left over");
    edit("cut off");
    EXPECT_EQ(rescued(), "left over");

    // The merge and clipboard starts leave the session alone.
    person.answers = {Answer::Yes};
    EXPECT_TRUE(open("/MERGE"));
    person.answers = {Answer::Yes};
    EXPECT_TRUE(open("/CLIPOPEN"));
    EXPECT_EQ(windows.clipboard, files::native(minutes().DWGFILE));
    EXPECT_TRUE(files::exists(localFile("FOLMERGE.DAT")));
    // It is pasted into the command line of another program.
    const QString asItWas = minutes().FILEDESC, named = asItWas + "\n(erase all)\n";
    changeMinutes("[FILEDESC] = '" + named + '\'');
    files::write(minutes().DWGFILE, "minutes");
    person.answers = {Answer::Yes};
    windows.clipboard.clear();
    (void)open("/CLIPOPEN");
    EXPECT_EQ(windows.clipboard, QString());
    changeMinutes("[FILEDESC] = '" + asItWas + '\'');

    // Who may not edit can't check another's work in, and isn't logged on by its record.
    LoadUserProfile(glb_strUserName = "READER");
    EXPECT_EQ(ReadRecoverInfo().value().user, "MANAGER");
    EXPECT_FALSE(checkIn());
    EXPECT_EQ(glb_strUserName, "READER");

    LoadUserProfile(glb_strUserName = "ENGINEER");
    person.answers = {Answer::No};
    edit("without a record");
    const VmMail notice = messagesFor("MANAGER").value(0);
    EXPECT_TRUE(notice.Message.contains("BR-300-A Sht. 01") && notice.Message.contains(localFile("Orphans")))
        << notice.Message.toStdString();
    EXPECT_EQ(rescued(), "cut off");
    EXPECT_EQ(minutes().USE, "BY ENGINEER");

    files::remove(localFile("DBREC.BIN"));
    EXPECT_THROW((void)ReadRecoverInfo(), EndProgram);
    EXPECT_EQ(rescued(), "without a record");
    EXPECT_TRUE(messagesFor("ENGINEER").isEmpty()) << "it was her own";
    EXPECT_TRUE(isOver() && isFreeToOpen(minutes()));
}

TEST_F(SessionTest, AnEditorThatMayStillBeOpenNeverCostsTheNextDocument) {
    const DocRecord first = minutes();
    DocRecord second = first;
    second.DWGNO = "BR-301-A";
    setFileBase(second, first.FILEDESC + 'X');
    files::write(second.DWGFILE, "the second");
    ASSERT_TRUE(fnSaveDoc(second, SaveMode::New));

    // It passes the file to a window that is open already; this program is gone before it ends; or it
    // crashes.
    for (const QByteArray editor : {"exit 0", "kill -9 $PPID; exit", "echo x > \"$1\"; kill -9 $$"}) {
        editTextsWith(editor);
        if (killedAt(0, [] { open(); })) windows.checkIn(false);
        ASSERT_TRUE(isOver());

        person.messages.clear();
        person.answers = {Answer::Ok, Answer::No};
        files::write(workingBase() + ".TXT", "saved after check-in");
        EXPECT_FALSE(OpenDocNow(second));
        ASSERT_EQ(person.messages.size(), 2);
        for (const ask::Message& message : std::as_const(person.messages))
            EXPECT_TRUE(message.text.contains("BR-300-A Sht. 01")) << message.text.toStdString();
        EXPECT_EQ(rescued(), "saved after check-in");
        EXPECT_EQ(person.messages.last().text.contains("offers to recover"), editor.contains("$$"));
        EXPECT_EQ(person.messages.last().defaultButton, 2);
        person.answers = {Answer::No};
        EXPECT_FALSE(open());
        EXPECT_FALSE(person.messages.last().text.contains("discard")) << "it is work on the same document";

        // The person saves it while closing it, and then once more from a window that was overlooked.
        struct Closing : ScriptedPerson {
            Answer message(const ask::Message& box) override {
                if (box.buttons != ask::Buttons::YesNo) return Answer::Ok;
                files::write(workingBase() + ".TXT", "saved late");
                return Answer::Yes;
            }
        };
        {
            const Closing closing;
            editTextsWith(R"(printf 'the first' > "$1")");
            EXPECT_TRUE(OpenDocNow(second));
        }
        ask::answeredBy(&person);
        EXPECT_EQ(rescued(), "saved late");

        // An editor that was seen to end leaves no doubt.
        person.messages.clear();
        editTextsWith({});
        const auto checkingIn = std::exchange(windows.atCheckIn, [&] {
            EXPECT_TRUE(restoreBackup(backupsOf(second.DWGNO, "01").value(0).number, ".TXT") && checkIn());
        });
        EXPECT_TRUE(OpenDocNow(second));
        windows.atCheckIn = checkingIn;
        EXPECT_EQ(files::read(second.DWGFILE), "the second");
        EXPECT_TRUE(person.messages.isEmpty());
    }
}

TEST_F(SessionTest, ABackupBringsBackTheDrawingWithNeitherEarlierMarkupsNorAnotherStatesPlot) {
    const QString markups = minutes().FILEDESC + ".XCM", plot = minutes().FILEDESC + ".PDF";
    files::write(markups, "first remark");
    files::write(plot, "as issued");
    edit("first draft");
    const auto backUp = [] {
        return BackupDocFiles("BR-300-A", "01", "first", GetBackupNumber(), workingBase(), ".TXT");
    };
    ASSERT_TRUE(backUp() && checkIn());

    files::write(markups, "second remark");
    edit("second draft");
    files::write(workingBase() + ".PDF", "second draft");
    ASSERT_TRUE(restoreBackup(backupsOf("BR-300-A", "01").value(0).number, ".TXT") && checkIn());
    EXPECT_EQ(stored(), "first draft");
    EXPECT_EQ(files::read(markups), "second remark");
    EXPECT_FALSE(files::exists(plot));
}

TEST_F(SessionTest, AnEditEndsOnlyOnTheDataSetThatItWasBegunOn) {
    // The other data set has the same document, marked by the same user.
    const auto onLaptop = [](const std::function<void()>& work) {
        const QScopedValueRollback central(glb_strCentralPath, QString("C:\\Laptop"));
        const QScopedValueRollback name(glb_strDataSetName, QString("Laptop"));
        work();
    };
    const QByteArray before = stored();
    onLaptop([] { edit("on site"); });
    EXPECT_FALSE(ReadRecoverInfo());
    EXPECT_TRUE(person.messages.value(0).text.contains("BR-300-A Sht. 01 on the data set Laptop"));
    EXPECT_FALSE(checkIn());
    EXPECT_FALSE(abandonSession(ReadSessionRecord().value(), {}));
    person.answers = {Answer::No};
    EXPECT_FALSE(open("/OPEN"));
    EXPECT_EQ(stored(), before);
    onLaptop([] { EXPECT_TRUE(ReadRecoverInfo() && checkIn()); });
    EXPECT_EQ(stored(), "on site");

    // A merge runs beside whatever is open there.
    for (const bool edits : {true, false}) {
        onLaptop([&] {
            changeMinutes(edits ? "[USE] = 'NO'" : "[USE] = 'BY MANAGER'");
            person.answers = {Answer::Yes};
            EXPECT_TRUE(open("/OPEN"));
        });
        person.messages.clear();
        glb_strSwitch = "/MERGE";
        EXPECT_FALSE(ReadRecoverInfo());
        EXPECT_TRUE(person.messages.isEmpty());
        ASSERT_TRUE(ReadSessionRecord()) << edits;
        onLaptop([] { discardSession(*ReadSessionRecord()); });
    }

    changeMinutes("[USE] = 'NO'");
    onLaptop([] { edit("set aside"); });
    person.answers = {Answer::Yes};
    EXPECT_TRUE(vacateWorkingSet());
    EXPECT_EQ(rescued(), "set aside");
    EXPECT_EQ(minutes().USE, "BY MANAGER");
    EXPECT_TRUE(isOver());
}

TEST_F(SessionTest, WorkOnADocumentThatHasGoneIsParked) {
    editTextsWith(R"(printf edited > "$1"; printf half > "$1.tmp")");
    struct Deleter : PleaseWait {
        void show(const QString& text, const QString&) override {
            if (text.startsWith("Releasing")) changeMinutes("[SHEETNO] = '99'");
        }
        void progress(int, int) override {}
        void close() override {}
    } deleter;
    {
        const Provided<PleaseWait> shown(deleter);
        EXPECT_TRUE(open());
    }
    EXPECT_EQ(files::read(localFile("BACKDIR\\2.TXT")), "edited");
    EXPECT_EQ(files::read(localFile("BACKDIR\\2.TXT.tmp")), "half");
    EXPECT_TRUE(person.messages.value(0).text.contains("BACKDIR\\2.*"));
    EXPECT_FALSE(files::exists(workingBase() + ".TXT.tmp"));
    EXPECT_EQ(files::read(localFile("BACKDIR\\2.BDF")), "BR-300-A\r\n01\r\nMAIN\r\n");
    EXPECT_TRUE(isOver());
}
