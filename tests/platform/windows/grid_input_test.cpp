#include <QContextMenuEvent>
#include <QMimeData>

#include "platform/windows/grid_fixture.h"

namespace {

/// Writes down every signal in the order it comes.
class GridInputTest : public GridTest {
protected:
    void SetUp() override {
        GridTest::SetUp();
        grid.setFormatText("Sel|No|Title");
        grid.addRows({"\tA1\tAxle", "\tB1\tBrake", "\tB2\tBolt", "\tC1\tCam"});
        QObject::connect(&grid, &Grid::currentRowChanged, [this](int row, Grid::By by) {
            told.append(QString("row %1 %2")
                            .arg(row)
                            .arg(by == Grid::By::Click ? "click"
                                 : by == Grid::By::Key ? "key"
                                                       : "menu"));
        });
        QObject::connect(&grid, &Grid::cellClicked,
                         [this](int row, int column) { note("clicked", row, column); });
        QObject::connect(&grid, &Grid::cellDoubleClicked,
                         [this](int row, int column) { note("double", row, column); });
        QObject::connect(&grid, &Grid::menuWanted,
                         [this](int row, int column, QPoint) { note("menu", row, column); });
    }
    void note(const char* what, int row, int column) {
        told.append(QString("%1 %2,%3").arg(what).arg(row).arg(column));
    }
    QStringList takeTold() { return std::exchange(told, {}); }

    QStringList told;
};

}  // namespace

TEST_F(GridInputTest, MouseSignalsComeInOrderAndCodeRaisesNone) {
    grid.setCurrentRow(3);
    grid.setCurrentRow(Grid::noRow);
    grid.addRow("");
    grid.removeRow(5);
    EXPECT_EQ(takeTold(), QStringList());
    EXPECT_EQ(grid.currentRow(), Grid::noRow);

    click(2, 1);
    EXPECT_EQ(takeTold(), QStringList({"row 2 click", "clicked 2,1"}));
    click(2, 2);
    EXPECT_EQ(takeTold(), QStringList({"clicked 2,2"}));
    click(4, 1, Qt::RightButton);
    EXPECT_EQ(takeTold(), QStringList({"row 4 menu"}));

    click(1, 1);
    takeTold();
    QTest::mouseDClick(grid.viewport(), Qt::LeftButton, {}, middleOf(1, 1));
    EXPECT_EQ(takeTold(), QStringList({"double 1,1"}));
}

TEST_F(GridInputTest, TheRowThatIsPressedIsTheOneThatIsClicked) {
    QTest::mousePress(grid.viewport(), Qt::LeftButton, Qt::ControlModifier, middleOf(2, 1));
    QTest::mouseMove(grid.viewport(), middleOf(3, 1));
    QTest::mouseRelease(grid.viewport(), Qt::LeftButton, Qt::ControlModifier, middleOf(4, 1));
    EXPECT_EQ(takeTold(), QStringList({"row 2 click", "clicked 2,1"}));
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, Qt::ControlModifier, middleOf(2, 1));
    EXPECT_EQ(grid.selectedRows(), QList<int>({2}));
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, QPoint(50, 390));  // below all rows
    EXPECT_EQ(grid.currentRow(), 2);
    EXPECT_EQ(takeTold(), QStringList({"clicked 2,1"}));

    // The button is let go while what was typed elsewhere is being stored.
    QLineEdit typed(grid.window());
    typed.show();
    typed.setFocus();
    QTest::keyClicks(&typed, "Title");
    QWindow* window = grid.window()->windowHandle();
    const QPoint place = grid.viewport()->mapTo(grid.window(), middleOf(3, 1));
    QObject::connect(&typed, &QLineEdit::editingFinished,
                     [&] { QTest::mouseRelease(window, Qt::LeftButton, {}, place); });
    QTest::mousePress(window, Qt::LeftButton, {}, place);
    QCoreApplication::processEvents();
    EXPECT_EQ(takeTold(), QStringList({"row 3 click", "clicked 3,1"}));
}

TEST_F(GridInputTest, EverythingCanBeDoneFromTheKeyboard) {
    press(Qt::Key_Down);
    press(Qt::Key_End);
    press(Qt::Key_Home);
    EXPECT_EQ(takeTold(), QStringList({"row 1 key", "row 4 key", "row 1 key"}));
    press(Qt::Key_Space);
    press(Qt::Key_Return);
    EXPECT_EQ(takeTold(), QStringList({"clicked 1,0", "double 1,0"}));
    press(Qt::Key_Right);
    QTest::keyClicks(&grid, "b2");
    EXPECT_EQ(grid.currentRow(), 3) << "typing finds a row";
    takeTold();
    QContextMenuEvent menu(QContextMenuEvent::Keyboard, {}, {});
    QApplication::sendEvent(grid.viewport(), &menu);
    EXPECT_EQ(takeTold(), QStringList({"menu 3,1"}));
}

TEST_F(GridInputTest, AHeldKeyTellsOnlyTheRowItStopsAt) {
    const auto down = [this](QEvent::Type type, bool repeat) {
        QKeyEvent event(type, Qt::Key_Down, Qt::NoModifier, {}, repeat);
        QApplication::sendEvent(&grid, &event);
    };
    down(QEvent::KeyPress, false);
    for (int times = 0; times < 3; ++times) down(QEvent::KeyPress, true);
    EXPECT_EQ(told.filter("row"), QStringList({"row 1 key"}));
    down(QEvent::KeyRelease, false);
    EXPECT_EQ(told.filter("row"), QStringList({"row 1 key", "row 4 key"}));
}

TEST_F(GridInputTest, TakingTheFocusChoosesNoRow) {
    grid.clearFocus();
    grid.setFocus(Qt::TabFocusReason);
    EXPECT_EQ(grid.currentRow(), Grid::noRow);
}

TEST_F(GridInputTest, AHandlerMayKeepMouseAndKeysFromTheGrid) {
    QObject::connect(&grid, &Grid::beforeMouseDown, [](QMouseEvent* event, bool& refuse) {
        refuse = event->modifiers() & Qt::ShiftModifier;
    });
    QString typed;
    QObject::connect(&grid, &Grid::keyDown, [&](QKeyEvent* event, bool& refuse) {
        typed += event->text();
        refuse = event->text() == "x";
    });
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, Qt::ShiftModifier, middleOf(2, 1));
    EXPECT_EQ(takeTold(), QStringList());
    grid.setCurrentCell(1, 1);
    QTest::keyClicks(&grid, "xc");
    EXPECT_EQ(grid.currentRow(), 4) << "the refused letter is not searched for";
    EXPECT_EQ(typed, "xc");
}

TEST_F(GridInputTest, SeveralRowsCanBeChosen) {
    grid.setSeveralRows(true);
    click(4, 1);
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, Qt::ControlModifier, middleOf(2, 1));
    EXPECT_EQ(grid.selectedRows(), QList<int>({2, 4}));
    EXPECT_TRUE(grid.isRowSelected(4));
    EXPECT_FALSE(grid.isRowSelected(3));
    grid.setCurrentRow(Grid::noRow);
    EXPECT_TRUE(grid.selectedRows().isEmpty());

    const auto draw = [this](const QPoint& from, const QPoint& to) {
        QTest::mousePress(grid.viewport(), Qt::LeftButton, {}, from);
        QTest::mouseMove(grid.viewport(), to);
        QTest::mouseRelease(grid.viewport(), Qt::LeftButton, {}, to);
        return grid.selectedRows();
    };
    const QPoint border = (middleOf(2, 1) + middleOf(3, 1)) / 2;
    EXPECT_EQ(draw(border - QPoint(0, 3), border + QPoint(0, 3)), QList<int>({2})) << "a hand is never still";
    EXPECT_EQ(draw(middleOf(2, 1), middleOf(4, 1)), QList<int>({2, 3, 4}));
}

TEST_F(GridInputTest, AClickOnAHeadingSortsWhereThatIsAllowed) {
    const auto clickHeading = [this](int column) {
        QWidget* heading = grid.horizontalHeader()->viewport();
        QTest::mouseClick(heading, Qt::LeftButton, {},
                          QPoint(grid.horizontalHeader()->sectionViewportPosition(column) + 20, 10));
    };
    clickHeading(2);
    EXPECT_EQ(grid.text(1, 2), "Axle");
    EXPECT_EQ(grid.text(2, 2), "Brake");
    grid.setSortable(true);
    clickHeading(2);
    EXPECT_EQ(grid.text(2, 2), "Bolt");
    clickHeading(2);
    EXPECT_EQ(grid.text(1, 2), "Cam");
    // The next search brings others.
    grid.clearRows();
    for (const char* part : {"Cam", "Axle"}) grid.addRow(QStringList{{}, {}, part});
    EXPECT_NE(grid.horizontalHeader()->sortIndicatorSection(), 2) << "they aren't sorted by it";
    clickHeading(2);
    EXPECT_EQ(grid.text(1, 2), "Axle");
}

TEST_F(GridInputTest, FilesAreDroppedInOrderOnTheRowUnderThem) {
    QStringList files;
    int on = 0;
    QMimeData mime;
    mime.setUrls(
        {QUrl::fromLocalFile("/tmp/b.dwg"), QUrl("http://example.com/"), QUrl::fromLocalFile("/tmp/a.dwg")});
    const auto drop = [&](QPoint place) {
        QDragEnterEvent enter(place, Qt::CopyAction, &mime, Qt::LeftButton, {});
        QApplication::sendEvent(grid.viewport(), &enter);
        QDropEvent event(place, Qt::CopyAction, &mime, Qt::LeftButton, {});
        if (enter.isAccepted()) QApplication::sendEvent(grid.viewport(), &event);
        return enter.isAccepted();
    };
    EXPECT_FALSE(drop(middleOf(3, 1))) << "nobody takes them";
    QObject::connect(&grid, &Grid::filesDropped, [&](const QStringList& paths, int row) {
        files = paths;
        on = row;
    });
    EXPECT_TRUE(drop(middleOf(3, 1)));
    ASSERT_EQ(files.size(), 2);
    EXPECT_TRUE(files[0].endsWith("b.dwg") && files[1].endsWith("\\a.dwg")) << files.join(' ').toStdString();
    EXPECT_EQ(on, 3);
    drop(QPoint(50, 390));
    EXPECT_EQ(on, Grid::noRow);
    mime.setUrls({QUrl("http://example.com/plan.dwg")});
    EXPECT_FALSE(drop(middleOf(3, 1))) << "it would come to nothing, without a word";
}
