#include "platform/windows/grid_fixture.h"

namespace {

class GridOutlineTest : public GridTest {
protected:
    void SetUp() override {
        GridTest::SetUp();
        grid.setFormatText("|No");
        grid.setColumnWidth(0, 120);
    }
    /// "A 0", "B 1" ...: texts with their levels.
    void fill(const QStringList& rows) {
        for (const QString& row : rows) {
            const int number = grid.addRow("\t" + row.section(' ', 0, 0));
            grid.setRowOutlineLevel(number, row.section(' ', 1, 1).toInt());
        }
    }
    QString shown() { return seen().join(' ').remove('|'); }
    void clickOpener(int row, int depth) {
        const QPoint cell = grid.viewport()->mapFromGlobal(grid.cellPlace(row, 0).topLeft());
        QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, cell + QPoint(11 + 15 * depth, 12));
    }
};

}  // namespace

TEST_F(GridOutlineTest, OpensToALevelAlsoWhereLevelsAreSkipped) {
    // A holds a folder two levels deeper, which holds documents two levels deeper again.
    fill({"A 0", "F 2", "D1 4", "D2 4", "B 0", "P 1", "Q 2", "T 0"});
    EXPECT_EQ(shown(), "A F D1 D2 B P Q T");
    grid.openToLevel(1);
    EXPECT_EQ(shown(), "A F B P T");
    grid.openToLevel(0);
    EXPECT_EQ(shown(), "A B T");
    grid.openAllRows();
    EXPECT_EQ(shown(), "A F D1 D2 B P Q T");
    EXPECT_EQ(grid.text(3, 1), "D1");
}

TEST_F(GridOutlineTest, RowsKeepTheirNumbersWhileOthersAreClosed) {
    fill({"A 0", "B 1", "C 0", "D 1", "E 0"});
    grid.setRowOpen(1, false);
    grid.setRowOpen(3, false);
    EXPECT_EQ(shown(), "A C E");
    EXPECT_EQ(grid.rowCount(), 6);
    EXPECT_EQ(grid.text(4, 1), "D");
    EXPECT_EQ(grid.findRow(1, u"E"), 5);
    click(5, 1);
    EXPECT_EQ(grid.currentRow(), 5);
    EXPECT_EQ(grid.rowAt(middleOf(3, 1)), 3);
    EXPECT_TRUE(grid.cellPlace(4, 1).isNull());

    grid.removeRow(3);  // what belonged to C now belongs to A, which is closed
    EXPECT_EQ(shown(), "A E");
    EXPECT_EQ(grid.currentRow(), 4);
    grid.removeRow(1);
    EXPECT_EQ(shown(), "B D E");
}

TEST_F(GridOutlineTest, ManyRowsCloseAndOpenAtOnce) {
    for (int parent = 0; parent < 200; ++parent) fill({"P 0", "C 1"});
    grid.setCurrentRow(200);
    grid.openToLevel(0);
    EXPECT_EQ(seen().size(), 200);
    EXPECT_EQ(grid.currentRow(), 199);
    grid.openAllRows();
    EXPECT_EQ(seen().size(), 400);
    EXPECT_EQ(grid.currentRow(), 199);
}

TEST_F(GridOutlineTest, SortingKeepsRowsBelowTheirOwn) {
    fill({"B 0", "B2 1", "B1 1", "B1x 2", "A 0", "A1 1"});
    grid.sort(1);
    EXPECT_EQ(shown(), "A A1 B B1 B1x B2");
    grid.setRowOpen(1, false);
    grid.sort(1, Qt::DescendingOrder);
    EXPECT_EQ(shown(), "B B2 B1 B1x A");
    EXPECT_EQ(grid.text(6, 1), "A1");
}

TEST_F(GridOutlineTest, TheUserOpensAndClosesWithMouseAndKeys) {
    fill({"A 0", "B 1", "C 2", "D 0"});
    QStringList told;
    QObject::connect(&grid, &Grid::rowOpened,
                     [&](int row, bool open) { told.append(grid.text(row, 1) + (open ? "+" : "-")); });
    clickOpener(2, 1);
    EXPECT_EQ(shown(), "A B D");
    EXPECT_EQ(grid.currentRow(), Grid::noRow) << "a click on the box chooses no row";
    clickOpener(2, 1);
    EXPECT_EQ(shown(), "A B C D");

    grid.setCurrentCell(3, 0);
    press(Qt::Key_Left);  // C holds nothing: to B
    EXPECT_EQ(grid.currentRow(), 2);
    press(Qt::Key_Left);
    EXPECT_EQ(shown(), "A B D");
    press(Qt::Key_Right);
    press(Qt::Key_Minus);
    press(Qt::Key_Plus);
    EXPECT_EQ(shown(), "A B C D");
    EXPECT_EQ(told, QStringList({"B-", "B+", "B-", "B+", "B-", "B+"}));
    grid.openToLevel(0);
    EXPECT_EQ(told.size(), 6) << "code raises no signal";
}

TEST_F(GridOutlineTest, ClosingARowThatHoldsTheCurrentOneMakesItCurrent) {
    fill({"A 0", "B 1", "C 2", "D 0"});
    grid.setCurrentRow(3);
    QList<int> told;
    QObject::connect(&grid, &Grid::currentRowChanged, [&](int row) { told.append(row); });
    clickOpener(1, 0);
    EXPECT_EQ(grid.currentRow(), 1);
    EXPECT_EQ(told, QList<int>({1}));
    EXPECT_EQ(grid.selectedRows(), QList<int>({1}));
}

TEST_F(GridOutlineTest, RowsAddedBelowAClosedOneComeIntoSight) {
    fill({"A 0", "B 1", "C 0"});
    grid.setRowOpen(1, false);
    const int added = grid.addRow("\tN", 2);
    grid.setRowOutlineLevel(added, 1);
    EXPECT_EQ(shown(), "A N B C");
}
