#include "platform/drawing/markup/markup_file.h"

#include <gtest/gtest.h>

#include <QPainter>
#include <random>

#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "support/failing_calls.h"
#include "support/failure_of.h"
#include "support/test_drives.h"

using namespace drawing;
using Shape = Markup::Shape;

namespace {

const QDateTime drawnAt({2026, 3, 2}, {9, 30, 15, 123});

Markup markup(const QString& id, Shape shape = Shape::Cloud) {
    Markup made{.id = id,
                .shape = shape,
                .page = 2,
                .from = {12.25, 1 / 3.0},
                .to = {80, -7},
                .width = 1.4,
                .colour = QColor(1, 128, 255),
                .layer = 198,
                .author = QStringLiteral("Z\u00f6e \"Q\""),
                .drawn = drawnAt};
    if (shape != Shape::Text) return made;
    made.to = {};
    made.width = 1;
    made.height = 14;
    made.turned = 270;
    made.text = "END\nof the wall?";
    return made;
}

QString ids(const MarkupFile& file) {
    QStringList all;
    for (const Markup& one : file.markups()) all.append(one.id);
    return all.join(' ');
}

/// Why a file can't be read; empty when it can.
QString problem(const QByteArray& content) {
    try {
        (void)readMarkups(content);
        return {};
    } catch (const Failure& failure) {
        return failure.description();
    }
}

class MarkupFileTest : public testing::Test {
protected:
    MarkupFileTest() {
        files::write(document, "A drawing");
        clocks::hold(drawnAt);
    }
    ~MarkupFileTest() override { clocks::hold({}); }

    TestDrives drives;
    const QString document = "C:\\P_1.2_A.PDF", path = "C:\\P_1.2_A.XCM";
};

}  // namespace

TEST_F(MarkupFileTest, KeepsEverythingOfAMarkup) {
    QList<Markup> all;
    for (const Shape shape : {Shape::Line, Shape::Box, Shape::Cloud, Shape::Arrow, Shape::Text})
        all.append(markup(QString::number(int(shape)), shape));
    all[2].pageSize = {841.89, 595};
    all[2].pages = 4;
    const QList<Markup> read = readMarkups(written(all));
    ASSERT_EQ(read.size(), all.size());
    EXPECT_EQ(written(read), written(all));
    const Markup &text = read.last(), &cloud = read[2];
    EXPECT_EQ(text.text, "END\nof the wall?");
    EXPECT_EQ(text.turned, 270);
    EXPECT_EQ(text.height, 14);
    EXPECT_EQ(cloud.shape, Shape::Cloud);
    EXPECT_EQ(cloud.page, 2);
    EXPECT_EQ(cloud.pageSize, all[2].pageSize);
    EXPECT_EQ(cloud.pages, 4);
    EXPECT_EQ(cloud.from.y(), 1 / 3.0);
    EXPECT_EQ(cloud.to, QPointF(80, -7));
    EXPECT_EQ(cloud.colour, QColor(1, 128, 255));
    EXPECT_EQ(cloud.layer, 198);
    EXPECT_EQ(cloud.author, all[2].author);
    EXPECT_EQ(cloud.drawn, QDateTime({2026, 3, 2}, {9, 30, 15}));
}

TEST_F(MarkupFileTest, StoresEachChangeAtOnceAndTakesItBack) {
    MarkupFile file(document, "XCM");
    file.read();
    Markup other = markup("1");
    other.from = {0, 0};
    EXPECT_TRUE(file.make({.after = markup("1")}));
    EXPECT_TRUE(file.make({.before = markup("1"), .after = other}));
    EXPECT_EQ(files::read(path), written({other}));
    EXPECT_TRUE(file.undo());
    EXPECT_EQ(files::read(path), written({markup("1")}));
    EXPECT_TRUE(file.undo());
    EXPECT_FALSE(files::exists(path)) << "nothing is drawn any more";
    EXPECT_FALSE(file.canUndo());
    EXPECT_TRUE(file.redo() && file.redo());
    EXPECT_EQ(files::read(path), written({other}));
    EXPECT_TRUE(file.undo() && file.make({.after = markup("2")}));
    EXPECT_FALSE(file.canRedo());
}

TEST_F(MarkupFileTest, LosesNothingWhenTwoWorkstationsDraw) {
    MarkupFile here(document, "XCM"), there(document, "xcm");
    EXPECT_TRUE(here.make({.after = markup("1")}));
    EXPECT_TRUE(there.make({.after = markup("2")}));
    EXPECT_TRUE(here.make({.after = markup("3")}));
    EXPECT_EQ(ids(here), "1 2 3");

    Markup changed = markup("1");
    changed.to = {5, 5};
    EXPECT_TRUE(there.make({.before = markup("1"), .after = changed}));
    EXPECT_TRUE(here.undo());
    EXPECT_FALSE(here.undo()) << "it would take back what was changed there";
    EXPECT_EQ(files::read(path), written({changed, markup("2")}));
    EXPECT_FALSE(here.canUndo());
}

/// A client with an earlier version draws in the file that he was sent, and sends it back.
TEST_F(MarkupFileTest, KeepsWhatEarlierVersionsDropOfThePages) {
    Markup drawn = markup("1");
    drawn.pageSize = {842, 595};
    drawn.pages = 4;
    MarkupFile file(document, "XCM");
    EXPECT_TRUE(file.make({.after = drawn}));
    EXPECT_TRUE(file.join({markup("1"), markup("2")}));
    EXPECT_EQ(files::read(path), written({drawn, markup("2")}));
}

/// Whoever is sent a drawing with its remarks sends them back with his own.
TEST_F(MarkupFileTest, KeepsWhatWasCorrectedSinceItWasSent) {
    const Markup sent = markup("1", Shape::Text);
    Markup corrected = sent;
    corrected.text = "END\nof the roof";
    MarkupFile file(document, "XCM");
    ASSERT_TRUE(file.make({.after = sent}));
    clocks::hold(drawnAt.addDays(1));
    ASSERT_TRUE(file.make({.before = sent, .after = corrected}));
    EXPECT_TRUE(file.join({sent, markup("2")}));
    ASSERT_EQ(ids(file), "1 2");
    EXPECT_EQ(file.markups()[0].text, corrected.text);
    // Its author has gone on with it elsewhere.
    corrected.text = "END\nof the wall";
    corrected.drawn = drawnAt.addDays(2);
    EXPECT_FALSE(file.join({corrected}));
    EXPECT_EQ(file.markups()[0].text, corrected.text);
}

TEST_F(MarkupFileTest, LosesNothingWhenTheShareFailsAtAnyLooks) {
    MarkupFile file(document, "XCM");
    ASSERT_TRUE(file.make({.after = markup("first")}));
    const auto drawWhile = [&](failing::Plan plan) {
        for (plan.call = 1; plan.call == 1 || !failing::struck().isEmpty(); ++plan.call) {
            plan.again = plan.call + 1;
            failing::begin(QFile::encodeName(files::native("C:\\")), plan);
            std::ignore = failureOf([&] { std::ignore = file.make({.after = markup("next")}); });
            failing::end();
            MarkupFile now(document, "XCM");
            now.read();
            EXPECT_TRUE(ids(now).startsWith("first")) << failing::struck().constData();
        }
    };
    drawWhile({.calls = failing::Calls::Looking, .trouble = failing::Trouble::DiskGone});
    for (int reason = 0; reason < 3; ++reason)
        drawWhile({.calls = failing::Calls::Looking, .trouble = failing::Trouble::Once, .reason = reason});
}

TEST_F(MarkupFileTest, LeavesFilesAloneThatItCannotRead) {
    const QByteArray whole = written({markup("1"), markup("2", Shape::Text)});
    QByteArray later = whole, endless = whole, nowhere = whole;
    later.replace("MARKUPS 1", "MARKUPS 2");
    endless.replace("12.25", "1e999");
    nowhere.replace("12.25", "null");
    const QByteArray bytes("\x00\x01REDLINE", 9), tooLarge = whole + QByteArray(2 << 20, '\n');
    const QByteArray tooMany = written(QList<Markup>(2000, markup("1")));
    Markup novel = markup("1", Shape::Text);
    novel.text = QString(200'000, 'y');
    Markup famous = markup("1");
    famous.author = QString(1000, 'A');
    const struct {
        QByteArray content;
        const char* why;
    } cases[] = {{bytes, "It was made by another program."},
                 {"", "It was made by another program."},
                 {later, "It was made by a newer version of this program."},
                 {whole.left(whole.size() - 5), "The file is damaged."},
                 {whole.left(whole.indexOf('\n', 30) + 1), "The file is damaged."},
                 {endless, "The file is damaged."},
                 {nowhere, "The file is damaged."},
                 {tooMany, "It holds too many markups."},
                 {written({novel}), "It holds too many markups."},
                 {written({famous}), "The file is damaged."},
                 {tooLarge, ""}};
    for (const auto& [content, why] : cases) {
        EXPECT_EQ(problem(content), why);
        files::write(path, content);
        MarkupFile file(document, "XCM");
        EXPECT_NE(failureOf([&] { file.read(); }), -1);
        EXPECT_NE(failureOf([&] { (void)file.make({.after = markup("3")}); }), -1);
        EXPECT_EQ(files::read(path), content);
    }
}

TEST_F(MarkupFileTest, StoresNothingBesideADocumentThatHasGone) {
    MarkupFile file(document, "XCM");
    files::move(document, document + '~');  // its drawing was checked in without a new plot
    EXPECT_TRUE(file.make({.after = markup("0")}) && file.undo());
    files::move(document + '~', "C:\\Q.PDF");
    EXPECT_EQ(failureOf([&] { (void)file.make({.after = markup("1")}); }), failures::fileNotFound);
    EXPECT_FALSE(files::exists(path));
}

/// Whatever a file holds, it is refused, or can be painted and clicked on.
TEST_F(MarkupFileTest, SurvivesDamagedFiles) {
    const QByteArray whole =
        written({markup("1"), markup("2", Shape::Text), markup("3", Shape::Arrow), markup("4", Shape::Box)});
    std::mt19937 random(7);
    const QByteArrayView pieces[] = {"1e9", "-1e9",   "0",   "-1",   "1e-9", "\"",
                                     "[",   "999999", "\\n", "text", "box"};
    QImage picture(300, 200, QImage::Format_RGB32);
    int painted = 0;
    for (int round = 0; round < 3000; ++round) {
        QByteArray content = whole;
        for (int i = int(random() % 3); i >= 0; --i) {
            const QByteArrayView piece = pieces[random() % std::size(pieces)];
            content.replace(qsizetype(random() % size_t(content.size())), qsizetype(random() % 6),
                            piece.toByteArray());
        }
        if (!problem(content).isEmpty()) continue;
        QPainter painter(&picture);
        for (const Markup& one : readMarkups(content)) {
            paint(painter, one, 1);
            (void)touches(one, {10, 10}, 5);
            ++painted;
        }
    }
    EXPECT_GT(painted, 100);
}
