#include <QElapsedTimer>
#include <QScopedValueRollback>
#include <QTimer>

#include "docfiles/app_table.h"
#include "docfiles/backups.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/services.h"
#include "docfiles/state.h"
#include "foundation/please_wait.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/open_document.h"
#include "lifecycle/session/open_mode.h"
#include "lifecycle/session/recovery.h"
#include "lifecycle/session/view_in_place.h"
#include "platform/clock/clock.h"
#include "platform/files/lines.h"
#include "platform/wait/wait.h"
#include "register/activity.h"
#include "register/document_state.h"
#include "register/messages.h"
#include "register/save.h"
#include "register/trustees.h"
#include "support/both_kinds.h"
#include "support/broken_line.h"
#include "support/disk_trouble.h"
#include "support/edit_sessions.h"
#include "support/kills.h"
#include "support/printing.h"
#include "support/scripted_person.h"

using ask::Answer;

namespace {

bool checkIn(const CheckIn& wanted = {}) {
    return CheckInDoc(ReadSessionRecord().value(), wanted) == CheckedIn::Done;
}

struct FakeWindows : SessionWindows {
    QString askDevelopmentNote() override { return note(); }
    void showBanner() override {}
    void closeBanner() override {}
    void checkIn(bool) override { atCheckIn(); }
    void copyToClipboard(const QString& text) override { clipboard = text; }
    void leave() override { left = true; }
    std::optional<DocKey> chooseLink(const QList<DocRecord>& matches) override {
        offered = matches.size();
        return links.isEmpty() ? std::nullopt : std::optional(links.takeFirst());
    }

    std::function<QString()> note;
    std::function<void()> atCheckIn = [] { EXPECT_TRUE(::checkIn()); };
    QString clipboard;
    bool left = false;
    qsizetype offered = 0;
    QList<DocKey> links;
};

/// A person at a workstation with an empty working set.
class Working {
protected:
    Working() { LoadUserProfile("MANAGER"); }
    ~Working() {
        glb_strSwitch.clear();
        clocks::hold({});
    }

    static bool open(const QString& start = {}) {
        glb_strSwitch = start;
        DocRecord document = minutes();
        return OpenDocNow(document);
    }
    /// Checks the minutes out for another program, which edits them.
    static void edit(const QByteArray& content) {
        ASSERT_TRUE(open("/OPEN"));
        files::write(workingBase() + ".TXT", content);
    }
    static QByteArray stored() { return files::read(minutes().DWGFILE); }
    static bool isOver() {
        return extensionsOf(workingBase()).isEmpty() && !ReadSessionRecord() && !readSessionState();
    }
    /// What has been rescued, which is taken away.
    static QByteArray rescued() {
        const QString folder = localFile("Orphans");
        QByteArray content;
        for (const QString& name : files::list(folder)) {
            if (name.endsWith(".TXT")) content += files::read(folder + '\\' + name);
            files::remove(folder + '\\' + name);
        }
        return content;
    }

    ScriptedPerson person;
    FakeWindows windows;
    Provided<SessionWindows> m_provided{windows};
};

struct WithDataSet {
    TestDataSet data;
};
class SessionTest : public testing::Test, protected WithDataSet, protected Working {};
class SessionOnBoth : public OnBothKinds, protected Working {};

}  // namespace

TEST_P(SessionOnBoth, AnEditComesBackWithWhatTheApplicationAdded) {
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
        EXPECT_TRUE(checkIn({.status = "40%-COMPLETE", .notes = "done", .developmentNote = "second"}));
    };
    ASSERT_TRUE(open());
    const DocRecord after = minutes();
    EXPECT_EQ(QStringList({after.USE, after.ISSUE, after.NOTES, after.TITLE}),
              QStringList({"NO", "40%-COMPLETE", "done", "Renamed"}));
    EXPECT_EQ(after.IREV, 2);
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

TEST_F(SessionTest, WorkThatWouldOverwriteAnothersIsRescued) {
    const struct {
        std::function<void()> meanwhile;
        const char* mark;
    } cases[] = {{[] { changeMinutes("[USE] = 'BY ENGINEER'"); }, "BY ENGINEER"},
                 {[] { changeMinutes("[ISSUE] = 'ISSUED'"); }, "NO"},
                 {[] { changeMinutes("[ISSUE] = 'ISSUED_'"); }, "NO"},
                 {[] { changeMinutes("[ISSUE] = 'ARCHIVED'"); }, "NO"},
                 {[] { changeMinutes("[ONLINE] = 'OFFLINE'"); }, "NO"},
                 {[] { files::write(minutes().DWGFILE, "somebody else's"); }, "NO"}};
    for (const auto& [meanwhile, mark] : cases) {
        changeMinutes("[USE] = 'NO', [ISSUE] = 'REGISTERED', [ONLINE] = 'ONLINE'");
        edit("mine");
        meanwhile();
        const QByteArray theirs = stored();
        EXPECT_TRUE(checkIn());
        EXPECT_EQ(stored(), theirs);
        EXPECT_EQ(rescued(), "mine");
        EXPECT_EQ(minutes().USE, mark);
        EXPECT_TRUE(isOver());
    }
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

TEST_F(SessionTest, ACheckInIssuesNothing) {
    edit("mine");
    EXPECT_FALSE(checkIn({.status = "ISSUED"}));
    EXPECT_EQ(minutes().ISSUE, "REGISTERED");
    EXPECT_TRUE(ReadSessionRecord());
}

TEST_F(SessionTest, ADocumentThatGetsAnOwnerWhileItIsBeingOpenedIsOnlyShown) {
    glb_ServerSettings.Developmentrevisions = true;
    windows.note = [] {
        changeMinutes("[CHECKED] = 'EVA'");
        return "too late";
    };
    EXPECT_TRUE(open("/OPEN"));
    EXPECT_FALSE(ReadSessionRecord()->edits);
    EXPECT_EQ(minutes().USE, "NO");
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

TEST_F(SessionTest, AWriteProtectedWorkingCopyIsStoredWritable) {
    edit("protected by its application");
    files::setReadOnly(workingBase() + ".TXT", true);
    EXPECT_TRUE(checkIn());
    EXPECT_EQ(stored(), "protected by its application");
    EXPECT_FALSE(files::readOnly(minutes().DWGFILE));
    EXPECT_TRUE(isOver());
}

TEST_F(SessionTest, ViewingAndAbandoningDiscardTheWholeWorkingSet) {
    const QByteArray before = stored();
    editTextsWith(R"(printf edited > "$1"; echo list > "${1%.*}.PLO")");
    windows.atCheckIn = [] {
        EXPECT_TRUE(abandonSession(*ReadSessionRecord(), {.status = "ISSUED", .notes = "no"}));
    };
    ASSERT_TRUE(open());
    EXPECT_EQ(QStringList({minutes().USE, minutes().ISSUE, minutes().NOTES}),
              QStringList({"NO", "REGISTERED", "no"}));
    EXPECT_TRUE(isOver());

    // The same user has it open on another workstation.
    changeMinutes("[USE] = 'BY MANAGER'");
    windows.atCheckIn = [] { FAIL(); };
    person.answers = {Answer::Yes};
    ASSERT_TRUE(open());
    EXPECT_EQ(person.messages.last().text, "Document was View Only !! No Update Done !!");
    EXPECT_EQ(minutes().USE, "BY MANAGER");
    EXPECT_TRUE(isOver());
    EXPECT_EQ(stored(), before);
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
            EXPECT_TRUE(restoreBackup(backupsOf(second.DWGNO, "01").value(0).number) && checkIn());
        });
        EXPECT_TRUE(OpenDocNow(second));
        windows.atCheckIn = checkingIn;
        EXPECT_EQ(files::read(second.DWGFILE), "the second");
        EXPECT_TRUE(person.messages.isEmpty());
    }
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
    EXPECT_FALSE(files::exists(workingBase() + ".TXT.tmp"));
    EXPECT_EQ(files::read(localFile("BACKDIR\\2.BDF")), "BR-300-A\r\n01\r\nMAIN\r\n");
    EXPECT_TRUE(isOver());
}

TEST_F(SessionTest, EveryReasonAgainstEditingIsAsked) {
    const struct {
        std::function<void(DocRecord&)> make;
        QList<Answer> answers;
        OpenMode mode;
        const char* last;
    } cases[] = {
        {[](DocRecord& one) { one.ISSUE = "ISSUED_"; }, {Answer::Yes}, OpenMode::View, "Document Is Issued"},
        {[](DocRecord& one) { one.ISSUE = "IN-WORKFLOW", one.ONLINE = "OFFLINE"; },
         {Answer::No, Answer::Yes},
         OpenMode::Cancelled,
         "Document Is currentley offline"},
        {[](DocRecord& one) { one.DBSOURCE = "SCAN"; },
         {Answer::Yes},
         OpenMode::View,
         "Document Is in the scanned"},
        {[](DocRecord&) { changeMinutes("[CHECKED] = 'EVA'"); },
         {},
         OpenMode::View,
         "Document BR-300-A sht. 01"},
        {[](DocRecord& one) { files::setReadOnly(one.DWGFILE, true); },
         {Answer::Yes},
         OpenMode::View,
         "The document has a read only attribute"},
        {[](DocRecord&) {
             SetProjectTrustee("ENGINEER", "P", "BRIDGE", {true, true});
         },
         {Answer::Yes},
         OpenMode::View,
         "Your security rights only allow view"},
        {[](DocRecord&) { SetProjectTrustee("ENGINEER", "P", "BRIDGE", {true}); },
         {Answer::Yes},
         OpenMode::Cancelled,
         "Your security do not allow view"}};
    LoadUserProfile(glb_strUserName = "ENGINEER");
    glb_ServerSettings.ProjectSecurity = true;
    for (const auto& [make, answers, mode, last] : cases) {
        changeMinutes("[CHECKED] = 'No'");
        DocRecord document = minutes();
        files::setReadOnly(document.DWGFILE, false);
        make(document);
        person.answers = answers;
        EXPECT_EQ(DecideOpenMode(document), mode) << last;
        EXPECT_TRUE(person.answers.isEmpty() && person.messages.last().text.startsWith(last)) << last;
    }
    EXPECT_FALSE(outsideViewerOf(minutes()));
    EXPECT_TRUE(person.messages.last().text.startsWith("You do not have the rights to view"));
}

TEST_F(SessionTest, AFileOnARemovableDiscIsAskedForUntilItIsFoundOrThePersonCancels) {
    DocRecord document = minutes();
    document.ONLINE = "REMOVABLE";
    document.DWGFILE = "G:\\CDS\\NOTES.TXT";
    files::createFolder("C:\\Copied");
    files::write("C:\\Copied\\NOTES.TXT", "notes");
    person.texts = {"G:\\CDS\\OTHER.TXT", "\\Copied\\NOTES.TXT"};
    EXPECT_EQ(LocateDocFile(document), "C:\\Copied\\NOTES.TXT");
    person.texts = {"G:\\CDS\\OTHER.TXT"};
    EXPECT_EQ(LocateDocFile(document), std::nullopt);
    EXPECT_EQ(person.inputs.size(), 4) << "not again after Cancel";
}

TEST_F(SessionTest, AnEditAndEachViewEndWithTheirOwnProgram) {
    editTextsWith(R"(while [ -e "$1" ] && [ ! -e "${1%.*}.ITL" ]; do sleep 0.02; done)");
    struct Program {
        const char* runs;
        const char* file;
    };
    const Program viewers[] = {
        {"C:\\1.RUN", "C:\\Seen\\A.TXT"}, {"C:\\2.RUN", "C:\\Seen\\A.TXT"}, {"C:\\3.RUN", "C:\\Seen\\B.TXT"}};
    files::createFolder("C:\\Seen");
    for (const Program& viewer : viewers) files::write(viewer.file, "seen");

    glb_ServerSettings.ViewWhileEdit = true;
    constexpr int editor = 3;
    for (const QList<int>& order : {QList{0, 1, 2, editor}, {editor, 2, 1, 0}, {1, editor, 0, 2}}) {
        QSet<int> running{0, 1, 2, editor};
        bool edits = true;
        windows.atCheckIn = [&] { edits = !checkIn(); };
        const auto asExpected = [&] {
            return edits == running.contains(editor) &&
                   files::readOnly("C:\\Seen\\B.TXT") == running.contains(2) &&
                   files::readOnly("C:\\Seen\\A.TXT") == (running.contains(0) || running.contains(1));
        };
        QTimer whenEditing;
        QObject::connect(&whenEditing, &QTimer::timeout, [&] {
            if (glb_intEditSessions == 0) return;
            whenEditing.stop();
            for (const Program& viewer : viewers) {
                files::write(viewer.runs, "");
                DocRecord document = minutes();
                document.DWGFILE = viewer.file;
                viewInPlace(document, {"NOTE", {"C:\\My Programs\\editor", {viewer.runs}}});
            }
            for (const int one : order) {
                EXPECT_TRUE(asExpected());
                running.remove(one);
                one == editor ? files::write(workingBase() + ".ITL", "") : files::remove(viewers[one].runs);
                // As in a window that the person has open meanwhile.
                QElapsedTimer since;
                since.start();
                waits::forPerson([&] { return asExpected() || since.hasExpired(10'000); });
                EXPECT_TRUE(asExpected()) << one;
            }
        });
        whenEditing.start(10);
        EXPECT_TRUE(open());
    }

    files::write(viewers[0].runs, "");
    DocRecord document = minutes();
    viewInPlace(document, {"NOTE", {"C:\\My Programs\\editor", {viewers[0].runs}}});
    EXPECT_TRUE(files::readOnly(document.DWGFILE));
    leaveViewers();
    EXPECT_FALSE(files::readOnly(document.DWGFILE));
    files::remove(viewers[0].runs);
}

TEST_F(SessionTest, AFileThatAKilledProgramWasViewingBecomesWritableAtTheNextStart) {
    const DocRecord document = minutes();
    editTextsWith("kill -9 $PPID");
    for (const bool readOnly : {false, true}) {
        files::setReadOnly(document.DWGFILE, readOnly);
        EXPECT_TRUE(killedAt(0, [&] {
            viewInPlace(document, {"NOTE", {"C:\\My Programs\\editor", {}}});
            WaitSeconds(10);
        }));
        EXPECT_TRUE(files::readOnly(document.DWGFILE));
        EXPECT_FALSE(ReadRecoverInfo());
        EXPECT_EQ(files::readOnly(document.DWGFILE), readOnly);
    }
}

TEST_F(SessionTest, ALinkLeadsToItsSheet) {
    const auto follow = [](const QString& request) {
        glb_strSwitch = "/LINK";
        files::writeLines(localFile("VMLINK.REQ"), {request});
        ResolveLinkRequest();
    };
    for (const char* nothing : {"", "BR_300", "%300"}) {
        person.messages.clear();
        follow(nothing);
        ASSERT_FALSE(person.messages.isEmpty()) << nothing;
        EXPECT_EQ(person.messages.last().text, "A link matching that description could not be found");
    }
    follow("BR-100-B");
    EXPECT_EQ(windows.offered, 2);
    EXPECT_TRUE(isOver());

    windows.links = {{"BR-100-B", "02", "MAIN"}, {"BR-300-A", "01", "MAIN"}};
    person.answers = {Answer::No};
    follow("BR-");
    EXPECT_EQ(windows.offered, 5);
    EXPECT_EQ(extensionsOf(workingBase()), ".DAT .MDB .TXT");
    EXPECT_EQ(minutes().USE, "BY MANAGER");
    EXPECT_TRUE(newSessionSignalled());
}

TEST_F(SessionTest, TheApplicationGetsItsFileAsOneArgument) {
    const auto command =
        commandFor({.AppPath = "C:\\My CAD", .AppRunfile = "cad.exe", .AppSuffix = " /b"}, "C:\\a b;x.DWG");
    EXPECT_EQ(command->program, "C:\\My CAD\\cad.exe");
    EXPECT_EQ(command->arguments, QStringList({files::native("C:\\a b;x.DWG"), "/b"}));
    EXPECT_EQ(ReadAppsEntry("pdf", ".TXT", "EDIT")->Ext, ".PDF");
    EXPECT_EQ(ReadAppsEntry("[NONE]", ".txt", "EDIT")->AppName, "NOTE");
    EXPECT_FALSE(ReadAppsEntry("NOTE", ".TXT", "VIEW"));
}
