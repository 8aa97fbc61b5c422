#include "docfiles/windows/frm_printer.h"

#include <gtest/gtest.h>

#include <QLabel>

#include "config/state.h"
#include "platform/files/files.h"
#include "platform/windows/report_view.h"
#include "platform/windows/tool_bar.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/when_open.h"

TEST(FrmPrinter, ShowsAReportAndSavesIt) {
    const TestDataSet data;
    report::Document report("Parts List");
    report.paragraph("Bolts");
    whenOpen("frmPrinter", [](Form& form) {
        EXPECT_EQ(form.findChild<QLabel*>("lblDwgNo")->text(), "BR-100-B");
        EXPECT_EQ(form.findChild<ReportView*>("VmPrinter")->document().blocks().size(), 1);
        (*form.findChild<ToolBar*>("tlbrPrint"))["SAVE"].click();
        form.close();
    });
    ShowPreview(nullptr, report, {"Parts List", "BR-100-B", "PL"});
    EXPECT_TRUE(files::read(data.set.localPath + "\\EXPORT\\BR-100-B__.HTM").contains("Bolts"));
    EXPECT_EQ(Form::find("frmPrinter"), nullptr);
}
