#include "report_demo.h"

#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/report_grid.h"
#include "platform/windows/report_view.h"

namespace {

class Preview : public Form {
public:
    Preview() : Form("Preview"), view(new ReportView("VmPrinter")) {
        setWindowTitle("Vellumark - Print Preview");
        setCentralWidget(view);
        setSizeInTwips(15000, 11000);
    }
    ReportView* view;
};

report::Document sample() {
    Grid grid("grid");
    grid.setFormatText("<Part No|<Description|^Ready|>Qty|<Status");
    grid.setColumnType(2, Grid::Type::Boolean);
    grid.setColumnPictures(4, PictureList({"ONLINE", "OFFLINE"}));
    for (int row = 1; row <= 120; ++row) {
        grid.addRow(QStringLiteral("HW-%1\tHex bolt M12 x %2\t%3\t%4\t%5")
                        .arg(1000 + row)
                        .arg(20 + row % 9 * 5)
                        .arg(row % 3 ? "True" : "False")
                        .arg(row % 12 + 1)
                        .arg(row % 5 == 0 ? 1 : 0));
        grid.setRowOutlineLevel(row, row % 6 == 1 ? 0 : 1);
        if (row % 6 == 1) grid.setBold(row, true);
        if (row % 17 == 0) grid.setBackColour(row, QColor(0xff, 0xf0, 0xbe));
    }
    grid.fitColumns();

    report::Document document("Vellumark Parts List");
    document.titleBlock("Hartwell & Sons Engineering Ltd.", "Parts List");
    document.paragraph();
    document.fields("<+20%|<+30%|<+20%|<+30%;",
                    {{"Dctno", "HW-2041-B", "Date", "12-03-2024"}, {"Revision", "B", "Sheet No.", "1"}});
    document.paragraph();
    document.table(gridTable(grid));
    return document;
}

}  // namespace

void showReport(QWidget* owner) {
    auto& preview = Form::of<Preview>();
    preview.view->setDocument(sample());
    preview.showAndWait(owner);
}
