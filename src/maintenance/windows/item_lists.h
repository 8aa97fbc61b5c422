#pragma once

#include "maintenance/item_desk.h"

class Grid;

/// Items, schedules and inspections in the grids of the desktop and of the item window.

/// Gives the desk's list the columns and rows of the item desk.
ItemColumns loadItemList(Grid& grid);
/// Shows an item as it is now in its row of that list, or in a new one at the end. Gives the row.
int RefreshDeskMaintRow(Grid& grid, const EquipmentRecord& item);

void LoadItemDetailGrid(Grid& grid, const EquipmentRecord& item);
/// Empty for an empty number.
void FillHistoryGrid(Grid& grid, const QString& item);

// The schedules that are in use, each with its number in the first column. The current row stays.
void LoadScheduleGrid(Grid& grid, const EquipmentRecord& item);
/// With the description of each code.
void LoadInspectionScheduleGrid(Grid& grid, const EquipmentRecord& item);
/// The same, with the headings for a grid of the detail panel.
void ListItemSchedules(Grid& grid, const EquipmentRecord& item);
/// The number of the schedule in the current row; 0 when there is none.
[[nodiscard]] int chosenSchedule(const Grid& grid);
