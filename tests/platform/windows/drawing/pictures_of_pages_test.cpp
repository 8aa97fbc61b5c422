#include "platform/windows/drawing/pictures_of_pages.h"

#include <gtest/gtest.h>

#include <QPainter>

using drawing::Picture;

namespace {

/// A part of a page 400 wide and 400 high, in one colour.
Picture part(int page, double scale, const QRect& place, const QColor& colour = Qt::white) {
    Picture made{.page = page, .scale = scale, .place = place, .whole = place.width() == 400 * scale};
    made.image = QImage(place.size(), QImage::Format_RGB32);
    made.image.fill(colour);
    return made;
}

}  // namespace

TEST(PicturesOfPages, KeepsWhatWasShownLastAndThePageAsAWhole) {
    drawing::PicturesOfPages pictures;
    constexpr qint64 each = 400 * 400 * 4;
    for (int page = 0; page < 100; ++page) {
        pictures.add(part(page, 1, {0, 0, 400, 400}));
        pictures.trim(10 * each, page);
    }
    EXPECT_FALSE(pictures.has(89));
    EXPECT_TRUE(pictures.has(90));
    // Looked at closely, a page is drawn many times over; where people go next there is still something to
    // see.
    for (int step = 0; step < 50; ++step) {
        pictures.add(part(99, 10, {step * 400, 0, 400, 400}));
        pictures.trim(10 * each, 99);
    }
    EXPECT_TRUE(pictures.hasWhole(99, {}));
    EXPECT_FALSE(pictures.has(98));
    EXPECT_EQ(pictures.missing(part(99, 10, {0, 0, 20000, 400})).boundingRect().width(), 40 * 400);
}

TEST(PicturesOfPages, PaintsTheSharpestThatThereIsOfEachPlace) {
    drawing::PicturesOfPages pictures;
    pictures.add(part(0, 1, {0, 0, 400, 400}, Qt::red));
    pictures.add(part(0, 4, {0, 0, 800, 1600}, Qt::green));
    pictures.add(part(0, 2, {0, 0, 200, 200}, Qt::blue));
    QImage canvas(800, 800, QImage::Format_RGB32);
    QPainter painter(&canvas);
    pictures.paint(painter, part(0, 2, {0, 0, 800, 800}), 2);
    painter.end();
    EXPECT_EQ(canvas.pixelColor(100, 100), QColor(Qt::blue));
    EXPECT_EQ(canvas.pixelColor(300, 300), QColor(Qt::green));
    EXPECT_EQ(canvas.pixelColor(700, 700), QColor(Qt::red));
}
