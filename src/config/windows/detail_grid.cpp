#include "config/windows/detail_grid.h"

#include "config/state.h"
#include "platform/values/values.h"
#include "platform/windows/grid.h"

using namespace detail_column;

void LoadDocDetailGrid(Grid& grid, const DocRecord& document, DetailFields fields, bool colourRequired) {
    const GridPause pause(grid);
    grid.setHeadingRow(false);
    grid.setRowCount(0);
    grid.setColumnCount(count);
    for (const DetailRow& row : docDetails(document, fields))
        grid.addRow({row.label, row.value, row.type, row.field, row.table, values::text(row.required),
                     QString::number(row.length)});
    grid.setStretchColumn(value);
    for (int column = type; column < count; ++column) grid.setColumnHidden(column, true);
    grid.fitColumns(label, label);
    grid.setTag("DOCUMENT");
    if (colourRequired) ColourRequiredRows(grid);
}

void ColourRequiredRows(Grid& grid) {
    for (int row = grid.firstRow(); row < grid.rowCount(); ++row)
        grid.setBackColour({row, value}, grid.text(row, required) == "True"
                                             ? glb_UserDeskSettings.RequiredColour
                                             : QColor());
}

bool CheckRequiredFields(const Grid& grid) {
    for (int row = grid.firstRow(); row < grid.rowCount(); ++row)
        if (grid.text(row, value).isEmpty() &&
            grid.backColour(row, value) == glb_UserDeskSettings.RequiredColour)
            return false;
    return true;
}
