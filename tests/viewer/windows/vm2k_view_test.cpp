#include "viewer/windows/vm2k_view.h"

#include <QClipboard>
#include <QTest>

#include "../../platform/drawing/dxf_file.h"
#include "desktop/desk_documents.h"
#include "desktop/windows/query_panel.h"
#include "docfiles/file_moves.h"
#include "foundation/user.h"
#include "platform/drawing/comparison.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/windows/progress_panel.h"
#include "platform/windows/tool_bar.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/save.h"
#include "register/trustees.h"
#include "support/desktop.h"
#include "support/held_up.h"
#include "viewer/windows/document_view.h"
#include "viewer/windows/full_view.h"
#include "viewer/windows/measure_layer.h"

using namespace std::chrono_literals;

namespace {

/// Two revisions of a drawing of 100 by 50 millimetres: the second has a box in its left half.
class LargeViewerTest : public DesktopTest {
protected:
    LargeViewerTest() {
        QLocale::setDefault(QLocale::c());
        const QByteArray frame = "LWPOLYLINE|70 1|10 0|20 0|10 100|20 0|10 100|20 50|10 0|20 50";
        const QByteArray box = "SOLID|10 10|20 10|11 40|21 10|12 10|22 40|13 40|23 40";
        files::write(fileOf(before), dxf_file::text({.entities = {frame}, .header = "9 $INSUNITS|70 4"}));
        files::write(fileOf(after), dxf_file::text({.entities = {frame, box}, .header = "9 $INSUNITS|70 4"}));
    }

    static QString fileOf(const QString& number) { return ReadRdb(number, "01", "MAIN")->DWGFILE.trimmed(); }
    static Vm2kView& window() { return Vm2kView::numbered(false); }
    static DocumentView& view() { return window().view(); }
    static QString status(const char* key) { return (*window().findChild<StatusBar*>())[key].text(); }
    static bool soon(const std::function<bool()>& condition) {
        return waits::until(condition, 20s) == waits::End::Done;
    }
    static bool shows(const QString& path) {
        return soon([&] { return view().currentFile() == path && view().canvas().page() >= 0; });
    }
    static void open(const QString& number) {
        selectDocument(number);
        choose("mnuDocRapidview");
        ASSERT_TRUE(shows(fileOf(number)));
    }
    static void tick(const QStringList& numbers) {
        SubClearAllDeskDocs();
        for (const QString& number : numbers) SaveDeskDocMark({number, "01", "MAIN"}, true);
    }
    /// Clicks a little beside places of the drawing.
    static void click(const QList<QPointF>& places, Qt::MouseButton button = Qt::LeftButton) {
        const DrawingCanvas& canvas = view().canvas();
        for (const QPointF& place : places) {
            const QPointF onPage = canvas.sheet()->page(0)->origin + QPointF(place.x(), -place.y());
            QTest::mouseClick(view().findChild<MeasureLayer*>(), button, {},
                              canvas.pageToCanvas().map(onPage).toPoint() + QPoint(2, -2));
        }
    }
    static void take(const char* tool) { (*view().findChild<ToolBar*>("MeasureTools"))[tool].click(); }
    /// A file that the viewer has saved, read as any other drawing.
    static QImage picture(const QString& path, QSizeF& millimetres) {
        const QString file = files::native(path);
        const auto document = drawing::formatOf(file, {})->open(file, {});
        const drawing::Page page = document->page(0);
        millimetres = page.size / page.perInch * 25.4;
        QImage made(100, 100, QImage::Format_RGB32);
        made.fill(Qt::white);
        document->draw(0, {{}, page.size}, {}, made, {});
        return made;
    }

    const QString before = "BR-200-A", after = "BR-200-B";
};

}  // namespace

TEST_F(LargeViewerTest, FindsADrawingTurnedAndCalibratedAsItWasLeft) {
    Folfound& desktop = openDesktop();
    selectDocument(after);
    Q_EMIT desktop.findChild<DocumentView*>()->DblClick();
    ASSERT_TRUE(shows(fileOf(after)));
    take("DISTANCE");
    click({{0, 0}, {100, 0}});
    EXPECT_TRUE(soon([] { return status("MESSAGE") == "Distance: 100.0000 mm"; }))
        << qPrintable(status("MESSAGE"));

    take("CALIBRATE");
    person.texts = {"five metres", "5000"};
    click({{0, 0}, {100, 0}});
    ASSERT_TRUE(soon([&] { return person.texts.isEmpty(); }));
    view().tool(DrawingView::Tool::Rotate).click();
    window().menus()["mnuOptInfo"].click();
    window().menus()["mnuoptclose"].click();
    EXPECT_EQ(files::readLines(glb_strLocalPath + "\\Vm2kView.cfg").value(5), "True");

    open(after);
    EXPECT_EQ(view().Rotation(), 90);
    EXPECT_TRUE(window().findChild<Grid*>()->isVisible());
    EXPECT_NE(window().findChild<Grid*>()->findRow(1, after), Grid::noRow);
    window().findChild<QComboBox*>()->setCurrentText("m");
    window().menus()["mnuCalcVolume"].click();
    click({{0, 0}, {100, 0}, {100, 50}, {0, 50}});
    click({{50, 25}}, Qt::RightButton);
    ASSERT_TRUE(soon([] { return status("MESSAGE") == "Measure distance to represent height"; }));
    person.messages.clear();
    click({{10, 10}, {40, 10}});
    ASSERT_TRUE(soon([&] { return !person.messages.isEmpty(); }));
    EXPECT_EQ(person.messages[0].text,
              "Volume Calculation\r\n\r\nArea       :12.5\r\nHeight     :1.5\r\n           "
              "--------------\r\nVolume     :18.75");
    EXPECT_EQ(QApplication::clipboard()->text(), "18.75");

    open(before);
    EXPECT_EQ(view().Rotation(), 0) << "each file has its own settings";

    const QString kept = clsRxViewSettings(fileOf(after)).SettingsFileName();
    files::write(kept, files::read(kept).replace(">1=", ">2="));  // as if that was another page
    open(after);
    window().menus()["mnuCalcVolume"].click();
    click({{0, 0}, {100, 0}, {100, 50}, {0, 50}});
    person.messages.clear();
    click({{50, 25}}, Qt::RightButton);
    ASSERT_TRUE(soon([&] { return !person.messages.isEmpty(); }));
    EXPECT_EQ(person.messages[0].text,
              "Other pages of this file are calibrated, but this one isn't. Calibrate it first.");
}

TEST_F(LargeViewerTest, MeasuresWhatHasArrivedByNoSendersScale) {
    openDesktop();
    const QString arrived = "C:\\Plan.dxf";
    files::copy(fileOf(after), arrived);
    clsRxViewSettings theirs(arrived);
    theirs.values = {.Rotation = 180, .MeasureType = clsRxViewSettings::calibrated, .Calibration = 7};
    theirs.Save();
    const QByteArray sent = files::read(theirs.SettingsFileName());
    viewFileLarge(arrived);
    ASSERT_TRUE(shows(arrived));
    EXPECT_EQ(view().Rotation(), 0);
    const auto measured = [] {
        take("DISTANCE");
        click({{0, 0}, {100, 0}});
        (void)soon([] { return status("MESSAGE").startsWith("Distance"); });
        return status("MESSAGE");
    };
    EXPECT_EQ(measured(), "Distance: 100.0000 mm");
    take("CALIBRATE");
    person.texts = {"5000"};
    click({{0, 0}, {100, 0}});
    ASSERT_TRUE(soon([&] { return person.texts.isEmpty(); }));
    window().unload();
    viewFileLarge(arrived);
    ASSERT_TRUE(shows(arrived));
    EXPECT_EQ(measured(), "Distance: 5000.0000 mm") << "as the person has said";
    EXPECT_EQ(files::read(theirs.SettingsFileName()), sent);
}

TEST_F(LargeViewerTest, ShowsTheSelectedInTabsOrTwoWindowsAndLetsGoOfAFileThatMoves) {
    openDesktop();
    tick({before, after});
    person.answers = {ask::Answer::Yes, ask::Answer::No};
    choose("mnuDesktopViewSelected");
    Vm2kView& second = Vm2kView::numbered(true);
    EXPECT_EQ(view().files(), QStringList{fileOf(before)});
    EXPECT_EQ(second.view().files(), QStringList{fileOf(after)});
    EXPECT_FALSE(second.place().intersects(window().place()));
    choose("mnuDesktopViewSelected");
    EXPECT_EQ(view().files(), (QStringList{fileOf(before), fileOf(after)}));
    window().menus()["mnuViewCompare"].click();
    ASSERT_TRUE(shows(DrawingView::comparison));

    files::move(fileOf(after), "C:\\moved.svg");
    EXPECT_TRUE(second.view().files().isEmpty());
    EXPECT_EQ(view().currentFile(), fileOf(before)) << "the comparison goes with it";
    EXPECT_FALSE(files::exists(clsRxViewSettings(fileOf(after)).SettingsFileName()))
        << "nothing is left behind";
    window().menus()["mnuViewCompare"].click();
    EXPECT_EQ(person.messages.last().text, "You must have more than one document to perform a compare");
    window().unload();
    EXPECT_TRUE(files::exists(clsRxViewSettings(fileOf(before)).SettingsFileName()));
}

TEST_F(LargeViewerTest, ComparesOnlyTheSelectedAndNamesWhatIsMissing) {
    openDesktop();
    open("BR-300-A");
    files::remove(fileOf("SC-100-A"));
    tick({before});
    choose("mnuDesktopCompare");
    EXPECT_EQ(person.messages.takeLast().text,
              "You need to select more than one vector file\r\nto perform a compare");
    tick({before, after, "SC-100-A"});
    choose("mnuDesktopCompare");
    EXPECT_TRUE(person.messages.takeLast().text.startsWith("Unable to Load SC-100-A"));
    ASSERT_TRUE(shows(DrawingView::comparison));
    EXPECT_EQ(view().files(), (QStringList{fileOf(before), fileOf(after)}));
    EXPECT_FALSE(window().menus()["mnuViewFolder"].enabled());
    EXPECT_TRUE(window().findChild<QLabel*>("CompareLegend")->text().contains("Only in BR-200-B"));

    window().menus()["mnuCopyBitMap"].click();
    const QImage copied = QApplication::clipboard()->image();
    EXPECT_EQ(copied.pixelColor(copied.width() / 4, copied.height() / 2), drawing::comparedColour(1));
}

TEST_F(LargeViewerTest, AComparisonCanBeStoppedWhileItsDocumentsAreLookedForAndRead) {
    Folfound& desktop = openDesktop();
    tick({before, after});
    auto* looking = desktop.findChild<ProgressPanel*>();
    QTimer::singleShot(0, looking, [looking] {
        EXPECT_TRUE(looking->isVisible());
        Q_EMIT looking->clicked();
    });
    choose("mnuDesktopCompare");
    EXPECT_FALSE(Form::loaded<Vm2kView>());
    EXPECT_FALSE(looking->isVisible());

    choose("mnuDesktopCompare");
    auto* reading = window().findChild<ProgressPanel*>();
    ASSERT_TRUE(reading->isVisible());
    Q_EMIT reading->clicked();
    EXPECT_FALSE(reading->isVisible());
    EXPECT_TRUE(shows(fileOf(after)));
    waits::yield();
    EXPECT_EQ(view().files().size(), 2);
    EXPECT_EQ(view().currentFile(), fileOf(after)) << "and not the comparison";

    choose("mnuDesktopCompare");
    EXPECT_TRUE(shows(DrawingView::comparison));
    EXPECT_FALSE(reading->isVisible());
}

TEST_F(LargeViewerTest, SavesWhatIsSeenInItsTrueSize) {
    openDesktop();
    open(after);
    view().setRotation(90);
    const auto expectSaved = [&](const QString& path, const char* command) {
        person.chosen = {{path}};
        window().menus()[command].click();
        ASSERT_TRUE(files::exists(path)) << qPrintable(path);
        QSizeF size;
        const QImage saved = picture(path, size);
        EXPECT_NEAR(size.width(), 52, 0.5) << qPrintable(path);
        EXPECT_NEAR(size.height(), 102, 0.5) << qPrintable(path);
        for (const QPoint inside : {QPoint(24, 13), QPoint(76, 38)})
            EXPECT_EQ(saved.pixelColor(inside), Qt::black) << qPrintable(path);
        for (const QPoint outside : {QPoint(50, 8), QPoint(84, 38), QPoint(50, 43)})
            EXPECT_EQ(saved.pixelColor(outside), Qt::white) << qPrintable(path);
    };
    for (const char* path : {"C:\\a.png", "C:\\b.tif"}) expectSaved(path, "mnuOptionsSaveToImage");
    for (const char* path : {"C:\\c.pdf", "C:\\d.svg"}) expectSaved(path, "mnuOptionsSaveToVector");
    EXPECT_FALSE(files::read("C:\\d.svg").contains("<image")) << "lines stay lines";

    const QByteArray document = files::read(fileOf(after));
    person.chosen = {{fileOf(after)}};
    window().menus()["mnuOptionsSaveToVector"].click();
    EXPECT_EQ(files::read(fileOf(after)), document);

    for (const char* source : {"C:\\c.pdf", "C:\\d.svg"}) {
        viewFileLarge(source);
        ASSERT_TRUE(shows(source));
        expectSaved(source + QString(".pdf"), "mnuOptionsSaveToVector");
    }
    EXPECT_EQ(status("MESSAGE"), "Saved d.svg.pdf");

    QList<QByteArray> texts;
    for (int number = 0; number < 20'000; ++number)
        texts += "TEXT|10 " + QByteArray::number(number / 100) + "|20 " + QByteArray::number(number % 100) +
                 "|40 1|1 Tree";
    files::write("C:\\Map.dxf", dxf_file::text({.entities = texts}));
    viewFileLarge("C:\\Map.dxf");
    ASSERT_TRUE(shows("C:\\Map.dxf"));
    HeldUp heldUp;
    window().menus()["mnuCopyMetafile"].click();
    EXPECT_EQ(status("MESSAGE"), "Copied");
    EXPECT_LT(heldUp.longest(), 200) << "a map has many lines";
}

TEST_F(LargeViewerTest, OpensOfAFolderWhatThePersonMayView) {
    const DocKey folder{after, "01", "MAIN"};
    openDesktop("ENGINEER");
    ASSERT_TRUE(Createfold(after, "01", "BRIDGE", "MAIN"));
    for (const QString& number : {before, QString("BR-300-A")})
        ASSERT_TRUE(Addtofold(folder, {number, "01", "MAIN"}));
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("ENGINEER", "P", before, "01", {.Exist = true});
    SetDocTrustee("ENGINEER", "P", after, "01",
                  TrusteeRights::all());  // as its revision under way it has got the same
    open(after);
    window().menus()["mnuViewFolder"].click();
    EXPECT_EQ(view().files(), (QStringList{fileOf(after), fileOf("BR-300-A")}));
    const auto* notShown = window().findChild<QLabel*>("NotShown");
    EXPECT_TRUE(notShown->text().contains(before));

    // Who sees issued documents only sees no others by any of the ways, and hears of none.
    const auto record = [](const QString& number) { return *ReadRdb(number, "01", "MAIN"); };
    SetDocTrustee("ENGINEER", "P", before, "01", TrusteeRights::all());
    selectDocument("BR-300-A");
    selectDocument(before);
    glb_blnSecIssuedDocOnly = true;
    LargeViewer().subLoadFullView(record(before));
    window().menus()["mnuViewFolder"].click();
    EXPECT_EQ(view().files(), QStringList{fileOf(before)});
    EXPECT_FALSE(notShown->text().contains("is not shown")) << qPrintable(notShown->text());
    tick({"BR-300-A", before});
    choose("mnuDesktopCompare");
    EXPECT_EQ(view().files(), QStringList{fileOf(before)});
    LargeViewer().subLoadFullView(record("BR-300-A"));
    EXPECT_TRUE(view().files().isEmpty());
    glb_blnSecIssuedDocOnly = false;

    glb_blnSecViewDoc = false;
    viewFileLarge(fileOf(after));
    EXPECT_TRUE(view().files().isEmpty());
}

TEST_F(LargeViewerTest, BothWindowsAreEmptiedBeforeADocumentChanges) {
    openDesktop();
    open(before);
    LargeViewer().subLoadFullView(*ReadRdb(after, "01", "MAIN"), false);
    LargeViewer().subLoadFullView(*ReadRdb("BR-300-A", "01", "MAIN"), false, true);
    ASSERT_TRUE(shows(fileOf(after)));
    DropView(ReadRdb(after, "01", "MAIN")->FILEDESC);
    EXPECT_EQ(view().files() + Vm2kView::numbered(true).view().files(), QStringList());
    EXPECT_FALSE(files::exists(clsRxViewSettings(fileOf(after)).SettingsFileName()));
    EXPECT_TRUE(files::exists(clsRxViewSettings(fileOf(before)).SettingsFileName()));
}

TEST_F(LargeViewerTest, OpensFromTheViewTabAndForADocumentWithoutEditor) {
    Folfound& desktop = openDesktop();
    selectDocument(before);
    TabStrip& tabs = desktop.query().tabs();
    const auto clickTwice = [&](int tab) {
        const QPoint place = tabs.bar()->tabRect(tab).center();
        QTest::mouseClick(tabs.bar(), Qt::LeftButton, {}, place);
        QTest::mouseDClick(tabs.bar(), Qt::LeftButton, {}, place);
    };
    clickTwice(0);
    EXPECT_TRUE(Vm2kView::allLoaded().isEmpty());
    clickTwice(QueryPanel::View);
    ASSERT_TRUE(shows(fileOf(before)));

    selectDocument(after);
    desktopDb().execute("DELETE FROM [AppsTable]");
    person.answers = {ask::Answer::Yes};
    QTest::keyClick(&desktop.desk().grid(), Qt::Key_Return);
    ASSERT_TRUE(soon([&] { return !person.messages.isEmpty(); }));
    EXPECT_EQ(person.messages.last().text, "No editor found, Open in Vadaz Evev ?");
    EXPECT_EQ(view().files(), QStringList{fileOf(after)});
}

TEST_F(LargeViewerTest, OpensSixOfTheSelectedAndTenOfAFolder) {
    openDesktop();
    ASSERT_TRUE(Createfold(after, "01", "BRIDGE", "MAIN"));
    QStringList numbers;
    for (int n = 10; n < 22; ++n) {
        DocRecord copy = *ReadRdb(before, "01", "MAIN");
        copy.DWGNO = copy.DRGNO = QString("MANY-%1").arg(n);
        copy.FILEDESC = "C:\\" + copy.DWGNO;
        copy.DWGFILE = copy.FILEDESC + copy.EXT;
        files::write(copy.DWGFILE, files::read(fileOf(before)));
        ASSERT_TRUE(fnSaveDoc(copy, SaveMode::New));
        ASSERT_TRUE(Addtofold({after, "01", "MAIN"}, {copy.DWGNO, "01", "MAIN"}));
        ASSERT_TRUE(AddToDeskTable({.DWGNO = copy.DWGNO, .SHEETNO = "01", .DBSOURCE = "MAIN"}, deskTable(0)));
        numbers.append(copy.DWGNO);
    }
    selectDocument(numbers.first());
    tick(numbers.first(7));
    choose("mnuDesktopViewSelected");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "This viewer will only allow 6 views to be viewed at once");
    EXPECT_EQ(view().files().size(), 6);
    EXPECT_TRUE(shows(fileOf(numbers[5])));

    open(numbers.last());
    window().menus()["mnuViewFolder"].click();
    EXPECT_EQ(person.messages.last().text, "This viewer will only allow 10 views to be viewed at once");
    EXPECT_EQ(view().files().size(), 10);
}
