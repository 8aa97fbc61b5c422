#include <QSignalSpy>

#include "platform/windows/grid_fixture.h"

TEST_F(GridTest, TheFormatTextMakesColumnsAndHeadings) {
    struct Case {
        QString format;
        QStringList headings;
    };
    for (const Case& one :
         {Case{"<No.|>Size|^Rev", {"No.", "Size", "Rev"}}, Case{"Name|Type|", {"Name", "Type", ""}},
          Case{"|<\t<\t<Title", {"", "", "", "Title"}}, Case{"+\t..\t<Label\t", {"+", "..", "Label", ""}}}) {
        grid.setFormatText(one.format);
        QStringList headings;
        for (int column = 0; column < grid.columnCount(); ++column) headings.append(grid.text(0, column));
        EXPECT_EQ(headings, one.headings) << one.format.toStdString();
    }
}

TEST_F(GridTest, ANewFormatKeepsKeysAndWidths) {
    grid.setFormatText("A|B|C");
    grid.setColumnKey(1, "SELECT");
    grid.setColumnWidth(1, 77);
    grid.setFormatText("|<|<|More");
    EXPECT_EQ(grid.columnOf("SELECT"), 1);
    EXPECT_EQ(grid.columnOf("select"), -1);
    EXPECT_EQ(grid.columnWidth(1), 77);
}

TEST_F(GridTest, APropertySheetHasNoHeadingAndKeepsItsHiddenColumns) {
    grid.setHeadingRow(false);
    grid.setRowCount(0);
    grid.setColumnCount(5);
    grid.setFormatText("<\t<");
    EXPECT_EQ(grid.columnCount(), 5);
    EXPECT_EQ(grid.addRow("Title\tPlan\tTEXT\tTITLE\t"), 0);
    grid.setColumnHidden(3, true);
    EXPECT_EQ(grid.text(0, 3), "TITLE");
    EXPECT_EQ(seen(), QStringList("Title|Plan|TEXT||"));
}

TEST_F(GridTest, RowsCountFromTheHeading) {
    grid.setFormatText("No|Title");
    EXPECT_EQ(grid.rowCount(), 1);
    EXPECT_EQ(grid.addRow("1\tone"), 1);
    EXPECT_EQ(grid.addRow("3\tthree"), 2);
    EXPECT_EQ(grid.addRow("2\ttwo", 2), 2);
    EXPECT_EQ(seen(), QStringList({"1|one", "2|two", "3|three"}));
    grid.removeRow(1);
    EXPECT_EQ(grid.text(1, 1), "two");
    grid.removeRow(0);  // the heading stays
    grid.setRowCount(4);
    EXPECT_EQ(seen(), QStringList({"2|two", "3|three", "|"}));
    grid.setRowCount(1);
    EXPECT_TRUE(seen().isEmpty());
    EXPECT_EQ(grid.text(0, 1), "Title");
}

TEST_F(GridTest, ACellKeepsWhateverTextItIsGiven) {
    grid.setFormatText("A|B|C");
    grid.addRow("short");
    grid.setText(1, 2, "tab\tbar|line\nend");
    grid.setText(1, 1, "middle");
    grid.setText(1, 0, "");
    EXPECT_EQ(grid.text(1, 0), "");
    EXPECT_EQ(grid.text(1, 1), "middle");
    EXPECT_EQ(grid.text(1, 2), "tab\tbar|line\nend");
    EXPECT_EQ(grid.text(5, 0), "");
    grid.setText(5, 0, "nowhere");
    EXPECT_EQ(grid.rowCount(), 2);

    grid.addRow(QStringList{"", "a\tb", "c"});
    EXPECT_EQ(grid.text(2, 0), "");
    EXPECT_EQ(grid.text(2, 1), "a\tb");
    EXPECT_EQ(grid.text(2, 2), "c");
    grid.setRowText(2, QStringList{});
    EXPECT_EQ(grid.text(2, 0) + grid.text(2, 1), "");
}

TEST_F(GridTest, TicksReadTheWordsOfTheDatabases) {
    grid.setFormatText("Name|Edit");
    grid.setColumnType(1, Grid::Type::Boolean);
    for (const char* word : {"True", "-1", "1", "Yes", "False", "0", "", "No"})
        grid.addRow("x\t" + QString(word));
    for (int row = 1; row <= 8; ++row) EXPECT_EQ(grid.isTicked(row, 1), row <= 4) << row;
    grid.setTick(5, 1, GridTick::Ticked);
    grid.setTick(1, 1, GridTick::Unticked);
    EXPECT_EQ(grid.text(5, 1), "True");
    EXPECT_EQ(grid.text(1, 1), "False");
    grid.setTick(2, 1, GridTick::None);
    EXPECT_EQ(grid.tick(2, 1), GridTick::None);
    grid.setTick(2, 1, GridTick::Ticked);
    EXPECT_TRUE(grid.isTicked(2, 1));

    grid.setTick(3, 0, GridTick::Ticked);  // beside a text
    EXPECT_TRUE(grid.isTicked(3, 0));
    EXPECT_EQ(grid.text(3, 0), "x");
}

TEST_F(GridTest, AReaderHearsPicturesAndTicksByName) {
    grid.setFormatText("Access|Sel|Price");
    grid.setColumnPictures(0, PictureList({"READ", "LOCKED"}));
    grid.setColumnType(1, Grid::Type::Boolean);
    grid.addRows({"1\tTrue\t7", "9\t\tn/a"});
    EXPECT_EQ(seen(), QStringList({"In use by somebody else|True|7", "9|False|n/a"}));
}

TEST_F(GridTest, SortingGoesByTypeAndKeepsTheCurrentRow) {
    struct Case {
        Grid::Type type;
        QStringList texts;
        QStringList sorted;
    };
    const Case cases[] = {
        {Grid::Type::Text, {"DWG-10", "dwg-2", "", "DWG-1"}, {"", "DWG-1", "dwg-2", "DWG-10"}},
        {Grid::Type::Date,
         {"02-01-2004", "15-12-2003 10:30:00", "", "01/02/2004"},
         {"", "15-12-2003 10:30:00", "02-01-2004", "01/02/2004"}},
        {Grid::Type::Money, {"9", "10.5", "-1"}, {"-1", "9", "10.5"}},
        {Grid::Type::Boolean, {"True", "", "Yes"}, {"", "True", "Yes"}},
    };
    for (const Case& one : cases) {
        grid.setFormatText("Value");
        grid.setColumnType(0, one.type);
        grid.clearRows();
        grid.addRows(one.texts);
        grid.setCurrentRow(1);
        const auto texts = [this] {
            QStringList all;
            for (int row = 1; row < grid.rowCount(); ++row) all.append(grid.text(row, 0));
            return all;
        };
        grid.sort(0);
        EXPECT_EQ(texts(), one.sorted);
        EXPECT_EQ(grid.text(grid.currentRow(), 0), one.texts.front());
    }
}

TEST_F(GridTest, KeysAreFoundByExactText) {
    grid.setFormatText("No|Sht");
    grid.addRows({"A1\t01", "a1\t02", "A10\t01", "A1\t03"});
    EXPECT_EQ(grid.findRow(0, u"A1"), 1);
    EXPECT_EQ(grid.findRow(0, u"A1", 2), 4);
    EXPECT_EQ(grid.findRow(0, u"A1", 2, Qt::CaseInsensitive), 2);
    EXPECT_EQ(grid.findRow(0, u"A"), Grid::noRow);
    EXPECT_EQ(grid.findRow(1, u"03"), 4);
}
