#include "platform/drawing/raster/raster_fixture.h"
#include "platform/drawing/shown.h"

using namespace drawing;

namespace {

QImage shades(const QImage& picture, bool bitonal) {
    QImage result = picture;
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x) {
            const int grey = qGray(picture.pixel(x, y)), shade = !bitonal ? grey : grey < 128 ? 0 : 255;
            result.setPixel(x, y, qRgb(shade, shade, shade));
        }
    return result;
}

TEST_F(RasterTest, EveryKindOfTiffShowsItsPixels) {
    const QImage picture = coloured();
    const TiffPage kinds[] = {
        {.photometric = PHOTOMETRIC_MINISWHITE, .bits = 1, .compression = COMPRESSION_CCITTFAX4},
        {.photometric = PHOTOMETRIC_MINISWHITE,
         .bits = 1,
         .compression = COMPRESSION_CCITTFAX4,
         .stripRows = 67},
        {.photometric = PHOTOMETRIC_MINISBLACK, .bits = 1, .compression = COMPRESSION_LZW, .tile = 32},
        {.photometric = PHOTOMETRIC_MINISBLACK},
        {.photometric = PHOTOMETRIC_MINISWHITE, .bits = 16, .tile = 16},
        {.photometric = PHOTOMETRIC_PALETTE, .compression = COMPRESSION_PACKBITS},
        {.compression = COMPRESSION_LZW, .stripRows = 67},
        {.bits = 16, .apart = true},
        {.compression = COMPRESSION_LZW, .apart = true, .stripRows = 67},
        {.tile = 48},
        {.apart = true, .tile = 32},
    };
    int number = 0;
    for (TiffPage page : kinds) {
        SCOPED_TRACE(number++);
        page.picture = picture;
        writeTiff(path("kind.tif"), {page});
        const auto document = open(path("kind.tif"));
        const bool colours = page.photometric == PHOTOMETRIC_RGB || page.photometric == PHOTOMETRIC_PALETTE;
        const QImage expected = colours ? picture : shades(picture, page.bits == 1);
        EXPECT_EQ(drawn(*document), expected);
        // Any part, also of what lies above the last one.
        const QRect part(37, 5, 60, 50);
        EXPECT_EQ(drawn(*document, 0, part, part.size()), expected.copy(part));
    }
}

TEST_F(RasterTest, ATiffThatIsRefusedSaysWhatItIs) {
    const struct {
        int bits, samples, format, photometric, compression;
        const char* message;
    } cases[] = {
        {12, 1, SAMPLEFORMAT_UINT, PHOTOMETRIC_MINISBLACK, COMPRESSION_NONE,
         "Pictures of this kind can't be shown: 12 bits a sample."},
        {32, 3, SAMPLEFORMAT_IEEEFP, PHOTOMETRIC_RGB, COMPRESSION_NONE,
         "Pictures of this kind can't be shown: 32 bits a sample, 3 samples a dot, decimal numbers."},
        {8, 1, SAMPLEFORMAT_UINT, 32803, COMPRESSION_NONE,
         "Pictures of this kind can't be shown: 8 bits a sample, the raw data of a camera."},
        {8, 1, SAMPLEFORMAT_UINT, PHOTOMETRIC_MINISBLACK, 34712,
         "The picture is compressed in a way that can't be read (JPEG 2000)."},
        {1, 1, SAMPLEFORMAT_UINT, PHOTOMETRIC_MINISBLACK, COMPRESSION_JBIG,
         "The picture is compressed in a way that can't be read (JBIG)."},
    };
    for (const auto& one : cases) {
        const QString name = path("refused.tif");
        TIFF* file = TIFFOpen(QFile::encodeName(name).constData(), "w");
        TIFFSetField(file, TIFFTAG_IMAGEWIDTH, 2);
        TIFFSetField(file, TIFFTAG_IMAGELENGTH, 1);
        TIFFSetField(file, TIFFTAG_BITSPERSAMPLE, one.bits);
        TIFFSetField(file, TIFFTAG_SAMPLESPERPIXEL, one.samples);
        TIFFSetField(file, TIFFTAG_SAMPLEFORMAT, one.format);
        TIFFSetField(file, TIFFTAG_PHOTOMETRIC, one.photometric);
        TIFFSetField(file, TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
        std::array<uchar, 64> row{};
        TIFFWriteRawStrip(file, 0, row.data(), row.size());
        TIFFClose(file);
        // The library writes no compression that it can't read.
        const auto entry = [](int value) {
            return QByteArray("\3\1\3\0\1\0\0\0", 8) + char(value & 0xff) + char(value >> 8);
        };
        const QByteArray content = contentOf(name).replace(entry(COMPRESSION_NONE), entry(one.compression));
        (void)written("refused.tif", content);
        EXPECT_EQ(said([&] { (void)open(name)->page(0); }), one.message);
    }
}

TEST_F(RasterTest, PagesLieAsTheyWereScanned) {
    // Where the black corner is shown for each orientation.
    const bool right[] = {false, true, true, false, false, true, true, false};
    const bool below[] = {false, false, true, true, false, false, true, true};
    QList<TiffPage> pages;
    for (uint16_t n = 1; n <= 8; ++n) pages.append({.picture = coloured(), .orientation = n});
    writeTiff(path("turned.tif"), pages);
    const auto document = open(path("turned.tif"));
    ASSERT_EQ(document->pages(), 8);
    for (int n = 0; n < 8; ++n) {
        SCOPED_TRACE(n + 1);
        const QSize size = n < 4 ? QSize(101, 67) : QSize(67, 101);
        EXPECT_EQ(document->page(n).size, QSizeF(size));
        const QPoint corner(right[n] ? size.width() - 10 : 0, below[n] ? size.height() - 10 : 0);
        const QImage dots = drawn(*document, n, QRect(corner, QSize(10, 10)), {10, 10});
        QImage black(10, 10, QImage::Format_RGB32);
        black.fill(Qt::black);
        EXPECT_EQ(dots, black);
    }
}

TEST_F(RasterTest, PagesAreAsLargeAsOnPaper) {
    const QImage picture = coloured();
    writeTiff(path("sizes.tif"),
              {{.picture = picture, .resolution = {300, 300}},
               {.picture = picture, .kind = FILETYPE_REDUCEDIMAGE},
               {.picture = picture, .resolution = {100, 100}, .resolutionUnit = RESUNIT_CENTIMETER},
               {.picture = picture, .resolution = {200, 100}},
               {.picture = picture, .resolution = {1, 1}, .resolutionUnit = RESUNIT_NONE}});
    const auto document = open(path("sizes.tif"));
    ASSERT_EQ(document->pages(), 4) << "a preview is no page";
    const double perInch[] = {300, 254, 200, 0};
    for (int n = 0; n < 4; ++n) EXPECT_NEAR(document->page(n).perInch, perInch[n], 0.01) << n;
    EXPECT_EQ(document->page(2).size, QSizeF(101, 134)) << "rows of a fax are twice as far apart";
    EXPECT_EQ(document->page(2).pixels, QSize(101, 67));
}

TEST_F(RasterTest, ThinLinesStayVisible) {
    QImage plan(800, 800, QImage::Format_RGB32);
    plan.fill(Qt::white);
    QPainter painter(&plan);
    painter.fillRect(0, 400, 800, 2, Qt::black);
    painter.fillRect(400, 0, 2, 300, Qt::black);
    painter.end();
    for (const uint16_t bits : {uint16_t(1), uint16_t(8)}) {
        SCOPED_TRACE(bits);
        writeTiff(path("plan.tif"), {{.picture = plan, .photometric = PHOTOMETRIC_MINISBLACK, .bits = bits}});
        const auto document = open(path("plan.tif"));
        const QRectF all(0, 0, 800, 800);
        const QImage smooth = drawn(*document, 0, all, {100, 100});
        EXPECT_NEAR(qGray(smooth.pixel(10, 50)), 191, 1) << "a quarter of the dot is ink";
        EXPECT_NEAR(qGray(smooth.pixel(50, 10)), 191, 1);
        EXPECT_EQ(qGray(smooth.pixel(10, 49)), 255);
        const QImage dark = drawn(*document, 0, all, {100, 100}, {.rasterScale = 1});
        EXPECT_LE(qGray(dark.pixel(10, 50)), 1);
        EXPECT_LE(qGray(dark.pixel(50, 10)), 1);
        EXPECT_EQ(qGray(dark.pixel(10, 49)), 255);
        // Seen closely, pixels are squares, and around the page there is the background.
        const QImage close = drawn(*document, 0, {-2, 399, 4, 4}, {40, 40}, {.background = Qt::green});
        EXPECT_EQ(close.pixelColor(19, 20), QColor(Qt::green));
        EXPECT_EQ(close.pixelColor(20, 9), QColor(Qt::white));
        EXPECT_EQ(close.pixelColor(20, 10), QColor(Qt::black));
        EXPECT_EQ(close.pixelColor(39, 29), QColor(Qt::black));
        EXPECT_EQ(close.pixelColor(39, 30), QColor(Qt::white));
    }
}

TEST_F(RasterTest, MonochromeMakesColouredInkDark) {
    writeTiff(path("colours.tif"), {{.picture = coloured()}});
    const auto document = open(path("colours.tif"));
    const QImage dots = drawn(*document, 0, {0, 0, 101, 67}, {101, 67}, {.monochrome = true});
    EXPECT_EQ(dots.pixelColor(50, 20), QColor(Qt::black)) << "red";
    EXPECT_EQ(dots.pixelColor(95, 30), QColor(Qt::black)) << "blue";
    EXPECT_EQ(dots.pixelColor(35, 5), QColor(Qt::white));
}

/// Sheets too large to be held as they are: made smaller as a whole, sharp in parts.
TEST_F(RasterTest, HugeSheetsStaySharpInParts) {
    constexpr uint32_t side = 26'000;
    const std::unique_ptr<TIFF, void (*)(TIFF*)> file(
        TIFFOpen(QFile::encodeName(path("huge.tif")).constData(), "w"), TIFFClose);
    TIFFSetField(file.get(), TIFFTAG_IMAGEWIDTH, side);
    TIFFSetField(file.get(), TIFFTAG_IMAGELENGTH, side);
    TIFFSetField(file.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(file.get(), TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    TIFFSetField(file.get(), TIFFTAG_ROWSPERSTRIP, 1000);
    std::vector<uchar> blank(side / 8), marked(side / 8);
    marked[1001] = 0x0f;  // columns 8012 to 8015
    std::fill(marked.begin() + 2000, marked.end(), uchar(0xff));
    for (uint32_t y = 0; y < side; ++y)
        TIFFWriteScanline(file.get(), (y < 20'000 ? blank : marked).data(), y, 0);
    TIFFFlush(file.get());

    const auto document = open(path("huge.tif"));
    const QImage whole = drawn(*document, 0, {0, 0, side, side}, {260, 260});
    EXPECT_EQ(qGray(whole.pixel(200, 100)), 255);
    EXPECT_EQ(qGray(whole.pixel(200, 240)), 0);
    EXPECT_NEAR(qGray(whole.pixel(80, 240)), 245, 2);
    const QImage part = drawn(*document, 0, {8010, 19'998, 8, 4}, {8, 4});
    for (int x = 0; x < 8; ++x) {
        EXPECT_EQ(qGray(part.pixel(x, 1)), 255) << x;
        EXPECT_EQ(qGray(part.pixel(x, 2)), x >= 2 && x < 6 ? 0 : 255) << x;
    }
}

}  // namespace
