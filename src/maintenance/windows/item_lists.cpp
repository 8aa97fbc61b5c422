#include "maintenance/windows/item_lists.h"

#include "desktop/columns.h"
#include "maintenance/due.h"
#include "maintenance/item_properties.h"
#include "platform/clock/clock.h"
#include "platform/windows/grid.h"
#include "platform/windows/twips.h"

namespace {

constexpr int numberColumn = DeskColumns::Configured;
constexpr int padding = 12;

void fitItemColumns(Grid& grid) {
    grid.fitColumns(numberColumn);
}

void listSchedules(Grid& grid, const EquipmentRecord& item, const QString& format, bool described) {
    const int chosen = chosenSchedule(grid);
    grid.clearRows();
    grid.setFormatText(format);
    grid.setStretchColumn(4);
    for (int number = 1; number <= 3; ++number) {
        const Schedule& schedule = item.schedule(number);
        if (schedule.CODE.isEmpty()) continue;
        const QString description = described ? GetInspectDesc(schedule.CODE).simplified() : QString();
        const int row = grid.addRow(QStringList{QString::number(number), schedule.CODE,
                                                weeksText(schedule.FREQ), nextText(schedule), description});
        if (number == chosen) grid.setCurrentRow(row);
    }
    grid.fitColumns(0, 3, padding);
    if (described) grid.fitRows(4);
}

}  // namespace

ItemColumns loadItemList(Grid& grid) {
    ItemColumns columns = subLoadMaintGridCols();
    grid.setFormatText("||||");
    grid.setColumnCount(numberColumn + int(columns.captions().size()));
    for (int column = numberColumn; column < grid.columnCount(); ++column) {
        grid.setText(0, column, columns.captions()[column - numberColumn]);
        grid.setColumnKey(column, {});
        grid.setColumnHidden(column, false);
        grid.setColumnAlignment(column, Qt::AlignLeft);
    }
    grid.setColumnHidden(DeskColumns::Tree, true);  // items have no outline, and the due date needs the space
    grid.setColumnPictures(DeskColumns::AppsIcon, PictureList({"MAINT", "MAINTOVER"}));
    grid.setColumnPictures(DeskColumns::Access, PictureList({"READ", "WRITE"}));
    LoadDeskMaint(columns, clocks::now().date(), [&](const QStringList& rows) { grid.addRows(rows); });
    fitItemColumns(grid);
    return columns;
}

int RefreshDeskMaintRow(Grid& grid, const EquipmentRecord& item) {
    int row = grid.findRow(numberColumn, item.ITEM, grid.firstRow(), Qt::CaseInsensitive);
    if (row == Grid::noRow) row = grid.addRow(QString());
    const bool ticked = grid.isTicked(row, DeskColumns::Select);
    grid.setRowText(row, subLoadMaintGridCols().rowText(item, ticked, clocks::now().date()));
    fitItemColumns(grid);
    return row;
}

void LoadItemDetailGrid(Grid& grid, const EquipmentRecord& item) {
    const QList<QStringList> rows = itemDetails(item);
    grid.setRowCount(int(rows.size()));
    for (int row = 0; row < rows.size(); ++row) grid.setRowText(row, rows[row]);
}

void FillHistoryGrid(Grid& grid, const QString& item) {
    grid.clearRows();
    grid.setFormatText("<Inspect Date|<Pass|<Insp Code|<BLMA|<Inspected By|<Comment");
    grid.setStretchColumn(5);
    for (const InspectionHistory& one : item.isEmpty() ? QList<InspectionHistory>() : inspectionsOf(item)) {
        const int row = grid.addRow(
            QStringList{dayText(one.I_Date), one.pass, one.Code, one.BLMA, one.Name, one.Comment});
        grid.setRowHeight(row, twips::toPixels(630));
    }
    grid.fitColumns(0, 4, padding);
}

void LoadScheduleGrid(Grid& grid, const EquipmentRecord& item) {
    listSchedules(grid, item, "|<Code|<Frequency|<Next Inpection|<", false);
}

void LoadInspectionScheduleGrid(Grid& grid, const EquipmentRecord& item) {
    listSchedules(grid, item, "<..|<Code|<Freq|<Next|<", true);
}

void ListItemSchedules(Grid& grid, const EquipmentRecord& item) {
    listSchedules(grid, item, "|<Code|<Freq|<Next Inspection|<", true);
}

int chosenSchedule(const Grid& grid) {
    const int number = grid.currentRow() < grid.firstRow() ? 0 : grid.text(grid.currentRow(), 0).toInt();
    return number >= 1 && number <= 3 ? number : 0;
}
