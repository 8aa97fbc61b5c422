#include "desktop/windows/desk_panel.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QClipboard>
#include <QGuiApplication>
#include <QScopedValueRollback>
#include <QTest>
#include <QtEndian>
#include <ctime>

#include "config/doc_value.h"
#include "config/settings.h"
#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/state.h"
#include "desktop/windows/app_icons.h"
#include "desktop/windows/information_panel.h"
#include "desktop/windows/query_panel.h"
#include "foundation/status_line.h"
#include "platform/files/files.h"
#include "register/activity.h"
#include "register/folders.h"
#include "register/references.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/result_security.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

const DocKey deck{"BR-100-B", "01", "MAIN"}, sections{"BR-100-B", "02", "MAIN"},
    parapet{"BR-200-B", "01", "MAIN"}, notes{"BR-300-A", "01", "MAIN"}, hall{"SC-100-A", "01", "MAIN"};

/// What the desktop window does for its panels, and what it was asked for.
struct Window {
    desk::Situation situation() const {
        desk::Situation now = facts;
        now.selected = CurrentDocument::isSelected();
        now.document = glb_CurrentDoc;
        now.desk = glb_IntCurrentDesktop;
        return now;
    }

    desk::Situation facts{.rights = {.ViewDoc = true, .EditDoc = true}, .references = true};
    CurrentDocument document;
    desk::Commands commands{document};
    QStringList menus;
    const DeskContext context{
        commands,
        document,
        [this] { return situation(); },
        [this](const QString& name) { commands.run(name, [this] { return situation(); }); },
        [](const std::function<bool()>&) {},
        [] {},
        [this](const QString& menu, const QPoint&) { menus.append(menu); }};
};

/// The first tray with four documents, worked as a person does.
class DeskPanelTest : public testing::Test {
protected:
    DeskPanelTest() {
        glb_IntCurrentDesktop = 0;
        glb_strInterface = "DRAW";
        LoadDataFields();
        for (const DocKey& document : {deck, sections, parapet, notes}) put(document, 0);
        desk.emplace(window.context);
        desk->resize(900, 500);
        desk->show();
        desk->load();
    }
    ~DeskPanelTest() override {
        desk.reset();
        glb_IntCurrentDesktop = 0;
        glb_CurrentDoc = {};
        glb_FieldDefs.clear();
    }

    static void put(const DocKey& document, int tray) {
        EXPECT_TRUE(
            AddToDeskTable({document.DWGNO, document.SHEETNO, {}, document.DBSOURCE}, deskTable(tray)));
    }
    DeskGrid& grid() { return desk->grid(); }
    QList<DocKey> shown() {
        QList<DocKey> documents;
        for (int row = 1; row < grid().rowCount(); ++row) documents.append(grid().documentAt(row));
        return documents;
    }
    QList<int> ticked() {
        QList<int> rows;
        for (int row = 1; row < grid().rowCount(); ++row)
            if (grid().isTicked(row, DeskColumns::Select)) rows.append(row);
        return rows;
    }
    QPoint middleOf(int row, int column) {
        return grid().viewport()->mapFromGlobal(grid().cellPlace(row, column).center());
    }
    void click(int row, int column, Qt::MouseButton button = Qt::LeftButton) {
        QTest::mouseClick(grid().viewport(), button, {}, middleOf(row, column));
        if (button != Qt::RightButton) return;
        const QPoint place = middleOf(row, column);
        QContextMenuEvent menu(QContextMenuEvent::Mouse, place, grid().viewport()->mapToGlobal(place));
        QCoreApplication::sendEvent(grid().viewport(), &menu);
    }
    void press(Qt::Key key) { QTest::keyClick(&grid(), key); }

    static constexpr int number = DeskColumns::Configured, tick = DeskColumns::Select;

    TestDataSet data;
    ScriptedPerson person;
    Window window;
    std::optional<DeskPanel> desk;
};

}  // namespace

TEST_F(DeskPanelTest, SelectingTickingAndClickingAreThreeThings) {
    ASSERT_EQ(shown(), (QList{deck, sections, parapet, notes}));
    EXPECT_TRUE(fnNoDocSelected());
    click(1, number);
    EXPECT_EQ(CurrentDocument::key(), deck);

    // A tick is kept, and says nothing about which document people work on.
    click(3, tick);
    EXPECT_EQ(ticked(), QList{3});
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), QList{parapet});
    EXPECT_EQ(CurrentDocument::key(), deck);
    EXPECT_EQ(grid().currentRow(), 1);

    for (int again = 0; again < 2; ++again) click(3, number);
    EXPECT_EQ(CurrentDocument::key(), parapet);
    EXPECT_EQ(ticked(), QList{3});

    // The same by keyboard, in whatever column.
    press(Qt::Key_Up);
    EXPECT_EQ(CurrentDocument::key(), sections);
    press(Qt::Key_Space);
    EXPECT_EQ(ticked(), (QList{2, 3}));
    press(Qt::Key_Space);
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), QList{parapet});

    // Blanks and letters of a title that is being looked for are no commands.
    const int title = grid().columnOf("TITLE");
    grid().setCurrentCell(1, title);
    QTest::keyClicks(&grid(), grid().text(4, title));
    EXPECT_EQ(grid().currentRow(), 4);
    EXPECT_EQ(ticked(), QList{3});
}

TEST_F(DeskPanelTest, NoFormerDocumentStaysCurrentBehindAnotherRow) {
    click(1, number);
    data.databases.connection("MAIN").execute("DELETE FROM [NEWMAIN] WHERE [DWGNO] = 'BR-200-B'");
    click(3, number);
    EXPECT_TRUE(fnNoDocSelected());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.contains("BR-200-B"));

    data.databases.connection("MAIN").execute("DELETE FROM [NEWMAIN] WHERE [SHEETNO] = '02'");
    data.databases.connection("ARCH").execute(
        "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO]) VALUES ('BR-100-B','02')");
    click(2, number);
    EXPECT_TRUE(person.messages.last().text.contains("has been archived"));
}

TEST_F(DeskPanelTest, ADocumentThatHasGoneIsFoundOutByTheNextCommand) {
    click(3, number);
    data.databases.connection("MAIN").execute("DELETE FROM [NEWMAIN] WHERE [DWGNO] = 'BR-200-B'");
    window.context.run("mnuAddToDeskTop1");
    EXPECT_TRUE(fnNoDocSelected());
    EXPECT_EQ(desktopDb().value("SELECT COUNT(*) FROM [DESKTABLE1]").toInt(), 0);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Document BR-200-B Sht 01\r\nCouldn't be located");

    // What somebody else did to it decides whether the command still fits.
    int released = 0;
    window.commands.add(
        {"Releasepull", desk::rules::release, [&released] { ++released; }, desk::Command::Needs::Document});
    window.facts.rights.Release = true;
    click(2, number);
    EXPECT_EQ(glb_CurrentDoc.ISSUE, "ISSUED");
    data.databases.connection("MAIN").execute("UPDATE [NEWMAIN] SET [ISSUE] = 'RELEASED_FOR_CHANGE'");
    window.context.run("Releasepull");
    EXPECT_EQ(released, 0);
    EXPECT_EQ(window.document.marks().message, "This document is under modification !!");

    // A register that can't be read says nothing about the document.
    click(1, number);
    data.databases.connection("MAIN").execute("ALTER TABLE [NEWMAIN] RENAME TO [OLDMAIN]");
    window.context.run("mnuAddToDeskTop1");
    EXPECT_EQ(CurrentDocument::key(), deck);
    EXPECT_EQ(desktopDb().value("SELECT COUNT(*) FROM [DESKTABLE1]").toInt(), 0);
    EXPECT_EQ(person.messages.size(), 2);
}

TEST_F(DeskPanelTest, OtherSubsystemsShowWhatTheyChanged) {
    AddReference(notes, parapet);
    click(4, number);
    press(Qt::Key_R);
    click(3, number);
    DocRecord changed = glb_CurrentDoc;
    changed.TITLE = "Handrail";
    RefreshDesktopRow(changed);
    const int title = grid().columnOf("TITLE");
    EXPECT_EQ(grid().text(3, title), "Handrail");
    EXPECT_EQ(grid().text(5, title), "Handrail") << "below the notes";
    EXPECT_EQ(glb_CurrentDoc.TITLE, "Handrail");

    changed.DBSOURCE = "ARCH";
    RefreshDesktopRow(changed);
    EXPECT_EQ(shown().size(), 5) << "the same rows, now of the archive";
    EXPECT_EQ(CurrentDocument::key().DBSOURCE, "ARCH");
    changed.DBSOURCE = "MAIN";
    RefreshDesktopRow(changed);

    const DocKey approved{"BR-200-C1", "01", "MAIN"};
    changed.DWGNO = approved.DWGNO;
    RefreshDesktopRow(changed, parapet);
    EXPECT_EQ(shown(), (QList{deck, sections, approved, notes, approved})) << "below the notes, too";
    EXPECT_TRUE(fnNoDocSelected()) << "its number has gone";
    changed.DWGNO = parapet.DWGNO;
    RefreshDesktopRow(changed, approved);
    click(3, number);

    changed.DWGNO = "BR-400-A";
    RefreshDesktopRow(changed);
    EXPECT_EQ(shown().last().DWGNO, "BR-400-A");
    EXPECT_EQ(CurrentDocument::key(), parapet);
    RemoveDeskGridRow({"BR-200-B", "01", ""});
    EXPECT_EQ(shown(), (QList{deck, sections, notes, {"BR-400-A", "01", "MAIN"}}));
    EXPECT_TRUE(fnNoDocSelected());

    desk.reset();
    RefreshDesktopRow(changed);  // nobody is there
}

TEST_F(DeskPanelTest, ADoubleClickOrEnterOpensOrElseShows) {
    QStringList ran;
    for (const QString name : {"editdrawpull", "mnuDocView"})
        window.commands.add({name, name == u"mnuDocView" ? desk::rules::view : desk::rules::edit,
                             [&ran, name] { ran.append(name); }});
    const auto doubleClick = [&](int row, int column) {
        click(row, column);
        QTest::mouseDClick(grid().viewport(), Qt::LeftButton, {}, middleOf(row, column));
    };
    doubleClick(3, number);
    doubleClick(4, DeskColumns::AppsIcon);
    EXPECT_EQ(ran, QStringList{"editdrawpull"});
    window.facts.rights.EditDoc = false;
    press(Qt::Key_Return);
    EXPECT_EQ(ran, (QStringList{"editdrawpull", "mnuDocView"}));
    EXPECT_EQ(CurrentDocument::key(), notes);

    window.facts.hosted = true;
    press(Qt::Key_Enter);
    EXPECT_EQ(ran.size(), 2);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Please use the open button to use this document");
    EXPECT_EQ(person.messages[0].icon, ask::Icon::Information);

    window.facts.hosted = false;
    window.facts.rights.EditDoc = true;
    desktopDb().execute("DELETE FROM [AppsTable]");
    press(Qt::Key_Return);
    EXPECT_EQ(ran.size(), 2);
    EXPECT_EQ(person.messages.last().text, "No editor found, Open in Vadaz Evev ?");
}

TEST_F(DeskPanelTest, TheMenuFitsTheColumnAndActsOnTheRow) {
    click(2, number, Qt::RightButton);
    EXPECT_EQ(CurrentDocument::key(), sections);
    click(2, tick, Qt::RightButton);
    click(3, DeskColumns::Access, Qt::RightButton);
    click(3, DeskColumns::Tree, Qt::RightButton);
    EXPECT_EQ(window.menus, (QStringList{"editpull", "mnuDeskTop", "mnuhdrAccess", "mnuhdrQuickDisplay"}));
    EXPECT_EQ(CurrentDocument::key(), parapet);
    EXPECT_TRUE(ticked().isEmpty());
}

TEST_F(DeskPanelTest, CommandsForTheWholeList) {
    const auto run = [this](const char* name) { window.context.run(name); };
    run("mnuDesktopSelectAll");
    EXPECT_EQ(ticked(), (QList{1, 2, 3, 4}));
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected).size(), 4);
    run("mnuDesktopClearSel");
    EXPECT_TRUE(ticked().isEmpty());

    click(1, tick);
    run("mnuDeskRemSel");
    EXPECT_EQ(shown(), (QList{sections, parapet, notes}));
    click(1, tick);
    click(3, tick);
    run("mnuDeskLeaveSel");
    EXPECT_EQ(shown(), (QList{sections, notes}));

    click(1, number);
    run("mnuAddToDeskTop1");
    run("ClearJob");
    EXPECT_EQ(shown(), QList{notes});
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), QList{notes});
    EXPECT_TRUE(fnNoDocSelected());
    desk->showTray(1);
    EXPECT_EQ(shown(), QList{sections});

    // Into the tray on the screen, where it wasn't.
    window.document.select(hall);
    run("mnuAddToDeskTop1");
    run("mnuAddToDeskTop1");
    EXPECT_EQ(shown(), (QList{sections, hall}));
}

TEST_F(DeskPanelTest, ADocumentIsAddedAlsoWhereItLayBeforeItWasArchived) {
    const DocKey archived{"BR-100-A", "01", "ARCH"};
    put({archived.DWGNO, archived.SHEETNO, "MAIN"}, 1);
    desktopDb().execute("UPDATE [DESKTABLE1] SET [SELECTED] = -1");
    ASSERT_TRUE(window.document.select(archived));
    window.context.run("mnuAddToDeskTop1");
    desk->showTray(1);
    EXPECT_EQ(shown(), QList{archived});
    EXPECT_EQ(ticked(), QList{1});
}

TEST_F(DeskPanelTest, TicksAreSeenAsLongAsTheyCount) {
    AddReference(deck, hall);
    AddReference(sections, hall);
    click(1, number);
    press(Qt::Key_R);
    click(2, tick);
    window.context.run("ClearJob");
    EXPECT_EQ(shown(), (QList{sections, parapet, notes, hall})) << "it stood only below what has gone";
    EXPECT_EQ(ticked(), QList{4});
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), QList{hall});

    click(1, number);
    press(Qt::Key_R);
    click(5, number);
    window.context.run("ClearJob");
    EXPECT_EQ(shown(), (QList{sections, hall, parapet, notes}));
    EXPECT_TRUE(ticked().isEmpty());
    EXPECT_TRUE(GetDeskDocs(DeskDocs::Selected).isEmpty());

    // Of a long tray only the first ones are shown, unless somebody wants the rest.
    const QScopedValueRollback few(glb_UserDeskSettings.Truncate, 2);
    person.answers = {ask::Answer::Yes, ask::Answer::Yes};
    click(1, tick);
    desk->load();
    EXPECT_EQ(person.messages.size(), 1) << "the question";
    window.context.run("mnuDesktopSelectAll");
    desk->load();
    for (const int told : {1, 3})
        EXPECT_TRUE(person.messages.value(told).text.startsWith("Ticked documents that are not shown: 1"));
}

TEST_F(DeskPanelTest, ASelectedRowSaysWhatAColleagueHasMadeOfItsDocument) {
    data.databases.connection("MAIN").execute(
        "UPDATE [NEWMAIN] SET [ISSUE] = 'WITHDRAWN', [TITLE] = 'Handrail' WHERE [DWGNO] = 'BR-200-B'");
    click(3, number);
    EXPECT_EQ(grid().text(3, grid().columnOf("TITLE")), "Handrail");
    EXPECT_EQ(grid().text(3, grid().columnOf("ISSUE")), glb_CurrentDoc.ISSUE);
    EXPECT_EQ(grid().currentRow(), 3);
    EXPECT_EQ(CurrentDocument::key(), parapet);

    // He opens it, and checks it in.
    for (const auto& [use, access] : {std::pair("BY BEN", access_code::inUse), {"No", access_code::read}}) {
        data.databases.connection("MAIN").execute("UPDATE [NEWMAIN] SET [USE] = ?", {use});
        click(3, number);
        EXPECT_EQ(grid().text(3, DeskColumns::Access).toInt(), access);
    }
}

TEST_F(DeskPanelTest, RefreshShowsDocumentsAsTheyAreNow) {
    click(3, number);
    click(3, tick);
    data.databases.connection("MAIN").execute("DELETE FROM [NEWMAIN] WHERE [SHEETNO] = '02'");
    data.databases.connection("MAIN").execute(
        "UPDATE [NEWMAIN] SET [TITLE] = 'Handrail' WHERE [DWGNO] = 'BR-200-B'");
    window.context.run("mnuDocRefresh");
    EXPECT_EQ(shown(), (QList{deck, parapet, notes}));
    EXPECT_EQ(grid().text(2, grid().columnOf("TITLE")), "Handrail");
    EXPECT_EQ(ticked(), QList{2});
    EXPECT_TRUE(fnNoDocSelected());
    EXPECT_EQ(grid().currentRow(), Grid::noRow);
    press(Qt::Key_Down);
    EXPECT_EQ(CurrentDocument::key(), notes) << "the keyboard goes on where it was";

    // A colleague has issued the next revision, and he reads that.
    click(2, number);
    data.databases.connection("MAIN").execute(
        "UPDATE [NEWMAIN] SET [DWGNO] = 'BR-200-C', [REVDESCRIPTION] = 'C', [ISSUE] = 'ISSUED' WHERE [DWGNO] "
        "= "
        "'BR-200-B'");
    database::Connection& archive = data.databases.connection("ARCH");
    archive.execute(
        "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[REVDESCRIPTION],[ISSUE]) VALUES "
        "('BR-200-B','01','B','ARCHIVED')");
    EXPECT_FALSE(window.document.readAgain());
    desk->RefreshDeskEntries();
    EXPECT_EQ(grid().currentRow(), Grid::noRow) << "no document is current";
    EXPECT_EQ(shown(), (QList<DocKey>{deck, notes, {"BR-200-C", "01", "MAIN"}}));
    EXPECT_TRUE(ticked().isEmpty());
}

TEST_F(DeskPanelTest, NumberToProjectAreSeenWithoutScrollingUntilSomebodySizesThem) {
    const QString title = "Quay wall, section at chainage 0+80, seen from the ferry";
    data.databases.connection("MAIN").execute("UPDATE [NEWMAIN] SET [TITLE] = ?", {title});
    const int titles = grid().columnOf("TITLE"), projects = grid().columnOf("PROJECT");
    const auto isSeen = [&] {
        return grid().viewport()->mapFromGlobal(grid().cellPlace(1, projects).topRight()).x() <
               grid().viewport()->width();
    };
    desk->resize(1800, 500);
    window.context.run("mnuDocRefresh");
    const int whole = grid().columnWidth(titles);
    EXPECT_GT(whole, grid().fontMetrics().horizontalAdvance(title));
    desk->resize(800, 500);
    EXPECT_FALSE(isSeen());
    window.context.run("mnuDocRefresh");
    EXPECT_TRUE(isSeen());
    EXPECT_GT(grid().columnWidth(projects), grid().fontMetrics().horizontalAdvance("BRIDGE"));

    grid().setColumnWidth(titles, whole);
    Q_EMIT grid().columnResized(titles);
    window.context.run("mnuDocRefresh");
    EXPECT_EQ(grid().columnWidth(titles), whole);
}

TEST_F(DeskPanelTest, ATrayComesBackOnItsDocument) {
    put(hall, 2);
    put(notes, 2);
    click(3, number);
    desk->trays().setCurrent(2);
    EXPECT_EQ(shown(), (QList{notes, hall}));
    EXPECT_TRUE(fnNoDocSelected());
    press(Qt::Key_Down);
    EXPECT_EQ(CurrentDocument::key(), notes) << "the keyboard begins at the top of a list seen first";
    glb_blnBusy = true;  // a list is on its way
    desk->trays().setCurrent(0);
    EXPECT_EQ(desk->trays().current(), 2);
    glb_blnBusy = false;
    desk->trays().setCurrent(0);
    EXPECT_EQ(CurrentDocument::key(), parapet);
    EXPECT_EQ(grid().currentRow(), 3);

    AddReference(deck, parapet);
    window.context.run("mnuShowRefs");
    ASSERT_EQ(shown(), (QList{deck, parapet, sections, parapet, notes}));
    EXPECT_EQ(grid().currentRow(), 4) << "on its own row, not below another document";
    window.context.run("mnuShowRefs");
}

TEST_F(DeskPanelTest, ATrayComesBackOnADocumentInAFolder) {
    ASSERT_TRUE(Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN") && Addtofold(notes, hall));
    window.context.run("mnuShowFolder");
    ASSERT_EQ(shown(), (QList{deck, sections, parapet, notes, notes, hall}));
    grid().setRowOpen(5, true);
    click(6, number);
    for (const int tray : {1, 0}) desk->trays().setCurrent(tray);
    EXPECT_EQ(CurrentDocument::key(), hall);
    EXPECT_EQ(grid().currentRow(), 6);

    // What is ticked there would go with the next folder's documents, unseen.
    click(6, tick);
    click(5, number);
    press(Qt::Key_Minus);
    ASSERT_FALSE(grid().isRowOpen(5));
    EXPECT_EQ(shown(), (QList{deck, sections, parapet, notes, notes, hall, hall}));
    EXPECT_EQ(ticked(), (QList{6, 7}));
    window.context.run("mnuShowFolder");
}

TEST_F(DeskPanelTest, TicksOnRecentDocumentsAreKept) {
    EXPECT_TRUE(AddLogEntry("BR-300-A", "01", "", "", "VIEW"));
    EXPECT_TRUE(AddLogEntry("SC-100-A", "01", "", "", "VIEW"));
    desk->trays().setCurrent(3);
    ASSERT_EQ(shown(), (QList{notes, hall}));
    click(2, tick);
    desk->trays().setCurrent(0);
    desk->trays().setCurrent(3);
    EXPECT_EQ(ticked(), QList{2});
}

TEST_F(DeskPanelTest, RecentDocumentsComeIntoNoOtherTray) {
    // Somebody in a hurry, who goes on to another tray while they are looked for.
    struct Hurry : StatusLine {
        explicit Hurry(TabStrip& strip) : trays(strip) {}
        void show(const QString&) override { trays.setCurrent(0); }
        void progress(int, const QString&) override {}
        TabStrip& trays;
        Provided<StatusLine> here{*this};
    } hurry(desk->trays());
    EXPECT_TRUE(AddLogEntry("SC-100-A", "01", "", "", "VIEW"));
    desk->trays().setCurrent(3);
    EXPECT_EQ(shown(), QList{hall});
    desk->trays().setCurrent(0);
    EXPECT_EQ(shown(), (QList{deck, sections, parapet, notes}));
}

TEST_F(DeskPanelTest, ARowOpensOutOnceForEachKind) {
    AddReference(parapet, deck);
    AddReference(parapet, hall);
    click(3, number);
    press(Qt::Key_R);
    press(Qt::Key_R);
    ASSERT_EQ(shown(), (QList{deck, sections, parapet, deck, hall, notes}));
    EXPECT_EQ(grid().rowOutlineLevel(5), 1);
    EXPECT_EQ(CurrentDocument::key(), parapet);

    // One that isn't in the tray comes into it by being ticked, not by being unticked.
    click(4, tick);
    EXPECT_EQ(ticked(), (QList{1, 4})) << "one document, shown twice";
    click(5, tick);
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), (QList{deck, hall}));
    EXPECT_TRUE(RemoveFromDeskTray("SC-100-A", "01", ""));
    click(5, tick);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList{deck, sections, parapet, notes}));

    click(3, number);
    window.context.run("ClearJob");
    EXPECT_EQ(shown(), (QList{deck, sections, notes})) << "with what stood below it";

    // All rows, and people stay where they are.
    AddReference(deck, hall);
    click(3, number);
    window.context.run("mnuShowRefs");
    EXPECT_EQ(shown(), (QList{deck, hall, sections, notes}));
    EXPECT_EQ(CurrentDocument::key(), notes);
    EXPECT_EQ(grid().currentRow(), 4);

    // Another command takes a row out while they are at one below it.
    click(2, number);
    ASSERT_EQ(CurrentDocument::key(), hall);
    RemoveDeskGridRow(deck);
    EXPECT_EQ(shown(), (QList{sections, notes}));
    EXPECT_EQ(grid().currentRow(), Grid::noRow) << "no row shows the current document";
    EXPECT_TRUE(fnNoDocSelected());
}

TEST_F(DeskPanelTest, ADeskOfOtherThingsIsFilledByWhoKnowsThem) {
    struct Parts : OtherDesk {
        void load(Grid& grid) override {
            grid.setFormatText("|||||<Part");
            grid.setColumnType(1, Grid::Type::Boolean);
            grid.addRow("\tFalse\t\t\t\tP-100");
        }
        void select(const Grid& grid, int row) override { did.append("select " + grid.text(row, 5)); }
        void saveTick(const Grid&, int, bool ticked) override { did.append(ticked ? "tick" : "untick"); }
        QString openCommand() const override { return "Updatepull"; }
        QString hint() const override { return {}; }
        QStringList did;
    } parts;
    window.facts.parts = window.facts.rights.ViewPart = true;
    desk->showState(window.situation());
    EXPECT_FALSE(desk->trays().offered(4));
    desk->provide(4, parts);
    desk->showState(window.situation());
    EXPECT_TRUE(desk->trays().offered(4));

    desk->trays().setCurrent(4);
    click(1, 5);
    click(1, tick);
    EXPECT_EQ(parts.did, (QStringList{"select P-100", "tick"}));
    EXPECT_TRUE(fnNoDocSelected());
    desk->trays().setCurrent(0);
    EXPECT_EQ(shown(), (QList{deck, sections, parapet, notes}));
}

// --- the panels at the left follow the document

TEST_F(DeskPanelTest, TheInformationPanelShowsTheCurrentDocument) {
    InformationPanel information(window.context);
    information.show();
    information.showState(window.situation());
    const auto value = [&](const QString& label) {
        return information.grid().text(information.grid().findRow(0, label), 1);
    };
    click(4, number);
    const QString title = GetFieldLabel("TITLE");
    const QString issued = GetFieldLabel("ISSDATE");
    EXPECT_EQ(value(title), "Notes of a meeting");
    EXPECT_EQ(value(issued), "Not Issued");
    information.grid().setCurrentCell(information.grid().findRow(0, title), 1);
    window.context.run("mnuCopyToClipboard");
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "Notes of a meeting");

    EXPECT_FALSE(information.tabs().offered(InformationPanel::PartInfo));
    information.tabs().setCurrent(InformationPanel::FileDetail);
    EXPECT_EQ(information.grid().findRow(0, title), Grid::noRow);
    EXPECT_GT(information.grid().rowCount(), 0);
    information.tabs().setCurrent(InformationPanel::Details);
    window.document.clear();
    EXPECT_EQ(value(title), "Not Selected");
    EXPECT_EQ(value(issued), "");
}

TEST_F(DeskPanelTest, TheSearchTreeHasABranchForTheCurrentDocument) {
    AddReference(notes, deck);
    QueryPanel query(window.context);
    for (const int row : {3, 4, 4}) click(row, number);
    ASSERT_EQ(query.tree().childrenOf({}), (QStringList{"PERSONAL", "SEARCH", "SELDRAW"}));
    EXPECT_EQ(query.tree().text("SELDRAW"), "BR-300-A:01");
    EXPECT_EQ(query.tree().childrenOf("SELDRAW"),
              (QStringList{"SELDRAW\tREFS", "SELDRAW\tFOLD", "SELDRAW\tWHEREREF"}));
    Q_EMIT query.tree().nodeClicked("SELDRAW\tREFS");
    EXPECT_EQ(shown().last(), deck);
    window.document.clear();
    EXPECT_FALSE(query.tree().has("SELDRAW"));
}

TEST(AppIcons, FillNoMemoryAndTakeNoTime) {
    const TestDrives drives;
    glb_strCentralPath = "C:\\CENTRAL";
    files::createFolder("C:\\CENTRAL\\ICONS");
    for (const int side : {16, 64, 4000}) {
        QImage picture(side, side, QImage::Format_Mono);
        if (side == 16) picture.setText("k", QString(7'900'000, 'x'));
        QBuffer png;
        ASSERT_TRUE(png.open(QIODevice::WriteOnly) && picture.save(&png, "PNG"));
        if (const qsizetype text = png.data().indexOf("zTXt") - 4; text > 0) {
            const quint32 packed = qFromBigEndian<quint32>(png.data().constData() + text);
            png.buffer().insert(text, png.data().mid(text, 12 + packed).repeated(40));
        }
        QByteArray icon("\0\0\1\0\1\0\0\0\0\0\1\0\1\0....\x16\0\0\0", 22);
        qToLittleEndian(quint32(png.size()), icon.data() + 14);
        files::write(QString("C:\\CENTRAL\\ICONS\\A%1.ICO").arg(side), icon + png.data());
        if (side == 64)
            files::write("C:\\CENTRAL\\ICONS\\A65.ICO", icon + png.data() + QByteArray(2 << 20, 0));
    }
    const QString folder = files::native("C:\\CENTRAL\\ICONS");
    for (int copy = 100; copy <= 400; ++copy)
        ASSERT_TRUE(QFile::copy(folder + "/A64.ICO", folder + QString("/B%1.ICO").arg(copy)));
    const std::clock_t start = std::clock();
    const PictureList icons = LoadAppsIconsAll();
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 3);
    EXPECT_TRUE(icons.number("A16"));
    EXPECT_TRUE(icons.number("A64"));
    EXPECT_FALSE(icons.number("A65")) << "300 of many megabytes would keep everybody from starting";
    EXPECT_FALSE(icons.number("A4000"));
    EXPECT_TRUE(icons.number("B100"));
    EXPECT_FALSE(icons.number("B400"));
}
