#include "viewer/windows/markup_tools.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QClipboard>
#include <QLabel>
#include <QPainter>
#include <QPdfWriter>
#include <QTest>

#include "config/settings.h"
#include "desktop/windows/folfound.h"
#include "foundation/db_access.h"
#include "foundation/please_wait.h"
#include "foundation/user.h"
#include "platform/drawing/dxf_file.h"
#include "platform/files/files.h"
#include "platform/wait/wait.h"
#include "platform/windows/drawing_view.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tool_bar.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/user_profile.h"
#include "support/desktop.h"
#include "support/scripted_person.h"
#include "viewer/windows/view_page.h"

using namespace std::chrono_literals;
using drawing::Markup;
using Shape = Markup::Shape;

namespace {

/// The desktop with a document in view, and a person who may draw on it.
class MarkupToolsTest : public DesktopTest {
protected:
    MarkupToolsTest() {
        for (const char* number : {"BR-100-B", "BR-200-B"}) files::write(fileOf(number), paper(800, 600));
        LoadUserProfile("MANAGER");
        LoadUserSettings("MANAGER");
        glb_blnSecViewMarkup = glb_blnSecCreateMarkup = true;
        glb_lngRedlineColour = 255;
    }
    ~MarkupToolsTest() override {
        close();
        glb_UserDeskSettings = {};
        glb_CurrentDoc = {};
        ClearUserProfile();
    }

    static QByteArray paper(int width, int height) {
        QByteArray content;
        QBuffer buffer(&content);
        QImage picture(width, height, QImage::Format_RGB32);
        picture.fill(Qt::white);
        picture.save(&buffer, "PNG");
        return content;
    }
    static void open() {
        Form::of<Folfound>().open();
        Form::of<Folfound>().resize(1200, 800);
    }
    static void close() {
        if (auto* window = Form::loaded<Folfound>()) window->unload();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }
    static QString fileOf(const QString& number) { return ReadRdb(number, "01", "MAIN")->DWGFILE.trimmed(); }
    static void select(const QString& number) {
        (void)Form::of<Folfound>().context().document.select({number, "01", "MAIN"});
        waits::until([] { return glb_intViewStatus != 0; }, 10s);
    }
    static DocumentView& view() { return *Form::of<Folfound>().findChild<DocumentView*>(); }
    static MarkupLayer& layer() { return *view().findChild<MarkupLayer*>(); }
    static ToolBar& tools() { return *view().findChild<ToolBar*>("MarkupTools"); }
    static Entry& drawButton() { return view().tool(DrawingView::Tool::DrawMarkups); }
    static bool marked() {
        return (*Form::of<Folfound>().findChild<StatusBar*>("StatusBar1"))["REDLINE"].isVisible();
    }

    static QPoint onLayer(const QPointF& place) {
        return view().canvas().pageToCanvas().map(place).toPoint();
    }
    static void drag(const QPointF& from, const QPointF& to) {
        QTest::mousePress(&layer(), Qt::LeftButton, {}, onLayer(from));
        QTest::mouseMove(&layer(), onLayer(to));
        QTest::mouseRelease(&layer(), Qt::LeftButton, {}, onLayer(to));
    }
    static void draw(const char* tool, const QPointF& from, const QPointF& to) {
        tools()[tool].click();
        drag(from, to);
    }
    /// Where people write a text now, if they do.
    static QPlainTextEdit* editor() {
        for (auto* one : view().findChildren<QPlainTextEdit*>("MarkupText"))
            if (one->isVisible()) return one;
        return nullptr;
    }
    static void write(const QPointF& place, const QString& text) {
        tools()["MARKTEXT"].click();
        const QTransform before = view().canvas().pageToCanvas();
        drag(place, place + QPointF(40, 20));  // as other programs want it
        EXPECT_EQ(view().canvas().pageToCanvas(), before) << "the page was taken along";
        ASSERT_NE(editor(), nullptr);
        QTest::keyClicks(editor(), text);
    }
    /// A box and a text on BR-100-B.
    void markUp() {
        open();
        select("BR-100-B");
        drawButton().click();
        draw("MARKBOX", {100, 100}, {300, 200});
        write({100, 400}, "Wider");
    }
    static QLabel& notice() { return *view().findChild<QLabel*>("MarkupNotice"); }
    /// What lies in the person's file: the shapes, and the text of one.
    static QString stored(const QString& number) {
        drawing::MarkupFile file = ownMarkups(fileOf(number));
        file.read();
        QStringList all;
        for (const Markup& one : file.markups())
            all.append(one.shape == Shape::Text ? one.text : QString("-#o>").at(int(one.shape)));
        return all.join(' ');
    }
};

}  // namespace

TEST_F(MarkupToolsTest, DrawWithTheMouseAndLoseNothing) {
    open();
    select("BR-100-B");
    ASSERT_TRUE(drawButton().visible() && !tools().isVisible() && !marked());
    view().canvas().addLayer(new QWidget);
    drawButton().click();
    ASSERT_TRUE(tools().isVisible());
    EXPECT_EQ(view().canvas().childAt(onLayer({100, 100})), &layer()) << "another layer would get the mouse";
    draw("MARKCLOUD", {100, 100}, {300, 200});
    EXPECT_EQ(stored("BR-100-B"), "o");
    EXPECT_TRUE(marked());
    EXPECT_TRUE(tools().isVisible()) << "people go on drawing";
    EXPECT_TRUE(person.messages.isEmpty());
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [ISSUE] = 'ISSUED_' WHERE [DWGNO] = 'BR-100-B'");
    view().setRotation(90);
    draw("MARKARROW", {500, 400}, {320, 210});
    EXPECT_EQ(stored("BR-100-B"), "o >");
    ASSERT_EQ(person.messages.size(), 1) << "a colleague has released it meanwhile";
    EXPECT_TRUE(person.messages[0].text.startsWith("The next revision"));
    person.messages.clear();

    tools()["MARKSELECT"].click();
    drag({410, 305}, {440, 335});
    drawing::MarkupFile file = ownMarkups(fileOf("BR-100-B"));
    file.read();
    EXPECT_NEAR(file.markups().last().to.x(), 350, 5);
    EXPECT_NEAR(file.markups().last().to.y(), 240, 5);
    QTest::keyClick(&layer(), Qt::Key_Delete);
    EXPECT_EQ(stored("BR-100-B"), "o");
    QTest::keyClick(&layer(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_EQ(stored("BR-100-B"), "o >");

    write({200, 300}, "Wider");
    QTest::mouseClick(&layer(), Qt::LeftButton, {}, onLayer({600, 100}));
    EXPECT_EQ(stored("BR-100-B"), "o > Wider");
    EXPECT_EQ(editor(), nullptr) << "a click beside it only ends a text";

    write({200, 500}, "Lower");
    select("BR-200-B");
    EXPECT_EQ(stored("BR-100-B"), "o > Wider Lower") << "another document was chosen while somebody wrote";
    EXPECT_FALSE(tools().isVisible() || marked());
    drawButton().click();
    write({200, 300}, "Too low");
    close();
    EXPECT_EQ(stored("BR-200-B"), "Too low") << "the program was closed";
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(MarkupToolsTest, LeaveATextInItsPlaceWhenAnotherTabIsChosen) {
    dxf_file::Parts small{.entities = {"LINE|10 0|20 0|11 8|21 6"}};
    files::write(fileOf("BR-200-B"), dxf_file::text(small));
    open();
    select("BR-200-B");
    view().ViewDocControl(planView(*ReadRdb("BR-100-B", "01", "MAIN")), false);
    waits::until([] { return glb_intViewStatus != 0; }, 10s);
    drawButton().click();
    write({500, 400}, "Here");
    view().findChild<QTabBar*>("DrawingTabs")->setCurrentIndex(0);
    drawing::MarkupFile file = ownMarkups(fileOf("BR-100-B"));
    file.read();
    ASSERT_EQ(file.markups().size(), 1);
    EXPECT_NEAR(file.markups().first().from.x(), 500, 5);
    EXPECT_NEAR(file.markups().first().from.y(), 400, 5);
}

/// Who checks a drawing writes his last remark, and rejects it in the next window.
TEST_F(MarkupToolsTest, StoreATextWhileItsWriterIsElsewhere) {
    const auto goTo = [](QWidget& window) {
        window.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    };
    QWidget elsewhere;
    elsewhere.show();
    open();
    select("BR-100-B");
    goTo(Form::of<Folfound>());
    drawButton().click();
    const QString remark = QString("Wider than the door ").repeated(6).trimmed();
    write({300, 300}, remark);
    goTo(elsewhere);
    EXPECT_EQ(stored("BR-100-B").simplified(), remark);
    EXPECT_TRUE(marked());
    goTo(Form::of<Folfound>());
    ASSERT_TRUE(editor() && editor()->hasFocus());
    QTest::keyClicks(editor(), " is");
    goTo(elsewhere);
    goTo(Form::of<Folfound>());
    QTest::keyClicks(editor(), "!");
    QTest::keyClick(editor(), Qt::Key_Escape);
    EXPECT_EQ(stored("BR-100-B").simplified(), remark + " is!");
    tools()["MARKUNDO"].click();
    EXPECT_EQ(stored("BR-100-B"), "") << "one text is one step";
    tools()["MARKREDO"].click();
    EXPECT_EQ(stored("BR-100-B").simplified(), remark + " is!");

    write({300, 500}, "Lower");
    goTo(elsewhere);
    goTo(Form::of<Folfound>());
    editor()->selectAll();
    QTest::keyClick(editor(), Qt::Key_Delete);
    goTo(elsewhere);
    EXPECT_TRUE(stored("BR-100-B").endsWith("Lower")) << "he may be about to write it anew";
    goTo(Form::of<Folfound>());
    QTest::keyClick(editor(), Qt::Key_Escape);
    EXPECT_EQ(stored("BR-100-B").simplified(), remark + " is!");
    EXPECT_TRUE(person.messages.isEmpty());

    for (const QString added : {"", " still"}) {
        write({300, 500}, remark);
        goTo(elsewhere);
        files::remove(fileOf("BR-100-B").section('.', 0, -2) + ".XCM");  // by the drawing's issue
        goTo(Form::of<Folfound>());
        QTest::keyClicks(editor(), added);
        QTest::keyClick(editor(), Qt::Key_Escape);
        EXPECT_EQ(stored("BR-100-B").simplified(), added.isEmpty() ? "" : remark + added);
    }
}

TEST_F(MarkupToolsTest, KeepALongRemarkOnThePage) {
    const QString remark = QString("Lower the anchors by 1,20 m ").repeated(9).trimmed();
    open();
    for (const auto& [number, turned] : {std::pair("BR-100-B", 0), std::pair("BR-200-B", 90)}) {
        select(number);
        view().setRotation(turned);
        drawButton().click();
        write({300, 300}, remark);
        drawButton().click();
        drawing::MarkupFile file = ownMarkups(fileOf(number));
        file.read();
        ASSERT_EQ(file.markups().size(), 1);
        const Markup& stored = file.markups().first();
        EXPECT_TRUE(roomOf(*view().canvas().sheet()->page(0)).contains(bounds(stored))) << turned;
        EXPECT_EQ(stored.text.simplified(), remark);
    }
}

/// A draughtsman who follows somebody's markups changes the drawing below them.
TEST_F(MarkupToolsTest, StayInTheirPlacesWhenADrawingGrows) {
    dxf_file::Parts parts{.entities = {"LINE|10 0|20 0|11 800|21 600"}};
    files::write(fileOf("BR-200-B"), dxf_file::text(parts));
    const auto origin = [] { return view().canvas().sheet()->page(0)->origin; };
    open();
    select("BR-200-B");
    drawButton().click();
    draw("MARKBOX", {100, 100}, {300, 200});
    const QPointF edge = QPointF(100, 150) - origin();

    parts.entities += "LINE|10 -500|20 900|11 0|21 0";
    files::write(fileOf("BR-200-B"), dxf_file::text(parts));
    select("BR-100-B");
    select("BR-200-B");
    ASSERT_GT(origin().x(), 500);
    drawButton().click();
    tools()["MARKSELECT"].click();
    QTest::mouseClick(&layer(), Qt::LeftButton, {}, onLayer(edge + origin()));
    EXPECT_TRUE(layer().hasSelected());
}

TEST_F(MarkupToolsTest, SayThatAColleagueHasStoredTheDrawingMeanwhile) {
    const QString path = fileOf("BR-100-B");
    const auto page = [] { return view().canvas().sheet()->page(0)->size.toSize(); };
    open();
    select("BR-100-B");
    drawButton().click();
    draw("MARKBOX", {100, 100}, {300, 200});
    EXPECT_TRUE(person.messages.isEmpty());
    write({500, 300}, "Wider");
    QTest::qWait(1000);  // what is written to all the time is read anew once a second at most
    files::write(path, paper(1600, 1200));
    QTest::keyClick(editor(), Qt::Key_Escape);
    EXPECT_EQ(stored("BR-100-B"), "# Wider");
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("Somebody has stored " + path.section('\\', -1)));
    EXPECT_TRUE(QTest::qWaitFor([&] { return view().canvas().page() == 0 && page() == QSize(1600, 1200); }))
        << "he is to see where his remark is now";
    draw("MARKCLOUD", {200, 700}, {600, 900});
    EXPECT_EQ(stored("BR-100-B"), "# Wider o");
    EXPECT_EQ(person.messages.size(), 1);
}

/// A scan comes back with twice the resolution, and then turned.
TEST_F(MarkupToolsTest, PointToTheSamePlaceOnALargerPage) {
    const QString path = fileOf("BR-100-B"), own = path.section('.', 0, -2) + ".XCM";
    const auto change = [&](int width, int height) {
        select("BR-200-B");
        files::write(path, paper(width, height));
        select("BR-100-B");
        waits::until([] { return view().canvas().page() == 0; }, 10s);
    };
    markUp();
    drawButton().click();
    const QByteArray before = files::read(own);

    change(1600, 1200);
    EXPECT_FALSE(notice().isVisible());
    drawButton().click();
    tools()["MARKSELECT"].click();
    drag({200, 300}, {400, 500});
    QTest::mouseDClick(&layer(), Qt::LeftButton, {}, onLayer({210, 810}));
    ASSERT_NE(editor(), nullptr);
    QTest::keyClicks(editor(), " by 200");
    QTest::mouseClick(&layer(), Qt::LeftButton, {}, onLayer({1500, 100}));
    EXPECT_EQ(stored("BR-100-B"), "# Wider by 200");
    drawing::MarkupFile file = ownMarkups(path);
    file.read();
    EXPECT_NEAR(file.markups().first().from.x(), 400, 10);
    EXPECT_NEAR(file.markups().first().to.x(), 800, 10);
    EXPECT_NEAR(file.markups().last().from.y(), 800, 10);
    for (const char* step : {"text", "box"}) {
        SCOPED_TRACE(step);
        tools()["MARKUNDO"].click();
    }
    EXPECT_EQ(files::read(own), before);

    change(600, 800);
    EXPECT_TRUE(notice().isVisible() && notice().text().contains("different page"));
    select("BR-200-B");
    EXPECT_FALSE(notice().isVisible());
    EXPECT_TRUE(person.messages.isEmpty());
}

/// A set comes back with an index in front: each remark lies on the next drawing.
TEST_F(MarkupToolsTest, SayThatTheirSheetMayBeAnotherOneNow) {
    const auto sheets = [](int count) {
        QByteArray content;
        QBuffer buffer(&content);
        buffer.open(QIODevice::WriteOnly);
        QPdfWriter writer(&buffer);
        QPainter painter(&writer);
        for (int made = 1; made < count; ++made) writer.newPage();
        painter.end();
        return content;
    };
    const QString path = fileOf("BR-100-B");
    files::write(path, sheets(2));
    markUp();
    select("BR-200-B");
    files::write(path, sheets(3));
    select("BR-100-B");
    EXPECT_TRUE(notice().isVisible() && notice().text().contains("different page"));
    drawButton().click();
    tools()["MARKSELECT"].click();
    drag({200, 100}, {250, 150});
    EXPECT_TRUE(notice().isVisible()) << "there is another one";
    QTest::mouseDClick(&layer(), Qt::LeftButton, {}, onLayer({105, 405}));
    ASSERT_NE(editor(), nullptr);
    QTest::keyClicks(editor(), " here");
    QTest::keyClick(editor(), Qt::Key_Escape);
    EXPECT_FALSE(notice().isVisible()) << "somebody has looked after both";
}

TEST_F(MarkupToolsTest, AreThereForThoseWhoMay) {
    glb_blnSecCreateMarkup = false;
    files::write(fileOf("BR-100-B").section('.', 0, -2) + ".XCM",
                 drawing::written(
                     {{.id = "1", .from = {0, 300}, .to = {800, 300}, .width = 20, .author = "ENGINEER"}}));
    const auto seen = [] {
        return qGreen(view().canvas().grab().toImage().pixel(onLayer({400, 300}))) < 100;
    };
    open();
    select("BR-100-B");
    EXPECT_TRUE(seen());
    EXPECT_FALSE(drawButton().visible());
    Entry& show = view().tool(DrawingView::Tool::Markups);
    EXPECT_TRUE(show.visible() && show.ticked());
    show.click();
    EXPECT_FALSE(seen());
    close();

    open();
    select("BR-100-B");
    EXPECT_FALSE(seen()) << "hidden since the last run";
    view().tool(DrawingView::Tool::Markups).click();
    EXPECT_TRUE(seen());
    close();

    glb_blnSecViewMarkup = false;
    open();
    select("BR-100-B");
    EXPECT_FALSE(seen() || view().tool(DrawingView::Tool::Markups).visible());
}

/// A sender's lie beside his drawing, and may each be as large as the page: nobody can wait for all of them.
TEST_F(MarkupToolsTest, CoverAPageOnlySoOftenAndSaySo) {
    const Markup large{.id = "1", .shape = Shape::Text, .height = 600, .text = QString(50, '@')};
    for (const auto& [number, markups] : {std::pair("BR-100-B", 20), std::pair("BR-200-B", 1000)})
        files::write(fileOf(number).section('.', 0, -2) + ".Q1",
                     drawing::written(QList<Markup>(markups, large)));
    open();
    const auto saysSo = [] {
        return layer().grab().toImage().pixelColor(2, 2) == layer().palette().toolTipBase().color();
    };
    select("BR-100-B");
    EXPECT_FALSE(saysSo());
    select("BR-200-B");
    EXPECT_TRUE(saysSo());
}

TEST_F(MarkupToolsTest, SayWhatStandsInTheWay) {
    const QString path = fileOf("BR-100-B").section('.', 0, -2) + ".XCM";
    files::write(path, "Markup of an older system");
    open();
    select("BR-100-B");
    const QString why = path.section('\\', -1) + ": It was made by another program.";
    EXPECT_TRUE(notice().isVisible() && notice().text().contains(why));
    drawButton().click();
    EXPECT_FALSE(tools().isVisible() || drawButton().ticked());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages.first().text,
              "You can't draw on this document, because your markups can't be read.\r\n" + why +
                  "\r\nThe file has been left as it is. Once it is moved elsewhere, you can draw.");
    EXPECT_EQ(files::read(path), "Markup of an older system");

    select("BR-200-B");
    drawButton().click();
    const QString taken = fileOf("BR-200-B").section('.', 0, -2) + ".XCM";
    files::write(taken, "Something else");
    person.answers = {ask::Answer::Retry, ask::Answer::Cancel};
    draw("MARKBOX", {100, 100}, {300, 200});
    EXPECT_EQ(person.messages.size(), 3);
    EXPECT_EQ(person.messages.last().text,
              "The markup could not be stored.\r\nIt was made by another program.\r\nIf you select Cancel it "
              "is lost.");
    EXPECT_EQ(files::read(taken), "Something else");

    // A colleague has issued the next revision while he wrote.
    write({200, 200}, "Weld both sides");
    person.answers = {ask::Answer::Cancel};
    tools()["MARKSELECT"].click();
    EXPECT_TRUE(person.messages.last().text.endsWith("you can paste it elsewhere."));
    EXPECT_EQ(QGuiApplication::clipboard()->text(), "Weld both sides");
}
