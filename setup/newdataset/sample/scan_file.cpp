#include "newdataset/sample/scan_file.h"

#include <tiffio.h>

#include <QBuffer>
#include <cstring>
#include <memory>
#include <vector>

#include "platform/values/failure.h"

namespace {

QBuffer& bufferOf(thandle_t handle) {
    return *static_cast<QBuffer*>(handle);
}

tmsize_t read(thandle_t handle, void* to, tmsize_t size) {
    return tmsize_t(bufferOf(handle).read(static_cast<char*>(to), size));
}

tmsize_t write(thandle_t handle, void* from, tmsize_t size) {
    return tmsize_t(bufferOf(handle).write(static_cast<const char*>(from), size));
}

toff_t seek(thandle_t handle, toff_t to, int from) {
    QBuffer& buffer = bufferOf(handle);
    const qint64 start = from == SEEK_CUR ? buffer.pos() : from == SEEK_END ? buffer.size() : 0;
    return buffer.seek(start + qint64(to)) ? toff_t(buffer.pos()) : toff_t(-1);
}

toff_t size(thandle_t handle) {
    return toff_t(bufferOf(handle).size());
}

int close(thandle_t) {
    return 0;
}

bool add(TIFF* tiff, const QImage& sheet) {
    constexpr double metresPerInch = 0.0254;
    TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, sheet.width());
    TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, sheet.height());
    TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, sheet.height());
    TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, 1);
    TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, 1);
    TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    TIFFSetField(tiff, TIFFTAG_COMPRESSION, COMPRESSION_CCITTFAX4);
    TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff, TIFFTAG_XRESOLUTION, sheet.dotsPerMeterX() * metresPerInch);
    TIFFSetField(tiff, TIFFTAG_YRESOLUTION, sheet.dotsPerMeterY() * metresPerInch);
    std::vector<uchar> row(size_t(sheet.bytesPerLine()));
    for (int y = 0; y < sheet.height(); ++y) {
        std::memcpy(row.data(), sheet.constScanLine(y), row.size());
        if (TIFFWriteScanline(tiff, row.data(), uint32_t(y), 0) < 0) return false;
    }
    return TIFFWriteDirectory(tiff) != 0;
}

}  // namespace

QByteArray scanFile(const QList<QImage>& sheets) {
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    const std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(
        TIFFClientOpen("scan", "w", &buffer, read, write, seek, close, size, nullptr, nullptr), TIFFClose);
    for (const QImage& sheet : sheets)
        if (!tiff || !add(tiff.get(), sheet)) throw Failure("A scanned sheet can't be written.");
    return buffer.data();
}
