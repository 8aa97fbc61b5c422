#include "platform/windows/grid/colours.h"
#include "platform/windows/grid_fixture.h"
#include "platform/windows/theme.h"

TEST_F(GridTest, TextsStayReadableOnEveryColourInEveryTheme) {
    const QColor grounds[] = {
        Qt::white, Qt::black, Qt::yellow, Qt::blue, QColor(255, 220, 220), QColor(180, 180, 180)};
    const QColor inks[] = {QColor(), Qt::black, Qt::white, Qt::blue, QColor(180, 180, 180)};
    for (const Theme::Shade shade : {Theme::Shade::Light, Theme::Shade::Dark}) {
        Theme::apply(shade);
        const QPalette theme = QApplication::palette();
        for (const QColor& ground : grounds) {
            const QColor shown = gridcolours::ground(ground.rgb(), theme);
            for (const QColor& ink : inks) {
                const QColor text = gridcolours::ink(ink.isValid() ? ink.rgb() : 0, shown, theme);
                EXPECT_GE(gridcolours::contrast(text, shown), 4.5)
                    << shown.name().toStdString() << text.name().toStdString();
            }
        }
    }
    Theme::apply(Theme::Shade::Light);
}

TEST_F(GridTest, FittedColumnsShowTheirTextsWhole) {
    grid.setFormatText("No|Status");
    grid.addRows({"1\tISSUED", "2\tRELEASED_FOR_CHANGE: WWWW"});
    const auto width = [this](const QFont& font) {
        return QFontMetrics(font).horizontalAdvance(grid.text(2, 1)) + 12;
    };
    grid.fitColumns();
    EXPECT_GE(grid.columnWidth(1), width(grid.font()));
    EXPECT_LT(grid.columnWidth(1), width(grid.font()) + 20);
    grid.setBold(2, true);
    QFont bold = grid.font();
    bold.setBold(true);
    grid.fitColumns(1, 1, 5);
    EXPECT_GE(grid.columnWidth(1), width(bold) + 5);
}

TEST_F(GridTest, ATextOfMegabytesIsShownAtOnce) {
    grid.setFormatText("Label|Message");
    grid.setColumnWidth(1, 300);
    grid.addRow(QStringList{"Message", QString("word\n").repeated(800'000)});
    QElapsedTimer clock;
    clock.start();
    grid.fitRows(1);
    (void)grid.grab();
    EXPECT_LT(clock.elapsed(), 1000);
    EXPECT_EQ(grid.text(1, 1).size(), 4'000'000) << "it isn't cut";
}

TEST_F(GridTest, RowsGrowWithWrappedTexts) {
    grid.setFormatText("Label|Comment");
    grid.setColumnWidth(1, 300);
    grid.addRows(
        {"a\tshort",
         "b\tA comment that says so much more than the others that it needs several lines to say it all",
         "c\tThe_name_of_a_file_that_is_wider_than_its_column_and_holds_no_blank.PDF"});
    const int usual = grid.rowHeight(1);
    EXPECT_EQ(grid.rowHeight(2), usual);
    grid.fitRows(1);
    const int fitted = grid.rowHeight(2);
    EXPECT_GT(fitted, usual);
    EXPECT_GT(grid.rowHeight(3), usual);
    EXPECT_EQ(grid.cellPlace(2, 1).height(), fitted);
    EXPECT_EQ(grid.rowHeight(1), usual);

    grid.setColumnWidth(1, 150);
    grid.setText(1, 1, "one\r\ntwo");
    ASSERT_TRUE(QTest::qWaitFor([&] { return grid.rowHeight(2) > fitted; }));
    EXPECT_GT(grid.rowHeight(1), usual);
    grid.setRowHeight(1, 90);
    EXPECT_EQ(grid.cellPlace(1, 1).height(), 90);
    grid.sort(0, Qt::DescendingOrder);  // heights go with their rows
    EXPECT_EQ(grid.cellPlace(3, 1).height(), 90);
}

TEST_F(GridTest, AStretchedColumnTakesTheWidthThatIsLeft) {
    grid.setHeadingRow(false);
    grid.setColumnCount(3);
    grid.setColumnHidden(2, true);
    grid.setColumnWidth(0, 100);
    grid.setStretchColumn(1);
    grid.resize(700, 300);
    EXPECT_EQ(grid.columnWidth(1), grid.viewport()->width() - 100);
}

TEST_F(GridTest, ALoadThatLetsEventsRunPaintsOnce) {
    class Painted : public QObject {
    public:
        int times = 0;
        bool eventFilter(QObject*, QEvent* event) override {
            times += event->type() == QEvent::Paint;
            return false;
        }
    } painted;
    grid.setFormatText("No");
    QTest::qWait(30);
    grid.viewport()->installEventFilter(&painted);
    {
        const GridPause pause(grid);
        for (int row = 0; row < 20; ++row) {
            grid.addRow("x");
            QTest::qWait(1);
        }
        EXPECT_EQ(painted.times, 0);
    }
    EXPECT_TRUE(QTest::qWaitFor([&] { return painted.times > 0; }));
    QTest::qWait(30);
    EXPECT_EQ(painted.times, 1);
}
