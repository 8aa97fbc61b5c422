#include "grid_demo.h"

#include "platform/windows/grid.h"

Grid* criteriaGrid() {
    auto* grid = new Grid("QueryGrid");
    grid->setAccessibleName("Search Criteria");
    grid->setHeadingRow(false);
    grid->setColumnCount(3);
    grid->addRows(
        {"Doc No\t\tTEXT", "Title\t\tTEXT", "Status\tISSUED\tISSUED|ARCHIVED|REGISTERED|IN-WORKFLOW",
         "Project\t\t|Harbour Bridge|Mill Lane School|Ward Block C", "Date\t05-Mar-2004\tDATE",
         "Notes\tPile caps and ground beams, all sheets that were revised after the site meeting\tTEXT"});
    grid->setColumnHidden(2, true);
    grid->fitColumns(0, 0);
    grid->setStretchColumn(1);
    grid->fitRows(1);
    grid->setEditable(true);
    QObject::connect(grid, &Grid::beforeEdit, grid, [grid](int row, int column, bool& refuse) {
        refuse = column != 1;
        const QString type = grid->text(row, 2);
        if (type == "DATE")
            grid->setDateList();
        else if (type != "TEXT")
            grid->setComboList(type);
    });
    QObject::connect(grid, &Grid::cellClicked, grid, &Grid::editCell);
    return grid;
}

Grid* deskGrid() {
    auto* grid = new Grid("Titlegrid");
    grid->setAccessibleName("Tray 1");
    grid->setFormatText("|<|<|<|Doc No|Sht|Title|Rev|Status|");
    grid->setPicture(0, 0, "PARTSLIST");
    grid->setPicture(0, 1, "SELECT");
    grid->setPicture(0, 3, "SECURITY");
    grid->setColumnType(1, Grid::Type::Boolean);
    grid->setColumnPictures(2, PictureList({"DRAW", "DOCS", "PROJECT"}));
    grid->setColumnPictures(3, PictureList({"READ", "WRITE", "WRITEME", "LOCKED", "OFFLINE"}));

    struct Row {
        int level;
        const char* texts;
        QRgb colour = 0xffffffff;
    };
    constexpr QRgb part = 0xffd2ebff;
    constexpr QRgb reference = 0xffdcffd2;
    for (const Row& row :
         {Row{0, "\t\t0\t1\tA-1042-07\t01\tGround floor plan, north wing\tC\tISSUED"},
          Row{1, "\t\t0\t0\tP-2201\t01\tDoor set, fire rated 60 min\tA\tREGISTERED", part},
          Row{1, "\tTrue\t0\t3\tP-2207\t01\tHinge, stainless\tB\tISSUED", part},
          Row{2, "\t\t1\t1\tP-9002\t01\tScrew list\tB\tISSUED", part},
          Row{1, "\t\t1\t1\tA-1040-01\t02\tSite plan\tF\tRELEASED_FOR_CHANGE", reference},
          Row{0, "\t\t1\t4\tS-3310\t01\tCalculation, roof over the main hall\t0\tIN-WORKFLOW"},
          Row{0, "\t\t2\t0\tS-3309\t01\tCalculation, foundation\t2\tARCHIVED"}}) {
        const int number = grid->addRow(row.texts);
        grid->setRowOutlineLevel(number, row.level);
        grid->setBackColour(number, QColor(row.colour));
    }
    for (int riser = 1; riser <= 40; ++riser)
        grid->addRow(QString("\t\t%1\t%2\tM-%3\t01\tMechanical services, riser %4\tA\tREGISTERED")
                         .arg(riser % 3)
                         .arg(riser % 5)
                         .arg(4400 + riser)
                         .arg(riser));
    grid->setTextColour(7, QColor(180, 180, 180));
    grid->setUnderline({8, 1, grid->columnCount()}, true);
    grid->setBold(9, true);
    grid->fitColumns();
    QObject::connect(grid, &Grid::cellClicked, grid, [grid](int row, int column) {
        if (column == 1)
            grid->setTick(row, 1, grid->isTicked(row, 1) ? GridTick::Unticked : GridTick::Ticked);
    });
    return grid;
}
