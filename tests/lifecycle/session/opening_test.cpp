#include "lifecycle/session/at_work.h"

#include "docfiles/local_files.h"

#include "desktop/leaving.h"
#include "register/references.h"

using ask::Answer;
using namespace at_work;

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

TEST_F(SessionTest, AbandonedWorkIsDiscardedAndWhatWasSavedWhileViewingIsKept) {
    const QByteArray before = stored();
    editTextsWith(R"(printf edited > "$1"; echo list > "${1%.*}.PLO")");
    windows.atCheckIn = [] {
        EXPECT_TRUE(abandonSession(*ReadSessionRecord(), {.status = "ISSUED", .notes = "no"}));
    };
    ASSERT_TRUE(open());
    EXPECT_EQ(QStringList({minutes().USE, minutes().ISSUE, minutes().NOTES}),
              QStringList({"NO", "REGISTERED", "no"}));
    EXPECT_TRUE(isOver());
    EXPECT_EQ(rescued(), "");

    // The same user has it open on another workstation.
    changeMinutes("[USE] = 'BY MANAGER'");
    windows.atCheckIn = [] { FAIL(); };
    person.answers = {Answer::Yes};
    ASSERT_TRUE(open());
    EXPECT_EQ(person.messages.value(person.messages.size() - 2).text,
              "Document was View Only !! No Update Done !!");
    EXPECT_EQ(rescued(), "edited");
    EXPECT_EQ(minutes().USE, "BY MANAGER");
    EXPECT_TRUE(isOver());
    EXPECT_EQ(stored(), before);
}

TEST_F(SessionTest, EveryReasonAgainstEditingIsAsked) {
    const struct {
        std::function<void(DocRecord&)> make;
        QList<Answer> answers;
        OpenMode mode;
        const char* last;
    } cases[] = {{[](DocRecord& one) { files::setReadOnly(one.DWGFILE, true), one.ISSUE = "ISSUED_"; },
                  {Answer::Yes},
                  OpenMode::View,
                  "Document Is Issued"},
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

TEST_F(SessionTest, ADocumentIsOpenedInNoProgramForOtherTypesUnlessThePersonTrustsIt) {
    editTextsWith(R"(sh "$1")");
    files::write(minutes().FILEDESC + ".MACRO", "echo run > C.TXT");
    changeMinutes("[EXT] = '.MACRO'");
    desktopDb().execute(
        "INSERT INTO [AppsTable] ([APPNAME],[TYPE],[EXT],[AppPath],[AppRunfile]) "
        "VALUES ('SHOW','VIEW','.PDF','C:\\My Programs','editor')");
    for (const char* viewer : {"INTERNAL", "SHOW"}) {
        desktopDb().execute("UPDATE [AppsTable] SET [AppViewer] = ? WHERE [EXT] = '.TXT'", {viewer});
        person.answers = {Answer::No};
        EXPECT_FALSE(qstrcmp(viewer, "SHOW") == 0 ? bool(outsideViewerOf(minutes())) : open());
        EXPECT_TRUE(person.messages.last().text.contains("is not set up for .MACRO files"));
    }
    files::write(minutes().FILEDESC + ".A\n\nB ?\n\nC", "echo run > C.TXT");
    changeMinutes("[EXT] = '.A\n\nB ?\n\nC'");
    person.answers = {Answer::No};
    EXPECT_FALSE(open());
    EXPECT_TRUE(person.messages.last().text.contains("for .A B ? C files")) << "no question of its own";
    changeMinutes("[EXT] = '.MACRO'");
    EXPECT_TRUE(isOver());
    for (const char* set : {"([APPNAME],[TYPE],[EXT]) VALUES ('SHOW','VIEW','.MACRO')",
                            "([APPNAME],[TYPE],[EXT],[AppViewer]) VALUES ('CAD','EDIT','.MACRO','SHOW')"}) {
        desktopDb().execute(QString("INSERT INTO [AppsTable] ") + set);
        EXPECT_TRUE(outsideViewerOf(minutes())) << "the workstation has it for these, too";
        desktopDb().execute("DELETE FROM [AppsTable] WHERE [EXT] = '.MACRO'");
    }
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

TEST_F(SessionTest, APersonIsAskedAboutHisOwnFolderBeforeAnythingIsDeletedOrReadThere) {
    const QScopedValueRollback<QString> office(glb_strCentralPath, "S:\\Office\\Central");
    files::write(minutes().FILEDESC + ".BRP", "his model");  // lies on C: here
    EXPECT_FALSE(open("/OPEN"));
    ASSERT_FALSE(person.messages.isEmpty());
    EXPECT_TRUE(person.messages[0].text.contains("on this computer alone"))
        << person.messages[0].text.toStdString();

    const DocKey issued{"BR-100-B", "01", "MAIN"};
    const QList<DocKey> before = ReturnRefs(issued);
    files::write(findDocument(issued.DWGNO, issued.SHEETNO, issued.DBSOURCE)->FILEDESC + ".RFA",
                 "his list,01\n");
    person.answers = {Answer::Yes};  // to look at it only
    EXPECT_EQ(OpenDocByKey(issued), LinkOpened::Failed);
    EXPECT_EQ(ReturnRefs(issued), before);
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
    person.answers = {Answer::No};
    EXPECT_FALSE(viewersMayRunOn()) << "what is saved there later would change the document";
    leaveViewers();
    EXPECT_FALSE(files::readOnly(document.DWGFILE));
    EXPECT_TRUE(viewersMayRunOn());

    // A window that was open before may still show what is in force, and save into it.
    document.ISSUE = "ISSUED";
    (void)outsideViewerOf(document);
    endInterruptedViews();
    EXPECT_TRUE(files::readOnly(document.DWGFILE));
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
