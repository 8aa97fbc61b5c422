#include <QImageWriter>
#include <random>

#include "platform/drawing/raster/raster_fixture.h"
#include "platform/drawing/shown.h"

using namespace drawing;

namespace {

/// What the reader says of a file, or nothing when it draws its pages.
QString saidOf(const QString& name, const Stop& stop = Stop()) {
    try {
        const Format* format = formatOf(name, {});
        if (!format) return "No reader takes it.";
        const auto document = format->open(name, stop);
        for (int page = 0; page < std::min(document->pages(), 3); ++page) {
            const QSizeF size = document->page(page).size;
            QImage picture(60, 40, QImage::Format_RGB32);
            document->draw(page, QRectF({}, size), {}, picture, stop);
            document->draw(page, QRectF(size.width() / 2, size.height() / 2, 60, 40), {}, picture, stop);
        }
        return {};
    } catch (const Failure& failure) {
        return failure.description();
    }
}

TEST_F(RasterTest, WhatIsLeftOfAFileIsShown) {
    QImage picture(400, 400, QImage::Format_RGB32);
    std::mt19937 chance(7);
    for (int y = 0; y < 400; ++y)
        for (int x = 0; x < 400; ++x) picture.setPixel(x, y, qRgb(int(chance() % 128), 0, 0));
    // The library writes the pages' descriptions last; here the pixels are what is missing.
    writeTiff(path("whole.tif"), {{.picture = picture, .compression = COMPRESSION_LZW, .stripRows = 400}});
    QByteArray tiff = contentOf(path("whole.tif"));
    const qsizetype half = tiff.size() / 2, end = tiff.size() - 1000;
    std::fill(tiff.begin() + half, tiff.begin() + end, char(0xff));
    ASSERT_TRUE(picture.save(path("whole.png")));
    ASSERT_TRUE(picture.save(path("whole.jpg"), "jpg", 95));
    const auto halfOf = [&](const QString& name) {
        const QByteArray content = contentOf(path(name));
        return content.first(content.size() / 2);
    };
    testing::internal::CaptureStderr();
    const QString files[] = {written("half.tif", tiff), written("half.png", halfOf("whole.png")),
                             written("half.jpg", halfOf("whole.jpg"))};
    for (const QString& name : files) {
        SCOPED_TRACE(name.toStdString());
        if (name.endsWith("tif")) {
            EXPECT_EQ(saidOf(name), QString());
            EXPECT_EQ(testing::internal::GetCapturedStderr(), "") << "the library talks to nobody";
        }
        const auto document = open(name);
        const QImage dots = drawn(*document);
        EXPECT_LT(qRed(dots.pixel(200, 50)), 160);
        EXPECT_LT(qGreen(dots.pixel(200, 50)), 40);
        EXPECT_GT(qGreen(dots.pixel(200, 390)), 100) << "nothing is there";
    }
}

TEST_F(RasterTest, APictureThatIsCutOffSaysSo) {
    ASSERT_TRUE(coloured().save(path("whole.png")));
    ASSERT_TRUE(coloured().save(path("whole.jpg")));
    // Four by four dots of grey in two strips, described before they come.
    (void)written("whole.tif", QByteArray::fromHex("49492a00080000000700"
                                                   "000103000100000004000000"
                                                   "010103000100000004000000"
                                                   "020103000100000008000000"
                                                   "060103000100000001000000"
                                                   "110103000200000062006a00"
                                                   "160103000100000002000000"
                                                   "170103000200000008000800"
                                                   "00000000") +
                                   QByteArray(16, 9));
    for (const QString kind : {".png", ".jpg", ".tif"}) {
        EXPECT_EQ(open(path("whole" + kind))->page(0).leftOut, "");
        EXPECT_EQ(open(written("cut" + kind, contentOf(path("whole" + kind)).chopped(7)))->page(0).leftOut,
                  "Not shown: the rest of the picture (the file is cut off).")
            << kind.toStdString();
    }
}

TEST_F(RasterTest, APictureThatIsDamagedSaysSoOnceItIsDrawn) {
    const TiffPage kinds[] = {
        {.photometric = PHOTOMETRIC_MINISWHITE, .bits = 1, .compression = COMPRESSION_CCITTFAX4},
        {.compression = COMPRESSION_LZW, .tile = 32},
        {.compression = COMPRESSION_ADOBE_DEFLATE, .apart = true}};
    QStringList files{"whole.png"};
    ASSERT_TRUE(coloured().save(path(files.front())));
    for (TiffPage page : kinds) {
        page.picture = coloured();
        files.append(QString("%1.tif").arg(files.size()));
        writeTiff(path(files.back()), {page});
    }
    for (const QString& name : files) {
        SCOPED_TRACE(name.toStdString());
        const auto whole = open(path(name));
        (void)drawn(*whole);
        EXPECT_EQ(whole->page(0).leftOut, "");

        QByteArray content = contentOf(path(name));
        const qsizetype at = name.endsWith("png") ? content.size() / 2 : 50;
        const auto damaged =
            open(written("damaged", content.replace(at, 8, "\x12\x34\x56\x78\x9a\xbc\xde\xf0")));
        (void)drawn(*damaged);
        EXPECT_EQ(damaged->page(0).leftOut, "Not shown: a part of the picture (the file is damaged).");
    }
}

TEST_F(RasterTest, HostileFilesGetAMessage) {
    const auto hex = [](const char* text) { return QByteArray::fromHex(text); };
    const struct {
        const char* name;
        QByteArray content;
        QString said;
    } files[] = {
        {"empty.tif", hex("49492a0000000000"), "The file is damaged: it has no pages."},
        {"nowhere.tif", hex("49492a00ffffff7f"), "The file is damaged: it has no pages."},
        // A width and a height of two thousand million, and no pixels.
        {"absurd.tif",
         hex("49492a00080000000400000104000100000000943577010104000100000000943577110104000100000008000000170"
             "10400010000000800000000000000"),
         "The picture is too large to be shown: 2000000000 x 2000000000 pixels."},
        {"absurd.bmp",
         hex("424d3a00000000000000360000002800000000943577009435770100180000000000000000000000000000000000000"
             "0000000000000"),
         "The picture is damaged: it has no size."},
        {"absurd.gif", hex("474946383961ffffffff800000ff00000000ff2c00000000ffffffff0002024401003b"),
         "The picture is too large to be shown: 65535 x 65535 pixels."},
        {"absurd.png",
         hex("89504e470d0a1a0a0000000d49484452000493e0000493e008020000008cd633c70000000949444154"),
         "The picture is too large to be shown: 300000 x 300000 pixels."},
    };
    for (const auto& file : files)
        EXPECT_EQ(saidOf(written(file.name, file.content)), file.said) << file.name;
    EXPECT_EQ(said([&] { Shown(hex("00000018667479706865696300000000"), ".JPG"); }),
              "The file is damaged, or no picture of a kind that is shown here.");
}

TEST_F(RasterTest, OnlyPhotographsThatAreReadInOneGoMayBeHuge) {
    QImage shades(16, 16, QImage::Format_Grayscale8);
    shades.fill(100);
    for (const bool oneGo : {true, false}) {
        QImageWriter writer(path("photo.jpg"), "jpg");
        writer.setProgressiveScanWrite(!oneGo);
        ASSERT_TRUE(writer.write(shades));
        QByteArray content = contentOf(path("photo.jpg"));
        const QByteArray size = QByteArray::fromHex("00100010");
        ASSERT_EQ(content.count(size), 1);
        content.replace(size, QByteArray::fromHex("b3b0b3b0"));
        EXPECT_EQ(said([&] { (void)open(written("huge.jpg", content)); }),
                  oneGo ? "" : "The picture is too large to be shown: 46000 x 46000 pixels.");
    }
}

TEST_F(RasterTest, PagesThatLeadBackEndTheList) {
    writeTiff(path("ring.tif"), {{.picture = coloured()}, {.picture = coloured()}});
    QByteArray content = contentOf(path("ring.tif"));
    // The last description leads to the first one in place of nowhere.
    const QByteArray first = content.mid(4, 4);
    const auto number = [&](qsizetype at, int size) {
        quint32 value = 0;
        for (int n = size - 1; n >= 0; --n) value = value << 8 | uchar(content[at + n]);
        return qsizetype(value);
    };
    const auto next = [&](qsizetype page) { return page + 2 + number(page, 2) * 12; };
    const qsizetype last = next(number(next(number(4, 4)), 4));
    ASSERT_EQ(number(last, 4), 0);
    content.replace(last, 4, first);
    const auto document = open(written("ring.tif", content));
    EXPECT_EQ(document->pages(), 2);
    EXPECT_EQ(drawn(*document, 1), coloured());
}

TEST_F(RasterTest, DamageHarmsNothing) {
    QList<QByteArray> files;
    const TiffPage kinds[] = {
        {.photometric = PHOTOMETRIC_MINISWHITE, .bits = 1, .compression = COMPRESSION_CCITTFAX4},
        {.photometric = PHOTOMETRIC_PALETTE, .compression = COMPRESSION_LZW, .tile = 32},
        {.compression = COMPRESSION_JPEG},
        {.bits = 16, .apart = true}};
    for (TiffPage page : kinds) {
        page.picture = coloured();
        writeTiff(path("seed.tif"), {page, page});
        files.append(contentOf(path("seed.tif")));
    }
    std::mt19937 chance(20);
    int shown = 0, refused = 0;
    for (int round = 0; round < 600; ++round) {
        QByteArray content = files[round % files.size()];
        if (round % 3 == 0) content.truncate(qsizetype(chance() % size_t(content.size())));
        for (int flips = int(chance() % 6); flips > 0 && !content.isEmpty(); --flips) {
            // What describes the pages lies at the end, the pixels before it.
            const size_t size = size_t(content.size()), end = std::min<size_t>(size, 400);
            const size_t at = chance() % 2 ? size - 1 - chance() % end : chance() % size;
            content[qsizetype(at)] = char(chance());
        }
        SCOPED_TRACE(round);
        (saidOf(written("damaged.tif", content)).isEmpty() ? shown : refused)++;
    }
    EXPECT_GT(shown, 50);
    EXPECT_GT(refused, 50);
}

TEST_F(RasterTest, NobodyWaitsForWhatWasStopped) {
    writeTiff(path("some.tif"), {{.picture = coloured()}});
    ASSERT_TRUE(coloured().save(path("some.png")));
    for (const char* name : {"some.tif", "some.png"}) {
        SCOPED_TRACE(name);
        const auto document = open(path(name));
        Stop stop;
        stop.ask();
        QImage picture(101, 67, QImage::Format_RGB32);
        document->draw(0, {0, 0, 101, 67}, {}, picture, stop);
        EXPECT_EQ(drawn(*document), coloured()) << "the next picture is whole";
    }
}

}  // namespace
