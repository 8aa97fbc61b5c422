#include <QCalendarWidget>
#include <QClipboard>
#include <QLineEdit>
#include <QListWidget>
#include <QWindow>

#include "platform/windows/grid/drop_down.h"
#include "platform/windows/grid_fixture.h"
#include "support/scripted_person.h"

namespace {

/// A property sheet whose values may be edited.
class GridEditTest : public GridTest {
protected:
    void SetUp() override {
        GridTest::SetUp();
        grid.setHeadingRow(false);
        grid.setColumnCount(2);
        grid.setColumnWidth(1, 200);
        grid.addRows({"Title\tPlan", "Status\tISSUED", "Date\t", "Note\tn"});
        grid.setEditable(true);
        QObject::connect(&grid, &Grid::beforeEdit, [this](int row, int column, bool& refuse) {
            refuse = column != 1;
            told.append(QString("before %1").arg(row));
            if (!lists.value(row).isNull()) grid.setComboList(lists[row]);
        });
        QObject::connect(&grid, &Grid::startEdit,
                         [this](int row) { told.append(QString("start %1").arg(row)); });
        QObject::connect(&grid, &Grid::afterEdit, [this](int row, int column) {
            told.append(QString("after %1 ").arg(row) + grid.text(row, column));
            EXPECT_EQ(grid.currentRow(), row);
        });
    }
    /// What hangs below the editor.
    DropDownList* dropped() {
        auto* line = editor<QLineEdit>();
        return line ? line->findChild<DropDownList*>() : nullptr;
    }
    QStringList takeTold() { return std::exchange(told, {}); }
    template <class Editor>
    Editor* editor() {
        for (Editor* found : grid.viewport()->findChildren<Editor*>())
            if (found->isVisible()) return found;
        return nullptr;
    }

    ScriptedPerson person;
    QStringList told;
    QHash<int, QString> lists;
};

}  // namespace

TEST_F(GridEditTest, TypingReplacesTheTextAndEnterTakesIt) {
    grid.setCurrentCell(0, 1);
    QTest::keyClick(&grid, 'N');
    auto* line = editor<QLineEdit>();
    ASSERT_NE(line, nullptr);
    QTest::keyClicks(line, "ew");
    QTest::keyClick(line, Qt::Key_Return);
    QCoreApplication::processEvents();  // the editor looks at Enter first
    EXPECT_EQ(takeTold(), QStringList({"before 0", "start 0", "after 0 New"}));
    EXPECT_EQ(grid.focusWidget(), &grid);

    QInputMethodEvent accented;
    accented.setCommitString("É");
    QCoreApplication::sendEvent(&grid, &accented);
    ASSERT_NE(editor<QLineEdit>(), nullptr);
    EXPECT_EQ(editor<QLineEdit>()->text(), "É");

    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Escape);
    QCoreApplication::processEvents();
    QGuiApplication::clipboard()->setText("Copied");
    QTest::keyClick(&grid, Qt::Key_V, Qt::ControlModifier);
    ASSERT_NE(editor<QLineEdit>(), nullptr);
    EXPECT_EQ(editor<QLineEdit>()->text(), "Copied");
}

TEST_F(GridEditTest, WhoHasLookedAtAnotherProgramGoesOnWithHisWord) {
    {
        QWindow another;
        another.show();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&another));
    }
    ASSERT_EQ(QGuiApplication::focusWindow(), nullptr);
    grid.setCurrentCell(0, 1);
    QTest::keyClick(&grid, 'N');
    QFocusEvent away(QEvent::FocusOut, Qt::ActiveWindowFocusReason);
    QCoreApplication::sendEvent(editor<QLineEdit>(), &away);
    ASSERT_NE(editor<QLineEdit>(), nullptr);
    QTest::keyClicks(editor<QLineEdit>(), "ew");
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Return);
    EXPECT_EQ(grid.text(0, 1), "New");
}

TEST_F(GridEditTest, EveryEditEndsWithItsSignalAlsoWhenNothingChanged) {
    grid.setCurrentCell(0, 1);
    press(Qt::Key_F2);
    QTest::keyClicks(editor<QLineEdit>(), "lost");
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Escape);
    EXPECT_EQ(takeTold(), QStringList({"before 0", "start 0", "after 0 Plan"}));

    press(Qt::Key_F2);
    QTest::keyClicks(editor<QLineEdit>(), "kept");
    click(3, 0);  // leaving the cell takes what was typed
    EXPECT_EQ(takeTold(), QStringList({"before 0", "start 0", "after 0 kept"}));
    EXPECT_EQ(grid.currentRow(), 3);

    grid.setCurrentCell(3, 1);
    press(Qt::Key_F2);
    QTest::keyClicks(editor<QLineEdit>(), "9");
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Up);
    EXPECT_EQ(grid.text(3, 1), "9");
    EXPECT_EQ(grid.currentRow(), 2) << "as in a spreadsheet";
}

TEST_F(GridEditTest, HandlersRefuseAnEditBeforeItOpens) {
    grid.setCurrentCell(0, 0);
    press(Qt::Key_F2);
    EXPECT_EQ(takeTold(), QStringList({"before 0"}));
    EXPECT_EQ(editor<QLineEdit>(), nullptr);

    QObject::connect(&grid, &Grid::startEdit, [](int, int, bool& refuse) { refuse = true; });
    grid.setCurrentCell(1, 1);
    EXPECT_FALSE(grid.editCell());
    EXPECT_EQ(takeTold(), QStringList({"before 1", "start 1"}));
    EXPECT_EQ(editor<QLineEdit>(), nullptr);
}

TEST_F(GridEditTest, OnlyCodeStartsAnEditWhenTheGridIsNotEditable) {
    grid.setEditable(false);
    grid.setCurrentCell(0, 1);
    press(Qt::Key_F2);
    QTest::keyClick(&grid, 'N');
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, middleOf(0, 1));
    EXPECT_EQ(takeTold(), QStringList());
    EXPECT_TRUE(grid.editCell());
    grid.commitEdit();
    EXPECT_EQ(takeTold(), QStringList({"before 0", "start 0", "after 0 Plan"}));
}

TEST_F(GridEditTest, AListPicksOnlyItsEntries) {
    struct Case {
        const char *typed, *value;
        QList<Qt::Key> keys;
    };
    const Case cases[] = {{"", "ARCHIVED", {Qt::Key_Down, Qt::Key_Return}},
                          {"", "REGISTERED", {Qt::Key_Up, Qt::Key_Tab}},
                          {"", "ISSUED", {Qt::Key_Tab}},
                          {"", "ISSUED", {Qt::Key_Up, Qt::Key_Escape}},
                          {"ar", "ARCHIVED", {Qt::Key_Return}},
                          {"ar", "ARCHIVED", {}},        // a click elsewhere: what was typed counts
                          {"", "ISSUED", {Qt::Key_Up}},  // and what was only highlighted doesn't
                          {"ar", "ISSUED", {Qt::Key_Escape}}};
    lists[1] = "REGISTERED|ISSUED|ARCHIVED|" + QString(2000, 'W');
    for (const Case& one : cases) {
        grid.setText(1, 1, "ISSUED");
        grid.setCurrentCell(1, 1);
        press(Qt::Key_F2);
        ASSERT_TRUE(dropped() && dropped()->isVisible());
        EXPECT_TRUE(grid.screen()->geometry().contains(dropped()->geometry()));
        QTest::keyClicks(editor<QLineEdit>(), one.typed);
        for (const Qt::Key key : one.keys) QTest::keyClick(editor<QLineEdit>(), key);
        if (!one.keys.contains(Qt::Key_Tab)) click(0, 0);
        EXPECT_EQ(grid.text(1, 1), one.value) << one.typed;
        grid.commitEdit();
    }

    grid.setText(1, 1, "OLD");  // a text that the list does not hold stays when nothing is chosen
    grid.setCurrentCell(1, 1);
    press(Qt::Key_F2);
    grid.commitEdit();
    EXPECT_EQ(grid.text(1, 1), "OLD");
    EXPECT_TRUE(person.messages.isEmpty());
    press(Qt::Key_F2);
    QTest::keyClicks(editor<QLineEdit>(), "soon");
    EXPECT_FALSE(grid.finishEdit());
    EXPECT_EQ(grid.text(1, 1), "OLD");
    EXPECT_TRUE(person.messages.value(0).text.contains("\"soon\""));
}

TEST_F(GridEditTest, AListWithALeadingBarAlsoTakesTyping) {
    lists[1] = "|Town Baths|Harbour Quay";
    grid.setCurrentCell(1, 1);
    press(Qt::Key_F2);
    EXPECT_FALSE(dropped()->isVisible());
    QTest::keyClicks(editor<QLineEdit>(), "Tow");
    EXPECT_TRUE(dropped()->isVisible());
    EXPECT_TRUE(dropped()->findChild<QListWidget*>()->isRowHidden(1));
    click(0, 0);
    EXPECT_EQ(grid.text(1, 1), "Tow") << "a proposal was taken by itself";

    // Typing replaces the text also while the whole list is open.
    grid.setCurrentCell(1, 1);
    press(Qt::Key_F2);
    grid.openComboList();
    QTest::keyClicks(editor<QLineEdit>(), "H");
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Down);
    takeTold();
    // Enter ends the edit, and is not the grid's key as well.
    int entered = 0, keys = 0;
    QObject::connect(&grid, &Grid::entered, [&] { ++entered; });
    QObject::connect(&grid, &Grid::keyDown, [&] { ++keys; });
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Return);
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), QStringList("after 1 Harbour Quay"));
    EXPECT_EQ(entered, 1);
    EXPECT_EQ(keys, 0);

    press(Qt::Key_F2);
    grid.openComboList();
    auto* entries = dropped()->findChild<QListWidget*>();
    const QPoint end = entries->visualItemRect(entries->item(0)).bottomLeft() + QPoint(5, -1);
    QTest::mousePress(entries->viewport(), Qt::LeftButton, {}, end);
    QTest::mouseRelease(entries->viewport(), Qt::LeftButton, {}, end + QPoint(0, 3));
    EXPECT_EQ(takeTold().last(), "after 1 Town Baths");

    lists.clear();  // a list holds for one edit
    grid.editCell();
    EXPECT_EQ(dropped(), nullptr);
    EXPECT_NE(editor<QLineEdit>(), nullptr);
}

TEST_F(GridEditTest, LettersGoNowhereElse) {
    QObject::connect(&grid, &Grid::beforeEdit, [](int row, int, bool& refuse) { refuse |= row >= 3; });
    grid.setCurrentCell(3, 1);  // locked, and another value begins with P
    QTest::keyClicks(&grid, "Pump");
    EXPECT_EQ(editor<QLineEdit>(), nullptr);
    EXPECT_EQ(grid.currentRow(), 3);

    // A list is searched, but whoever has come to a cell by its letters hasn't chosen to change it.
    grid.setHeadingRow(true);
    grid.setCurrentCell(4, 1);
    QTest::keyClicks(&grid, "Pl");
    EXPECT_EQ(grid.currentRow(), 1);
    QTest::qWait(QApplication::keyboardInputInterval() + 10);
    QTest::keyClicks(&grid, "I");
    EXPECT_EQ(grid.currentRow(), 2);
    EXPECT_EQ(editor<QLineEdit>(), nullptr);
    EXPECT_EQ(seen(), QStringList({"Title|Plan", "Status|ISSUED", "Date|", "Note|n"}));
}

TEST_F(GridEditTest, ADateIsPickedFromACalendarAtTheCell) {
    QObject::connect(&grid, &Grid::beforeEdit, [this] { grid.setDateList(); });
    grid.setText(2, 1, "28-Feb-2004");
    grid.setCurrentCell(2, 1);
    press(Qt::Key_F2);
    auto* calendar = editor<QLineEdit>()->findChild<QCalendarWidget*>();
    ASSERT_TRUE(calendar && calendar->isVisible());
    EXPECT_EQ(calendar->selectedDate(), QDate(2004, 2, 28));
    EXPECT_GE(calendar->mapToGlobal(QPoint(0, 0)).y(), grid.cellPlace(2, 1).bottom());
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Right);
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Return);
    EXPECT_EQ(takeTold().last(), "after 2 29-Feb-2004");

    press(Qt::Key_F2);  // what was only highlighted doesn't count
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Right);
    click(0, 0);
    EXPECT_EQ(takeTold().last(), "after 2 29-Feb-2004");
}

TEST_F(GridEditTest, ADateCanBeTyped) {
    QObject::connect(&grid, &Grid::beforeEdit, [this] { grid.setDateList(); });
    grid.setCurrentCell(2, 1);
    QTest::keyClick(&grid, '2');
    ASSERT_NE(editor<QLineEdit>(), nullptr);
    QTest::keyClicks(editor<QLineEdit>(), "4-12-2026");
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Return);
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold().last(), "after 2 24-12-2026");
}

TEST_F(GridEditTest, TicksAreEditsToo) {
    grid.setColumnType(1, Grid::Type::Boolean);
    grid.setText(0, 1, "True");
    click(0, 1);
    EXPECT_EQ(takeTold(), QStringList({"before 0", "start 0", "after 0 False"}));
    press(Qt::Key_Space);
    EXPECT_EQ(takeTold(), QStringList({"before 0", "start 0", "after 0 True"}));
    QTest::keyClicks(&grid, "T");
    grid.setEditable(false);
    click(0, 1);
    EXPECT_EQ(takeTold(), QStringList());
}

TEST_F(GridEditTest, TabGoesOnToTheNextValue) {
    grid.setCurrentCell(0, 1);
    press(Qt::Key_F2);
    QTest::keyClicks(editor<QLineEdit>(), "one");
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Tab);
    ASSERT_NE(editor<QLineEdit>(), nullptr);
    QTest::keyClicks(editor<QLineEdit>(), "two");
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Return);
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(),
              QStringList({"before 0", "start 0", "after 0 one", "before 1", "start 1", "after 1 two"}));
}

TEST_F(GridEditTest, TabPassesOverTicksAndWhatCantBeEdited) {
    QObject::connect(&grid, &Grid::beforeEdit, [](int row, int, bool& refuse) { refuse |= row == 2; });
    grid.setTick(1, 1, GridTick::Unticked);
    grid.setCurrentCell(0, 1);
    press(Qt::Key_F2);
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Tab);
    ASSERT_NE(editor<QLineEdit>(), nullptr);
    EXPECT_EQ(grid.currentRow(), 3);
    EXPECT_FALSE(grid.isTicked(1, 1)) << "nobody has chosen that";
}

TEST_F(GridEditTest, RowsMayBeFilledAnewWhileAnEditEnds) {
    QObject::connect(&grid, &Grid::afterEdit, [this] {
        grid.clearRows();
        grid.addRow("Title\tfresh");
    });
    grid.setCurrentCell(0, 1);
    grid.editCell();
    click(2, 1);
    EXPECT_EQ(seen(), QStringList({"Title|fresh"}));

    grid.setCurrentCell(0, 1);
    grid.editCell();
    grid.clearRows();  // the edited row goes: nothing to end any more
    grid.commitEdit();
    EXPECT_EQ(grid.rowCount(), 0);
}
