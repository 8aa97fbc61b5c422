#include "platform/drawing/raster/tiff_writing.h"

#include <tiffio.h>

#include <QBuffer>
#include <memory>

#include "platform/values/failure.h"

namespace {

QBuffer& bufferOf(thandle_t handle) {
    return *static_cast<QBuffer*>(handle);
}

TIFF* writingTo(QBuffer& buffer) {
    const auto read = [](thandle_t file, void* bytes, tmsize_t count) {
        return tmsize_t(bufferOf(file).read(static_cast<char*>(bytes), count));
    };
    const auto write = [](thandle_t file, void* bytes, tmsize_t count) {
        return tmsize_t(bufferOf(file).write(static_cast<char*>(bytes), count));
    };
    const auto seek = [](thandle_t file, toff_t offset, int whence) {
        QBuffer& content = bufferOf(file);
        const qint64 from = whence == SEEK_CUR ? content.pos() : whence == SEEK_END ? content.size() : 0;
        return toff_t(content.seek(from + qint64(offset)) ? content.pos() : -1);
    };
    const auto size = [](thandle_t file) { return toff_t(bufferOf(file).size()); };
    return TIFFClientOpen(
        "picture", "w", &buffer, read, write, seek, [](thandle_t) { return 0; }, size, nullptr, nullptr);
}

}  // namespace

QByteArray drawing::asTiff(const QImage& picture) {
    const Failure failed("The TIFF file could not be made.");
    QBuffer buffer;
    buffer.open(QIODevice::ReadWrite);
    const std::unique_ptr<TIFF, void (*)(TIFF*)> tiff(writingTo(buffer), TIFFClose);
    if (!tiff) throw failed;
    constexpr double metresPerInch = 0.0254;
    TIFFSetField(tiff.get(), TIFFTAG_IMAGEWIDTH, picture.width());
    TIFFSetField(tiff.get(), TIFFTAG_IMAGELENGTH, picture.height());
    TIFFSetField(tiff.get(), TIFFTAG_BITSPERSAMPLE, 8);
    TIFFSetField(tiff.get(), TIFFTAG_SAMPLESPERPIXEL, 3);
    TIFFSetField(tiff.get(), TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_RGB);
    TIFFSetField(tiff.get(), TIFFTAG_PLANARCONFIG, PLANARCONFIG_CONTIG);
    TIFFSetField(tiff.get(), TIFFTAG_COMPRESSION, COMPRESSION_LZW);
    TIFFSetField(tiff.get(), TIFFTAG_ROWSPERSTRIP, 64);
    TIFFSetField(tiff.get(), TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    TIFFSetField(tiff.get(), TIFFTAG_XRESOLUTION, picture.dotsPerMeterX() * metresPerInch);
    TIFFSetField(tiff.get(), TIFFTAG_YRESOLUTION, picture.dotsPerMeterY() * metresPerInch);
    for (int y = 0; y < picture.height(); ++y) {
        QImage row = picture.copy(0, y, picture.width(), 1).convertToFormat(QImage::Format_RGB888);
        if (TIFFWriteScanline(tiff.get(), row.bits(), uint32_t(y), 0) != 1) throw failed;
    }
    if (TIFFFlush(tiff.get()) != 1) throw failed;
    return buffer.data();
}
