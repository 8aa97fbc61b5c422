#include "platform/drawing/raster/tiff_rows.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "platform/drawing/raster/raster_document.h"
#include "platform/drawing/raster/resolution.h"
#include "platform/drawing/raster/tiff_words.h"
#include "platform/values/failure.h"

using namespace drawing;

namespace {

constexpr double mostBytesAtOnce = 512 << 20;  // of a strip or a row of tiles
constexpr int rowsBetweenQuestions = 64;

/// The byte of a word that counts.
constexpr size_t highByte = Q_BYTE_ORDER == Q_LITTLE_ENDIAN ? 1 : 0;

}  // namespace

TiffRows::TiffRows(const QString& file, quint64 page) {
    m_planes.push_back(std::make_unique<TiffFile>(file, page));
    examine();
    checkSizes();
    const bool apart = m_kind == Kind::Colour &&
                       m_planes.front()->tag<uint16_t>(TIFFTAG_PLANARCONFIG, 1) == PLANARCONFIG_SEPARATE;
    if (apart) {
        while (int(m_planes.size()) < (m_alpha ? 4 : 3))
            m_planes.push_back(std::make_unique<TiffFile>(file, page));
        m_samples = 1;
    }
    m_buffers.resize(m_planes.size());
}

void TiffRows::examine() {
    const TiffFile& file = *m_planes.front();
    TIFF* tiff = file.get();
    const auto compression = file.tag<uint16_t>(TIFFTAG_COMPRESSION, COMPRESSION_NONE);
    // Their libraries believe what the packed data say of their size: a small file takes all memory, or ends
    // the program.
    const bool isUnsafe =
        compression == COMPRESSION_JBIG || compression == COMPRESSION_LERC || compression == COMPRESSION_LZMA;
    if (isUnsafe || !TIFFIsCODECConfigured(compression))
        throw Failure("The picture is compressed in a way that can't be read (" +
                      compressionInWords(compression) + ").");

    m_size = {int(std::min(file.tag<uint32_t>(TIFFTAG_IMAGEWIDTH, 0), uint32_t(INT_MAX))),
              int(std::min(file.tag<uint32_t>(TIFFTAG_IMAGELENGTH, 0), uint32_t(INT_MAX)))};
    m_bits = file.tag<uint16_t>(TIFFTAG_BITSPERSAMPLE, 1);
    m_samples = file.tag<uint16_t>(TIFFTAG_SAMPLESPERPIXEL, 1);
    m_orientation = file.tag<uint16_t>(TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);
    // Turning is for whoever shows the rows; the library would do some of it.
    TIFFSetField(tiff, TIFFTAG_ORIENTATION, ORIENTATION_TOPLEFT);

    m_tiled = TIFFIsTiled(tiff);
    const auto high = file.tag<uint32_t>(m_tiled ? TIFFTAG_TILELENGTH : TIFFTAG_ROWSPERSTRIP, UINT32_MAX);
    const auto wide = m_tiled ? file.tag<uint32_t>(TIFFTAG_TILEWIDTH, 0) : uint32_t(m_size.width());
    m_unit = {int(std::min(wide, uint32_t(INT_MAX))),
              int(std::min(high, uint32_t(m_tiled ? INT_MAX : m_size.height())))};

    int photometric = file.tag<uint16_t>(TIFFTAG_PHOTOMETRIC, PHOTOMETRIC_MINISWHITE);
    const bool apart = file.tag<uint16_t>(TIFFTAG_PLANARCONFIG, 1) == PLANARCONFIG_SEPARATE;
    if (compression == COMPRESSION_JPEG && photometric == PHOTOMETRIC_YCBCR && !apart) {
        TIFFSetField(tiff, TIFFTAG_JPEGCOLORMODE, JPEGCOLORMODE_RGB);
        photometric = PHOTOMETRIC_RGB;
    }
    m_inverted = photometric == PHOTOMETRIC_MINISWHITE;
    m_kind = kindOf(photometric, apart);
    if (m_kind == Kind::Palette) readPalette();
    if (m_kind == Kind::Translated) checkTranslation();
    uint16_t extra = 0;
    uint16_t* meanings = nullptr;
    if (m_kind == Kind::Colour && m_samples > 3 &&
        TIFFGetField(tiff, TIFFTAG_EXTRASAMPLES, &extra, &meanings) && extra > 0) {
        m_alpha = meanings[0] != EXTRASAMPLE_UNSPECIFIED;
        m_multiplied = meanings[0] == EXTRASAMPLE_ASSOCALPHA;
    }
}

void TiffRows::checkTranslation() const {
    char why[1024] = "";
    TIFFRGBAImage image{};
    if (!TIFFRGBAImageBegin(&image, m_planes.front()->get(), 0, why))
        throw Failure("Pictures of this kind can't be shown: " + inWords(*m_planes.front()) + '.');
    TIFFRGBAImageEnd(&image);
}

TiffRows::Kind TiffRows::kindOf(int photometric, bool apart) const {
    const bool shades = photometric == PHOTOMETRIC_MINISWHITE || photometric == PHOTOMETRIC_MINISBLACK;
    if (m_planes.front()->tag<uint16_t>(TIFFTAG_SAMPLEFORMAT, SAMPLEFORMAT_UINT) != SAMPLEFORMAT_UINT)
        return Kind::Translated;
    if (m_samples == 1 && m_bits == 1 && shades) return Kind::Ink;
    const bool bytes = m_bits == 8 || m_bits == 16;
    if (m_samples == 1 && bytes && shades) return Kind::Grey;
    if (m_samples == 1 && m_bits == 8 && photometric == PHOTOMETRIC_PALETTE) return Kind::Palette;
    // Tiles of single colours are rare enough to leave them to the library.
    if (m_samples >= 3 && bytes && photometric == PHOTOMETRIC_RGB && !(apart && m_tiled)) return Kind::Colour;
    return Kind::Translated;
}

void TiffRows::readPalette() {
    uint16_t *red = nullptr, *green = nullptr, *blue = nullptr;
    if (!TIFFGetField(m_planes.front()->get(), TIFFTAG_COLORMAP, &red, &green, &blue))
        throw Failure("The picture is damaged: it has no colours.");
    constexpr size_t colours = 256;
    // Some programs write bytes where words belong.
    const auto small = [](const uint16_t* values) {
        return std::all_of(values, values + colours, [](uint16_t value) { return value < 256; });
    };
    const int shift = small(red) && small(green) && small(blue) ? 0 : 8;
    for (size_t n = 0; n < colours; ++n)
        m_palette.push_back(qRgb(red[n] >> shift, green[n] >> shift, blue[n] >> shift));
}

void TiffRows::checkSizes() const {
    const double pixelBytes = m_kind == Kind::Translated ? 4 : m_bits * m_samples / 8.0;
    checkSize(m_size, pixelBytes, 2.0 * (1 << 30));
    // Lines are read one by one, the others in units of the file's choice.
    if (m_tiled || m_kind == Kind::Translated) checkSize(m_unit, pixelBytes, mostBytesAtOnce);
}

QImage::Format TiffRows::format() const {
    switch (m_kind) {
        case Kind::Ink:
            return QImage::Format_Mono;
        case Kind::Grey:
            return QImage::Format_Grayscale8;
        case Kind::Palette:
            return QImage::Format_RGB32;
        case Kind::Colour:
            return m_alpha ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32;
        case Kind::Translated:
            break;
    }
    return QImage::Format_ARGB32_Premultiplied;
}

QSizeF TiffRows::perInch() const {
    const TiffFile& file = *m_planes.front();
    const auto unit = file.tag<uint16_t>(TIFFTAG_RESOLUTIONUNIT, RESUNIT_INCH);
    const double factor = unit == RESUNIT_CENTIMETER ? 2.54 : 1;
    const QSizeF found(double(file.tag<float>(TIFFTAG_XRESOLUTION, 0)) * factor,
                       double(file.tag<float>(TIFFTAG_YRESOLUTION, 0)) * factor);
    return unit == RESUNIT_NONE ? QSizeF() : likelyResolution(found);
}

bool TiffRows::damaged() const {
    return std::any_of(m_planes.begin(), m_planes.end(), [](const auto& one) { return one->complained(); });
}

void TiffRows::letGo() {
    for (const auto& plane : m_planes) plane->letGo();
}

int TiffRows::read(const QRect& part, QImage& to, const Stop& stop) {
    for (const auto& plane : m_planes) plane->heed(&stop);
    int found = 0;
    for (int row = part.top(); row <= part.bottom() && !stop.asked(); ++row) {
        uchar* line = to.scanLine(row - part.top());
        if (find(row, part, stop)) {
            convert(part, line);
            ++found;
        } else {
            std::memset(line, m_kind == Kind::Ink ? 0 : 0xff, size_t(to.bytesPerLine()));
        }
    }
    for (const auto& plane : m_planes) plane->heed(nullptr);
    return found;
}

bool TiffRows::find(int row, const QRect& part, const Stop& stop) {
    const bool there =
        row >= m_first && row < m_first + m_rows && m_left <= part.left() && m_right > part.right();
    if (!there) {
        const bool damaged =
            row >= m_damaged && m_damaged >= 0 && row / m_unit.height() == m_damaged / m_unit.height();
        if (damaged) return false;
        const bool found = m_kind == Kind::Translated ? findTranslated(row, part, stop)
                           : m_tiled                  ? findTiles(row, part, stop)
                                                      : findLine(row, stop);
        if (!found) {
            m_rows = 0;
            if (!stop.asked()) m_damaged = row;
            return false;
        }
    }
    m_found = size_t(row - m_first) * m_stride;
    return true;
}

bool TiffRows::findLine(int row, const Stop& stop) {
    // Within a strip the library only goes down.
    const int strip = row / m_unit.height() * m_unit.height();
    const bool below = m_rows > 0 && m_first < row && m_first >= strip;
    for (int line = below ? m_first + 1 : strip; line <= row; ++line) {
        if (line % rowsBetweenQuestions == 0 && stop.asked()) return false;
        for (size_t plane = 0; plane < m_planes.size(); ++plane) {
            TIFF* tiff = m_planes[plane]->get();
            m_buffers[plane].resize(size_t(TIFFScanlineSize(tiff)));
            if (TIFFReadScanline(tiff, m_buffers[plane].data(), uint32_t(line), uint16_t(plane)) < 0)
                return false;
        }
    }
    m_first = row;
    m_rows = 1;
    m_left = 0;
    m_right = m_size.width();
    return true;
}

bool TiffRows::findTiles(int row, const QRect& part, const Stop& stop) {
    TIFF* tiff = m_planes.front()->get();
    const int wide = m_unit.width(), high = m_unit.height();
    m_left = part.left() / wide * wide;
    m_right = (part.right() / wide + 1) * wide;
    m_first = row / high * high;
    m_rows = high;
    const auto tileStride = size_t(TIFFTileRowSize(tiff));
    const auto tiles = size_t((m_right - m_left) / wide);
    m_stride = tileStride * tiles;
    if (double(m_stride) * high > mostBytesAtOnce)
        throw Failure("The picture is too large to be shown: its tiles are too high.");
    std::vector<uchar>& buffer = m_buffers.front();
    buffer.assign(m_stride * size_t(high), m_inverted ? 0 : 0xff);
    std::vector<uchar> tile(size_t(TIFFTileSize(tiff)));
    bool any = false;
    for (size_t n = 0; n < tiles && !stop.asked(); ++n) {
        const uint32_t number =
            TIFFComputeTile(tiff, uint32_t(m_left + int(n) * wide), uint32_t(m_first), 0, 0);
        if (TIFFReadEncodedTile(tiff, number, tile.data(), tmsize_t(tile.size())) < 0) continue;
        any = true;
        for (size_t line = 0; line < size_t(high); ++line)
            std::memcpy(&buffer[line * m_stride + n * tileStride], &tile[line * tileStride], tileStride);
    }
    return any;
}

bool TiffRows::findTranslated(int row, const QRect& part, const Stop& stop) {
    TIFF* tiff = m_planes.front()->get();
    const int wide = m_unit.width(), high = m_unit.height();
    m_left = part.left() / wide * wide;
    m_right = (part.right() / wide + 1) * wide;
    m_first = row / high * high;
    m_rows = m_tiled ? high : std::min(high, m_size.height() - m_first);
    m_stride = size_t(m_right - m_left) * sizeof(QRgb);
    if (double(m_stride) * m_rows > mostBytesAtOnce)
        throw Failure("The picture is too large to be shown: its tiles are too high.");
    std::vector<uchar>& buffer = m_buffers.front();
    buffer.assign(m_stride * size_t(m_rows), 0xff);
    std::vector<uint32_t> raster(size_t(wide) * size_t(high));
    bool any = false;
    for (int left = m_left; left < m_right && !stop.asked(); left += wide) {
        const int read = m_tiled
                             ? TIFFReadRGBATileExt(tiff, uint32_t(left), uint32_t(m_first), raster.data(), 0)
                             : TIFFReadRGBAStripExt(tiff, uint32_t(m_first), raster.data(), 0);
        if (!read) continue;
        any = true;
        for (int line = 0; line < m_rows; ++line) {
            // The library gives the lowest row first.
            const uint32_t* from = &raster[size_t(m_rows - 1 - line) * size_t(wide)];
            auto* to = reinterpret_cast<QRgb*>(&buffer[size_t(line) * m_stride]) + (left - m_left);
            std::transform(from, from + wide, to, [](uint32_t pixel) {
                return qRgba(TIFFGetR(pixel), TIFFGetG(pixel), TIFFGetB(pixel), TIFFGetA(pixel));
            });
        }
    }
    return any;
}

TiffRows::Samples TiffRows::samples(int number, int column) const {
    const size_t size = size_t(m_bits) / 8, step = size * size_t(m_samples);
    const bool apart = m_planes.size() > 1;
    const uchar* row = m_buffers[apart ? size_t(number) : 0].data() + m_found;
    return {row + size_t(column - m_left) * step + (apart ? 0 : size * size_t(number)) +
                (size == 2 ? highByte : 0),
            step};
}

void TiffRows::convert(const QRect& part, uchar* to) const {
    const int width = part.width();
    switch (m_kind) {
        case Kind::Ink:
            return convertInk(part, to);
        case Kind::Grey: {
            auto [at, step] = samples(0, part.left());
            const uchar flip = m_inverted ? 0xff : 0;
            for (int x = 0; x < width; ++x, at += step) to[x] = *at ^ flip;
            return;
        }
        case Kind::Palette: {
            const uchar* at = samples(0, part.left()).at;
            std::transform(at, at + width, reinterpret_cast<QRgb*>(to),
                           [this](uchar n) { return m_palette[n]; });
            return;
        }
        case Kind::Colour:
            return convertColours(part, reinterpret_cast<QRgb*>(to));
        case Kind::Translated:
            std::memcpy(to, m_buffers[0].data() + m_found + size_t(part.left() - m_left) * sizeof(QRgb),
                        size_t(width) * sizeof(QRgb));
    }
}

void TiffRows::convertInk(const QRect& part, uchar* to) const {
    const auto first = size_t(part.left() - m_left);
    const uchar* from = m_buffers[0].data() + m_found + first / 8;
    const size_t bytes = size_t(part.width() + 7) / 8, there = size_t(m_right - m_left + 7) / 8 - first / 8;
    const uchar flip = m_inverted ? 0 : 0xff;
    const size_t shift = first % 8;
    if (shift == 0 && flip == 0) {
        std::memcpy(to, from, bytes);
        return;
    }
    for (size_t n = 0; n < bytes; ++n) {
        const uint next = shift && n + 1 < there ? from[n + 1] : 0u;
        to[n] = uchar((uint(from[n]) << 8 | next) >> (8 - shift)) ^ flip;
    }
}

void TiffRows::convertColours(const QRect& part, QRgb* to) const {
    const int width = part.width();
    auto [red, step] = samples(0, part.left());
    const uchar *green = samples(1, part.left()).at, *blue = samples(2, part.left()).at;
    if (!m_alpha) {
        for (size_t x = 0, at = 0; x < size_t(width); ++x, at += step)
            to[x] = qRgb(red[at], green[at], blue[at]);
        return;
    }
    const uchar* alpha = samples(3, part.left()).at;
    for (size_t x = 0, at = 0; x < size_t(width); ++x, at += step) {
        const QRgb pixel = qRgba(red[at], green[at], blue[at], alpha[at]);
        to[x] = m_multiplied ? pixel : qPremultiply(pixel);
    }
}
