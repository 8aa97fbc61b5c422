#pragma once

#include <vector>

#include "platform/drawing/raster/tiff_file.h"

namespace drawing {

/// The pixels of a page of a TIFF file, a row at a time. Whether they lie in strips or tiles, in one plane or
/// one for each colour: no more is in memory than a row, or a row of tiles.
class TiffRows {
public:
    TiffRows(const QString& file, quint64 page);

    [[nodiscard]] QSize size() const { return m_size; }
    /// One that averages() takes.
    [[nodiscard]] QImage::Format format() const;
    [[nodiscard]] int orientation() const { return m_orientation; }
    [[nodiscard]] QSizeF perInch() const;  ///< empty where the file doesn't say

    [[nodiscard]] bool cutOff() const { return m_planes.front()->cutOff(); }
    /// Whether some of what was read so far could not be had.
    [[nodiscard]] bool damaged() const;

    /// See TiffFile.
    void letGo();

    /// Reads a part into a picture of its size. Rows that are damaged stay white. Returns how many were read.
    int read(const QRect& part, QImage& to, const Stop& stop);

private:
    /// What the pixels are made of.
    enum class Kind {
        Ink,        ///< bits
        Grey,       ///< bytes or words
        Palette,    ///< bytes
        Colour,     ///< bytes or words of red, green and blue
        Translated  ///< whatever else the library can make red, green and blue of
    };

    /// A sample of a row that was found, and how far it is to that of the next pixel.
    struct Samples {
        const uchar* at;
        size_t step;
    };

    void examine();
    void checkSizes() const;
    void checkTranslation() const;
    [[nodiscard]] Kind kindOf(int photometric, bool apart) const;
    void readPalette();

    bool find(int row, const QRect& part, const Stop& stop);
    bool findLine(int row, const Stop& stop);
    bool findTiles(int row, const QRect& part, const Stop& stop);
    bool findTranslated(int row, const QRect& part, const Stop& stop);

    [[nodiscard]] Samples samples(int number, int column) const;
    void convert(const QRect& part, uchar* to) const;
    void convertInk(const QRect& part, uchar* to) const;
    void convertColours(const QRect& part, QRgb* to) const;

    std::vector<std::unique_ptr<TiffFile>> m_planes;  ///< each is read from the top down on its own
    QSize m_size, m_unit;                             ///< of the page, and of its strips or tiles
    Kind m_kind = Kind::Translated;
    int m_bits = 1, m_samples = 1;  ///< of a pixel, in each plane
    int m_orientation = 1;
    bool m_tiled = false, m_inverted = false, m_alpha = false, m_multiplied = false;
    std::vector<QRgb> m_palette;

    std::vector<std::vector<uchar>> m_buffers;  ///< a plane each: the row that was read, or a row of tiles
    int m_first = -1, m_rows = 0;               ///< the rows that lie there
    int m_left = 0, m_right = 0;                ///< and the columns, to the one behind the last
    size_t m_stride = 0;                        ///< from a row in a buffer to the next
    size_t m_found = 0;                         ///< where the row lies that was found
    int m_damaged = -1;                         ///< the row from which on a strip can't be read
};

}  // namespace drawing
