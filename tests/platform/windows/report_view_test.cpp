#include "platform/windows/report_view.h"

#include <gtest/gtest.h>

#include <QLibrary>
#include <QLineEdit>
#include <QProcess>
#include <QScopeGuard>
#include <QSpinBox>
#include <QTest>
#include <QToolButton>
#include <QWheelEvent>

#include "platform/windows/choice_box.h"
#include "platform/windows/grid.h"
#include "platform/windows/report_grid.h"
#include "platform/windows/report_pages.h"
#include "support/disk_trouble.h"
#include "support/pdf_reader.h"

namespace {

report::Document threePages() {
    report::Document document("Three pages");
    document.setPaper(QPageSize::A4);
    for (const char* text : {"one", "two", "three"}) {
        document.paragraph(text);
        document.newPage();
    }
    return document;
}

class ReportViewTest : public testing::Test {
protected:
    void SetUp() override {
        view.resize(900, 600);
        view.setDocument(threePages());
        view.show();
        view.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&view));
        view.setFocus();
    }
    void press(const char* key) { view.findChild<QToolButton*>(key)->click(); }
    int pageShown() { return view.findChild<QSpinBox*>("ReportPage")->value(); }
    QString zoomShown() { return view.findChild<ChoiceBox*>("ReportZoom")->text(); }
    /// What a screen reader says of the page.
    QString read() { return view.pages().accessibleDescription(); }

    ReportView view{"VmPrinter"};
};

}  // namespace

TEST_F(ReportViewTest, TurnsPagesByButtonsKeysAndNumber) {
    EXPECT_FALSE(view.findChild<QToolButton*>("PREVIOUS")->isEnabled());
    press("NEXT");
    EXPECT_EQ(pageShown(), 2);
    EXPECT_EQ(read(), "two");
    press("LAST");
    EXPECT_EQ(read(), "three");
    EXPECT_FALSE(view.findChild<QToolButton*>("NEXT")->isEnabled());
    view.findChild<QSpinBox*>("ReportPage")->setValue(1);
    EXPECT_EQ(read(), "one");
    QTest::keyClick(&view.pages(), Qt::Key_End);
    EXPECT_EQ(pageShown(), 3);

    // One page at a time, the page is scrolled to its end before the next one comes.
    press("CONTINUOUS");
    EXPECT_EQ(read(), "three");
    QTest::keyClick(&view.pages(), Qt::Key_Home);
    QTest::keyClick(&view.pages(), Qt::Key_PageDown);
    EXPECT_EQ(read(), "one");
    QTest::keyClick(&view.pages(), Qt::Key_PageDown);
    QTest::keyClick(&view.pages(), Qt::Key_PageDown);
    EXPECT_EQ(read(), "two");
}

TEST_F(ReportViewTest, ZoomsByKeysWheelAndBox) {
    press("LAST");
    QTest::keyClick(view.windowHandle(), Qt::Key_Plus, Qt::ControlModifier);
    EXPECT_EQ(zoomShown(), "125%");
    EXPECT_EQ(pageShown(), 3);
    QTest::keyClick(view.windowHandle(), Qt::Key_Minus, Qt::ControlModifier);
    QTest::keyClick(view.windowHandle(), Qt::Key_Minus, Qt::ControlModifier);
    EXPECT_EQ(zoomShown(), "75%");

    QWidget* paper = view.pages().viewport();
    QWheelEvent turn(QPointF(50, 50), paper->mapToGlobal(QPointF(50, 50)), {}, {0, 120}, Qt::NoButton,
                     Qt::ControlModifier, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(paper, &turn);
    EXPECT_GT(view.pages().zoom(), 75);

    auto* box = view.findChild<ChoiceBox*>("ReportZoom");
    const auto type = [box](const QString& text) {
        box->lineEdit()->selectAll();
        QTest::keyClicks(box->lineEdit(), text);
        QTest::keyClick(box->lineEdit(), Qt::Key_Return);
    };
    type("140");
    EXPECT_EQ(view.pages().zoom(), 140);
    EXPECT_EQ(zoomShown(), "140%");
    type("large");
    EXPECT_EQ(zoomShown(), "140%");
    type("Page Width");
    const int before = view.pages().zoom();
    view.resize(1200, 600);
    EXPECT_GT(view.pages().zoom(), before);
    EXPECT_EQ(zoomShown(), "Page Width");
}

TEST(ReportPrinting, PrintsThePagesAskedForOnThePrintersPaper) {
    QTemporaryDir folder;
    QPrinter printer(QPrinter::HighResolution);
    printer.setOutputFileName(folder.filePath("out.pdf"));
    printer.setPageSize(QPageSize(QPageSize::A3));
    printer.setFromTo(2, 3);
    ASSERT_TRUE(printReport(threePages(), printer));
    withFullDisk([&] { EXPECT_FALSE(printReport(threePages(), printer)) << "the earlier one stays"; }, 1000);
    QFile file(printer.outputFileName());
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    const QByteArray pdf = file.readAll();
    EXPECT_TRUE(outsideView("pdfinfo", {}, pdf).contains("(A3)"));
    const QStringList pages = outsideView("pdftotext", {}, pdf).split('\f', Qt::SkipEmptyParts);
    ASSERT_EQ(pages.size(), 2);
    EXPECT_TRUE(pages[0].contains("two") && pages[0].contains("Page 2 of 3"));
    EXPECT_TRUE(pages[1].contains("three"));
}

TEST(ReportPrinting, IsDoneOnceThePrintServerHasTakenTheJob) {
    QProcess server;
    server.start(QCoreApplication::applicationDirPath() + "/../tests/print_server");
    ASSERT_TRUE(server.waitForReadyRead(60'000));
    const auto useServer =
        reinterpret_cast<void (*)(const char*)>(QLibrary::resolve("cups", 2, "cupsSetServer"));
    ASSERT_TRUE(useServer);
    useServer(("127.0.0.1:" + server.readLine().trimmed()).constData());
    const auto usual = qScopeGuard([&] { useServer(nullptr); });
    QPrinter printer;
    printer.setPrinterName("Plotter");
    ASSERT_EQ(printer.outputFormat(), QPrinter::NativeFormat);
    EXPECT_TRUE(printReport(threePages(), printer));
    EXPECT_FALSE(printReport(threePages(), printer)) << "it is refused";
    server.kill();
    server.waitForFinished();
    EXPECT_FALSE(printReport(threePages(), printer)) << "the server is gone";
}

TEST(ReportGrid, PrintsAGridAsItStandsOnTheScreen) {
    Grid grid("grid");
    grid.setFormatText("|<Part|<Key|>Qty|^Ready");
    grid.setColumnHidden(2, true);
    grid.setColumnType(4, Grid::Type::Boolean);
    grid.addRows({"x\tA|B; C\tkey\t1\tTrue", "x\tclosed away\tkey\t2\tFalse", "x\tD\tkey\t3\tFalse"});
    grid.setRowOutlineLevel(1, 0);
    grid.setRowOutlineLevel(2, 1);
    grid.setRowOutlineLevel(3, 0);
    grid.setRowOpen(1, false);
    grid.setBackColour(3, QColor(255, 240, 190));

    report::Document document("Grid");
    document.table(gridTable(grid, GridColumns::Headed));
    EXPECT_EQ(report::Pages(document).text(0), "Part\tQty\tReady\nA|B; C\t1\t\nD\t3\t");
    const auto& table = std::get<report::Table>(document.blocks().constFirst());
    EXPECT_EQ(table.rows[1].cells[0].back, QColor(255, 240, 190));
    EXPECT_NE(table.rows[0].cells[2].picture, table.rows[1].cells[2].picture);  // ticked and not

    document.table(gridTable(grid));
    EXPECT_TRUE(report::Pages(document).text(0).endsWith("\tPart\tQty\tReady\nx\tA|B; C\t1\t\nx\tD\t3\t"));
}
