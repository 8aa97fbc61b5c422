#pragma once

#include <tiffio.h>

#include <QFile>
#include <QImage>
#include <QList>
#include <memory>
#include <vector>

/// How a page of a test's TIFF file is stored.
struct TiffPage {
    QImage picture;
    uint16_t photometric = PHOTOMETRIC_RGB, bits = 8, compression = COMPRESSION_NONE;
    bool apart = false;  ///< a plane for each colour
    uint32_t tile = 0;   ///< sides of a tile; 0: strips
    uint32_t stripRows = 16;
    uint16_t orientation = 1;
    QSizeF resolution{};
    uint16_t resolutionUnit = RESUNIT_INCH;
    uint32_t kind = 0;  ///< preview or mask
};

/// The samples of a row as they are stored: bits of ink, shades, numbers of a palette or colours.
inline std::vector<uchar> tiffRow(const TiffPage& page, int y, int plane, uint32_t from, uint32_t width) {
    std::vector<uchar> row(page.bits == 1 ? (width + 7) / 8 : 0);
    const auto sample = [&](int value) {
        if (page.bits == 16) row.push_back(uchar(value));  // both bytes, so that their order doesn't matter
        row.push_back(uchar(value));
    };
    for (uint32_t x = 0; x < width; ++x) {
        const int column = std::min(int(from + x), page.picture.width() - 1);
        const QRgb pixel = page.picture.pixel(column, std::min(y, page.picture.height() - 1));
        const int colours[] = {qRed(pixel), qGreen(pixel), qBlue(pixel)};
        if (page.bits == 1) {
            const bool dark = qGray(pixel) < 128;
            if (dark == (page.photometric == PHOTOMETRIC_MINISWHITE)) row[x / 8] |= uchar(0x80 >> x % 8);
        } else if (page.photometric == PHOTOMETRIC_RGB) {
            for (int n = 0; n < 3; ++n)
                if (!page.apart || n == plane) sample(colours[n]);
        } else if (page.photometric == PHOTOMETRIC_PALETTE) {
            sample((colours[0] > 127 ? 4 : 0) + (colours[1] > 127 ? 2 : 0) + (colours[2] > 127 ? 1 : 0));
        } else {
            sample(page.photometric == PHOTOMETRIC_MINISWHITE ? 255 - qGray(pixel) : qGray(pixel));
        }
    }
    return row;
}

inline void writeTiff(const QString& name, const QList<TiffPage>& pages) {
    const std::unique_ptr<TIFF, void (*)(TIFF*)> file(TIFFOpen(QFile::encodeName(name).constData(), "w"),
                                                      TIFFClose);
    TIFF* tiff = file.get();
    for (const TiffPage& page : pages) {
        const auto width = uint32_t(page.picture.width()), height = uint32_t(page.picture.height());
        const bool colours = page.photometric == PHOTOMETRIC_RGB;
        TIFFSetField(tiff, TIFFTAG_IMAGEWIDTH, width);
        TIFFSetField(tiff, TIFFTAG_IMAGELENGTH, height);
        TIFFSetField(tiff, TIFFTAG_BITSPERSAMPLE, page.bits);
        TIFFSetField(tiff, TIFFTAG_SAMPLESPERPIXEL, colours ? 3 : 1);
        TIFFSetField(tiff, TIFFTAG_PHOTOMETRIC, page.photometric);
        TIFFSetField(tiff, TIFFTAG_COMPRESSION, page.compression);
        TIFFSetField(tiff, TIFFTAG_PLANARCONFIG, page.apart ? PLANARCONFIG_SEPARATE : PLANARCONFIG_CONTIG);
        TIFFSetField(tiff, TIFFTAG_ORIENTATION, page.orientation);
        if (page.kind) TIFFSetField(tiff, TIFFTAG_SUBFILETYPE, page.kind);
        if (!page.resolution.isEmpty()) {
            TIFFSetField(tiff, TIFFTAG_XRESOLUTION, page.resolution.width());
            TIFFSetField(tiff, TIFFTAG_YRESOLUTION, page.resolution.height());
            TIFFSetField(tiff, TIFFTAG_RESOLUTIONUNIT, page.resolutionUnit);
        }
        if (page.photometric == PHOTOMETRIC_PALETTE) {
            std::vector<uint16_t> red(256), green(256), blue(256);
            for (size_t n = 0; n < 8; ++n) {
                red[n] = n & 4 ? 0xffff : 0;
                green[n] = n & 2 ? 0xffff : 0;
                blue[n] = n & 1 ? 0xffff : 0;
            }
            TIFFSetField(tiff, TIFFTAG_COLORMAP, red.data(), green.data(), blue.data());
        }
        if (page.tile) {
            TIFFSetField(tiff, TIFFTAG_TILEWIDTH, page.tile);
            TIFFSetField(tiff, TIFFTAG_TILELENGTH, page.tile);
        } else {
            TIFFSetField(tiff, TIFFTAG_ROWSPERSTRIP, page.stripRows);
        }
        for (int plane = 0; plane < (page.apart ? 3 : 1); ++plane) {
            for (uint32_t y = 0; !page.tile && y < height; ++y)
                TIFFWriteScanline(tiff, tiffRow(page, int(y), plane, 0, width).data(), y, uint16_t(plane));
            for (uint32_t top = 0; page.tile && top < height; top += page.tile)
                for (uint32_t left = 0; left < width; left += page.tile) {
                    std::vector<uchar> tile;
                    for (uint32_t y = 0; y < page.tile; ++y) {
                        const std::vector<uchar> row = tiffRow(page, int(top + y), plane, left, page.tile);
                        tile.insert(tile.end(), row.begin(), row.end());
                    }
                    TIFFWriteTile(tiff, tile.data(), left, top, 0, uint16_t(plane));
                }
        }
        TIFFWriteDirectory(tiff);
    }
}
