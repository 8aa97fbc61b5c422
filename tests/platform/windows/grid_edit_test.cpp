#include <QCalendarWidget>
#include <QComboBox>
#include <QLineEdit>

#include "platform/windows/grid_fixture.h"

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
    QStringList takeTold() { return std::exchange(told, {}); }
    template <class Editor>
    Editor* editor() {
        for (Editor* found : grid.viewport()->findChildren<Editor*>())
            if (found->isVisible()) return found;
        return nullptr;
    }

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
    lists[1] = "REGISTERED|ISSUED|ARCHIVED";
    grid.setCurrentCell(1, 1);
    press(Qt::Key_F2);
    auto* list = editor<QComboBox>();
    ASSERT_NE(list, nullptr);
    EXPECT_FALSE(list->isEditable());
    EXPECT_EQ(list->currentText(), "ISSUED");
    ASSERT_TRUE(QTest::qWaitFor([&] { return list->view()->isVisible(); }));
    QTest::keyClick(list->view(), Qt::Key_Down);
    QTest::keyClick(list->view(), Qt::Key_Return);
    EXPECT_EQ(takeTold(), QStringList({"before 1", "start 1", "after 1 ARCHIVED"}));

    press(Qt::Key_F2);  // Tab chooses as well, and goes on
    list = editor<QComboBox>();
    ASSERT_TRUE(QTest::qWaitFor([&] { return list->view()->isVisible(); }));
    QTest::keyClick(list->view(), Qt::Key_Up);
    QTest::keyClick(list->view(), Qt::Key_Tab);
    EXPECT_EQ(takeTold(), QStringList({"before 1", "start 1", "after 1 ISSUED", "before 2", "start 2"}));
    grid.commitEdit();
    grid.setCurrentCell(1, 1);
    takeTold();

    grid.setText(1, 1, "OLD");  // a text that the list does not hold stays when nothing is chosen
    press(Qt::Key_F2);
    list = editor<QComboBox>();
    ASSERT_TRUE(QTest::qWaitFor([&] { return list->view()->isVisible(); }));
    QTest::keyClick(list->view(), Qt::Key_Escape);
    ASSERT_TRUE(QTest::qWaitFor([&] { return told.size() == 3; }));
    EXPECT_EQ(takeTold(), QStringList({"before 1", "start 1", "after 1 OLD"}));
    press(Qt::Key_F2);
    list = editor<QComboBox>();
    ASSERT_TRUE(QTest::qWaitFor([&] { return list->view()->isVisible() && list->view()->hasFocus(); }));
    QTest::keyClick(list->view(), Qt::Key_Tab);
    EXPECT_EQ(takeTold(), QStringList({"before 1", "start 1", "after 1 OLD", "before 2", "start 2"}));
}

TEST_F(GridEditTest, AListWithALeadingBarAlsoTakesTyping) {
    lists[1] = "|ECN|ECR";
    grid.setCurrentCell(1, 1);
    press(Qt::Key_F2);
    auto* list = editor<QComboBox>();
    ASSERT_NE(list, nullptr);
    EXPECT_EQ(list->count(), 2);
    QTest::keyClicks(list->lineEdit(), "other");
    grid.commitEdit();
    EXPECT_EQ(takeTold(), QStringList({"before 1", "start 1", "after 1 other"}));

    // Enter ends the edit of a text that the list has, and is not the grid's key as well.
    int entered = 0, keys = 0;
    QObject::connect(&grid, &Grid::entered, [&] { ++entered; });
    press(Qt::Key_F2);
    QObject::connect(&grid, &Grid::keyDown, [&] { ++keys; });
    QTest::keyClicks(editor<QComboBox>(), "ecr");
    QTest::keyClick(editor<QComboBox>(), Qt::Key_Return);
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold().last(), "after 1 ECR");
    EXPECT_EQ(entered, 1);
    EXPECT_EQ(keys, 0);

    lists.clear();  // a list holds for one edit
    grid.editCell();
    EXPECT_EQ(editor<QComboBox>(), nullptr);
    EXPECT_NE(editor<QLineEdit>(), nullptr);
}

TEST_F(GridEditTest, ADateIsPickedFromACalendarAtTheCell) {
    QObject::connect(&grid, &Grid::beforeEdit, [this] { grid.setDateList(); });
    grid.setText(2, 1, "28-Feb-2004");
    grid.setCurrentCell(2, 1);
    press(Qt::Key_F2);
    auto* calendar = editor<QCalendarWidget>();
    ASSERT_NE(calendar, nullptr);
    EXPECT_EQ(calendar->selectedDate(), QDate(2004, 2, 28));
    EXPECT_GE(calendar->mapToGlobal(QPoint(0, 0)).y(), grid.cellPlace(2, 1).bottom());
    QTest::keyClick(calendar->focusWidget() ? calendar->focusWidget() : calendar, Qt::Key_Right);
    QTest::keyClick(calendar->focusWidget() ? calendar->focusWidget() : calendar, Qt::Key_Return);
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

TEST_F(GridEditTest, TabPassesOverWhatCantBeEdited) {
    QObject::connect(&grid, &Grid::beforeEdit,
                     [](int row, int, bool& refuse) { refuse |= row == 1 || row == 2; });
    grid.setCurrentCell(0, 1);
    press(Qt::Key_F2);
    QTest::keyClick(editor<QLineEdit>(), Qt::Key_Tab);
    ASSERT_NE(editor<QLineEdit>(), nullptr);
    EXPECT_EQ(grid.currentRow(), 3);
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
