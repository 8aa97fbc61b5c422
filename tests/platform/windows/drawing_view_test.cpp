#include "platform/windows/drawing_view.h"

#include <gtest/gtest.h>

#include <QPainter>
#include <QTemporaryDir>
#include <QTest>
#include <QWheelEvent>
#include <thread>

#include "platform/drawing/formats.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/windows/drawing/canvas.h"

namespace {

/// Files of this test say how their reader behaves: "TEST 3" has three pages, each with a black square in its
/// upper left quarter; "TEST 0" can't be read.
class TestDrawing : public drawing::Document {
public:
    explicit TestDrawing(int pages) : m_pages(pages) {}
    int pages() const override { return m_pages; }
    drawing::Page page(int) override { return {.size = {400, 200}}; }
    void draw(int, const QRectF& part, const drawing::Look&, QImage& picture, const drawing::Stop&) override {
        QPainter painter(&picture);
        painter.scale(picture.width() / part.width(), picture.height() / part.height());
        painter.translate(-part.topLeft());
        painter.fillRect(0, 0, 200, 100, Qt::black);
    }

private:
    int m_pages;
};

const drawing::Format testFormat{
    "Drawing of this test",
    {".TST"},
    [](QByteArrayView start) { return start.startsWith("TEST "); },
    [](const QString& name, const drawing::Stop&) -> std::unique_ptr<drawing::Document> {
        QFile file(name);
        if (!file.open(QFile::ReadOnly)) throw Failure("It can't be opened.");
        const int pages = file.readAll().mid(5).toInt();
        if (pages == 0) throw Failure("It has no pages.");
        return std::make_unique<TestDrawing>(pages);
    }};

class DrawingViewTest : public testing::Test {
protected:
    static void SetUpTestSuite() { drawing::addFormat(testFormat); }

    void SetUp() override {
        view.resize(900, 600);
        view.show();
        QObject::connect(&view, &DrawingView::FileOpened,
                         [this](const QString& path) { say("opened", path); });
        QObject::connect(&view, &DrawingView::Progress,
                         [this](int percent) { events += QString::number(percent); });
        QObject::connect(&view, &DrawingView::LoadFinished,
                         [this](const QString& path, const QString& failure) {
                             say("finished", path);
                             failures += failure;
                         });
        QObject::connect(&view, &DrawingView::FileClosing,
                         [this](const QString& path) { say("closing", path); });
        QObject::connect(&view, &DrawingView::ActiveFileChanged,
                         [this](const QString& path) { say("active", path); });
    }
    void say(const QString& what, const QString& path) { events += what + " " + path.section('\\', -1); }
    DrawingView::File file(const QString& name, const QByteArray& content) {
        const QString path = files::system(folder.filePath(name));
        files::write(path, content);
        return {.path = path, .extension = ".TST", .caption = name};
    }
    bool finished() {
        return QTest::qWaitFor(
            [this] { return events.contains("finished " + view.currentFile().section('\\', -1)); });
    }

    QTemporaryDir folder;
    DrawingView view{"VmView"};
    QStringList events, failures;
};

}  // namespace

TEST_F(DrawingViewTest, TellsWhatBecomesOfEachFileInOrder) {
    view.OpenFile(file("a.tst", "TEST 1"));
    ASSERT_TRUE(finished());
    EXPECT_EQ(events, QStringList({"active a.tst", "opened a.tst", "50", "100", "finished a.tst"}));
    events.clear();
    view.OpenFile(file("b.tst", "TEST 0"));
    ASSERT_TRUE(finished());
    EXPECT_EQ(events, QStringList({"active b.tst", "finished b.tst"}));
    EXPECT_EQ(failures, QStringList({"", "It has no pages."}));
    events.clear();
    view.CloseFile();
    EXPECT_EQ(events, QStringList({"closing b.tst", "closing a.tst"}));
}

TEST_F(DrawingViewTest, ZoomsToThePointer) {
    view.OpenFile(file("a.tst", "TEST 1"));
    ASSERT_TRUE(finished());
    const QPointF pointer(300, 200);
    const QPointF before = view.canvas().pageToCanvas().inverted().map(pointer);
    QWheelEvent turn(pointer, view.canvas().mapToGlobal(pointer), {}, {0, 120}, Qt::NoButton, Qt::NoModifier,
                     Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(&view.canvas(), &turn);
    const QPointF after = view.canvas().pageToCanvas().inverted().map(pointer);
    EXPECT_NEAR(before.x(), after.x(), 0.01);
    EXPECT_NEAR(before.y(), after.y(), 0.01);
}
