#include "config/windows/detail_grid.h"

#include <gtest/gtest.h>

#include "config/state.h"
#include "platform/values/values.h"
#include "platform/windows/grid.h"
#include "support/printing.h"

TEST(DetailGrid, ShowsFieldsAndMarksThoseThatMustBeFilledIn) {
    glb_FieldDefs = {{"DWGNO", "Document No.", 30, true, "TEXT", true, "", 1, "MAIN", true},
                     {"NOTES", "Notes", 255, true, "TEXT", false, "", 2, "MAIN"}};
    DocRecord document;
    document.DWGNO = "BR-100-B";
    document.NOTES = "one\ttwo";
    Grid grid("GridDetails");
    LoadDocDetailGrid(grid, document, DetailFields::Full, true);
    ASSERT_EQ(grid.rowCount(), 2);
    EXPECT_EQ(grid.text(0, detail_column::value), "BR-100-B");
    EXPECT_EQ(grid.backColour(0, detail_column::value), glb_UserDeskSettings.RequiredColour);
    EXPECT_EQ(grid.text(1, detail_column::value), "one\ttwo");
    EXPECT_EQ(grid.text(1, detail_column::length), "255");
    EXPECT_FALSE(grid.backColour(1, detail_column::value).isValid());
    EXPECT_TRUE(grid.isColumnHidden(detail_column::field));
    EXPECT_TRUE(CheckRequiredFields(grid));
    grid.setText(1, detail_column::value, "");
    EXPECT_TRUE(CheckRequiredFields(grid));
    grid.setText(0, detail_column::value, "");
    EXPECT_FALSE(CheckRequiredFields(grid));

    LoadDocDetailGrid(grid, document, DetailFields::Query);
    EXPECT_EQ(grid.rowCount(), 1);

    glb_FieldDefs = {{"ISSDATE", "Issue Date", 10, true, "DATE", false, "", 1, "MAIN"}};
    document.ISSDATE = values::unsetDate();
    LoadDocDetailGrid(grid, document, DetailFields::Full);
    ASSERT_EQ(grid.rowCount(), 1);
    EXPECT_EQ(grid.text(0, detail_column::value), "");
    glb_FieldDefs.clear();
}
