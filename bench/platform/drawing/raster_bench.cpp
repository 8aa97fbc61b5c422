#include <tiffio.h>

#include <QFile>
#include <QPainter>
#include <QTemporaryDir>
#include <array>
#include <memory>
#include <random>

#include "bench.h"
#include "platform/drawing/formats.h"

namespace {

constexpr int smaller = 8;  // the sheet then fits a window
const QSize a1(9933, 7016);

using Tiff = std::unique_ptr<TIFF, void (*)(TIFF*)>;

/// A sheet of 300 dots an inch as busy as a plan of services: lines, hatches, letters.
QImage plan() {
    QImage sheet(a1, QImage::Format_Mono);
    sheet.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
    sheet.fill(0);
    QPainter painter(&sheet);
    std::mt19937 chance(1);
    const auto within = [&](int most) { return int(chance() % unsigned(most)); };
    for (int n = 0; n < 4000; ++n) {
        painter.setPen(QPen(Qt::black, 2 + within(5)));
        const QPoint from(within(a1.width()), within(a1.height()));
        painter.drawLine(from, from + (n % 3 ? QPoint(within(900), 0) : QPoint(within(300), within(900))));
    }
    painter.setPen(QPen(Qt::black, 2));
    for (int n = 0; n < 60; ++n)
        painter.fillRect(within(a1.width()), within(a1.height()), 400, 300,
                         QBrush(Qt::black, Qt::BDiagPattern));
    QFont letters;
    letters.setPixelSize(40);
    painter.setFont(letters);
    for (int n = 0; n < 1500; ++n) painter.drawText(within(a1.width()), within(a1.height()), "Valve DN 150");
    return sheet;
}

/// One strip, as most scanners write it.
const QString& planFile() {
    static const QTemporaryDir folder;
    static const QString name = [] {
        const QString file = folder.filePath("plan.tif");
        const QImage sheet = plan();
        const Tiff tiff(TIFFOpen(QFile::encodeName(file).constData(), "w"), TIFFClose);
        TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, sheet.width());
        TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, sheet.height());
        TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
        TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
        TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, sheet.height());
        for (int y = 0; y < sheet.height(); ++y)
            TIFFWriteScanline(tiff.get(), const_cast<uchar*>(sheet.constScanLine(y)), uint32_t(y), 0);
        return file;
    }();
    return name;
}

QImage decoded() {
    const Tiff tiff(TIFFOpen(QFile::encodeName(planFile()).constData(), "r"), TIFFClose);
    QImage sheet(a1, QImage::Format_Mono);
    for (int y = 0; y < sheet.height(); ++y) TIFFReadScanline(tiff.get(), sheet.scanLine(y), uint32_t(y), 0);
    return sheet;
}

/// The least that makes a sheet smaller: a byte of eight pixels in eight rows is a dot.
QImage shrunk(const QImage& sheet) {
    static const std::array<int, 256> shades = [] {
        std::array<int, 256> all{};
        for (size_t byte = 1; byte < all.size(); ++byte) all[byte] = all[byte / 2] + int(byte % 2);
        return all;
    }();
    QImage dots(a1 / smaller, QImage::Format_Grayscale8);
    std::vector<int> ink(size_t(dots.width()));
    for (int y = 0; y < dots.height(); ++y) {
        std::fill(ink.begin(), ink.end(), 0);
        for (int row = 0; row < smaller; ++row) {
            const uchar* bytes = sheet.constScanLine(y * smaller + row);
            for (size_t x = 0; x < ink.size(); ++x) ink[x] += shades[bytes[x]];
        }
        uchar* to = dots.scanLine(y);
        for (size_t x = 0; x < ink.size(); ++x) to[x] = uchar(255 - ink[x] * 255 / (smaller * smaller));
    }
    return dots;
}

std::unique_ptr<drawing::Document> open() {
    return drawing::formatOf(planFile(), {})->open(planFile(), drawing::Stop());
}

void draw(drawing::Document& document, const QRectF& part, QSize dots) {
    QImage picture(dots, QImage::Format_RGB32);
    picture.fill(Qt::white);
    document.draw(0, part, {}, picture, drawing::Stop());
}

}  // namespace

BENCH("First picture of a scanned A1 plan, against decoding and shrinking it", 1.2) {
    planFile();
    return bench::ratio([] { draw(*open(), QRectF({}, a1), a1 / smaller); },
                        [] { QImage(shrunk(decoded())).convertTo(QImage::Format_RGB32); }, 15);
}

BENCH("A part of a scanned A1 plan once it is open, against decoding the plan", 0.5) {
    const auto document = open();
    draw(*document, QRectF({}, a1), a1 / smaller);
    return bench::ratio(
        [&] {
            draw(*document, {3000, 5000, 2400, 1600}, {1600, 1066});
        },
        [] { decoded(); }, 15);
}
