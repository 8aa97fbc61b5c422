#include <QClipboard>
#include <QGuiApplication>
#include <QScopedValueRollback>

#include <QLabel>
#include "desktop/desk_documents.h"
#include "detail/distribution_list.h"
#include "detail/services.h"
#include "detail/windows/detail_desktop.h"
#include "detail/windows/detail_tabs.h"
#include "detail/windows/item_tabs.h"
#include "foundation/db_access.h"
#include "foundation/state.h"
#include "parts/windows/folwused.h"
#include "platform/files/files.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/references.h"

namespace {

const DocKey deck{"BR-100-B", "01", "MAIN"}, parapet{"BR-200-B", "01", "MAIN"},
    notes{"BR-300-A", "01", "MAIN"};

class DetailTabsTest : public DetailDesktop {
protected:
    DetailTabsTest() {
        EXPECT_TRUE(AddHistoryItem(deck, {"A", "B", "01-02-2020", "EVA", "Wider; see a|b", "CN7"}));
        EXPECT_TRUE(AddDevHistoryItem(deck, {"01", "01-02-2020", "10:00:00", "EVA", "Edited"}));
        EXPECT_TRUE(AddDistributionItem(deck, {"Ron", "01/02/2020", "", false, true, "T9"}));
        EXPECT_TRUE(AddDistributionItem(parapet, {"Eva", "01/02/2020"}));
        openDesktop();
    }
};

TEST_F(DetailTabsTest, TheShownTabFollowsTheSelectedDocument) {
    tabs().setCurrent(DetailPanel::History);
    EXPECT_EQ(tabs().current(), DetailPanel::Distribution) << "nothing is selected";
    EXPECT_FALSE(tool("ADDONE").enabled());

    selectDocument("BR-100-B");
    EXPECT_EQ(columnOf(list(), 1), QStringList{"Ron"});
    tabs().setCurrent(DetailPanel::History);
    EXPECT_EQ(columnOf(list(), 4), QStringList{"CN7"});
    pick(onTab<ChoiceBox>("DetailOption"), "Development History");
    EXPECT_EQ(columnOf(list(), 4), QStringList{"Edited"});

    // A panel that was out of sight catches up, and a desk without a selection empties it.
    tabs().setCurrent(DetailPanel::Distribution);
    choose("mnuDesktopDetail");
    selectDocument("BR-200-B");
    choose("mnuDesktopDetail");
    EXPECT_EQ(columnOf(list(), 1), QStringList{"Eva"});
    Form::of<Folfound>().context().run("mnuDeskUpdate");
    EXPECT_EQ(columnOf(list(), 1), QStringList());
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(DetailTabsTest, CellsAreEditedFollowedAndCopied) {
    struct Opener : NoteOpener, TransmittalOpener {
        void openNote(const QString& id) override { opened.append("note " + id); }
        void openTransmittal(const QString& id) override { opened.append("transmittal " + id); }
        QStringList opened;
    } opener;
    const Provided<NoteOpener> workflow(opener);
    const Provided<TransmittalOpener> centre(opener);
    selectDocument("BR-100-B");

    person.answers = {ask::Answer::Yes};
    list().setCurrentCell(1, 3);
    QTest::keyClick(&list(), Qt::Key_Return);
    EXPECT_EQ(list().text(1, 3), "Yes");
    EXPECT_TRUE(LoadDistributionList(deck).first().Returned);
    Q_EMIT list().menuWanted(1, 5, {});

    tabs().setCurrent(DetailPanel::History);
    Q_EMIT list().menuWanted(1, 4, {});
    EXPECT_EQ(opener.opened, (QStringList{"transmittal T9", "note CN7"}));

    list().setCurrentCell(1, 2);
    QTest::keyClick(&list(), Qt::Key_Insert);
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "EVA");
    EXPECT_EQ(columnOf(list(), 0), (QStringList{"", "A"}));
    person.answers = {ask::Answer::Yes};
    QTest::keyClick(&list(), Qt::Key_End);
    EXPECT_EQ(person.messages.last().text, "History Saved");
    ASSERT_EQ(historyOf(deck).size(), 1);
    EXPECT_EQ(historyOf(deck).first().reason, "Wider; see a|b");
}

TEST_F(DetailTabsTest, AnAddressIsListedAsItWasTyped) {
    selectDocument("BR-200-B");
    EXPECT_TRUE(inWindow(
        "frmQuestion", [] { tool("NEWPERSON").click(); },
        [](Form& question) {
            QTest::keyClicks(question.findChild<QWidget*>("txtAnswer"), "sean.o'hara@site");
            QTest::keyClick(question.findChild<QWidget*>("txtAnswer"), Qt::Key_Return);
        }));
    EXPECT_TRUE(columnOf(list(), 1).contains("sean.o'hara@site"));
}

TEST_F(DetailTabsTest, ReportsPrintTheListThatIsShown) {
    const auto print = [] { tool("PRINT").click(); };
    selectDocument("BR-100-B");
    person.answers = {ask::Answer::Yes};
    person.texts = {"for site; a|b"};
    const QString distribution = printedBy(print);
    EXPECT_TRUE(distribution.contains("Instructions\tFOR SITE; A|B")) << distribution.toStdString();
    EXPECT_TRUE(distribution.contains("Ron\t01-02-2020\tNo\tYes\tT9")) << distribution.toStdString();

    tabs().setCurrent(DetailPanel::History);
    EXPECT_TRUE(printedBy(print).contains("CN7\tWider; see a|b"));
    EXPECT_TRUE(printedBy([] { Form::of<Folfound>().context().run("mnuQuickPrint"); }).contains("BR-100-B"));
    selectDocument("BR-200-B");
    EXPECT_EQ(printedBy(print), "") << "no history, no report";
}

TEST_F(DetailDesktop, TheSitesLogoStandsInTheBannersAndLeadsToNoOtherFile) {
    QImage other(4, 2, QImage::Format_RGB32);
    other.fill(Qt::blue);
    ASSERT_TRUE(other.save(files::native("C:\\other.png")));
    // The logo of a folder is looked for once a run, and other tests have had this one.
    glb_strCentralPath = glb_strCentralPath.toUpper();
    // Whoever can write to the central folder may call anything a photograph.
    files::write(glb_strCentralPath + "\\logo.jpg",
                 R"(<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"
                    width="400" height="200"><rect width="400" height="200" fill="red"/>
                    <image width="400" height="200" xlink:href=")" +
                     files::native("C:\\other.png").toUtf8() + R"("/></svg>)");
    openDesktop();
    for (const char* banner : {"ResultsBanner", "DetailBanner0"}) {
        const auto* shown =
            Form::of<Folfound>().findChild<QWidget*>(banner)->findChild<QLabel*>("imgVellumark");
        ASSERT_TRUE(shown) << banner;
        EXPECT_TRUE(QTest::qWaitFor([&] { return !shown->pixmap().isNull(); }));
        EXPECT_EQ(shown->pixmap().deviceIndependentSize(), QSizeF(56, 28));
        EXPECT_EQ(shown->pixmap().toImage().pixelColor(28, 14), QColor(Qt::red));
    }
}

TEST_F(DetailTabsTest, AFolderIsBuiltFromTheDeskAndOpensOutBesideReferences) {
    ASSERT_TRUE(Createfold("BR-100-B", "01", "BRIDGE", "MAIN"));
    const auto look = [](Form& folders) {
        pick(*folders.findChild<ChoiceBox*>("lstProjects"), "BRIDGE");
        EXPECT_EQ(columnOf(*folders.findChild<Grid*>(), 1), QStringList{"BR-100-B"});
        EXPECT_FALSE((*folders.findChild<ToolBar*>())["ADDSINGLE"].enabled());
    };
    EXPECT_TRUE(inWindow(
        "frmFolders", [] { choose("addfold"); }, look))
        << "with nothing selected";
    selectDocument("BR-300-A");
    selectDocument("BR-200-B");
    const auto build = [](Form& folders) {
        Grid& grid = *folders.findChild<Grid*>();
        ToolBar& tools = *folders.findChild<ToolBar*>();
        pick(*folders.findChild<ChoiceBox*>("lstProjects"), "BRIDGE");
        tools["ADDDESKTOP"].click();
        EXPECT_EQ(columnOf(grid, 1), (QStringList{"BR-100-B", "BR-200-B", "BR-300-A"}));
        for (int step = 0; step < 2; ++step) QTest::keyClick(&grid, Qt::Key_Down);
        EXPECT_FALSE(tools["ADDSINGLE"].enabled());
        tools["DELETE"].click();
    };
    ASSERT_TRUE(inWindow(
        "frmFolders", [] { choose("addfold"); }, build));
    EXPECT_EQ(ReturnFolderSubEntries(deck), QList{parapet});

    AddReference(parapet, notes);
    DeskPanel& desk = Form::of<Folfound>().desk();
    desk.openOut(Subitem::Folders);
    desk.openOut(Subitem::References);
    QList<int> levels;
    for (int row = 1; row <= desk.grid().lastRow(); ++row) levels.append(desk.grid().rowOutlineLevel(row));
    EXPECT_EQ(levels, (QList{0, 2, 4, 1, 0}));
}

TEST_F(DetailTabsTest, WhereADocumentIsReferencedIsListedAndPrinted) {
    for (const DocKey& referring : {notes, parapet}) AddReference(referring, deck);
    selectDocument("BR-100-B");
    EXPECT_TRUE(inWindow(
        "Folwused", [] { choose("mnuDocWhereUsed1"); },
        [](Form& window) {
            EXPECT_EQ(columnOf(*window.findChild<Grid*>(), 0), (QStringList{"BR-200-B", "BR-300-A"}));
            const QString page = printedBy([&] { (*window.findChild<ToolBar*>())["PRINT"].click(); });
            EXPECT_TRUE(page.contains("Where Referenced Report") && page.contains("BR-300-A"))
                << page.toStdString();
        }));
}

TEST_F(DetailTabsTest, ThePrintedWhereUsedReportNamesItsPart) {
    const BorrowedTable lists("PARTSLISTBL", "PARTSDB");
    lists->execute(
        "INSERT INTO [PARTSLISTBL] ([Dwgno],[Sheetno],[PartNo]) VALUES ('BR-200-B','01','BOLT-7')");
    QString page;
    inWindow(
        "Folwused", [] { FindWhereused(nullptr, "BOLT-7"); },
        [&](Form& window) { page = printedBy([&] { (*window.findChild<ToolBar*>())["PRINT"].click(); }); });
    EXPECT_TRUE(page.contains("BOLT-7") && page.contains("BR-200-B")) << page.toStdString();
}

TEST_F(DetailDesktop, TheEquipmentRegisterFillsItsTabsAndTheHistory) {
    struct Items : ItemTabs {
        static void show(Grid& grid, const QString& row) {
            grid.setFormatText("A|B|C|D|E|F");
            grid.addRow(row);
        }
        Item currentItem() const override { return {"17", "Fire door"}; }
        void LoadItemHistory(Grid& grid) override { show(grid, "01-02-2020\tYes"); }
        void LoadDrawingItems(Grid& grid, const DocKey& drawing) override { show(grid, drawing.DWGNO); }
        void LoadScheduleGrid(Grid& grid) override { show(grid, "Weekly"); }
        QWidget* makeScheduleFrame() override { return new QWidget; }
        void run(const QString& key, Grid& grid) override { grid.addRow(key); }
    } items;
    const Provided<ItemTabs> equipment(items);
    const QScopedValueRollback switchedOn(glb_blnPlinth, true);
    Folfound& desktop = openDesktop();
    selectDocument("BR-100-B");
    tabs().setCurrent(DetailPanel::Items);
    tool("ITEMEDIT").click();
    EXPECT_EQ(columnOf(list(), 0), (QStringList{"BR-100-B", "ITEMEDIT"}));

    const QScopedValueRollback<qint16> onItems(glb_IntCurrentDesktop, itemsDesk);
    desktop.context().document.clear();
    ASSERT_EQ(tabs().current(), DetailPanel::History);
    EXPECT_FALSE(onTab<ChoiceBox>("DetailOption").isVisible());
    const QString page = printedBy([] { tool("PRINT").click(); });
    EXPECT_TRUE(page.contains("17  Fire door") && page.contains("01-02-2020\tYes")) << page.toStdString();
    tabs().setCurrent(DetailPanel::Inspection);
    ShowtabDetail();
    EXPECT_EQ(columnOf(list(), 0), QStringList{"Weekly"});
}

}  // namespace
