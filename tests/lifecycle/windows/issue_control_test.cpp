#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTemporaryDir>

#include "config/windows/property_grid.h"
#include "lifecycle/revising.h"
#include "lifecycle/windows/batch/document_printer.h"
#include "platform/drawing/dxf_file.h"
#include "platform/files/files.h"
#include "platform/windows/tool_bar.h"
#include "support/desktop.h"
#include "support/pdf_reader.h"
#include "support/when_open.h"

using namespace revising;
using enum ask::Answer;

namespace {

using IssueControl = DesktopTest;

void press(Form& window, const char* key) {
    (*window.findChild<ToolBar*>())[key].click();
}

TEST_F(IssueControl, ARevisionIsReleasedWithAReasonAndReissued) {
    openDesktop();
    selectDocument("BR-100-B");
    person.answers = {Yes, Yes, No};
    whenOpen("Folrevnt", [](Form& window) {
        press(window, "ACCEPT");
        EXPECT_FALSE(CheckDocExists("BR-100-C", "01"));
        window.findChild<QPlainTextEdit*>("Revnote")->setPlainText("Wider deck");
        press(window, "ACCEPT");
        press(window, "ABORT");
    });
    choose("Releasepull");
    selectDocument("BR-100-C");
    choose("issuepull");
    EXPECT_EQ(glb_CurrentDoc.ISSUE, "ISSUED");
    EXPECT_TRUE(files::exists(stored("BR-100-B", "ARCH").DWGFILE));
    EXPECT_TRUE(CheckDocExists("BR-100-B", "02"));
}

TEST_F(IssueControl, ThePropertiesStayOpenUntilTheyAreSaved) {
    openDesktop();
    for (FieldDef& field : glb_FieldDefs) field.FieldRequired = false;
    selectDocument("BR-300-A");
    whenOpen("FrmProperties", [](Form& window) {
        EXPECT_TRUE(window.findChild<PropertyGrid*>()->enter("TITLE", "Minutes"));
        const QString title = stored("BR-300-A").TITLE;
        changed("BR-300-A", &DocRecord::TITLE, "Somebody else's");
        press(window, "SAVE");
        EXPECT_TRUE(window.isLoaded());
        changed("BR-300-A", &DocRecord::TITLE, title);
        press(window, "SAVE");
        window.unload();
    });
    choose("Updatepull");
    EXPECT_EQ(glb_CurrentDoc.TITLE, "Minutes");
}

TEST_F(IssueControl, TakeOffLineOpensTheBatchOnTheSelectedDocument) {
    openDesktop();
    selectDocument("BR-300-A");
    files::createFolder("C:\\Disc");
    whenOpen("frmBatch", [](Form& window) {
        window.findChild<QLineEdit*>("Offlinepath")->setText("C:\\Disc\\");
        window.findChild<QLineEdit*>("Offlinecomment")->setText("Disc 7");
        press(window, "GO");
        press(window, "EXIT");
    });
    choose("offline");
    EXPECT_EQ(glb_CurrentDoc.ONLINE, "OFFLINE");
    EXPECT_TRUE(files::exists("C:\\Disc\\BR-300_01_A.TXT"));
}

TEST_F(IssueControl, EachPrintedCopyNamesItsRecipient) {
    logOn("MANAGER");
    const QTemporaryDir folder;
    QPrinter printer;
    printer.setOutputFileName(folder.filePath("plot.pdf"));
    for (const char* names : {"ANN;BOB;", "CY;DI;"}) {
        DocumentPrinter engine(printer);
        const BatchOutcome outcome = plotDocument(
            stored("BR-300-A"), {.utility = internalPlot, .attention = names, .copies = 2}, engine);
        ASSERT_TRUE(outcome.done) << outcome.reason.toStdString();
    }
    const QStringList pages =
        outsideView("pdftotext", {}, files::read(files::system(folder.filePath("plot.pdf")))).split('\f');
    EXPECT_TRUE(pages.value(0).contains("Copy for ANN") && pages.value(1).contains("Copy for BOB"))
        << pages.join('|').toStdString();
    EXPECT_TRUE(QFile::exists(folder.filePath("plot_2.pdf")));
}

TEST_F(IssueControl, APrintSaysWhatIsLeftOut) {
    logOn("MANAGER");
    const DocRecord document = changed("BR-300-A", &DocRecord::EXT, ".DXF");
    files::write(document.FILEDESC + ".DXF", dxf_file::text({{"CIRCLE|40 5", "3DSOLID"}}));
    const QTemporaryDir folder;
    QPrinter printer;
    printer.setOutputFileName(folder.filePath("plot.pdf"));
    DocumentPrinter engine(printer);
    ASSERT_TRUE(plotDocument(document, {.utility = internalPlot, .watermark = false}, engine).done);
    EXPECT_EQ(outsideView("pdftotext", {}, files::read(files::system(folder.filePath("plot.pdf")))).trimmed(),
              "Not shown: 1 solid.");
}

}  // namespace
