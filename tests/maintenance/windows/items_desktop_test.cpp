#include <QLineEdit>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QTest>

#include "desktop/state.h"
#include "desktop/windows/detail_panel.h"
#include "docfiles/item_list.h"
#include "docfiles/title_file.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/properties/actions.h"
#include "maintenance/item_changes.h"
#include "maintenance/item_desk.h"
#include "maintenance/plant.h"
#include "maintenance/windows/item_lists.h"
#include "platform/files/files.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/tool_bar.h"
#include "register/read.h"
#include "support/desktop.h"
#include "support/when_open.h"

namespace {

using ask::Answer;

template <class Control = QLineEdit>
Control& named(const QString& name, const char* window = "Vmitem") {
    const Form* form = Form::find(window);
    auto* control = form ? form->findChild<Control*>(name) : nullptr;
    if (!control) throw std::runtime_error("no control " + name.toStdString());
    return *control;
}

void press(const char* key) {
    named<ToolBar>("Toolbar1")[key].click();
}

void click(Grid& grid, int row) {
    grid.setCurrentRow(row);
    Q_EMIT grid.cellClicked(row, grid.columnCount() - 1);
}

QString column(const Grid& grid, int index) {
    QStringList texts;
    for (int row = grid.firstRow(); row <= grid.lastRow(); ++row)
        texts.append(grid.text(row, index).trimmed());
    return texts.join(',');
}

class ItemsDesktop : public DesktopTest {
protected:
    static constexpr int number = 5, nextDue = 11;

    ItemsDesktop() {
        BorrowedTable("NAMESTBL")->execute("UPDATE [NAMESTBL] SET [InterfaceStyle] = 'MAINT'");
        glb_blnPlinth = true;
        AddToDeskMaint({"1", "2"});
        desktop = &openDesktop();
        Plant::grantRights();
    }
    ~ItemsDesktop() override { glb_blnPlinth = glb_blnPlinthDbFound = glb_blnItemList = false; }

    Grid& desk() { return desktop->desk().grid(); }
    Grid& detail(DetailPanel::Tab tab) {
        desktop->detail().tabs().setCurrent(tab);
        return named<Grid>("DetailGrid" + QString::number(tab), "Folfound");
    }
    void tool(const char* key) {
        named<ToolBar>("DetailToolBar" + QString::number(desktop->detail().tabs().current()), "Folfound")[key]
            .click();
    }
    Grid& itemsOfDrawing(const QString& drawing) {
        desktop->desk().trays().setCurrent(0);
        selectDocument(drawing);
        return detail(DetailPanel::Items);
    }

    Plant plant;
    Folfound* desktop = nullptr;
};

TEST_F(ItemsDesktop, ARecordedPassShowsInTheRowAndTheHistory) {
    ASSERT_EQ(column(desk(), nextDue), "01-03-2026 - PM,20-03-2026 - VIS");
    click(desk(), 1);
    QTest::keyClick(&desk(), Qt::Key_Space);
    whenOpen("Vmitem", [](Form&) {
        click(named<Grid>("InspGrid"), 1);
        named("idate").setText("09-03-2026");
        EXPECT_EQ(named("IAfter").text(), "07-09-2026");
        named<QRadioButton>("Passcheck0").click();
        QTest::keyClicks(&named<QPlainTextEdit>("icomment"), "Oiled, fine at 2,5 bar");
        press("SAVE");
    });
    choose("mnuitemupdtinsp");
    EXPECT_EQ(column(desk(), nextDue), "07-09-2026 - PM,20-03-2026 - VIS");
    EXPECT_EQ(column(desk(), DeskColumns::AppsIcon), "0,0");
    EXPECT_TRUE(desk().isTicked(1, DeskColumns::Select));
    const Grid& history = detail(DetailPanel::History);
    EXPECT_EQ(QString(column(history, 1) + column(history, 5)), "YOiled fine at 2,5 bar");

    Plant::execute("DELETE FROM %1 WHERE [ITEM] = '2'");
    click(desk(), 2);
    EXPECT_EQ(glb_CurrentItem.ITEM, "");
    EXPECT_EQ(column(history, 0), "");

    for (const char* typed : {"1", "9"}) {
        person.texts = {typed};
        choose("Searchbynum");
        EXPECT_EQ(column(desk(), number), "1,10");
    }
    EXPECT_EQ(person.messages.last().title, "No Matches");
}

TEST_F(ItemsDesktop, SchedulesAreAddedAndDeletedForTheItemTheyWereOpenedFor) {
    click(desk(), 1);
    Grid& schedules = detail(DetailPanel::Inspection);
    tool("NEWSCHED");
    auto& code = named<ChoiceBox>("schedcodelist", "Folfound");
    code.setText("PM");
    Q_EMIT code.chosen("PM");
    person.answers = {Answer::No, Answer::Yes};
    tool("SCHEDSAVE");
    EXPECT_EQ(column(schedules, 0), "1,3");
    tool("SCHEDSAVE");
    EXPECT_EQ(column(schedules, 3), "01-03-2026,30-08-2024,01-12-2026");
    EXPECT_EQ(desk().text(1, nextDue), "30-08-2024 - PM ");
    tool("NEWSCHED");
    EXPECT_EQ(person.messages.last().text, "You can only have 3 schedules");

    click(schedules, 1);
    person.answers = {Answer::Yes, Answer::Yes};
    tool("DELSCHED");
    EXPECT_EQ(column(schedules, 0), "2,3");
    Grid described("Described");
    ListItemSchedules(described, glb_CurrentItem);
    EXPECT_EQ(column(described, 4), "Grease,");

    Plant::change("1", [](EquipmentRecord& item) { item.INST = {1899, 12, 31}; });
    tool("NEWSCHED");
    Q_EMIT code.chosen("PM");
    EXPECT_EQ(named("schednextinsp", "Folfound").text(), "08-09-2026") << "from today without a date";
    person.answers = {Answer::No};
    click(desk(), 2);
    EXPECT_FALSE(code.isVisible());
    person.messages.clear();
    tool("SCHEDSAVE");
    EXPECT_TRUE(person.messages.isEmpty());

    // Who goes on to the next item without a press of Save is asked.
    click(desk(), 1);
    tool("NEWSCHED");
    code.setText("LUB");
    named("schednextinsp", "Folfound").setText("01-03-2024");
    person.answers = {Answer::Yes};
    click(desk(), 2);
    EXPECT_EQ(person.messages.last().text, "Save the schedule that you have entered for item 1 ?");
    EXPECT_EQ(glb_CurrentItem.ITEM, "2");
    EXPECT_EQ(existingItem("1").schedule(1).CODE, "LUB");
    EXPECT_EQ(desk().text(1, nextDue), "01-03-2024 - LUB");
    click(desk(), 1);
    tool("NEWSCHED");
    person.messages.clear();
    click(desk(), 2);
    EXPECT_TRUE(person.messages.isEmpty()) << "nothing was entered";
}

TEST_F(ItemsDesktop, TwoPeopleAtOneScheduleSeeWhatTheOtherHasDone) {
    const auto inspectElsewhere = [](const char* day) {
        EquipmentRecord item = existingItem("1");
        ASSERT_TRUE(RecordInspection(item, {1, item.BLMA, day}, Plant::today));
    };
    Plant::change("1", [](EquipmentRecord& item) { item.schedule(1).NEXT = {2026, 2, 2}; });
    click(desk(), 1);
    EXPECT_EQ(desk().text(1, nextDue), "02-02-2026 - PM ");
    const Grid& schedules = detail(DetailPanel::Inspection);
    click(detail(DetailPanel::Inspection), 1);
    tool("EDITSCHED");
    auto& weeks = named("schedfreq", "Folfound");
    weeks.setText("4");
    inspectElsewhere("08-03-2026");
    person.answers = {Answer::Yes, Answer::Yes};
    tool("SCHEDSAVE");
    EXPECT_TRUE(person.messages.last().text.contains("due on 06-09-2026"));
    EXPECT_EQ(named("schednextinsp", "Folfound").text() + ' ' + weeks.text(), "06-09-2026 4");
    EXPECT_EQ(schedules.text(1, 3), "06-09-2026");
    tool("SCHEDSAVE");
    EXPECT_EQ(existingItem("1").schedule(1).FREQ, 4);

    // Both add one: the second gets the next number.
    tool("NEWSCHED");
    named<ChoiceBox>("schedcodelist", "Folfound").setText("LUB");
    named("schednextinsp", "Folfound").setText("01-05-2026");
    Plant::change("1", [](EquipmentRecord& item) {
        item.schedule(2) = {"VIS", 4, {2026, 4, 1}};
        item.schedule(3).CODE.clear();
    });
    person.answers = {Answer::Yes, Answer::Yes};
    tool("SCHEDSAVE");
    tool("SCHEDSAVE");
    EXPECT_EQ(column(schedules, 1), "PM,VIS,LUB");

    whenOpen("Vmitem", [&](Form&) {
        click(named<Grid>("InspGrid"), 1);
        named("idate").setText("01-02-2026");
        EXPECT_EQ(named("IAfter").text(), "06-09-2026") << "an older inspection doesn't move it";
        named("idate").setText("10-03-2026");
        named<QRadioButton>("Passcheck0").click();
        inspectElsewhere("09-03-2026");
        press("SAVE");
        EXPECT_EQ(named("inext").text(), "06-04-2026");
        EXPECT_TRUE(named<QRadioButton>("Passcheck0").isChecked()) << "what was entered stays";
        press("SAVE");
    });
    choose("mnuitemupdtinsp");
    EXPECT_EQ(dayText(existingItem("1").schedule(1).NEXT), "07-04-2026");
}

TEST_F(ItemsDesktop, ItemsArePlacedOnADrawingAndTakenOff) {
    click(desk(), 1);
    QTest::keyClick(&desk(), Qt::Key_Space);
    choose("mnuDwgItems");
    EXPECT_EQ(desktopDb().value("SELECT [DWGNO] FROM [DESKTABLE0]"), "BR-100-B");
    Grid& items = itemsOfDrawing("BR-200-B");
    person.answers = {Answer::Yes};
    tool("ITEMSELECT");
    EXPECT_EQ(person.messages.last().text, "Add  1 items to this drawing\r\nItem 1 leaves BR-100-B Sht. 01");
    person.texts = {"99", "10"};
    tool("ITEMADD");
    EXPECT_EQ(person.messages.last().text, "Item no. 99 does not exist");
    tool("ITEMADD");
    Plant::change("2", [](EquipmentRecord& valve) { valve.DWGNO = "BR-100-B"; });
    person.texts = {"2"};
    person.answers = {Answer::No};
    tool("ITEMADD");
    EXPECT_EQ(existingItem("2").DWGNO, "BR-100-B");

    person.answers = {Answer::Yes};
    whenOpen("Vmitem", [](Form&) {
        named("Itemnop").setText("2");
        press("ABORT");
    });
    tool("ITEMNEW");
    whenOpen("Vmitem", [this](Form& window) {
        detail(DetailPanel::Distribution);
        tool("SENDENTRY");
        EXPECT_EQ(named<StatusPanel>("MESSAGE", "Folfound").text(),
                  "Nobody on the list waits for this document")
            << "the other tabs work while the new item is filled in";
        detail(DetailPanel::Items);
        EXPECT_EQ(named("ItempropREC").text(), "10-03-2026");
        named("Itemdescp").setText("Fan");
        person.texts = {" b12 "};
        window.menus()["mnublmaedit"].click();
        press("SAVE");
    });
    tool("ITEMNEW");
    EXPECT_EQ(column(items, 0), "1,10,11");
    EXPECT_EQ(items.text(3, 2), "B12");

    click(items, 1);
    person.answers = {Answer::Yes};
    tool("ITEMREMOVE");
    tool("ADDALLITEMS");
    EXPECT_EQ(column(desk(), number), "BR-100-B,BR-200-B");
    for (const bool on : {false, true}) {
        glb_blnPlinthDbFound = true;
        glb_blnItemList = on;
        CreateWorkingFiles(glb_CurrentDoc);
        EXPECT_EQ(files::exists(data.set.localPath + "\\FOLIANT.ITL"), on);
    }
    desktop->desk().trays().setCurrent(itemsDesk);
    EXPECT_EQ(column(desk(), number), "1,2,11,10");
}

TEST_F(ItemsDesktop, ItemsGoOnToTheRevisionThatReplacesTheirDrawing) {
    Plant::execute("UPDATE %1 SET [DWGNO] = 'BR-100-B', [SHEETNO] = '02' WHERE [ITEM] = '2'");
    const BorrowedTable documents("NEWMAIN");
    documents->execute("UPDATE [NEWMAIN] SET [ISSUE] = 'ISSUED_' WHERE [DWGNO] = 'BR-100-B'");
    documents->execute(
        "UPDATE [NEWMAIN] SET [ISSUE] = 'RELEASED_FOR_CHANGE', [TMPOS] = 'BR-100-B' WHERE [DWGNO] = "
        "'BR-300-A'");
    DocRecord next = findDocument("BR-300-A", "01", "MAIN").value();
    ASSERT_TRUE(IssueDoc(next, IssuedFrom::Workflow));
    EXPECT_EQ(column(itemsOfDrawing("BR-300-A"), 0), "1");
    EXPECT_EQ(existingItem("2").DWGNO, "BR-100-B") << "the other sheet is still in force";
}

TEST_F(ItemsDesktop, ItemsLeaveADrawingThatIsDeleted) {
    const BorrowedTable documents("NEWMAIN");
    documents->execute("UPDATE [NEWMAIN] SET [ISSUE] = 'ISSUED_' WHERE [DWGNO] = 'BR-100-B'");
    documents->execute(
        "UPDATE [NEWMAIN] SET [ISSUE] = 'RELEASED_FOR_CHANGE', [TMPOS] = 'BR-100-B' WHERE [DWGNO] = "
        "'BR-300-A'");
    documents->execute("UPDATE [NEWMAIN] SET [ISSUE] = 'REGISTERED' WHERE [DWGNO] = 'SC-100-A'");
    Plant::execute("UPDATE %1 SET [DWGNO] = 'BR-300-A', [SHEETNO] = '01' WHERE [ITEM] = '2'");
    Plant::execute("UPDATE %1 SET [DWGNO] = 'SC-100-A', [SHEETNO] = '01' WHERE [ITEM] = '10'");
    person.answers = {Answer::Yes, Answer::Yes, Answer::Yes};
    ASSERT_TRUE(subDeleteChangeDoc("BR-300-A", "01"));
    EXPECT_EQ(existingItem("2").DWGNO, "BR-100-B") << "the revision that stays in force";
    ASSERT_TRUE(subRecycleDoc(findDocument("SC-100-A", "01", "MAIN").value()));
    EXPECT_EQ(existingItem("10").DWGNO, "") << "or the next drawing of that number would have it";
}

TEST_F(ItemsDesktop, AnInspectionIsRecordedWithoutLosingOtherEntries) {
    click(desk(), 1);
    choose("mnuitemnotes");
    named<QPlainTextEdit>("itemdetail").setPlainText("Rebuilt");
    named("Itemdescp").setText("Pump, 50\u00A0Hz");  // copied from a data sheet
    auto& tabs = named<TabStrip>("PropertyTab");
    tabs.setCurrent(1);
    EXPECT_EQ(named("IBlma").text(), existingItem("1").BLMA) << "also without a schedule";
    named("idate").setText("08-03-2025");
    named("iby").setText("Ann");
    press("SAVE");
    EXPECT_EQ(person.messages.last().text, "Please choose Pass or Fail");
    EXPECT_EQ(inspectionsOf("1").size(), 0) << "nobody has said that it failed";
    named<QRadioButton>("Passcheck0").click();
    press("SAVE");
    EXPECT_TRUE(person.messages.last().text.startsWith("You have chosen no schedule"));
    click(named<Grid>("InspGrid"), 1);
    EXPECT_EQ(named("idate").text() + named("iby").text(), "08-03-2025Ann") << "typed before";
    press("SAVE");
    EXPECT_TRUE(person.messages.last().text.startsWith("There has been an inspection on 31-08-2025"));
    named("idate").setText("08-03-2026");
    press("SAVE");
    EXPECT_EQ(inspectionsOf("1").size(), 1);
    ASSERT_NE(Form::find("Vmitem"), nullptr);
    EXPECT_EQ(named<QPlainTextEdit>("itemdetail").toPlainText(), "Rebuilt");

    press("ABORT");
    ASSERT_NE(Form::find("Vmitem"), nullptr) << "the question was cancelled";
    EXPECT_FALSE(Form::find("Vmitem")->unload(CloseReason::User));
    person.answers = {Answer::Yes, Answer::No};
    choose("Finpull");
    QEvent logOff(QEvent::Quit);
    QCoreApplication::sendEvent(qApp, &logOff);
    EXPECT_FALSE(logOff.isAccepted());
    ASSERT_NE(Form::find("Vmitem"), nullptr) << "who leaves the desktop, or logs off, is asked, too";
    EXPECT_TRUE(desktop->isLoaded() && !glb_blnClosing) << "or searches would find nothing from now on";
    tabs.setCurrent(1);
    named<QPlainTextEdit>("icomment").setPlainText("Begun");
    tabs.setCurrent(0);
    press("SAVE");
    EXPECT_EQ(existingItem("1").DETAIL, "Rebuilt.");
    ASSERT_NE(Form::find("Vmitem"), nullptr);
    EXPECT_EQ(named<QPlainTextEdit>("icomment").toPlainText(), "Begun");
    person.answers = {Answer::Yes};
    press("ABORT");
    EXPECT_EQ(Form::find("Vmitem"), nullptr);
}

TEST_F(ItemsDesktop, WhatTheListShowsCanBeTicked) {
    click(desk(), 1);
    choose("mnuitemnotes");
    person.texts = {"2"};
    choose("Searchbynum");
    ASSERT_EQ(column(desk(), number), "2");
    named("Itemnop").setText("3");
    named<TabStrip>("PropertyTab").setCurrent(0);
    press("SAVE");
    ASSERT_FALSE(person.messages.isEmpty());
    EXPECT_TRUE(person.messages.last().text.contains("Item 1 stays as it was"));
    EXPECT_EQ(column(desk(), number), "2,3");

    click(desk(), 1);
    choose("mnuitemnotes");
    ClearDeskMaint();
    desktop->desk().load();
    person.answers = {Answer::Yes};
    Form::find("Vmitem")->menus()["mnublmastores"].click();
    ASSERT_EQ(column(desk(), number), "2");
    desk().setCurrentRow(1);
    QTest::keyClick(&desk(), Qt::Key_Space);
    EXPECT_EQ(tickedItems(), QStringList("2"));
}

TEST_F(ItemsDesktop, TheItemWindowKeepsItsItemAndItsEntries) {
    click(desk(), 1);
    choose("mnuitemnotes");
    EXPECT_EQ(named("ItempropINST").text(), "01-03-2024");
    named<QPlainTextEdit>("itemdetail").setPlainText("Rebuilt");
    named("Itemdescp").setText("Pump, 50\u00A0Hz");  // copied from a data sheet
    auto& supplier = named<ChoiceBox>("ItempropSUPP");
    QTest::keyClicks(supplier.lineEdit(), "Grundfos Pumps GmbH");
    const QString shown = supplier.text();
    click(desk(), 2);
    choose("mnuitemnotes");
    QTest::keyClick(&named<QPlainTextEdit>("itemdetail"), Qt::Key_Escape);
    ASSERT_EQ(named("Itemnop").text(), "1");

    auto& tabs = named<TabStrip>("PropertyTab");
    tabs.setCurrent(4);
    click(named<Grid>("Inspectiongrid"), 2);
    person.answers = {Answer::Yes, Answer::Yes};
    press("DELETE");
    EXPECT_EQ(column(named<Grid>("Inspectiongrid"), 4), "Grease");
    tabs.setCurrent(0);
    Form::find("Vmitem")->menus()["mnublmastores"].click();
    EXPECT_EQ(column(named<Grid>("HistoryGrid"), 5), "Moved to stores");
    press("SAVE");

    EXPECT_EQ(Form::find("Vmitem"), nullptr);
    const EquipmentRecord item = existingItem("1");
    EXPECT_EQ(QStringList({item.DESC, item.DETAIL, item.BLMA, item.DWGNO, item.schedule(3).CODE}),
              QStringList({"Pump, 50 Hz", "Rebuilt.", "STORES", "", ""}));
    EXPECT_EQ(item.SUPP, shown);
    EXPECT_EQ(column(desk(), 7), "STORES,NP-102");
}

}  // namespace
