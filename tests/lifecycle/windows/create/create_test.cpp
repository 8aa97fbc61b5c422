#include <QAbstractItemView>
#include <QCheckBox>
#include <QClipboard>
#include <QPlainTextEdit>
#include <QScopedValueRollback>
#include <QTest>
#include <QToolButton>

#include "config/windows/property_grid.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/state.h"
#include "lifecycle/import/check.h"
#include "lifecycle/windows/create/frm_import_problem.h"
#include "lifecycle/windows/create/new_document.h"
#include "parts/catalogue.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/file_chooser.h"
#include "platform/windows/tool_bar.h"
#include "platform/zip/zip.h"
#include "register/document_marks.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/save.h"
#include "register/trustees.h"
#include "support/desktop.h"
#include "support/edit_sessions.h"

namespace {

class Creating : public DesktopTest {
protected:
    Creating() {
        glb_ServerSettings.RealNames = true;
        BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [DRAWINGREGISTER] = 'GENERAL'");
        files::createFolder("C:\\In");
        files::createFolder(data.set.centralPath + "\\BORDERS");
        files::write(data.set.centralPath + "\\BORDERS\\A3.SVG", "border");
        files::write(data.set.centralPath + "\\BORDERS\\A3.RFA", "BR-300-A,01,MAIN");
        files::writeLines(data.set.centralPath + "\\SEPARATOR.TXT", {"-"});
        QObject::connect(&m_watch, &QTimer::timeout, [this] { takeNextStep(); });
        m_watch.start(5);
    }
    ~Creating() override { EXPECT_TRUE(m_steps.isEmpty()) << m_steps.value(0).first.toStdString(); }

    /// What the user does in the windows that come up, in their order.
    void in(const QString& window, std::function<void(QWidget&)> act) { m_steps.append({window, act}); }

    void inChooser(const QString& path, std::function<void(QWidget&)> fill = {}) {
        in("vmCmdlg", [=](QWidget& window) {
            if (fill) fill(window);
            // As for somebody who types there. A busy machine hasn't given the field the focus yet.
            window.findChild<QAbstractItemView*>("listView")->clearSelection();
            window.findChild<QLineEdit*>("fileNameEdit")->setText(files::native(path));
            static_cast<QDialog&>(window).accept();
        });
    }

    void takeProposedNumber() {
        in("frmNumbering", [](QWidget& window) { window.findChild<QPushButton*>("btnOk")->click(); });
    }

    /// Enters "KEY=value" for each, and presses a tool button.
    void inNewDocument(const QStringList& entries, const QString& key = "REGISTER") {
        in("frmNewDoc", [=](QWidget& window) {
            enter(window, entries);
            EXPECT_TRUE(tool(window, key).enabled());
            tool(window, key).click();
            window.close();
        });
    }

    static void enter(QWidget& window, const QStringList& entries) {
        for (const QString& entry : entries)
            EXPECT_TRUE(
                window.findChild<PropertyGrid*>()->enter(entry.section('=', 0, 0), entry.section('=', 1)))
                << entry.toStdString();
    }
    static Entry& tool(QWidget& window, const QString& key) {
        return (*window.findChild<ToolBar*>("Toolbar1"))[key];
    }
    static DocRecord stored(const QString& number, const QString& sheet = "01",
                            const QString& source = "MAIN") {
        return findDocument(number, sheet, source).value_or(DocRecord());
    }

    void waitForMessage(const QString& text) {
        EXPECT_EQ(waits::until([&] { return person.messages.value(person.messages.size() - 1).text == text; },
                               std::chrono::seconds(60)),
                  waits::End::Done);
    }

private:
    void takeNextStep() {
        for (QWidget* window : QApplication::topLevelWidgets())
            if (!m_steps.isEmpty() && window->isVisible() && window->objectName() == m_steps.first().first)
                return m_steps.takeFirst().second(*window);
    }

    QList<std::pair<QString, std::function<void(QWidget&)>>> m_steps;
    QTimer m_watch;
};

}  // namespace

TEST_F(Creating, ADocumentFromABaseDrawingAndItsSecondSheet) {
    Folfound& desktop = openDesktop();
    in("frmNumbering", [&](QWidget& window) {
        auto* number = window.findChild<QLineEdit*>("txtNumber");
        const QString proposed = number->text();
        EXPECT_EQ(window.focusWidget()->objectName(), "lstProject");
        number->setText("BR\u2011300\u200B");  // as it was copied from a letter
        window.findChild<QPushButton*>("btnOk")->click();
        EXPECT_EQ(person.messages.takeLast().text,
                  "An existing record for Document BR-300-A Sht. 01 was found");
        number->setText(proposed);
        window.findChild<QPushButton*>("btnOk")->click();
    });
    in("frmNewDoc", [&](QWidget& window) {
        EXPECT_TRUE(desktop.isBlocked());
        enter(window, {"TITLE=Ramp", "DRGTYPE=Plan"});
        EXPECT_FALSE(tool(window, "REGISTER").enabled());
        auto* grid = window.findChild<PropertyGrid*>();
        for (const char* key : {"DWGNO", "PROJECT", "APPROVED"}) EXPECT_FALSE(grid->enter(key, "X")) << key;
        EXPECT_FALSE(grid->enter("SCALE", QString(21, '1')));
        EXPECT_EQ(person.messages.takeLast().text, "Entry is too long");
        QTest::keyClick(&window, Qt::Key_Escape);
        EXPECT_TRUE(person.messages.takeLast().text.endsWith("discard it ?"));
    });
    in("frmNewDoc", [&](QWidget& window) {
        enter(window, {"DSIZE=A3", "SCALE=1:50", "TITLE="});
        EXPECT_FALSE(window.findChild<PropertyGrid*>()->enter("SCALE", QString(21, '1')));
        tool(window, "REGISTER").click();
        ASSERT_TRUE(window.isVisible()) << "the person has yet to see what was put back";
        person.messages.removeLast();
        tool(window, "REGISTER").click();
    });
    choose("createdoc");
    const DocRecord first = stored("BR-1001-A");
    EXPECT_EQ(QStringList({first.TITLE, first.SCALE, first.APP, first.ISSUE}).join('|'),
              "Ramp|1:50|DRAWING|REGISTERED");
    EXPECT_EQ(files::read(first.FILEDESC + ".SVG"), "border");
    EXPECT_TRUE(files::exists(first.FILEDESC + ".RFA")) << "each drawing refers to the office's notes";
    EXPECT_EQ(desktop.desk().grid().rowsOf(GetDocKey(first)).size(), 1);

    selectDocument("BR-1001-A");
    SetDocTrustee("READER", "P", "BR-1001-A", "01", {.Exist = true, .View = true});
    inNewDocument({"DSIZE=A3"});
    choose("Createsheet");
    EXPECT_EQ(docTrustees("BR-1001-A", "02").size(), 2);
    EXPECT_EQ(stored("BR-1001-A", "02").TITLE, "Ramp Sheet:-02");
    EXPECT_FALSE(desktop.isBlocked());
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(Creating, TwoWhoBeginTogetherLoseNoForm) {
    openDesktop();
    const auto registerOther = [](const QString& number) {
        DocRecord other = stored("BR-300-A");
        other.DWGNO = number;
        other.DRGNO = other.FILEDESC = "C:\\In\\" + number;
        ASSERT_TRUE(fnSaveDoc(other, SaveMode::New));
    };
    const QStringList entries = {"TITLE=Ramp", "DRGTYPE=Plan", "DSIZE=A3"};
    in("frmNumbering", [&](QWidget& window) {
        registerOther("BR-1001-A");
        window.findChild<QPushButton*>("btnOk")->click();
        EXPECT_EQ(person.messages.takeLast().text,
                  "BR-1001 has been taken meanwhile. The new number is BR-1002.");
    });
    in("frmNewDoc", [&](QWidget&) { registerOther("BR-1002-A"); });
    inNewDocument(entries);
    choose("createdoc");
    EXPECT_EQ(stored("BR-1003-A").TITLE, "Ramp");
    EXPECT_TRUE(person.messages.takeLast().text.endsWith("is registered as BR-1003-A Sht. 01."));

    // A number that he has typed is his to change, and the form stays as he has filled it.
    in("frmNumbering", [](QWidget& window) {
        window.findChild<QLineEdit*>("txtNumber")->setText("BR-5");
        window.findChild<QPushButton*>("btnOk")->click();
    });
    in("frmNewDoc", [&](QWidget& window) {
        registerOther("BR-5-A");
        // The numbering window waits, and must not do so inside this step.
        QTimer::singleShot(0, &window, [&] {
            enter(window, entries);
            in("frmNumbering", [](QWidget& again) { again.close(); });
            tool(window, "REGISTER").click();
            EXPECT_TRUE(window.isVisible());
            takeProposedNumber();
            tool(window, "REGISTER").click();
        });
    });
    choose("createdoc");
    EXPECT_EQ(stored("BR-1004-A").TITLE, "Ramp");
}

TEST_F(Creating, CopiesOfTheSelectedDocumentForThoseWhoMayViewIt) {
    files::writeLines(data.set.centralPath + "\\EDITDWG.CFG", {});
    const QScopedValueRollback integrated(glb_blnSolidEdge, true);
    files::move(minutes().DWGFILE, minutes().FILEDESC + ".PAR");
    changeMinutes("[EXT] = '.PAR', [PARTNO] = 'P-1'");
    for (const char* beside : {".PLO", ".XCM", ".PDF"}) files::write(minutes().FILEDESC + beside, "");
    openDesktop();
    const struct {
        QString command, number, expected;
        QStringList entries;
    } cases[] = {
        {"mnuNewDocBasedOn", "BR-1001-A", "Copy|Based on BR-300-A sht. 01.", {"TITLE=Copy", "DRGTYPE=Plan"}},
        {"mnucreatedraft", "BR-1002-A", "Draft|Based on BR-300-A sht. 01.", {"TITLE=Draft", "DRGTYPE=Plan"}},
        {"mnunewconfig", "BR-301-A", "Notes of a meeting|Based on BR-300-A sht. 01", {"DRGTYPE=Plan"}}};
    SetDocTrustee("READER", "P", "BR-300-A", "01", {.Exist = true, .View = true});
    person.texts = {"BR-100-B", "BR-301-A"};
    for (const auto& [command, number, expected, entries] : cases) {
        selectDocument("BR-300-A");  // what was made is selected now
        if (command != "mnunewconfig") takeProposedNumber();
        in("frmNewDoc", [&](QWidget& window) {
            enter(window, entries);
            EXPECT_EQ(window.findChild<QToolButton*>("MESSAGE")->text(), "") << "it is no revision of that";
        });
        inNewDocument(entries);
        choose(command);
        const DocRecord made = stored(number);
        ASSERT_EQ(made.TITLE + '|' + made.NOTES, expected);
        EXPECT_EQ(files::read(made.FILEDESC + ".PAR"), files::read(minutes().DWGFILE));
        EXPECT_EQ(extensionsOf(made.FILEDESC), ".PAR .PLO")
            << "nobody has drawn remarks on this one, or plotted it";
        EXPECT_EQ(docTrustees(number, "01").size(), 2)
            << "it holds the same as its model, and its maker may work on it";
    }
    EXPECT_EQ(stored("BR-1002-A").PARTNO, "P-1");
    EXPECT_EQ(person.messages.takeLast().text, "Dwgno :BR-100-B Sht. 01Exists");

    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", {.Exist = true});
    glb_strUserName = "ENGINEER";
    LoadUserProfile(glb_strUserName);
    selectDocument("BR-300-A");
    for (const auto& one : cases) {
        choose(one.command);
        ASSERT_EQ(person.messages.size(), 1);
        EXPECT_EQ(person.messages.takeLast().text, "You do not have the rights to view BR-300-A Sht. 01");
    }
}

TEST_F(Creating, AnExternalFileIsRegisteredInANewFolderAndOpenedWhileTheDesktopWaits) {
    editTextsWith(R"(printf ' and edited' >> "$1")");
    // Without the blank at its end it is another file.
    const QString brought = "C:\\In\\Bob's notes v1.2.TXT ";
    files::write(brought.trimmed(), "private");
    files::write(brought, "brought");
    files::write("C:\\In\\Bob's notes v1.2.XLS", "what Bob earns");
    Folfound& desktop = openDesktop();
    selectDocument("BR-100-B");
    person.answers = {ask::Answer::Yes};
    choose("mnuCreateFolder");
    EXPECT_EQ(person.messages.value(0).defaultButton, 2) << "who presses Enter too early makes no folder";
    EXPECT_EQ(desktop.findChild<QToolButton*>("MESSAGE")->text(), "BR-100-B Sht. 01 is a folder now");

    takeProposedNumber();
    in("frmNewDoc", [&](QWidget& window) {
        auto* folders = window.findChild<ChoiceBox*>("lstFolder");
        EXPECT_EQ(folders->itemText(0), "BR-100-B,01,MAIN");
        folders->setCurrentIndex(0);
        // The chooser waits, and must not do so inside this step.
        QTimer::singleShot(0, &window, [&] {
            enter(window, {"DSIZE=[EXTERNAL]"});
            in("frmNewDoc", [](QWidget& again) {
                enter(again, {"TITLE=Brought", "DRGTYPE=Plan"});
                EXPECT_EQ(again.findChild<QToolButton*>("MESSAGE")->text(), "");
                tool(again, "OPEN").click();
                again.close();
            });
            in("Follevel", [&](QWidget& checkIn) { tool(checkIn, "CHECKIN").click(); });
        });
    });
    inChooser(brought);
    bool usable = false;
    const auto watch = files::onTaking([&](const QString& path, files::Taking) {
        if (path.endsWith("FOLIANT.TXT")) usable |= !desktop.isBlocked();
    });
    choose("createdoc");
    const DocRecord made = stored("BR-1001-A");
    EXPECT_EQ(QStringList({made.DSIZE, made.APP, made.USE}).join('|'), "[EXTERNAL]|NOTE|NO");
    EXPECT_EQ(files::read(made.DWGFILE), "brought and edited");
    EXPECT_FALSE(files::exists(made.FILEDESC + ".XLS"));
    EXPECT_EQ(ReturnFolderSubEntries({"BR-100-B", "01", "MAIN"}), QList<DocKey>({GetDocKey(made)}));
    EXPECT_FALSE(usable);
    EXPECT_FALSE(desktop.isBlocked());
}

TEST_F(Creating, AnotherDocumentIsRegisteredWhileTheLastOneIsBeingEdited) {
    editTextsWith(R"(while [ ! -e "$1.over" ]; do sleep 0.02; done; rm "$1.over")");
    glb_ServerSettings.ViewWhileEdit = true;
    Folfound& desktop = openDesktop();
    const auto copyMinutes = [this](const QString& title, const QString& key) {
        selectDocument("BR-300-A");
        takeProposedNumber();
        inNewDocument({"TITLE=" + title, "DRGTYPE=Plan"}, key);
        choose("mnuNewDocBasedOn");
    };
    QTimer duringEdit;
    QString edited = "BR-1001-A", second;
    QObject::connect(&duringEdit, &QTimer::timeout, [&] {
        if (glb_intEditSessions == 0) return;
        duringEdit.stop();
        EXPECT_FALSE(desktop.isBlocked());
        EXPECT_EQ(glb_CurrentDoc.DWGNO, edited);
        copyMinutes("Second", "REGISTER");
        EXPECT_EQ(stored(second).TITLE, "Second");
        in("Follevel", [&](QWidget& checkIn) {
            tool(checkIn, "CHECKIN").click();
            second.clear();
        });
        files::write(workingBase() + ".TXT.over", "");
    });
    duringEdit.start(5);
    second = "BR-1002-A";
    copyMinutes("First", "OPEN");
    EXPECT_EQ(stored("BR-1001-A").TITLE, "First");

    const QStringList brought = {"C:\\In\\N-1_01_A.TXT", "C:\\In\\N-2_01_A.TXT"};
    for (const QString& file : brought) {
        files::write(file, "brought");
        inChooser(file, [](QWidget& window) {
            window.findChild<QComboBox*>("lstIssue")->setCurrentText("REGISTERED");
        });
        inNewDocument({"PROJECT=BRIDGE", "TITLE=Dropped", "DRGTYPE=Plan"},
                      file == brought[0] ? "OPEN" : "REGISTER");
    }
    person.answers = {ask::Answer::Yes};
    duringEdit.start(5);
    edited = "N-1-A";
    second = "BR-1003-A";
    Q_EMIT desktop.desk().grid().filesDropped(brought, Grid::noRow);
    EXPECT_EQ(waits::until([&] { return second.isEmpty(); }, std::chrono::seconds(30)), waits::End::Done);
}

TEST_F(Creating, DroppedFilesOfWhichOneClashes) {
    Folfound& desktop = openDesktop();
    const QStringList paths = {"C:\\In\\BR-300_01_A.TXT", "C:\\In\\N-1_01_A.PDF ", "C:\\In\\N-1_01_A.DXF",
                               "C:\\In\\N-2_01_A.PDF"};
    files::write(paths[1].trimmed(), "private");
    for (const QString& path : paths) files::write(path, path.toUtf8());
    // The .PDF of the minutes as they were still lies beside them.
    const QString plot = "C:\\In\\BR-300_01_A.PDF";
    for (const QString& path : {plot, stored("BR-300-A").FILEDESC + ".PDF"}) files::write(path, "before");
    files::writeLines("C:\\In\\VM-DEFAULT.DAT", {"Defaults", "PROJECT", "BRIDGE", "DRGTYPE", "Plan"});

    person.answers = {ask::Answer::Yes};
    inChooser(paths[0], [](QWidget& window) {
        window.findChild<QPlainTextEdit*>("txtTitle")->setPlainText("Minutes, corrected");
    });
    in("frmImportProblem", [](QWidget& window) {
        EXPECT_TRUE(window.findChild<QLabel*>("lblImportDoc")->text().endsWith("Comes with BR-300_01_A.PDF"));
        window.findChild<ChoiceBox*>("lstResolution")->setCurrentText(solutions::replace);
        window.findChild<QPushButton*>("btnApply")->click();
    });
    inChooser(paths[1], [](QWidget& window) {
        EXPECT_EQ(window.findChild<QPlainTextEdit*>("txtTitle")->toPlainText(), "N-1_01");
        window.findChild<QLineEdit*>("txtRevD")->setText("B");
    });
    inChooser(paths[1], [](QWidget& window) {
        window.findChild<QLineEdit*>("txtDwgNo")->setText("Plan, ground floor-A");
    });
    inChooser(paths[1]);
    inNewDocument({"TITLE=Dropped"});
    in("vmCmdlg", [&](QWidget& window) {
        EXPECT_TRUE(desktop.isBlocked());
        window.close();
    });
    Q_EMIT desktop.desk().grid().filesDropped(QStringList(plot) + paths, Grid::noRow);
    waitForMessage("Import was Cancelled");

    QStringList told;
    for (const ask::Message& message : person.messages) told.append(message.text);
    EXPECT_EQ(told, QStringList({"Are you sure you wish to import these files ", "Operation Complete",
                                 "The Document number and revision don't match",
                                 "A number or a sheet can't hold a comma, a semicolon or a line break.",
                                 "Import was Cancelled"}));
    EXPECT_EQ(files::read(stored("BR-300-A").FILEDESC + ".TXT"), paths[0].toUtf8());
    EXPECT_EQ(stored("BR-300-A").TITLE, "Minutes, corrected");
    const DocRecord added = stored("N-1-A");
    EXPECT_EQ(QStringList({added.TITLE, added.PROJECT, added.ISSUE, added.DSIZE}).join('|'),
              "Dropped|BRIDGE|ISSUED|[IMPORT]");
    EXPECT_EQ(files::read(added.DWGFILE), paths[1].toUtf8());
    EXPECT_TRUE(files::exists(added.FILEDESC + ".DXF")) << "it came along, and nobody is asked about it";
    EXPECT_FALSE(CheckDocExists("N-2-A", "01"));
}

TEST_F(Creating, WhereTypesTellWhoSignsOneThatOnlyTheSenderKnowsIsChosenHere) {
    Folfound& desktop = openDesktop();
    BorrowedTable("DRGTYPETBL")
        ->execute("UPDATE [DRGTYPETBL] SET [WORKFLOW] = 'Approval' WHERE [Drgtype] = 'Plan'");
    const QString path = "C:\\In\\N-1_01_A.PDF";
    files::write(path, "drawing");
    for (const QString file : {"N-1_01_A.V_I", "VM-DEFAULT.DAT"})
        files::writeLines("C:\\In\\" + file, {"Title File", "PROJECT", "BRIDGE", "DRGTYPE", "GA plan"});
    glb_ServerSettings.WORKFLOW = true;
    inChooser(path);
    in("frmNewDoc", [](QWidget& window) {
        EXPECT_FALSE(tool(window, "REGISTER").enabled());
        enter(window, {"DRGTYPE=Plan"});
        tool(window, "REGISTER").click();
    });
    person.answers = {ask::Answer::Yes};
    Q_EMIT desktop.desk().grid().filesDropped({path}, Grid::noRow);
    EXPECT_TRUE(QTest::qWaitFor([] { return findDocument("N-1-A", "01", "MAIN").has_value(); }));
    EXPECT_EQ(fnGetDocWorkFlowName(stored("N-1-A")), "Approval");
}

TEST_F(Creating, TheRestOfADropCanBeCalledOff) {
    Folfound& desktop = openDesktop();
    const QStringList paths = {"C:\\In\\N-1_01_A.PDF", "C:\\In\\N-2_01_A.PDF", "C:\\In\\N-3_01_A.PDF"};
    for (const QString& path : paths) files::write(path, "drawing");
    person.answers = {ask::Answer::Yes, ask::Answer::Yes, ask::Answer::No};
    // Another file that lies there has a number of its own.
    inChooser(paths[2], [&](QWidget& window) {
        static_cast<QFileDialog&>(window).selectFile(files::native(paths[2]));
    });
    in("vmCmdlg", [](QWidget& window) {
        EXPECT_EQ(window.findChild<QLineEdit*>("txtDwgNo")->text(), "N-3-A");
        window.close();
    });
    in("vmCmdlg", [](QWidget& window) { window.close(); });
    Q_EMIT desktop.desk().grid().filesDropped(paths, Grid::noRow);
    waitForMessage("Import was Cancelled\r\n\r\nGo on with the remaining 1 file/s ?");
    EXPECT_FALSE(desktop.isBlocked());

    // A sender's link may lead to any file of whoever drops it.
    files::write("C:\\Private.PDF", "salaries");
    ASSERT_TRUE(QFile::link(files::native("C:\\Private.PDF"), files::native("C:\\In\\") + "/N-4_01_A.PDF"));
    person.answers = {ask::Answer::Yes, ask::Answer::No};
    Q_EMIT desktop.desk().grid().filesDropped({"C:\\In\\N-4_01_A.PDF"}, Grid::noRow);
    waitForMessage(
        "These are links to other folders:\r\nN-4_01_A.PDF\r\nTake in the files that they lead to ?");
    EXPECT_FALSE(desktop.isBlocked());

    person.answers = {ask::Answer::Yes};
    Q_EMIT desktop.desk().grid().filesDropped({"C:\\In"}, Grid::noRow);
    waitForMessage("C:\\In is a folder.\r\nOpen it, and drop the files that it holds.");
    EXPECT_FALSE(desktop.isBlocked());

    // A file may vanish before it is registered. Then another can take its place.
    const QString lost = "C:\\In\\N-5_01_A.PDF";
    files::write(lost, "drawing");
    inChooser(lost);
    in("frmNewDoc", [&](QWidget& window) {
        enter(window, {"PROJECT=BRIDGE", "DRGTYPE=Plan"});
        files::remove(lost);
        tool(window, "REGISTER").click();
        EXPECT_FALSE(tool(window, "REGISTER").enabled());
        window.close();
    });
    person.answers = {ask::Answer::Yes, ask::Answer::Ok, ask::Answer::Yes};
    Q_EMIT desktop.desk().grid().filesDropped({lost}, Grid::noRow);
    EXPECT_EQ(
        waits::until([&] { return !files::exists(lost) && !desktop.isBlocked(); }, std::chrono::seconds(30)),
        waits::End::Done);
}

TEST_F(Creating, ANumberThatEndsInItsRevisionByChanceIsAskedAbout) {
    Folfound& desktop = openDesktop();
    const QString path = "C:\\In\\Q-101.PDF";
    files::write(path, "drawing");
    for (const char* number : {"Q-101", "Q-101-1"})
        inChooser(path, [=](QWidget& window) {
            window.findChild<QLineEdit*>("txtDwgNo")->setText(number);
            window.findChild<QLineEdit*>("txtRevD")->setText("1");
        });
    inNewDocument({"PROJECT=BRIDGE", "DRGTYPE=Plan"});
    person.answers = {ask::Answer::Yes, ask::Answer::No};
    Q_EMIT desktop.desk().grid().filesDropped({path}, Grid::noRow);
    EXPECT_TRUE(QTest::qWaitFor([] { return findDocument("Q-101-1", "01", "MAIN").has_value(); }));
    EXPECT_FALSE(CheckDocExists("Q-101", "01")) << "its next revision would be Q-102";
}

TEST_F(Creating, ADroppedFileMayBeARevisionOfADrawingThatIsNamedOtherwise) {
    Folfound& desktop = openDesktop();
    const QStringList paths = {"C:\\In\\M-001 Roof.PDF", "C:\\In\\M-001 Beams.PDF",
                               "C:\\In\\Garden Rev C.PDF"};
    for (const QString& path : paths) files::write(path, path.toUtf8());
    files::writeLines("C:\\In\\VM-DEFAULT.DAT", {"Defaults", "PROJECT", "BRIDGE", "DRGTYPE", "Plan"});
    BorrowedTable("INTRANSENTRIES")
        ->execute(
            "INSERT INTO [INTRANSENTRIES] ([TransID],[Dwgno],[Sheetno],[Revd],[origfile]) "
            "VALUES ('7','BR-100-B','01','B','Garden Rev B.PDF')");
    person.answers = {ask::Answer::Yes, ask::Answer::Yes};
    QStringList told;
    inChooser(paths[0]);
    inNewDocument({});
    for (const QString& path : paths.sliced(1)) {
        inChooser(path);
        in("frmNewDoc", [&](QWidget& window) {
            told += window.findChild<QToolButton*>("MESSAGE")->text();
            window.close();
        });
    }
    Q_EMIT desktop.desk().grid().filesDropped(paths, Grid::noRow);
    EXPECT_TRUE(QTest::qWaitFor([&] { return told.size() == 2 && !desktop.isBlocked(); }));
    EXPECT_TRUE(told.value(0).startsWith("May be a revision of M-001 ROOF-A"))
        << told.join('|').toStdString();
    EXPECT_TRUE(told.value(1).startsWith("May be a revision of BR-100-B")) << "it came under that name";
}

TEST_F(Creating, ADroppedArchiveOfSeveralDrawingsStaysPackedAndSaysSo) {
    Folfound& desktop = openDesktop();
    const QString archive = "C:\\In\\A-7 Rev B.ZIP";
    for (const char* name : {"A-1.PDF", "A-2.PDF"}) files::write(QString("C:\\In\\") + name, name);
    zips::pack({"C:\\In\\A-1.PDF", "C:\\In\\A-2.PDF"}, archive, {});
    files::writeLines("C:\\In\\VM-DEFAULT.DAT", {"Defaults", "PROJECT", "BRIDGE", "DRGTYPE", "Plan"});
    person.answers = {ask::Answer::Yes};
    QString told;
    inChooser(archive);
    in("frmNewDoc", [&](QWidget& window) {
        told = window.findChild<QToolButton*>("MESSAGE")->text();
        window.close();
    });
    Q_EMIT desktop.desk().grid().filesDropped({archive}, Grid::noRow);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !told.isEmpty() && !desktop.isBlocked(); }));
    EXPECT_TRUE(told.startsWith("It stays packed")) << told.toStdString();
}

TEST_F(Creating, CollectingARevisionChangesNothingUntilItIsRegistered) {
    openDesktop();
    selectDocument("BR-300-A");
    const DocRecord before = stored("BR-300-A");
    files::write("C:\\In\\next.PDF", "collected");
    zips::pack({"C:\\In\\next.PDF"}, "C:\\In\\next.ZIP", {});
    glb_blnSecRelease = false;
    choose("mnuDocumentCollectRev");
    EXPECT_TRUE(person.messages.last().text.contains("security rights"));
    glb_blnSecRelease = true;

    // A sender may have made his drawing a link to any file of whoever picks it.
    files::write("C:\\Private.PDF", "salaries");
    ASSERT_TRUE(QFile::link(files::native("C:\\Private.PDF"), files::native("C:\\In\\") + "/link.PDF"));
    person.answers = {ask::Answer::Yes, ask::Answer::No};
    inChooser("C:\\In\\link.PDF");
    choose("mnuDocumentCollectRev");
    EXPECT_EQ(person.messages.value(person.messages.size() - 3).text,
              "These are links to other folders:\r\nlink.PDF\r\nTake in the files that they lead to ?");

    // Who has the wrong row selected would put another drawing in its place.
    files::write("C:\\In\\BR-100-C.PDF", "another drawing");
    person.answers = {ask::Answer::Yes, ask::Answer::Yes, ask::Answer::Yes};
    inChooser("C:\\In\\BR-100-C.PDF");
    inNewDocument({}, "ABORT");
    choose("mnuDocumentCollectRev");
    EXPECT_TRUE(std::ranges::any_of(person.messages, [](const ask::Message& message) {
        return message.text.startsWith("BR-100-C.PDF has the name of another drawing, BR-100-B Sht. 01.");
    }));

    for (const char* key : {"ABORT", "REGISTER"}) {
        EXPECT_EQ(stored("BR-300-A"), before);
        person.answers = {ask::Answer::Yes, ask::Answer::Yes};
        inChooser("C:\\In\\next.ZIP");
        inNewDocument({}, key);
        choose("mnuDocumentCollectRev");
    }
    const DocRecord next = stored("BR-300-B");
    EXPECT_EQ(next.ISSUE + next.APP + next.ISSUEBY, "ISSUEDPDF" + glb_strUserName);
    EXPECT_EQ(next.ISSDATE.date(), QDate::currentDate());
    EXPECT_EQ(files::read(next.FILEDESC + next.EXT), "collected");
    EXPECT_EQ(stored("BR-300-A", "01", "ARCH").ISSUE, "ARCHIVED");
    EXPECT_FALSE(CheckDocExists("BR-300-A", "01"));

    // Nobody is asked for the status of a further sheet.
    selectDocument("BR-200-A");
    person.answers = {ask::Answer::Yes};
    inChooser("C:\\In\\next.PDF");
    in("frmImportProblem", [](QWidget& window) {
        window.findChild<ChoiceBox*>("lstResolution")->setCurrentText(solutions::nextSheet);
        window.findChild<QPushButton*>("btnApply")->click();
    });
    in("frmNewDoc", [](QWidget& window) {
        EXPECT_EQ(window.findChild<QToolButton*>("MESSAGE")->text(), "Comes with next.ZIP");
        tool(window, "REGISTER").click();
        window.close();
    });
    choose("mnuDocumentCollectRev");
    EXPECT_EQ(stored("BR-200-B", "02").ISSUE, "REGISTERED") << person.messages.last().text.toStdString();
}

TEST_F(Creating, ShowsAllOfAConflict) {
    in("frmImportProblem", [](QWidget& window) {
        const auto* problem = window.findChild<QLabel*>("lblProblem");
        EXPECT_GE(problem->height(), problem->heightForWidth(problem->width()));
        window.close();
    });
    const QString warnings = QString("One more thing to know before a solution is chosen\r\n").repeated(12);
    EXPECT_EQ(ChooseImportSolution(&openDesktop(), {.status = warnings, .solutions = {solutions::cancel}}),
              "");
}

TEST_F(Creating, APartComesWithTheDocumentButNeverOverwritesOne) {
    glb_ServerSettings.PartsEnabled = true;
    BorrowedTable("FIELDS")->execute(
        "INSERT INTO [FIELDS] ([Fieldorder],[FieldName],[FieldLabel],[Fieldlen],[FieldType],[FieldDispType],"
        "[FieldEnabled]) VALUES (40,'PARTNO','Part No.',30,'TEXT','MAIN',?)",
        {true});
    openDesktop();
    glb_blnSecCreatePart = true;
    for (const char* entry : {"GROUPTBL] ([GROUPNAME", "COLOURTBL] ([COLOUR", "MATERIALTBL] ([MATERIAL",
                              "SUPPLIERTBL] ([SUPPLIERID", "UNITTBL] ([UNITCODE"})
        data.databases.connection("PARTSDB").execute(QString("INSERT INTO [%1]) VALUES ('X')").arg(entry));
    WritePartRec({.PartNo = "OLD", .DESC = "Kept"});
    in("frmNewDoc", [&](QWidget& window) {
        window.findChild<QCheckBox*>("chkCreatePart")->click();
        window.findChild<TabStrip*>()->setCurrent(1);
        enter(window, {"PARTNO=OLD", "PARTCOLOUR=X", "PARTMATERIAL=X", "PARTSUPPLIER=X", "PARTUNITCODE=X",
                       "PARTGROUP=?"});
        EXPECT_FALSE(tool(window, "REGISTER").enabled());
        enter(window, {"PARTGROUP=X"});
        tool(window, "REGISTER").click();
        EXPECT_EQ(person.messages.value(0).text, "Part already exists");
        window.findChild<TabStrip*>()->setCurrent(0);
    });
    inNewDocument({"PARTNO=NEW"});
    CreateNewDoc({.DWGNO = "N-1-A",
                  .TITLE = "Bolt",
                  .REVDESCRIPTION = "A",
                  .PROJECT = "BRIDGE",
                  .DRGTYPE = "Detail",
                  .DSIZE = "A3"},
                 nullptr);
    EXPECT_EQ(stored("N-1-A").PARTNO, "NEW");
    EXPECT_EQ(ReadPartRec("NEW").value_or(PartRec()).DESC + ReadPartRec("OLD")->DESC, "BoltKept");
}

TEST_F(Creating, APartThatIsNotWantedAfterAllLeavesNoNumberOnTheDocument) {
    glb_ServerSettings.PartsEnabled = true;
    openDesktop();
    glb_blnSecCreatePart = true;
    in("frmNewDoc", [&](QWidget& window) {
        window.findChild<QCheckBox*>("chkCreatePart")->click();
        window.findChild<TabStrip*>()->setCurrent(1);
        enter(window, {"PARTNO=BOLT"});
        window.findChild<QCheckBox*>("chkCreatePart")->click();
        window.findChild<TabStrip*>()->setCurrent(0);
    });
    inNewDocument({"TITLE=Bolt"});
    CreateNewDoc(
        {.DWGNO = "N-1-A", .REVDESCRIPTION = "A", .PROJECT = "BRIDGE", .DRGTYPE = "Detail", .DSIZE = "A3"},
        nullptr);
    EXPECT_EQ(stored("N-1-A").PARTNO, "");
}

TEST_F(Creating, AnotherProgramGetsTheNewFilesNameIfTheUserMayCreate) {
    openDesktop("READER");
    const QScopedValueRollback started(glb_strSwitch, QString("/CLIPNEW"));
    provided<LifeCycle>()->RunNewDocumentWindow();
    EXPECT_EQ(person.messages.value(0).text, "You do not have the rights to create new documents");

    glb_blnSecCreateDoc = true;
    takeProposedNumber();
    in("frmNewDoc", [](QWidget& window) {
        enter(window, {"TITLE=Ramp", "DRGTYPE=Plan", "DSIZE=A3"});
        EXPECT_FALSE(tool(window, "OPEN").enabled());
    });
    inNewDocument({});
    provided<LifeCycle>()->RunNewDocumentWindow();
    EXPECT_EQ(QGuiApplication::clipboard()->text(), files::native(stored("BR-1001-A").DWGFILE));
}

TEST_F(Creating, ARowDroppedOnAnotherGoesIntoItsFolderIfTheUserMayEditThat) {
    DeskGrid& grid = openDesktop("ENGINEER").desk().grid();
    selectDocument("BR-100-B");
    selectDocument("BR-300-A");
    const DocKey folder{"BR-100-B", "01", "MAIN"};
    glb_ServerSettings.DocumentSecurity = true;
    for (const bool edit : {false, true}) {
        SetDocTrustee("ENGINEER", "P", folder.DWGNO, folder.SHEETNO, {true, true, edit});
        person.messages.clear();
        person.answers = {ask::Answer::Yes};
        Q_EMIT grid.rowDropped(&grid, grid.rowsOf(folder).value(0));
        waits::until([&] { return !person.messages.isEmpty(); }, std::chrono::seconds(60));
        EXPECT_EQ(ReturnFolderSubEntries(folder).size(), edit);
    }
    EXPECT_EQ(ReturnFolderSubEntries(folder), QList<DocKey>({{"BR-300-A", "01", "MAIN"}}));

    SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", {true, true});
    choose("mnuCreateFolder");
    EXPECT_FALSE(fnIsFolder("BR-300-A", "01", "MAIN"));
}
