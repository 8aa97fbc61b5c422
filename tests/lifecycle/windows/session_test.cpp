#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QScopedValueRollback>
#include <QTimer>

#include "docfiles/backups.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/session/edit_session.h"
#include "docfiles/windows/folstat.h"
#include "lifecycle/session/open_document.h"
#include "parts/parts_fixture.h"
#include "platform/database/connection.h"
#include "platform/wait/wait.h"
#include "platform/windows/tool_bar.h"
#include "register/save.h"
#include "startup/work.h"
#include "support/desktop.h"
#include "support/edit_sessions.h"
#include "support/when_open.h"

using ask::Answer;

namespace {

class SessionWindowsTest : public DesktopTest {
protected:
    static Entry& key(Form& window, const QString& name) { return (*window.findChild<ToolBar*>())[name]; }

    QObject m_owner;
};

}  // namespace

TEST_F(SessionWindowsTest, BacksUpRestoresAndChecksInAtALevel) {
    editTextsWith(R"(while [ -e "$1" ] && [ ! -e "${1%.*}.ITL" ]; do sleep 0.05; done)");
    glb_blnShowBanner = true;
    Folfound& desktop = openDesktop("ENGINEER");
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [NOTES] = 'UNKNOWN' WHERE [DWGNO] = 'BR-300-A'");
    selectDocument("BR-300-A");
    onceOpen(m_owner, "Folstat", [&](Form& banner) {
        EXPECT_TRUE(desktop.isBlocked());
        EXPECT_EQ(banner.findChild<QLabel*>("stTitle")->text(), "Notes of a meeting");
        files::write(workingBase() + ".TXT", "good");
        person.texts = {"before lunch"};
        person.answers = {Answer::Ok, Answer::Ok, Answer::Ok};
        banner.menus()["mnubackcurrent"].click();
        files::write(workingBase() + ".TXT", "spoilt");
        Form::of<Folstat>().prepareOptions();
        database::Connection list(database::Kind::File);
        list.open(glb_strDataPath + "\\BACKDRAW.MDB");
        list.execute(
            "CREATE TRIGGER [full] BEFORE INSERT ON [Backdraw] BEGIN SELECT RAISE(ABORT, 'full'); END");
        banner.menus()["mnurestorelist0"].click();
        EXPECT_EQ(files::read(workingBase() + ".TXT"), "spoilt") << "there is no other copy of it";
        list.execute("DROP TRIGGER [full]");
        banner.menus()["mnurestorelist0"].click();
        const QString before = backupsOf("BR-300-A", "01").value(1).number;
        EXPECT_EQ(files::read(glb_strCentralPath + "\\BACKDRAW\\B" + before + ".TXT"), "spoilt")
            << "he may have chosen the wrong backup";
        files::write(workingBase() + ".ITL", "ends the editor");
    });
    onceOpen(m_owner, "Follevel", [&](Form& window) {
        EXPECT_FALSE(key(window, "DELETE").enabled());
        EXPECT_FALSE(window.findChild<QLabel*>("lblStillOpen")->isVisible());
        window.unload(CloseReason::User);
        QEvent logOff(QEvent::Quit);
        QCoreApplication::sendEvent(qApp, &logOff);
        EXPECT_FALSE(logOff.isAccepted());
        EXPECT_EQ(person.messages.last().text, "You need to check in any open documents first");
        person.answers = {Answer::No};
        key(window, "NOCHECKIN").click();
        EXPECT_TRUE(window.isLoaded());
        auto* levels = window.findChild<QListWidget*>();
        levels->setCurrentItem(levels->findItems("40%-COMPLETE", Qt::MatchExactly).value(0));
        StatusBar& status = *window.findChild<StatusBar*>("StatusBar1");
        EXPECT_TRUE(status["MESSAGE"].text().endsWith("will be 40%-COMPLETE"));
        auto* notes = window.findChild<QPlainTextEdit*>("Notes");
        QTest::mouseClick(notes->viewport(), Qt::LeftButton);
        QTest::keyClicks(notes, "half way");
        BorrowedTable("NEWMAIN")->execute(
            "UPDATE [NEWMAIN] SET [NOTES] = 'for Monday' WHERE [DWGNO] = 'BR-300-A'");
        key(window, "CHECKIN").click();
    });
    choose("editdrawpull");
    EXPECT_EQ(files::read(minutes().DWGFILE), "good");
    EXPECT_EQ(QStringList({glb_CurrentDoc.USE, glb_CurrentDoc.ISSUE, glb_CurrentDoc.NOTES}),
              QStringList({"NO", "40%-COMPLETE", "for Monday\r\nhalf way"}));
    EXPECT_FALSE(desktop.isBlocked() || Form::find("Folstat"));
}

TEST_F(SessionWindowsTest, TheBannerStartsTheSitesProgramsAndNamesThoseThatAreMissing) {
    editTextsWith(R"(echo "$1" >> "$0.started")");
    const QScopedValueRollback programs(glb_strProgPath, QString("C:\\My Programs"));
    files::move("C:\\My Programs\\editor", "C:\\My Programs\\VOZEVAR");
    QFile::setPermissions(files::native("C:\\My Programs\\VOZEVAR"), QFile::ReadOwner | QFile::ExeOwner);
    Folstat& banner = Form::of<Folstat>();
    for (const char* entry : {"mnuclipmerge", "mnunewclip", "mnudocdetails"}) banner.menus()[entry].click();
    banner.unload();
    EXPECT_EQ(files::read("C:\\My Programs\\VOZEVAR.started"), "/CLIPMERGE\n/CLIPNEW\n");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.contains("(MENDRIX.EXE) is not installed"));
}

TEST_F(SessionWindowsTest, ANoToALostWorkingCopyChangesNothingAndIsTheLastWord) {
    editTextsWith(R"(rm "$1")");
    openDesktop();
    selectDocument("BR-300-A");
    onceOpen(m_owner, "Follevel", [&](Form& window) {
        person.answers = {Answer::No};
        key(window, "CHECKIN").click();
        EXPECT_EQ(person.messages.size(), 1);
        EXPECT_TRUE(window.isLoaded() && !window.isBlocked());
        EXPECT_EQ(minutes().USE, "BY MANAGER");
        files::write(workingBase() + ".TXT", "found again");
        key(window, "CHECKIN").click();
    });
    choose("editdrawpull");
    EXPECT_EQ(files::read(minutes().DWGFILE), "found again");
}

TEST_F(SessionWindowsTest, RecyclesANewDocumentAfterTwoQuestions) {
    editTextsWith(R"(rm "$1")");
    openDesktop();
    selectDocument("BR-300-A");
    person.answers = {Answer::Yes, Answer::Yes};
    onceOpen(m_owner, "Follevel", [](Form& window) { key(window, "DELETE").click(); });
    choose("editdrawpull");
    EXPECT_EQ(minutes().DWGNO, "");
    EXPECT_TRUE(fnNoDocSelected());
    EXPECT_FALSE(ReadSessionRecord());
}

TEST_F(SessionWindowsTest, ViewingLeavesTheFilesAttributesAsTheyWere) {
    editTextsWith(R"(stat -c %A "$1" | cut -c3 | tr -d '\n' >> "$1.seen"; sleep 0.1)");
    desktopDb().execute("UPDATE [AppsTable] SET [TYPE] = 'VIEW' WHERE [EXT] = '.TXT'");
    const Folfound& desktop = openDesktop("READER");
    selectDocument("BR-300-A");
    const QString file = minutes().DWGFILE;
    for (const bool readOnly : {false, true}) {
        glb_ServerSettings.ViewWhileEdit = !readOnly;
        files::setReadOnly(file, readOnly);
        choose("mnuDocView");
        EXPECT_EQ(desktop.isBlocked(), !glb_ServerSettings.ViewWhileEdit);
        EXPECT_TRUE(files::readOnly(file));
        const auto isOver = [&] { return files::readOnly(file) == readOnly && !desktop.isBlocked(); };
        EXPECT_EQ(waits::until(isOver, std::chrono::seconds(10)), waits::End::Done);
    }
    EXPECT_EQ(files::read(file + ".seen"), "--");
}

TEST_F(SessionWindowsTest, AHostedStartClosesOnlyWhenItHasDelivered) {
    glb_strSwitch = "/OPEN";
    openDesktop();
    selectDocument("BR-100-B");
    person.answers = {Answer::No};
    choose("editdrawpull");
    EXPECT_TRUE(Form::loaded<Folfound>());
    selectDocument("BR-300-A");
    choose("editdrawpull");
    EXPECT_FALSE(Form::loaded<Folfound>());
    EXPECT_TRUE(files::exists(workingBase() + ".TXT"));
    glb_strSwitch.clear();
}

TEST_F(SessionWindowsTest, TheCheckInKeyTakesOverADrawingsPartsListIfItHasOne) {
    const DocKey sheet = GetDocKey(minutes());
    files::move(minutes().DWGFILE, minutes().FILEDESC + ".DWG");
    changeMinutes("[EXT] = '.DWG'");
    desktopDb().execute("INSERT INTO [AppsTable] ([APPNAME],[TYPE],[EXT]) VALUES ('NOTE','EDIT','.DWG')");
    glb_ServerSettings.PartsEnabled = true;
    addParts({"A", "B"});
    addRows(sheet, {{"B", "9", 1}});
    openDesktop();
    selectDocument("BR-300-A");
    const std::pair<QByteArray, QString> cases[] = {{"", "9 B 1"},
                                                    {R"(echo 1,A,2 > "${1%.*}.PLO")", "1 A 2"}};
    for (const auto& [script, list] : cases) {
        editTextsWith(script);
        onceOpen(m_owner, "Follevel", [](Form& window) { key(window, "CHECKIN").click(); });
        choose("editdrawpull");
        EXPECT_EQ(listOf(sheet), list);
    }
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.contains("9 B: 1")) << "somebody has entered that";
}

TEST_F(SessionWindowsTest, AnotherProgramGoesFromADraftBackToItsPart) {
    struct LogOnShown : LogOnWindow {
        End ask(const QString&, const QString&) override { return End::Left; }
        void close() override { shown = false; }
        bool shown = true;
    } logOn;
    DocRecord draft = minutes();
    draft.SHEETNO = "90";
    draft.FILEDESC += "-draft";
    files::write(draft.FILEDESC + ".TXT", "draft");
    ASSERT_TRUE(fnSaveDoc(draft, SaveMode::New));
    openDesktop();
    const QScopedValueRollback started(glb_strSwitch, QString("/OPEN"));
    ASSERT_TRUE(OpenDocNow(draft));
    files::write(workingBase() + ".TXT", "dimensioned");

    glb_strSwitch = "/OPENPART";
    onceOpen(m_owner, "Follevel", [&](Form& window) {
        EXPECT_FALSE(logOn.shown);
        key(window, "CHECKIN").click();
    });
    doWork({.logOn = logOn, .sessions = provided<EditSessions>(), .lifeCycle = provided<LifeCycle>()}, {});
    EXPECT_EQ(files::read(draft.FILEDESC + ".TXT"), "dimensioned");
    EXPECT_EQ(findDocument("BR-300-A", "90", "MAIN")->USE + ' ' + minutes().USE, "NO BY MANAGER");
    EXPECT_EQ(files::read(workingBase() + ".TXT"), files::read(minutes().DWGFILE));
    EXPECT_EQ(ReadSessionRecord().value().document.SHEETNO, "01");
}
