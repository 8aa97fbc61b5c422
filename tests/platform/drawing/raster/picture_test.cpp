#include <QBuffer>
#include <QImageWriter>
#include <QtEndian>

#include "platform/drawing/raster/raster_fixture.h"

using namespace drawing;

namespace {

TEST_F(RasterTest, PicturesShowTheirPixels) {
    const QImage picture = coloured();
    const auto at = [&](QImage::Format format) {
        QImage converted = picture.convertToFormat(format);
        converted.setDotsPerMeterX(7874);
        converted.setDotsPerMeterY(7874);
        return converted;
    };
    const struct {
        const char* name;
        QImage::Format format;
    } kinds[] = {{"colours.png", QImage::Format_RGB32},     {"palette.png", QImage::Format_Indexed8},
                 {"shades.png", QImage::Format_Grayscale8}, {"ink.png", QImage::Format_Mono},
                 {"clear.png", QImage::Format_ARGB32},      {"colours.bmp", QImage::Format_RGB32},
                 {"ink.bmp", QImage::Format_Mono}};
    for (const auto& kind : kinds) {
        SCOPED_TRACE(kind.name);
        const QImage stored = at(kind.format);
        ASSERT_TRUE(stored.save(path(kind.name)));
        const auto document = open(path(kind.name));
        EXPECT_NEAR(document->page(0).perInch, 200, 0.1);
        EXPECT_EQ(drawn(*document), stored.convertToFormat(QImage::Format_RGB32));
    }
}

TEST_F(RasterTest, PhotographsAreTurnedAsTheCameraWasHeld) {
    QImage photo(1600, 1200, QImage::Format_RGB32);
    photo.fill(Qt::white);
    QPainter(&photo).fillRect(0, 0, 400, 300, Qt::red);
    photo.setDotsPerMeterX(3937);
    photo.setDotsPerMeterY(3937);
    ASSERT_TRUE(photo.save(path("photo.jpg"), "jpg", 95));
    QByteArray content = contentOf(path("photo.jpg"));
    // The camera's note: the top of the picture is at its right.
    const QByteArray note = QByteArray::fromHex(
        "ffe1002245786966000"
        "04d4d002a00000008000101120003000000010006000000000000");
    content.insert(4 + qFromBigEndian<quint16>(content.constData() + 4), note);
    const auto document = open(written("photo.jpg", content));
    EXPECT_EQ(document->page(0).size, QSizeF(1200, 1600));
    EXPECT_NEAR(document->page(0).perInch, 100, 0.1);
    for (const int smaller : {10, 4, 1}) {
        SCOPED_TRACE(smaller);
        const QImage dots = drawn(*document, 0, {0, 0, 1200, 1600}, {1200 / smaller, 1600 / smaller});
        EXPECT_GT(qGreen(dots.pixel(100 / smaller, 100 / smaller)), 245);
        EXPECT_LT(qGreen(dots.pixel(1100 / smaller, 200 / smaller)), 10);
        EXPECT_GT(qGreen(dots.pixel(1100 / smaller, 600 / smaller)), 245);
    }
}

TEST_F(RasterTest, TheFirstPictureOfAMovingOneIsShown) {
    const auto moving = QByteArray::fromHex(
        "47494638396101000100800000ff00000000ff"
        "2c000000000100010000020244010021f9040000000000"
        "2c00000000010001000002024c01003b");
    const auto document = open(written("moving.gif", moving));
    EXPECT_EQ(document->pages(), 1);
    EXPECT_EQ(drawn(*document).pixelColor(0, 0), QColor(Qt::red));
}

TEST_F(RasterTest, ADrawingThatIsCalledAPictureShowsNoPictureOfThisComputer) {
    ASSERT_TRUE(coloured().save(path("private.png")));
    const QString name =
        written("plan.png", "<?xml version='1.0'?><!--" + QByteArray(2000, ' ') +
                                "--><svg xmlns='http://www.w3.org/2000/svg' "
                                "xmlns:xlink='http://www.w3.org/1999/xlink' width='100' height='100'>"
                                "<image width='100' height='100' xlink:href='" +
                                path("private.png").toUtf8() + "'/></svg>");
    EXPECT_THROW((void)formatOf(name, ".PNG")->open(name, Stop()), Failure);
}

/// They take gigabytes of memory, or hours.
TEST_F(RasterTest, APictureOfVeryManyTextsIsNotRead) {
    const struct {
        const char* format;
        QByteArray text;
        qsizetype at;
    } kinds[] = {{"PNG", QByteArray::fromHex("00000004") + "zTXt" + "text" + "sums", 33},
                 {"JPG", QByteArray::fromHex("fffe0002"), 2}};
    for (const auto& [format, text, at] : kinds) {
        QBuffer file;
        ASSERT_TRUE(coloured().save(&file, format));
        const auto withTexts = [&, &text = text, &at = at](qsizetype count) {
            return written("photo.png", QByteArray(file.data()).insert(at, text.repeated(count)));
        };
        EXPECT_EQ(open(withTexts(3))->pages(), 1) << format;
        EXPECT_THROW((void)open(withTexts(20'000)), Failure) << format;
    }
}

}  // namespace
