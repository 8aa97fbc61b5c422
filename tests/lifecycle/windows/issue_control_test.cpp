#include <QClipboard>
#include <QGuiApplication>
#include <QLineEdit>
#include <QPdfWriter>
#include <QPlainTextEdit>
#include <QPrintDialog>
#include <QTemporaryDir>
#include <QTest>

#include "config/windows/property_grid.h"
#include "desktop/desk_documents.h"
#include "docfiles/outdated_files.h"
#include "foundation/db_access.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/revising.h"
#include "lifecycle/windows/batch/document_printer.h"
#include "platform/drawing/apart/pdf_file.h"
#include "platform/drawing/dxf_file.h"
#include "platform/drawing/raster/damaged_picture.h"
#include "platform/files/files.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"
#include "register/distribution.h"
#include "register/trustees.h"
#include "startup/operations.h"
#include "support/desktop.h"
#include "support/disk_trouble.h"
#include "support/held_up.h"
#include "support/pdf_reader.h"
#include "support/when_open.h"
#include "viewer/markups.h"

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
    person.answers = {Yes, No, Yes, No};
    whenOpen("Folrevnt", [](Form& window) {
        press(window, "ACCEPT");
        EXPECT_FALSE(CheckDocExists("BR-100-C", "01"));
        auto* reason = window.findChild<QPlainTextEdit*>("Revnote");
        QTest::keyClicks(reason, "Wider, by 1,5 m:");
        QTest::keyClick(reason, Qt::Key_Return);
        QGuiApplication::clipboard()->setText("deck,\r\nas agreed, 9,75 m");
        reason->paste();
        EXPECT_EQ(reason->toPlainText(), "Wider by 1 5 m: deck as agreed 9 75 m") << "and not 15 m";
        press(window, "ABORT");
        EXPECT_TRUE(window.isLoaded());
        press(window, "ACCEPT");
        press(window, "ABORT");
    });
    choose("Releasepull");
    EXPECT_EQ(glb_CurrentDoc.DWGNO, "BR-100-C") << "the next command is for the new revision";
    choose("issuepull");
    EXPECT_EQ(glb_CurrentDoc.ISSUE, "ISSUED");
    EXPECT_TRUE(files::exists(stored("BR-100-B", "ARCH").DWGFILE));
    EXPECT_TRUE(CheckDocExists("BR-100-B", "02"));
}

/// A sheet that was made by mistake has been deleted, and the next one has got its number. What senders
/// describe has only their day, and what they don't describe no title.
void giveNumberToAnother(const QString& title) {
    static int turn = 0;
    const BorrowedTable documents("NEWMAIN");
    const auto change = [&](const char* column, const QVariant& value) {
        documents->execute(QString("UPDATE [NEWMAIN] SET [%1] = ? WHERE [DWGNO] = 'BR-300-A'").arg(column),
                           {value});
    };
    if (++turn % 3 != 2) change("TITLE", title);
    if (turn % 3 != 1) change("SEEDFILE", "C:\\In\\" + title + ".PDF");
    if (turn % 3 != 0) change("DATE", QDate(2026, 1, turn).startOfDay());
}

TEST_F(IssueControl, ACommandMeetsWhatHasBeenShown) {
    const DeskGrid& rows = openDesktop().desk().grid();
    selectDocument("BR-300-A");
    const auto notIssued = [&](const QString& why) {
        person.answers = {Yes};
        choose("issuepull");
        EXPECT_EQ(stored("BR-300-A").ISSUE, "REGISTERED");
        EXPECT_TRUE(person.messages.last().text.startsWith(why)) << person.messages.last().text.toStdString();
    };
    const QDateTime ofAll = files::modified(stored("BR-300-A").DWGFILE);
    files::write(stored("BR-300-A").DWGFILE, "what a colleague has taken in from the same portal");
    QFile file(files::native(stored("BR-300-A").DWGFILE));
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.setFileTime(ofAll, QFile::FileModificationTime));
    file.close();
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [TIMETAKEN] = 1 WHERE [DWGNO] = 'BR-300-A'");
    notIssued("Somebody has stored BR-300-A Sht. 01 meanwhile");
    giveNumberToAnother("Bid");
    notIssued("BR-300-A Sht. 01 is another document now: Bid");
    EXPECT_EQ(rows.text(1, rows.columnOf("TITLE")), "Bid");

    SaveDeskDocMark(CurrentDocument::key(), true);
    for (const auto& [command, name, key] : {std::tuple{"Updatepull", "FrmProperties", "DELETE"},
                                             {"Updatepull", "FrmProperties", "SAVE"},
                                             {"mnuhdrBatch", "frmBatch", "ARCHIVE"}}) {
        person.answers = {Yes, Yes};
        whenOpen(name, [key = key](Form& window) {
            if (auto* tabs = window.findChild<TabStrip*>()) tabs->setCurrent(2);
            if (auto* fields = window.findChild<PropertyGrid*>()) {
                EXPECT_TRUE(fields->enter("NOTES", "Drawn by mistake"));
            }
            giveNumberToAnother(key);
            press(window, key);
            window.unload();
        });
        choose(command);
        EXPECT_TRUE(CheckDocExists("BR-300-A", "01")) << name;
        EXPECT_EQ(stored("BR-300-A").NOTES, "") << name;
        selectDocument("BR-300-A");
    }
    person.answers = {Yes};
    choose("issuepull");
    EXPECT_EQ(stored("BR-300-A").ISSUE, "ISSUED") << "he has seen it now";
}

TEST_F(IssueControl, ARevisionThatIsReleasedAmongRecentDocumentsIsShownThere) {
    openDesktop().desk().trays().setCurrent(recentTray);
    selectDocument("BR-100-B");
    person.answers = {Yes, No, Yes, No};
    whenOpen("Folrevnt", [](Form& window) {
        QTest::keyClicks(window.findChild<QPlainTextEdit*>("Revnote"), "Wider");
        press(window, "ACCEPT");
        press(window, "ABORT");
    });
    choose("Releasepull");
    EXPECT_EQ(glb_CurrentDoc.DWGNO, "BR-100-C");
    Form::of<Folfound>().desk().trays().setCurrent(0);
    EXPECT_EQ(Form::of<Folfound>().desk().grid().rowsOf({"BR-100-C", "01", "MAIN"}).size(), 1);
}

TEST_F(IssueControl, AnyQuestionThatIsCancelledCancelsAReleaseByHand) {
    openDesktop();
    const DocRecord document = stored("BR-100-B");
    const QStringList typed = {"X", "BR-100-X", "7"};
    person.answers = {No, Cancel};
    person.texts = typed;
    EXPECT_FALSE(PrepareRevision(document, {}));
    for (int answered = 0; answered <= typed.size(); ++answered) {
        person.answers = {No, No};
        person.texts = typed.first(answered);
        person.inputs.clear();
        EXPECT_EQ(PrepareRevision(document, {}).has_value(), answered == typed.size());
        EXPECT_EQ(person.inputs.size(), std::min(answered + 1, 3));
    }
}

TEST_F(IssueControl, ABatchStopsAfterThePresentDocumentAndGoesOnFromThere) {
    openDesktop();
    for (const char* number : {"BR-300-A", "SC-100-A"}) {
        selectDocument(number);
        SaveDeskDocMark(CurrentDocument::key(), true);
    }
    person.answers = {Yes, Yes};
    whenOpen("frmBatch", [](Form& window) {
        window.findChild<TabStrip*>()->setCurrent(2);
        const auto stopping = QObject::connect(window.findChild<QTableView*>("grdArchive")->model(),
                                               &QAbstractItemModel::dataChanged, [&] {
                                                   press(window, "EXIT");
                                                   QEvent logOff(QEvent::Quit);
                                                   QCoreApplication::sendEvent(qApp, &logOff);
                                                   press(window, "STOP");
                                               });
        press(window, "ARCHIVE");
        QObject::disconnect(stopping);
        EXPECT_TRUE(window.isLoaded());
        EXPECT_FALSE(CheckDocExists("BR-300-A", "01"));
        EXPECT_TRUE(CheckDocExists("SC-100-A", "01"));
        files::remove(stored("SC-100-A").DWGFILE);
        press(window, "ARCHIVE");
        window.findChild<TabStrip*>()->setCurrent(0);
        auto& plots = *window.findChild<Grid*>("grdBatchPlot");
        for (int row = 1; row < plots.rowCount(); ++row) plots.setTick(row, 0, GridTick::Unticked);
        press(window, "PRINT");
        EXPECT_TRUE(window.findChild<StatusPanel*>()->text().startsWith("Tick the documents"));
        press(window, "EXIT");
    });
    choose("mnuhdrBatch");
    EXPECT_FALSE(CheckDocExists("SC-100-A", "01"));
    EXPECT_EQ(person.messages.last().text,
              "Please note:\r\n\r\nSC-100-A Sht. 01 was archived without its file, which could not be found");
}

TEST_F(IssueControl, ABatchTellsWhatIsNoLongerThereAndListsNothingThatTheUserMayNotKnowOf) {
    glb_ServerSettings.DocumentSecurity = true;
    openDesktop("ENGINEER");
    for (const char* number : {"BR-300-A", "SC-100-A"}) {
        selectDocument(number);
        SaveDeskDocMark(CurrentDocument::key(), true);
    }
    SetDocTrustee("MANAGER", "P", "BR-300-A", "01", TrusteeRights::all());  // who has ticked it here before
    SaveDeskDocMark({"BR-999-A", "01", "MAIN"}, true);                      // deleted since
    whenOpen("frmBatch", [](Form& window) {
        const auto& listed = *window.findChild<Grid*>("grdBatchPlot");
        EXPECT_EQ(listed.rowCount() - listed.firstRow(), 1);
        EXPECT_EQ(listed.text(listed.firstRow(), 2), "SC-100-A");

        window.findChild<TabStrip*>()->setCurrent(1);
        auto& projects = *window.findChild<ChoiceBox*>("lstProjects");
        projects.setCurrentIndex(projects.findText("BRIDGE"));
        const BorrowedTable documents("NEWMAIN", "MAIN");  // a colleague
        documents->execute("DELETE FROM " + documents.quoted() + " WHERE [DWGNO] = 'SC-100-A'");
        press(window, "MOVEPROJECT");
        press(window, "EXIT");
    });
    choose("mnuhdrBatch");
    ASSERT_EQ(person.messages.size(), 2);
    EXPECT_EQ(person.messages.first().text,
              "These documents are not in the batch:\r\n\r\nBR-999-A Sht. 01 Couldn't be located");
    EXPECT_EQ(person.messages.last().text,
              "Some documents were left out:\r\n\r\nSC-100-A Sht. 01 Couldn't be located");
}

TEST_F(IssueControl, WhatABatchHasMovedIsNotTickedForTheNext) {
    openDesktop();
    for (const char* number : {"BR-300-A", "SC-100-A"}) {
        selectDocument(number);
        SaveDeskDocMark(CurrentDocument::key(), true);
    }
    whenOpen("frmBatch", [](Form& window) {
        window.findChild<TabStrip*>()->setCurrent(1);
        auto& projects = *window.findChild<ChoiceBox*>("lstProjects");
        projects.setCurrentIndex(projects.findText("BRIDGE"));
        press(window, "MOVEPROJECT");
        press(window, "EXIT");
    });
    choose("mnuhdrBatch");
    EXPECT_EQ(stored("SC-100-A").PROJECT, "BRIDGE");
    EXPECT_FALSE(fnIsDeskDocSelected({"SC-100-A", "01", "MAIN"}));
    EXPECT_TRUE(fnIsDeskDocSelected({"BR-300-A", "01", "MAIN"})) << "was in that project already";
}

TEST_F(IssueControl, ThePropertiesStayOpenUntilTheyAreSaved) {
    openDesktop();
    for (FieldDef& field : glb_FieldDefs) field.FieldRequired = false;
    selectDocument("BR-300-A");
    whenOpen("FrmProperties", [](Form& window) {
        auto& grid = *window.findChild<PropertyGrid*>();
        EXPECT_TRUE(grid.enter("TITLE", "Agenda"));
        EXPECT_FALSE(grid.enter("TITLE", QString(300, 'x')));
        EXPECT_EQ(grid.text(grid.rowOf("TITLE"), PropertyGrid::Value), stored("BR-300-A").TITLE);
        const QString date = grid.text(grid.rowOf("DATE"), PropertyGrid::Value);
        grid.enter("DATE", "31-02-2026");
        press(window, "SAVE");  // does nothing: the person has just been told that this is no date
        EXPECT_TRUE(window.isLoaded());
        EXPECT_EQ(grid.text(grid.rowOf("DATE"), PropertyGrid::Value), date);
        EXPECT_TRUE(grid.enter("TITLE", "Minutes"));
        press(window, "EXIT");  // and the question whether to discard is cancelled
        EXPECT_TRUE(window.isLoaded());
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

TEST_F(IssueControl, ThePropertiesAreLockedForWhoeverMayNotSaveThem) {
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", {.Exist = true, .View = true});
    openDesktop("ENGINEER");
    glb_blnSecEditDB = true;
    selectDocument("BR-300-A");
    const QString why = objectionTo(Operation::Change, stored("BR-300-A"));
    ASSERT_FALSE(why.isEmpty());
    whenOpen("FrmProperties", [&](Form& window) {
        EXPECT_FALSE(window.findChild<PropertyGrid*>()->enter("TITLE", "Agenda"));
        QStringList shown;
        for (const StatusPanel* panel : window.findChildren<StatusPanel*>()) shown += panel->text();
        EXPECT_TRUE(shown.contains(why.simplified())) << shown.join('|').toStdString();
        window.unload();
    });
    choose("Updatepull");
}

TEST_F(IssueControl, TakeOffLineOpensTheBatchOnTheSelectedDocument) {
    openDesktop();
    selectDocument("BR-300-A");
    files::createFolder("C:\\Disc");
    whenOpen("frmBatch", [](Form& window) { press(window, "EXIT"); });
    choose("offline");
    EXPECT_FALSE(fnIsDeskDocSelected({"BR-300-A", "01", "MAIN"})) << "he has thought better of it";
    // The offline path, which is left at a drive that isn't there, matters only on the way out.
    for (const QString& back : QStringList{"Bring Documents Online", "Re-commission Documents"}) {
        whenOpen("frmBatch", [](Form& window) {
            window.findChild<QLineEdit*>("Offlinepath")->setText("C:\\Disc\\");
            window.findChild<QLineEdit*>("Offlinecomment")->setText("Disc 7");
            press(window, "GO");
            press(window, "EXIT");
        });
        choose("offline");
        EXPECT_EQ(glb_CurrentDoc.ONLINE, "OFFLINE");
        EXPECT_TRUE(files::exists("C:\\Disc\\BR-300_01_A.TXT"));

        if (back.startsWith("Re-")) files::remove("C:\\Disc\\BR-300_01_A.TXT");  // needs no medium
        whenOpen("frmBatch", [&](Form& window) {
            auto* operation = window.findChild<ChoiceBox*>("lstOperation");
            operation->setText(back);
            Q_EMIT operation->chosen(operation->text());
            press(window, "GO");
            press(window, "EXIT");
        });
        choose("online");
        EXPECT_EQ(glb_CurrentDoc.ONLINE, "ONLINE");
    }
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(IssueControl, TakeOffLineIsNotOfferedOnADeskWithoutDocuments) {
    glb_ServerSettings.PartsEnabled = true;
    Folfound& desktop = openDesktop();
    selectDocument("BR-300-A");
    EXPECT_TRUE(desktop.menus()["offline"].enabled());
    const DocKey drawing = CurrentDocument::key();
    desktop.desk().trays().setCurrent(partsDesk);
    desktop.context().document.select(drawing, CurrentDocument::By::List);  // as a part's row does
    desktop.context().update();
    EXPECT_FALSE(desktop.menus()["offline"].enabled());
}

TEST_F(IssueControl, ThePropertiesWindowArchivesAndRecycles) {
    const DeskGrid& rows = openDesktop().desk().grid();
    files::remove(stored("SC-100-A").DWGFILE);
    const auto act = [&](const char* number, const char* key) {
        selectDocument(number);
        person.messages.clear();
        person.answers = {Yes, Yes};
        whenOpen("FrmProperties", [key](Form& window) {
            press(window, key);
            EXPECT_FALSE(window.isLoaded());
            if (window.isLoaded()) window.unload();
        });
        choose("Updatepull");
        EXPECT_FALSE(CheckDocExists(number, "01"));
        return person.messages.last().text;
    };
    selectDocument("BR-300-A");
    person.answers = {Yes, Yes};
    whenOpen("FrmProperties", [](Form& window) {
        const QDateTime ofAll = files::modified(stored("BR-300-A").DWGFILE);
        files::write(stored("BR-300-A").DWGFILE, "what a colleague has taken in from the same portal");
        QFile file(files::native(stored("BR-300-A").DWGFILE));
        ASSERT_TRUE(file.open(QFile::ReadWrite) && file.setFileTime(ofAll, QFile::FileModificationTime));
        file.close();
        press(window, "DELETE");
        EXPECT_TRUE(window.isLoaded());
        window.unload();
    });
    choose("Updatepull");
    ASSERT_TRUE(CheckDocExists("BR-300-A", "01"));

    const QString recycled = act("BR-300-A", "DELETE");
    EXPECT_TRUE(files::exists(recycled.section('\n', -1))) << recycled.toStdString();
    EXPECT_EQ(rows.lastRow(), 0);
    EXPECT_EQ(BorrowedTable("LOGTBL", "LOGDB")
                  ->value("SELECT [DWGNO] FROM [LOGTBL] WHERE [REASON] = 'User deleted a file'")
                  .toString(),
              "BR-300-A");

    selectDocument("SC-100-A");
    person.messages.clear();
    person.answers = {No, Yes};
    whenOpen("FrmProperties", [](Form& window) {
        EXPECT_TRUE(window.findChild<PropertyGrid*>()->enter("TITLE", "Steel as built"));
        press(window, "ARCHIVE");  // it would go there under its old title
        EXPECT_TRUE(window.isLoaded());
        window.unload();
    });
    choose("Updatepull");
    EXPECT_TRUE(person.messages.value(0).text.startsWith("What you have entered has not been saved"));

    AddTreeGroup("SC-100-A", "01", "STEEL");
    EXPECT_TRUE(AddArchiveTreeGroup("SC-100-A", "01", "STEEL"));
    EXPECT_EQ(
        act("SC-100-A", "ARCHIVE"),
        "Document has been moved to the archive data set\r\nSC-100-A Sht. 01 was archived without its file, "
        "which could not be found");
    EXPECT_EQ(person.messages.value(1).text, "DrawingSC-100-A sht. 01 already in node");
    ASSERT_EQ(rows.lastRow(), 1);
    EXPECT_EQ(rows.documentAt(1), (DocKey{"SC-100-A", "01", "ARCH"}));
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{rows.documentAt(1)})) << "can be ticked and sent";
}

TEST_F(IssueControl, OwnersAndLocksAreSetAndCleared) {
    glb_ServerSettings.Owners = true;
    openDesktop();
    for (const char* number : {"BR-300-A", "SC-100-A"}) changed(number, &DocRecord::USE, "BY ENGINEER");
    selectDocument("BR-300-A");
    person.texts = {"engineer"};
    choose("mnudocsetowner");
    choose("mnudocsetowner");
    EXPECT_EQ(person.messages.last().text, "Drawing already owned by ENGINEER");

    person.answers = {Yes, Yes};
    glb_blnSecSuper = false;
    for (const char* command : {"mnudocmakepub", "mnuAccessClearLock", "clearlock"})
        Form::of<Folfound>().context().run(command);
    EXPECT_EQ(stored("BR-300-A").CHECKED + stored("BR-300-A").USE, "ENGINEERBY ENGINEER");

    glb_blnSecSuper = true;
    choose("mnudocmakepub");
    choose("mnuAccessClearLock");
    EXPECT_EQ(glb_CurrentDoc.CHECKED + glb_CurrentDoc.USE + stored("SC-100-A").USE, "NoNOBY ENGINEER");
    choose("clearlock");
    EXPECT_EQ(stored("SC-100-A").USE, "NO");
}

TEST_F(IssueControl, RedlinesArePlottedWhenAskedFor) {
    logOn("MANAGER");
    glb_blnSecViewMarkup = true;
    const DocRecord document = stored("BR-300-A");
    const drawing::Markup line{.id = "1",
                               .from = {200, 200},
                               .to = {600, 600},
                               .width = 80,
                               .colour = Qt::red,
                               .pageSize = {1190, 1684}};  // twice as large
    const drawing::Markup notOfThisPage{.id = "2", .to = {300, 300}, .width = 1e6, .colour = Qt::red};
    ASSERT_TRUE(ownMarkups(document.DWGFILE).make({.after = line}));
    ASSERT_TRUE(ownMarkups(document.DWGFILE).make({.after = notOfThisPage}));
    const drawing::Markup large{.id = "3",
                                .shape = drawing::Markup::Shape::Text,
                                .from = {0, 400},
                                .height = 400,
                                .text = "@@@@",
                                .colour = Qt::blue};
    files::write(fnSafeTrim(document.FILEDESC) + ".Q1", drawing::written(QList<drawing::Markup>(100, large)));
    const QTemporaryDir folder;
    HeldUp heldUp;
    for (const bool redlines : {false, true}) {
        const QString file = folder.filePath(redlines ? "with" : "without");
        QPrinter printer;
        printer.setOutputFileName(file + ".pdf");
        DocumentPrinter engine(printer);
        ASSERT_TRUE(plotDocument(document, {.utility = internalPlot, .redlines = redlines}, engine).done);
        EXPECT_LT(heldUp.longest(), 800) << "a sender may have covered the page with his";
        ASSERT_EQ(QProcess::execute("pdftoppm", {"-r", "20", "-singlefile", file + ".pdf", file}), 0);
        const QImage page(file + ".ppm");
        const QColor onLine = page.pixelColor(page.width() / 4, page.width() / 4);
        EXPECT_EQ(onLine.red() > 200 && onLine.green() < 80, redlines);
        EXPECT_GT(page.pixelColor(page.width() * 3 / 4, page.width() / 4).green(), 200);
        const QString text = outsideView("pdftotext", {}, files::read(files::system(file + ".pdf")));
        EXPECT_EQ(text.contains("drawn on a different page"), redlines) << "one of them isn't there";
    }
    glb_blnSecViewMarkup = false;
    QPrinter printer;
    DocumentPrinter engine(printer);
    const BatchOutcome refused = plotDocument(document, {.utility = internalPlot, .redlines = true}, engine);
    EXPECT_TRUE(refused.reason.contains("rights to see its markups")) << refused.reason.toStdString();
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
    QStringList givenUp(printer.outputFileName());
    const auto printOver = [&] {
        DocumentPrinter engine(
            printer, [] { return false; }, &givenUp);
        const BatchOutcome outcome =
            plotDocument(stored("BR-300-A"), {.utility = internalPlot, .attention = "EVE;"}, engine);
        EXPECT_TRUE(outcome.reason.contains("disk")) << outcome.reason.toStdString();
    };
    withFullDisk(printOver, 1000);
    EXPECT_EQ(LoadDistributionList({"BR-300-A", "01", "MAIN"}).size(), 4) << "EVE has got nothing";
    const QStringList pages =
        outsideView("pdftotext", {}, files::read(files::system(folder.filePath("plot.pdf")))).split('\f');
    EXPECT_TRUE(pages.value(0).contains("Copy for ANN") && pages.value(1).contains("Copy for BOB"))
        << pages.join('|').toStdString();
    EXPECT_TRUE(QFile::exists(folder.filePath("plot_2.pdf")));
}

TEST_F(IssueControl, NothingIsPrintedOrSavedOverADocument) {
    openDesktop();
    const QString other = stored("BR-100-B").DWGFILE;
    const QByteArray content = files::read(other);
    QPrinter printer;
    printer.setOutputFormat(QPrinter::PdfFormat);
    printer.setOutputFileName(files::native(other));
    QStringList givenUp(printer.outputFileName());
    DocumentPrinter engine(
        printer, [] { return false; }, &givenUp);
    const BatchOutcome outcome = plotDocument(stored("BR-300-A"), {.utility = internalPlot}, engine);
    EXPECT_TRUE(outcome.reason.contains("belongs to a document")) << outcome.reason.toStdString();
    EXPECT_EQ(files::read(other), content);

    // Where projects lie on another disk, that has a letter of its own, too.
    const QFileInfo there(files::native(other));
    ASSERT_TRUE(QFile::link(there.path(), QFileInfo(files::driveFolder('C')).path() + "/P"));
    person.chosen = {{other}, {"P:\\" + there.fileName()}, {"C:\\View.png"}};
    EXPECT_EQ(ask::files({.kind = ask::FileChoice::Kind::Save}), QStringList());
    EXPECT_EQ(ask::files({.kind = ask::FileChoice::Kind::Save}), QStringList());
    EXPECT_EQ(ask::files({.kind = ask::FileChoice::Kind::Save}), QStringList("C:\\View.png"));
}

TEST_F(IssueControl, ABatchPrintsThePdfBesideADrawingThatOnlyACadProgramShows) {
    openDesktop();
    const DocRecord document = changed("BR-300-A", &DocRecord::EXT, ".DWG");
    const QString drawing = document.FILEDESC + ".DWG";
    files::write(drawing, QByteArray("AC1032\0\0", 8));
    const QTemporaryDir folder;
    QPrinter printer;
    printer.setOutputFileName(folder.filePath("plot.pdf"));
    const auto reasonNotToPrint = [&] {
        DocumentPrinter engine(printer);
        return plotDocument(document, {.utility = internalPlot}, engine).reason;
    };
    EXPECT_TRUE(reasonNotToPrint().contains("DWG files can't be shown here"));
    QPdfWriter plot(files::native(document.FILEDESC + ".PDF"));
    QPainter(&plot).drawText(1000, 1000, "Deck");
    EXPECT_EQ(reasonNotToPrint(), "");
    outdatePlot(drawing, {});
    EXPECT_TRUE(reasonNotToPrint().contains("from before the last change"));

    selectDocument("BR-300-A");
    SaveDeskDocMark(CurrentDocument::key(), true);
    for (const char* application : {"[INTERNAL]", "A COLLEAGUE'S CAD"}) {
        changed("BR-300-A", &DocRecord::APP, application);
        whenOpen("frmBatch", [](Form& window) {
            const auto& listed = *window.findChild<Grid*>("grdBatchPlot");
            EXPECT_TRUE(listed.isTicked(listed.firstRow(), 0));
            press(window, "EXIT");
        });
        choose("mnuhdrBatch");
    }
}

TEST_F(IssueControl, PagesAreChosenForEachDocumentAndNotWithThePrinter) {
    openDesktop();
    whenOpen("frmBatch", [](Form& window) {
        bool offered = true;
        QTimer::singleShot(0, [&] {
            auto* dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            offered = dialog->testOption(QAbstractPrintDialog::PrintPageRange);
            dialog->reject();
        });
        press(window, "PRINTSET");
        EXPECT_FALSE(offered);
        press(window, "EXIT");
    });
    choose("mnuhdrBatch");
}

TEST_F(IssueControl, PrintsReplaceThoseOfTheEarlierBatchWhenThePersonHasAgreed) {
    openDesktop();
    const DocRecord other = changed("BR-100-B", &DocRecord::EXT, ".TXT");
    files::write(other.FILEDESC + ".TXT", "A deck");
    const QStringList batch = {"plot.pdf", "plot_2.pdf", "plot_3.pdf"};
    const struct {
        QStringList documents;
        QList<ask::Answer> answers;
        QStringList replaced, files;
    } cases[] = {
        {{"BR-300-A"}, {}, {"plot.pdf"}, batch},
        {{"BR-300-A", "BR-100-B"}, {ask::Answer::Yes}, {"plot.pdf", "plot_2.pdf"}, batch},
        {{"BR-300-A", "BR-100-B"}, {ask::Answer::No}, {"plot.pdf"}, batch + QStringList("plot_4.pdf")}};
    for (const auto& [documents, answers, replaced, left] : cases) {
        for (const QString& document : documents) {
            selectDocument(document);
            SaveDeskDocMark(CurrentDocument::key(), true);
        }
        const QTemporaryDir folder;
        for (const QString& name : batch) files::write(files::system(folder.filePath(name)), "earlier");
        person.messages.clear();
        person.answers = answers;
        whenOpen("frmBatch", [&](Form& window) {
            QTimer::singleShot(0, [&] {
                auto* dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
                ASSERT_TRUE(dialog);
                dialog->printer()->setOutputFileName(folder.filePath(batch[0]));
                dialog->done(QDialog::Accepted);
            });
            press(window, "PRINTSET");
            press(window, "PRINT");
            press(window, "EXIT");
        });
        choose("mnuhdrBatch");
        EXPECT_EQ(person.messages.size(), answers.size());
        for (const QString& name : batch)
            EXPECT_EQ(files::read(files::system(folder.filePath(name))) != "earlier", replaced.contains(name))
                << qPrintable(name);
        EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), left);
    }
}

TEST_F(IssueControl, NobodyIsPrintedADraftBesideItsRevisionInForceNorColleaguesRemarksUnasked) {
    openDesktop();
    changed("BR-300-A", &DocRecord::TMPOS, "BR-100-B");
    const auto toldWhenPrinting = [&](const QString& number) {
        selectDocument(number);
        SaveDeskDocMark(CurrentDocument::key(), true);
        person.messages.clear();
        person.answers = {No};
        whenOpen("frmBatch", [](Form& window) {
            auto& plots = *window.findChild<Grid*>("grdBatchPlot");
            constexpr int attn = 9;
            for (int row = plots.firstRow(); row <= plots.lastRow(); ++row) plots.setText(row, attn, "SITE;");
            QTimer::singleShot(0, [] {  // nobody is asked for a printer
                auto* dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
                EXPECT_FALSE(dialog);
                if (dialog) dialog->reject();
            });
            press(window, "PRINT");
            press(window, "EXIT");
        });
        choose("mnuhdrBatch");
        EXPECT_TRUE(LoadDistributionList({number, "01", "MAIN"}).isEmpty());
        return person.messages.size() == 1 ? person.messages[0].text : QString();
    };
    const DocRecord drawing = changed("BR-200-A", &DocRecord::EXT, ".DWG");
    files::write(drawing.FILEDESC + ".DWG", QByteArray("AC1032\0\0", 8));
    files::write(drawing.FILEDESC + ".PDF", pdfWith(pdfRemark));
    EXPECT_TRUE(toldWhenPrinting(drawing.DWGNO).contains("a .PDF that people have written into"));
    SaveDeskDocMark(GetDocKey(drawing), false);
    selectDocument("BR-100-B");
    SaveDeskDocMark(CurrentDocument::key(), true);
    EXPECT_TRUE(toldWhenPrinting("BR-300-A").contains("BR-300-A Sht. 01, which isn't issued yet"));
}

/// The model has no size on paper: its lines are as thick as on an A1 sheet. Guide lines are for the screen.
TEST_F(IssueControl, LinesAreAsThickOnALargeSheetAsTheirDrawingSays) {
    logOn("MANAGER");
    const DocRecord document = changed("BR-300-A", &DocRecord::EXT, ".DXF");
    files::write(document.FILEDESC + ".DXF",
                 dxf_file::text({{"LINE|10 0|20 0|11 841|21 0|370 200", "LINE|10 0|20 -500|11 841|21 -500",
                                  "LINE|8 GUIDES|10 0|20 -100|11 841|21 -100|370 200"},
                                 {"LAYER|2 GUIDES|62 7|290 0"}}));
    const QTemporaryDir folder;
    const QString file = folder.filePath("plot");
    QPrinter printer;
    printer.setOutputFileName(file + ".pdf");
    printer.setPageLayout({QPageSize(QPageSize::A1), QPageLayout::Landscape, {}, QPageLayout::Millimeter});
    DocumentPrinter engine(printer);
    ASSERT_TRUE(plotDocument(document, {.utility = internalPlot, .watermark = false}, engine).done);
    ASSERT_EQ(QProcess::execute("pdftoppm", {"-r", "254", "-x", "4000", "-W", "1", "-H", "3000",
                                             "-singlefile", file + ".pdf", file}),
              0);
    const QImage across(file + ".ppm");
    int dark = 0;
    for (int y = 0; y < across.height(); ++y) dark += across.pixelColor(0, y).value() < 128;
    EXPECT_NEAR(dark, 20, 3) << "tenths of a millimetre";
}

TEST_F(IssueControl, ADrawingThatTakesForeverCanBeStopped) {
    logOn("MANAGER");
    const DocRecord document = changed("BR-300-A", &DocRecord::EXT, ".DXF");
    QByteArray circles = "0\nSECTION\n2\nENTITIES\n";
    for (int radius = 1; radius < 400'000; ++radius)
        circles += "0\nCIRCLE\n10\n0\n20\n0\n40\n" + QByteArray::number(radius) + '\n';
    files::write(document.FILEDESC + ".DXF", circles + "0\nENDSEC\n0\nEOF\n");
    const QTemporaryDir folder;
    QPrinter printer;
    printer.setOutputFileName(folder.filePath("plot.pdf"));
    DocumentPrinter engine(printer, [] { return true; });
    const BatchOutcome outcome = plotDocument(document, {.utility = internalPlot}, engine);
    EXPECT_FALSE(outcome.done);
    EXPECT_TRUE(outcome.reason.endsWith("Printing was stopped.")) << outcome.reason.toStdString();
}

TEST_F(IssueControl, APrintSaysWhatIsLeftOutAndHowLargeItIs) {
    logOn("MANAGER");
    const auto sheet = [](const char* width, const char* height) {
        return QByteArray("<svg xmlns='http://www.w3.org/2000/svg' width='") + width + "' height='" + height +
               "'><rect width='9' height='9'/></svg>";
    };
    const struct {
        const char* extension;
        QByteArray content;
        const char* leftOut;
    } cases[] = {
        {".DXF", dxf_file::text({{"CIRCLE|40 5", "3DSOLID"}}), "Not shown: 1 solid."},
        {".PNG", damagedPicture(),
         "Not shown: a part of the picture (the file is damaged). Printed at 350 %."},
        {".SVG", sheet("250mm", "300mm"), "Printed at 76 %."},
        {".SVG", sheet("190mm", "277mm"), ""},
        {".SVG", sheet("19000mm", "10000mm"), "Printed at 1.5 %."},
    };
    for (const auto& [extension, content, leftOut] : cases) {
        const DocRecord document = changed("BR-300-A", &DocRecord::EXT, extension);
        files::write(document.FILEDESC + extension, content);
        const QTemporaryDir folder;
        const QString plot = folder.filePath("plot.pdf");
        QPrinter printer;
        printer.setOutputFileName(plot);
        printer.setPageLayout({QPageSize(QPageSize::A4), QPageLayout::Portrait, QMarginsF(10, 10, 10, 10),
                               QPageLayout::Millimeter});
        DocumentPrinter engine(printer);
        ASSERT_TRUE(plotDocument(document, {.utility = internalPlot, .watermark = false}, engine).done);
        EXPECT_EQ(outsideView("pdftotext", {}, files::read(files::system(plot))).trimmed(), leftOut);
    }
}

}  // namespace
