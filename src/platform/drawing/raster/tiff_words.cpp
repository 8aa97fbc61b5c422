#include "platform/drawing/raster/tiff_words.h"

#include <QHash>

#include "platform/drawing/raster/tiff_file.h"

namespace {

/// The colours of a kind; empty for the usual ones.
QString coloursInWords(int photometric) {
    constexpr int filtered = 32803, linear = 34892;
    switch (photometric) {
        case PHOTOMETRIC_MINISWHITE:
        case PHOTOMETRIC_MINISBLACK:
        case PHOTOMETRIC_PALETTE:
        case PHOTOMETRIC_RGB:
        case PHOTOMETRIC_YCBCR:
            return {};
        case PHOTOMETRIC_SEPARATED:
            return QStringLiteral("the inks of a printing press");
        case PHOTOMETRIC_CIELAB:
        case PHOTOMETRIC_ICCLAB:
        case PHOTOMETRIC_ITULAB:
            return QStringLiteral("Lab colours");
        case PHOTOMETRIC_LOGL:
        case PHOTOMETRIC_LOGLUV:
            return QStringLiteral("a high range of brightness");
        case PHOTOMETRIC_MASK:
            return QStringLiteral("a mask for another picture");
        case filtered:
        case linear:
            return QStringLiteral("the raw data of a camera");
        default:
            return QStringLiteral("colours of kind %1").arg(photometric);
    }
}

}  // namespace

QString drawing::inWords(const TiffFile& file) {
    const auto bits = file.tag<uint16_t>(TIFFTAG_BITSPERSAMPLE, 1),
               samples = file.tag<uint16_t>(TIFFTAG_SAMPLESPERPIXEL, 1),
               format = file.tag<uint16_t>(TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT);
    QStringList parts{QStringLiteral("%1 bits a sample").arg(bits)};
    if (samples != 1) parts.append(QStringLiteral("%1 samples a dot").arg(samples));
    if (format == SAMPLEFORMAT_IEEEFP) parts.append(QStringLiteral("decimal numbers"));
    if (format == SAMPLEFORMAT_COMPLEXINT || format == SAMPLEFORMAT_COMPLEXIEEEFP)
        parts.append(QStringLiteral("complex numbers"));
    parts.append(coloursInWords(file.tag<uint16_t>(TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE)));
    parts.removeAll(QString());
    return parts.join(", ");
}

QString drawing::compressionInWords(int compression) {
    static const QHash<int, QString> names{{6, "old JPEG"}, {34661, "JBIG"},   {34712, "JPEG 2000"},
                                           {34887, "LERC"}, {34925, "LZMA"},   {50000, "Zstandard"},
                                           {50001, "WebP"}, {50002, "JPEG XL"}};
    return names.value(compression, QStringLiteral("kind %1").arg(compression));
}
