#include "platform/windows/drawing_view.h"

#include <gtest/gtest.h>

#include <QAccessible>
#include <QElapsedTimer>
#include <QLabel>
#include <QMenu>
#include <QPainter>
#include <QSpinBox>
#include <QTabBar>
#include <QTemporaryDir>
#include <QTest>
#include <QToolButton>
#include <QWheelEvent>
#include <atomic>

#include "platform/drawing/dxf_file.h"
#include "platform/drawing/formats.h"
#include "platform/drawing/raster/damaged_picture.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/windows/drawing/canvas.h"
#include "platform/windows/drawing/excerpt.h"

namespace {

/// Between two pixels of a page that fits the view: only a picture drawn for a closer look shows where.
constexpr double edge = 150.1;
/// Milliseconds after which a test gives up, on a machine that does much else. What waits for a reader of
/// a minute takes longer still.
constexpr int longest = 20'000;

std::atomic_int everOpened = 0, openNow = 0;
std::atomic_bool over = false;  ///< the test has seen enough: every reader ends now

/// A file of this test says how its reader behaves: "TEST", its pages, the milliseconds that opening and
/// drawing take, and "stubborn" when the reader doesn't stop for anybody. Each page is black at its
/// left; page 3 can't be drawn.
class TestDrawing : public drawing::Document {
public:
    TestDrawing(const QStringList& words, const drawing::Stop& stop) : m_words(words) {
        ++everOpened;
        ++openNow;
        work(2, stop);
    }
    ~TestDrawing() override { --openNow; }

    int pages() const override { return m_words.value(1).toInt(); }
    drawing::Page page(int) override { return {.size = {400, 200}}; }
    void draw(int page, const QRectF& part, const drawing::Look&, QImage& picture,
              const drawing::Stop& stop) override {
        if (page == 2) throw Failure("It is torn.");
        work(3, stop);
        QPainter painter(&picture);
        painter.scale(picture.width() / part.width(), picture.height() / part.height());
        painter.translate(-part.topLeft());
        painter.fillRect(QRectF(0, 0, edge, 200), Qt::black);
    }

private:
    void work(int word, const drawing::Stop& stop) const {
        QElapsedTimer since;
        since.start();
        while (!over && !since.hasExpired(m_words.value(word).toInt()) &&
               (!stop.asked() || m_words.contains("stubborn")))
            QThread::msleep(1);
    }

    QStringList m_words;
};

std::unique_ptr<drawing::Document> openTest(const QString& name, const drawing::Stop& stop) {
    QFile file(name);
    if (!file.open(QFile::ReadOnly)) throw Failure("It can't be opened.");
    const QStringList words = QString::fromLatin1(file.readAll()).split(' ');
    if (words.value(1) == "0") throw Failure("It has no pages.");
    return std::make_unique<TestDrawing>(words, stop);
}

class DrawingViewTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        drawing::addFormat({"Drawing of this test",
                            {".TST"},
                            [](QByteArrayView start) { return start.startsWith("TEST "); },
                            openTest});
    }

    void SetUp() override {
        everOpened = 0;
        view.resize(900, 600);
        view.show();
        const auto note = [this](const char* what) {
            return [this, what](const QString& path) { events += what + path.section('\\', -1); };
        };
        QObject::connect(&view, &DrawingView::FileOpened, note("opened "));
        QObject::connect(&view, &DrawingView::FileClosing, note("closing "));
        QObject::connect(&view, &DrawingView::ActiveFileChanged, note("active "));
        QObject::connect(&view, &DrawingView::LoadFinished, note("finished "));
        QObject::connect(&view, &DrawingView::Progress,
                         [this](int percent) { events += QString::number(percent); });
        QObject::connect(&view, &DrawingView::LoadFinished,
                         [this](const QString&, const QString& failure) { failures += failure; });
    }

    void TearDown() override {
        over = true;
        view.CloseFile();
        EXPECT_TRUE(QTest::qWaitFor([] { return openNow == 0; }));
        over = false;
    }

    DrawingView::File file(const QString& name, const QByteArray& content = "TEST 1") {
        const QString path = files::system(folder.filePath(name));
        files::write(path, content);
        return {.path = path, .extension = ".TST", .caption = name};
    }
    [[nodiscard]] bool waitFor(const QString& event) {
        return QTest::qWaitFor([&] { return events.contains(event); }, longest);
    }
    void show(const DrawingView::File& one) {
        view.OpenFile(one);
        ASSERT_TRUE(waitFor("finished " + one.caption));
        events.clear();
    }
    void turnWheel(const QPointF& place, int notches) {
        QWheelEvent turn(place, canvas.mapToGlobal(place), {}, {0, 120 * notches}, Qt::NoButton,
                         Qt::NoModifier, Qt::NoScrollPhase, false);
        QCoreApplication::sendEvent(&canvas, &turn);
    }
    [[nodiscard]] bool isBlack(const QPoint& place) {
        return qGray(canvas.grab().toImage().pixel(place * canvas.devicePixelRatioF())) < 10;
    }
    [[nodiscard]] QString message() {
        auto* title = view.findChild<QLabel*>("DrawingMessageTitle");
        return title->isVisible()
                   ? title->text() + "|" + view.findChild<QLabel*>("DrawingMessageText")->text()
                   : QString();
    }

    QTemporaryDir folder;
    QStringList events, failures;
    DrawingView view{"VmView"};
    DrawingCanvas& canvas = view.canvas();
};

}  // namespace

TEST_F(DrawingViewTest, TellsWhatBecomesOfEachFileInOrder) {
    view.OpenFile(file("a"));
    ASSERT_TRUE(waitFor("finished a"));
    EXPECT_EQ(events, QStringList({"opened a", "active a", "50", "100", "finished a"}));
    EXPECT_EQ(message(), "");

    events.clear();
    view.OpenFile(file("b", "TEST 0"));
    ASSERT_TRUE(waitFor("active b"));
    EXPECT_EQ(events, QStringList({"finished b", "active b"}));
    EXPECT_EQ(failures, QStringList({"", "It has no pages."}));
    EXPECT_EQ(message(), "b can't be shown|It has no pages.");

    events.clear();
    view.CloseFile(view.currentFile());
    EXPECT_EQ(events, QStringList({"closing b", "active a"}));
    EXPECT_EQ(message(), "");
    view.CloseFile();
    EXPECT_EQ(openNow, 0);
    EXPECT_EQ(events.mid(2), QStringList({"closing a", "active "}));
}

TEST_F(DrawingViewTest, SaysWhatIsLeftOutOfTheFileThatIsShown) {
    const auto* line = view.findChild<QLabel*>("DrawingLeftOut");
    show(file("pump", dxf_file::text({{"CIRCLE|40 5", "3DSOLID"}})));
    EXPECT_TRUE(line->isVisible());
    EXPECT_EQ(line->text(), "Not shown: 1 solid.");
    const auto saved = drawing::Excerpt::of(canvas, drawing::Excerpt::As::Lines, 1e6);
    ASSERT_TRUE(saved);
    EXPECT_TRUE(saved->svg().contains("1 solid."));
    show(file("whole"));
    EXPECT_FALSE(line->isVisible());
    view.CloseFile(view.currentFile());
    EXPECT_TRUE(line->isVisible());

    // That a file is damaged is only noticed while it is drawn.
    show(file("scan", damagedPicture()));
    EXPECT_TRUE(QTest::qWaitFor([&] { return line->text().contains("damaged"); }, longest));
    const auto copied = drawing::Excerpt::of(canvas, drawing::Excerpt::As::Dots, 1e6);
    EXPECT_TRUE(copied && copied->svg().contains("damaged"));

    DrawingView::File older = file("roof");
    older.note = "This is the .PDF beside it, which is older.";
    show(older);
    EXPECT_EQ(line->text(), older.note);
    view.Compare();
    EXPECT_TRUE(QTest::qWaitFor([&] { return line->text().contains("roof: " + older.note); }, longest));

    // The author has corrected a draft, and says so.
    ASSERT_TRUE(waitFor("finished " + DrawingView::comparison));
    events.clear();
    QTest::qWait(1000);  // what grows all the time is read anew once a second at most
    files::write(older.path, "TEST 1 0");
    QApplication::sendEvent(&view, std::make_unique<QEvent>(QEvent::WindowActivate).get());
    EXPECT_TRUE(waitFor("finished " + DrawingView::comparison));

    // A colleague has issued the next revision, and this one has gone to the archive.
    show(file("open all day"));
    const QString place = files::native(view.currentFile());
    for (const bool isThere : {false, true}) {
        EXPECT_TRUE(isThere ? QFile::rename(place + ".old", place) : QFile::rename(place, place + ".old"));
        QApplication::sendEvent(&view, std::make_unique<QEvent>(QEvent::WindowActivate).get());
        EXPECT_TRUE(QTest::qWaitFor(
            [&] { return line->text().startsWith("This file is no longer there") != isThere; }, longest));
    }
    show(file("another"));
    EXPECT_TRUE(QFile::rename(place, place + ".old"));
    auto* tabs = view.findChild<QTabBar*>();
    tabs->setCurrentIndex(tabs->currentIndex() - 1);
    EXPECT_TRUE(QTest::qWaitFor([&] { return line->text().startsWith("This file is no longer"); }, longest));
}

TEST_F(DrawingViewTest, AnExcerptHoldsNoMarkupThatIsOutOfSight) {
    show(file("a"));
    turnWheel({450, 300}, 10);
    auto excerpt = drawing::Excerpt::of(canvas, drawing::Excerpt::As::Lines, 1e6);
    ASSERT_TRUE(excerpt);
    using drawing::Markup;
    excerpt->markups = {
        {.shape = Markup::Shape::Text, .from = {1, 1}, .height = 4, .text = "ours"},
        {.shape = Markup::Shape::Text, .from = canvas.visiblePart().center(), .height = 4, .text = "seen"}};
    const QByteArray drawing = excerpt->svg();
    EXPECT_TRUE(drawing.contains("seen"));
    EXPECT_FALSE(drawing.contains("ours"));
}

TEST_F(DrawingViewTest, ClosesInTheMiddleOfALoad) {
    for (const char* content : {"TEST 1 60000", "TEST 1 0 60000"}) {
        view.OpenFile(file("slow", content));
        ASSERT_TRUE(QTest::qWaitFor([] { return openNow == 1; }));
        QElapsedTimer since;
        since.start();
        view.CloseFile();
        EXPECT_LT(since.elapsed(), longest);
        EXPECT_EQ(openNow, 0);
    }
    QTest::qWait(50);
    EXPECT_FALSE(events.join(' ').contains("finished"));
}

TEST_F(DrawingViewTest, LetsGoOfAFileThatOthersTake) {
    DrawingView::File one = file("a", "TEST 1");
    one.path.replace("\\a", "\\\\a");  // people write paths in their own way
    show(one);
    files::copy(one.path, one.path + "2");
    EXPECT_EQ(view.files(), QStringList(one.path));
    files::move(one.path, one.path + "3");
    EXPECT_EQ(openNow, 0);
    EXPECT_EQ(view.files(), QStringList());
    EXPECT_TRUE(message().startsWith("a is no longer open|"));
    view.ShowNothing();
    EXPECT_FALSE(message().contains("no longer open"));
}

TEST_F(DrawingViewTest, ReadsAFileAnewThatWasReplaced) {
    show(file("a", "TEST 1"));
    turnWheel({300, 200}, 3);
    const QTransform before = canvas.pageToCanvas();
    show(file("a", "TEST 2"));
    EXPECT_EQ(view.findChild<QLabel*>("DrawingPages")->text().trimmed(), "/ 2");
    EXPECT_EQ(canvas.pageToCanvas(), before);
    EXPECT_EQ(view.files().size(), 1);

    // Another program writes to it while it is shown: people see nothing mixed of both.
    QTest::qWait(1000);
    (void)file("a", "TEST 34");
    turnWheel({300, 200}, 3);
    ASSERT_TRUE(waitFor("finished a"));
    EXPECT_EQ(view.findChild<QLabel*>("DrawingPages")->text().trimmed(), "/ 34");

    // Whoever comes back may not touch the page. The second file is still being written.
    QWidget elsewhere;
    elsewhere.show();
    for (const char* content : {"TEST 567", "", "TEST 89"}) {
        elsewhere.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&elsewhere));
        QTest::qWait(1000);
        (void)file("a", content);
        events.clear();
        view.activateWindow();
        ASSERT_TRUE(waitFor("finished a")) << content;
    }
    EXPECT_EQ(view.findChild<QLabel*>("DrawingPages")->text().trimmed(), "/ 89");
}

TEST_F(DrawingViewTest, KeepsCommandsThatHaveNoButton) {
    view.showTools({DrawingView::Tool::Fit});
    show(file("a"));
    EXPECT_EQ(view.findChild<QToolButton*>("BANDW"), nullptr);
    view.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&view));
    QTest::keyClick(view.windowHandle(), Qt::Key_B, Qt::ControlModifier);
    EXPECT_TRUE(view.Monochrome());

    QStringList shown;
    QTimer::singleShot(0, &view, [&] {
        auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        for (const QAction* entry : menu->actions())
            if (entry->isVisible() && !entry->isSeparator()) shown += entry->text();
        const QAccessibleInterface* told = QAccessible::queryAccessibleInterface(&view);
        EXPECT_EQ(told->child(told->childCount() - 1)->object(), menu) << "screen readers find it";
        menu->close();
    });
    QContextMenuEvent asked(QContextMenuEvent::Mouse, {100, 100}, canvas.mapToGlobal(QPoint(100, 100)));
    QCoreApplication::sendEvent(&canvas, &asked);
    EXPECT_TRUE(shown.contains("Black and White") && shown.contains("Page Width"))
        << qPrintable(shown.join('|'));
    EXPECT_FALSE(shown.contains("Draw Markups"));
}

TEST_F(DrawingViewTest, PassesOverFilesThatNobodyWaitsFor) {
    QElapsedTimer since;
    since.start();
    for (int i = 0; i < 20; ++i) view.ShowFile(file(QString::number(i), "TEST 1 500 0 stubborn"));
    EXPECT_LT(since.elapsed(), 20 * 500);
    ASSERT_TRUE(waitFor("finished 19"));
    EXPECT_LE(everOpened, 4);
    EXPECT_EQ(view.files().size(), 1);
    EXPECT_EQ(events.filter("finished").size(), 1);

    view.ShowFile(file("20", "TEST 1 0 60000 stubborn"));
    ASSERT_TRUE(waitFor("opened 20"));
    since.start();
    view.ShowNothing();
    EXPECT_LT(since.elapsed(), longest);
    EXPECT_EQ(message(), "No file is open|");
}

TEST_F(DrawingViewTest, SaysThatAReaderTakesLongAndLeavesItAlone) {
    QElapsedTimer since;
    since.start();
    view.ShowFile(file("long", "TEST 1 60000 0 stubborn"));
    EXPECT_TRUE(QTest::qWaitFor([this] { return message() == "Opening long|"; }, longest));
    EXPECT_TRUE(QTest::qWaitFor([this] { return message().contains("takes long"); }, longest));
    view.ShowFile(file("next"));
    EXPECT_TRUE(waitFor("finished next"));
    view.CloseFile();
    EXPECT_LT(since.elapsed(), 60'000);
    EXPECT_EQ(openNow, 1);
}

TEST_F(DrawingViewTest, ZoomsToThePointerAndShowsEveryPartSharp) {
    show(file("a"));
    const QPointF pointer(300, 200);
    turnWheel(pointer, 20);
    const QPointF place = canvas.pageToCanvas().inverted().map(pointer);
    for (const int notches : {-1, -12, 5, -10, 12}) {
        turnWheel(pointer, notches);
        const QPointF now = canvas.pageToCanvas().map(place);
        EXPECT_NEAR(now.x(), pointer.x(), 1);
        EXPECT_NEAR(now.y(), pointer.y(), 1);
    }
    // However large or turned, black ends where it ends on the page.
    for (const int degrees : {0, 90, 180, 270}) {
        view.setRotation(degrees);
        view.tool(DrawingView::Tool::Fit).click();
        turnWheel(canvas.pageToCanvas().map(QPointF(edge, 100)), 12);
        const QTransform now = canvas.pageToCanvas();
        const QPointF step = QPointF(now.m11(), now.m12()) / std::hypot(now.m11(), now.m12()) * 2;
        const QPointF border = now.map(QPointF(edge, 100));
        EXPECT_TRUE(QTest::qWaitFor([&] {
            return isBlack((border - step).toPoint()) && !isBlack((border + step).toPoint());
        })) << degrees;
    }
}

TEST_F(DrawingViewTest, TurnsPagesByButtonsKeysAndNumber) {
    show(file("a", "TEST 100"));
    auto* number = view.findChild<QSpinBox*>("DrawingPage");
    const auto arrives = [&](int page) {
        return number->value() == page && QTest::qWaitFor([&] { return canvas.page() == page - 1; });
    };
    EXPECT_FALSE(view.findChild<QToolButton*>("PREVIOUS")->isEnabled());
    view.findChild<QToolButton*>("NEXT")->click();
    EXPECT_TRUE(arrives(2));
    QTest::keyClick(&canvas, Qt::Key_PageDown);
    EXPECT_EQ(number->value(), 3);
    EXPECT_TRUE(QTest::qWaitFor([this] { return message() == "a can't be shown|It is torn."; }));
    QTest::keyClick(&canvas, Qt::Key_PageDown);
    EXPECT_TRUE(arrives(4));
    EXPECT_EQ(message(), "");
    number->selectAll();
    QTest::keyClicks(number, "70");
    QTest::keyClick(number, Qt::Key_Return);
    EXPECT_TRUE(arrives(70));
    QTest::keyClick(&canvas, Qt::Key_End);
    EXPECT_TRUE(arrives(100));
    EXPECT_FALSE(view.findChild<QToolButton*>("NEXT")->isEnabled());
}

TEST_F(DrawingViewTest, KeepsHowPeopleLookAtEachFile) {
    show(file("a", "TEST 9"));
    canvas.goTo(4);
    ASSERT_TRUE(QTest::qWaitFor([this] { return canvas.page() == 4; }));
    view.setRotation(90);
    turnWheel({100, 100}, 4);
    const QTransform before = canvas.pageToCanvas();
    show(file("b"));
    EXPECT_EQ(view.Rotation(), 0);
    EXPECT_EQ(view.Rotation(view.files()[0]), 90);

    QTest::keyClick(&canvas, Qt::Key_PageUp, Qt::ControlModifier);
    EXPECT_EQ(events, QStringList({"active a"}));
    EXPECT_EQ(view.currentFile(), view.files()[0]);
    EXPECT_EQ(canvas.page(), 4);  // at once: it was drawn before
    EXPECT_EQ(canvas.pageToCanvas(), before);
}

TEST_F(DrawingViewTest, CarriesLayersThatLeaveTheMouseToThePage) {
    auto* layer = new QWidget;
    canvas.addLayer(layer);
    EXPECT_FALSE(layer->isVisible());
    show(file("a"));
    EXPECT_TRUE(layer->isVisible());
    EXPECT_EQ(layer->size(), canvas.size());
    const QPointF before = canvas.pageToCanvas().map(QPointF());
    QTest::mousePress(layer, Qt::LeftButton, {}, {100, 100});
    QMouseEvent move(QEvent::MouseMove, QPointF(130, 90), layer->mapToGlobal(QPointF(130, 90)), Qt::NoButton,
                     Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(layer, &move);
    EXPECT_EQ(canvas.pageToCanvas().map(QPointF()), before + QPointF(30, -10));
}
