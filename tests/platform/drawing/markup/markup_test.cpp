#include "platform/drawing/markup/markup.h"

#include <gtest/gtest.h>

#include <QPainter>

#include "platform/drawing/document.h"

using namespace drawing;
using Shape = Markup::Shape;

namespace {

constexpr QSize pageSize(200, 100);

QImage painted(const Markup& markup, double scale = 1, double thinnest = 0) {
    QImage picture(pageSize * scale, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.scale(scale, scale);
    paint(painter, markup, thinnest);
    return picture;
}

/// The room of what isn't white, in units of the page.
QRectF ink(const QImage& picture, double scale = 1) {
    QRect room;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            if (qGreen(picture.pixel(x, y)) < 200) room |= QRect(x, y, 1, 1);
    return {QPointF(room.topLeft()) / scale, QSizeF(room.size()) / scale};
}

}  // namespace

/// What can be seen, what a click touches and the room that a markup claims are one and the same.
TEST(Markup, IsTouchedWhereItIsSeen) {
    const QPointF from(40, 30), to(140, 70);
    const Markup text{.shape = Shape::Text, .from = from, .height = 12, .text = "Wider\nby 200"};
    Markup turned = text;
    turned.turned = 90;
    const struct {
        Markup markup;
        QPointF on, beside;
    } cases[] = {
        {{.shape = Shape::Line, .from = from, .to = to, .width = 2}, {90, 50}, {90, 60}},
        {{.shape = Shape::Arrow, .from = to, .to = from, .width = 2}, {41, 30.4}, {90, 60}},
        {{.shape = Shape::Box, .from = to, .to = from, .width = 2}, {140, 50}, {90, 50}},
        {{.shape = Shape::Cloud, .from = from, .to = to, .width = 2}, {40, 30}, {90, 50}},
        {text, {45, 50}, {45, 56}},
        {turned, {20, 35}, {45, 35}},
    };
    for (const auto& [markup, on, beside] : cases) {
        SCOPED_TRACE(int(markup.shape));
        EXPECT_TRUE(touches(markup, on, 1));
        EXPECT_FALSE(touches(markup, beside, 1));
        const QRectF seen = ink(painted(markup, 4), 4), room = bounds(markup).adjusted(-0.5, -0.5, 0.5, 0.5);
        ASSERT_FALSE(seen.isEmpty());
        EXPECT_TRUE(room.contains(seen));
        EXPECT_LT(room.width() - seen.width(), 12);
        EXPECT_LT(room.height() - seen.height(), 12);
    }
}

TEST(Markup, CanBeSeenHoweverSmallThePageIs) {
    const Markup line{.from = {0, 50}, .to = {200, 50}, .width = 0.2};
    EXPECT_GT(qGreen(painted(line).pixel(100, 50)), 150);
    EXPECT_LT(qGreen(painted(line, 1, 2).pixel(100, 50)), 50);
}

/// Others would take minutes to paint.
TEST(Markup, FitsAPageOnWhichSomebodyCanHaveDrawnIt) {
    const QRectF page(0, 0, 842, 595), small(0, 0, 0.8, 0.5);
    const Markup cloud{.shape = Shape::Cloud, .from = {0, 0}, .to = {842, 595}, .width = 72};
    EXPECT_TRUE(fits(cloud, page));
    EXPECT_TRUE(fits({.shape = Shape::Text, .height = 0.1, .text = "Wider"}, small));
    const QString pasted(1000, 'x');
    EXPECT_TRUE(fits({.shape = Shape::Text, .height = 42, .text = pasted}, page));
    EXPECT_FALSE(fits({.shape = Shape::Text, .height = 1e4, .text = pasted}, page));
    const auto widthOf = [](qsizetype letters) {
        return bounds({.shape = Shape::Text, .height = 1, .text = QString(letters, 'x')}).width();
    };
    EXPECT_EQ(widthOf(10'000), widthOf(100'000)) << "a line is laid out as a whole";
    Markup wide = cloud, far = cloud;
    wide.width = 1e4;
    far.to = {1e6, 595};
    EXPECT_FALSE(fits(wide, page));
    EXPECT_FALSE(fits(far, page));
}

/// Drafts are plotted anew on other paper, and scanned again.
TEST(Markup, StaysWhereItPointsOrSaysThatItMayNot) {
    const QSizeF a3(1190.55, 841.89), a1(2383.94, 1683.78);
    const Markup earlier{.from = {600, 400}, .to = {700, 500}, .width = 1};
    Markup onA3 = earlier, onA1 = earlier, beside = earlier, onPage3 = earlier, ofTwo = earlier,
           ofThree = earlier;
    onA3.pageSize = a3;
    onA1.pageSize = a1;
    beside.from = {1300, 400};
    beside.to = {1400, 500};
    onPage3.page = 2;
    ofTwo.pages = 2;
    ofThree.pages = 3;
    const struct {
        const char* now;
        Markup markup;
        Page page;
        double times;
        bool told;
    } cases[] = {
        {"the same", onA3, {a3}, 1, false},
        {"larger, perhaps at the same scale", onA3, {a1}, 2, true},
        {"smaller", onA1, {a3}, 0.5, true},
        {"scanned with more dots", onA3, {.size = a1, .pixels = a1.toSize()}, 2, false},
        {"larger on no paper", onA3, {.size = a1, .perInch = 0}, 2, false},
        {"turned", onA3, {a1.transposed()}, 1, true},
        {"grown around its origin", onA3, {.size = {3000, 842}, .origin = {10, 10}}, 1, false},
        {"nobody knows", earlier, {a1}, 1, false},
        {"large enough", beside, {a1}, 1, false},
        {"too small", beside, {a3}, 1, true},
        {"gone", onPage3, {a3}, 1, true},
        {"one of as many", ofTwo, {a3}, 1, false},
        {"perhaps the next one", ofThree, {a3}, 1, true},
        {"in millimetres, no longer in centimetres", onA3, {.size = 10 * a3, .origin = {10, 10}}, 1, true},
        {"the model, which had more layouts", ofThree, {.size = a3, .origin = {10, 10}}, 1, false}};
    for (const auto& [now, markup, page, times, told] : cases) {
        SCOPED_TRACE(now);
        const Markup shown = placed(markup, page);
        EXPECT_NEAR(shown.from.x(), markup.from.x() * times, 2);
        EXPECT_NEAR(shown.to.y(), markup.to.y() * times, 2);
        EXPECT_NEAR(shown.width, markup.width * times, 0.01);
        EXPECT_EQ(misplaced({markup}, 0, page, 2).isEmpty(), !told);
    }
    Markup onLayout = ofThree;
    onLayout.page = 1;
    EXPECT_NE(misplaced({onLayout}, 1, {.size = a3, .origin = {10, 10}}, 2), "");
}

TEST(Markup, IsMeasuredAsOnPaper) {
    EXPECT_DOUBLE_EQ(pointOf({.size = {842, 595}, .perInch = 72}), 1);
    EXPECT_DOUBLE_EQ(pointOf({.size = {3508, 2480}, .perInch = 300}), 300 / 72.0);
    // A house in millimetres, and a picture that doesn't say how large it is.
    EXPECT_DOUBLE_EQ(pointOf({.size = {23840, 12000}, .perInch = 25.4}), 10);
    EXPECT_DOUBLE_EQ(pointOf({.size = {1000, 2384}, .perInch = 0}), 1);
}
