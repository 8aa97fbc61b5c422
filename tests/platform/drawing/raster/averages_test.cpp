#include "platform/drawing/raster/averages.h"

#include <gtest/gtest.h>

#include <random>

using namespace drawing;

/// Pictures in colour have a way of their own to get smaller by a whole number; it must not show.
TEST(Averages, SquaresOfPixelsGiveTheSameDots) {
    std::mt19937 chance(3);
    QImage shades(103, 71, QImage::Format_Grayscale8);
    for (int y = 0; y < shades.height(); ++y)
        for (int x = 0; x < shades.width(); ++x) shades.scanLine(y)[x] = uchar(chance() % 256);
    const QImage colours = shades.convertToFormat(QImage::Format_RGB32);
    for (const int side : {2, 3, 16}) {
        SCOPED_TRACE(side);
        const QSize dots((103 + side - 1) / side, (71 + side - 1) / side);
        const QRectF part(QPointF(), QSizeF(dots) * side);
        const QImage one = averages(shades, part, dots, {}, Stop()),
                     other = averages(colours, part, dots, {}, Stop());
        for (int y = 0; y < dots.height(); ++y)
            for (int x = 0; x < dots.width(); ++x) {
                const QRgb dot = other.pixel(x, y);
                ASSERT_NEAR(qRed(dot), qGray(one.pixel(x, y)), 1) << x << ", " << y;
                ASSERT_TRUE(qRed(dot) == qGreen(dot) && qRed(dot) == qBlue(dot));
            }
    }
    QImage clear(64, 64, QImage::Format_ARGB32_Premultiplied);
    clear.fill(qRgba(10, 20, 30, 40));
    EXPECT_EQ(averages(clear, clear.rect(), {4, 4}, {}, Stop()).pixel(1, 1), clear.pixel(1, 1));
}
