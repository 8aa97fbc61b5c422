#include "platform/drawing/raster/averages.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <utility>
#include <vector>

using namespace drawing;

namespace {

/// The pixels that a dot covers in one direction: the first and the last in part, the others wholly.
struct Span {
    int first, last;
    float head, tail;
    float share;  ///< that a whole pixel has in the dot

    [[nodiscard]] float weight(int pixel) const { return pixel == first ? head : pixel == last ? tail : 1; }
};

std::vector<double> edges(double from, double length, int dots, int pixels) {
    std::vector<double> all(size_t(dots) + 1);
    for (int n = 0; n <= dots; ++n)
        all[size_t(n)] = std::clamp(from + length * n / dots, 0.0, double(pixels));
    return all;
}

std::vector<Span> spans(double from, double length, int dots, int pixels) {
    const std::vector<double> at = edges(from, length, dots, pixels);
    std::vector<Span> all;
    all.reserve(size_t(dots));
    for (size_t n = 0; n < size_t(dots); ++n) {
        // A dot that lies beyond the picture by a hair shows its outermost pixel.
        const int first = std::min(int(at[n]), pixels - 1);
        const int last = std::clamp(int(std::ceil(at[n + 1])) - 1, first, pixels - 1);
        if (first == last)
            all.push_back({first, last, 1, 0, 1});
        else
            all.push_back({first, last, float(first + 1 - at[n]), float(at[n + 1] - last),
                           float(1 / (at[n + 1] - at[n]))});
    }
    return all;
}

/// The eight pixels of a byte, each in a byte of its own, the left one lowest.
constexpr std::array<quint64, 256> apart = [] {
    std::array<quint64, 256> all{};
    for (size_t byte = 0; byte < all.size(); ++byte)
        for (size_t pixel = 0; pixel < 8; ++pixel) all[byte] |= quint64(byte >> (7 - pixel) & 1) << 8 * pixel;
    return all;
}();

/// Counts the ink below a row of dots, in parts of a pixel. Rows are added up column by column, which is
/// quick; then what lies left of each edge is counted once and serves the dots on both its sides.
class InkCounter {
public:
    using Ink = quint32;                 ///< may run over in a very long row: the differences stay right
    static constexpr int mostRows = 31;  ///< eight columns of so many fit a byte

    InkCounter(const std::vector<double>& edges, int pixels) : m_columns(size_t(pixels + 7) / 8 + 1) {
        for (const double at : edges) {
            const int pixel = int(at), bit = pixel % 8 * 8;
            m_edges.push_back({size_t(pixel) / 8, (quint64(1) << bit) - 1, bit, Ink((at - pixel) * whole)});
            m_lengths.push_back(Ink(pixel) * whole + m_edges.back().part);
        }
        for (size_t n = 1; n < m_lengths.size(); ++n) m_lengths[n - 1] = m_lengths[n] - m_lengths[n - 1];
        m_lengths.pop_back();
        if (pixels % 8) m_lastBits = uchar(0xff00 >> (pixels % 8));
    }

    /// What a dot counts that is all ink.
    [[nodiscard]] const std::vector<Ink>& most() const { return m_lengths; }

    void add(const uchar* row) {
        const size_t last = m_columns.size() - 2;
        size_t n = 0;
        for (quint64 eight = 0; n + sizeof(eight) <= last; n += sizeof(eight)) {
            std::memcpy(&eight, row + n, sizeof(eight));
            if (eight == 0) continue;  // most of a plan is paper
            for (size_t byte = n; byte < n + sizeof(eight); ++byte) m_columns[byte] += apart[row[byte]];
            m_any = true;
        }
        for (; n < last; ++n) add(n, row[n]);
        add(last, row[last] & m_lastBits);
    }

    /// The ink of the rows that were added, times a weight. The next ones begin anew.
    void take(float weight, std::vector<float>& ink) {
        if (!m_any) return;
        Ink before = 0, left = 0;
        size_t byte = 0;
        for (size_t n = 0; n < m_edges.size(); ++n) {
            const Edge& edge = m_edges[n];
            for (; byte < edge.byte; ++byte) before += sum(m_columns[byte]);
            const quint64 columns = m_columns[byte];
            const Ink right =
                (before + sum(columns & edge.before)) * whole + Ink(columns >> edge.bit & 0xff) * edge.part;
            if (n > 0) ink[n - 1] += weight * float(right - left);
            left = right;
        }
        std::fill(m_columns.begin(), m_columns.end(), quint64(0));
        m_any = false;
    }

private:
    static constexpr Ink whole = 4096;  // a pixel

    struct Edge {
        size_t byte;
        quint64 before;  ///< the pixels of the byte that lie left of the edge
        int bit;         ///< where the one lies that the edge cuts
        Ink part;        ///< how much of it lies left
    };

    void add(size_t byte, uchar pixels) {
        m_columns[byte] += apart[pixels];
        m_any = m_any || pixels;
    }

    static Ink sum(quint64 columns) { return Ink(columns * 0x0101010101010101u >> 56); }

    uchar m_lastBits = 0xff;
    bool m_any = false;
    std::vector<Edge> m_edges;
    std::vector<Ink> m_lengths;
    std::vector<quint64> m_columns;
};

/// How much darker a dot gets so that a line of two pixels is as dark as it was.
float boost(const Look& look, const QRectF& part, QSize dots) {
    if (look.rasterScale == 0) return 1;
    return float(std::max(1.0, std::min(part.width() / dots.width(), part.height() / dots.height()) / 2));
}

constexpr int rowsBetweenQuestions = 64;

QImage ofInk(const QImage& picture, const QRectF& part, QSize dots, const Look& look, const Stop& stop) {
    QImage result(dots, QImage::Format_Grayscale8);
    if (result.isNull()) return result;
    const std::vector<double> columns = edges(part.left(), part.width(), dots.width(), picture.width());
    const std::vector<Span> rows = spans(part.top(), part.height(), dots.height(), picture.height());
    InkCounter counter(columns, picture.width());
    std::vector<float> factors;
    for (const InkCounter::Ink most : counter.most())
        factors.push_back(boost(look, part, dots) * 255 / float(std::max(most, 1u)));

    std::vector<float> ink(size_t(dots.width()));
    for (int y = 0; y < dots.height(); ++y) {
        if (y % rowsBetweenQuestions == 0 && stop.asked()) return result;
        const Span& span = rows[size_t(y)];
        std::fill(ink.begin(), ink.end(), 0.0f);
        const auto addPart = [&](int row) {
            counter.add(picture.constScanLine(row));
            counter.take(span.weight(row) * span.share, ink);
        };
        addPart(span.first);
        for (int from = span.first + 1; from < span.last; from += InkCounter::mostRows) {
            const int end = std::min(from + InkCounter::mostRows, span.last);
            for (int row = from; row < end; ++row) counter.add(picture.constScanLine(row));
            counter.take(span.share, ink);
        }
        if (span.last > span.first) addPart(span.last);
        uchar* to = result.scanLine(y);
        for (size_t x = 0; x < ink.size(); ++x)
            to[x] = uchar(255 - std::min(255, int(ink[x] * factors[x] + 0.5f)));
    }
    return result;
}

/// What the pixels below a row of dots have in common, for each byte of their columns.
class Columns {
public:
    Columns(size_t bytes, bool withExtremes)
        : sums(bytes), darkest(withExtremes ? bytes : 0), lightest(darkest.size()) {}

    void clear() {
        std::fill(sums.begin(), sums.end(), 0.0f);
        std::fill(darkest.begin(), darkest.end(), uchar(0xff));
        std::fill(lightest.begin(), lightest.end(), uchar(0));
    }

    void add(const uchar* row, float weight) {
        size_t n = 0;
        for (; n + block <= sums.size(); n += block) addBlock(row + n, weight, sums.data() + n);
        for (; n < sums.size(); ++n) sums[n] += weight * float(row[n]);
        for (n = 0; n < darkest.size(); ++n) {
            darkest[n] = std::min(darkest[n], row[n]);
            lightest[n] = std::max(lightest[n], row[n]);
        }
    }

    std::vector<float> sums;
    std::vector<uchar> darkest, lightest;

private:
    static constexpr size_t block = 16;

    // Compilers turn a loop of known length over separate memory into a few instructions.
    static void addBlock(const uchar* __restrict row, float weight, float* __restrict sum) {
        for (size_t n = 0; n < block; ++n) sum[n] += weight * float(row[n]);
    }
};

/// Does something for each byte of a pixel, without a loop.
template <size_t bytes, typename Action>
void forBytes(const Action& action) {
    [&]<size_t... n>(std::index_sequence<n...>) {
        (action(n), ...);
    }
    (std::make_index_sequence<bytes>());
}

/// Writes a dot: the average of its pixels.
template <size_t bytes>
void writeDot(const Columns& columns, const Span& span, float darker, uchar* to) {
    const size_t first = size_t(span.first) * bytes, last = size_t(span.last) * bytes;
    const float* sums = columns.sums.data();
    std::array<float, bytes> average;
    forBytes<bytes>([&](size_t n) { average[n] = span.head * sums[first + n] + span.tail * sums[last + n]; });
    for (size_t at = first + bytes; at < last; at += bytes)
        forBytes<bytes>([&](size_t n) { average[n] += sums[at + n]; });
    forBytes<bytes>([&](size_t n) { average[n] *= span.share; });

    constexpr size_t colours = std::min<size_t>(bytes, 3);  // what follows is the alpha
    for (size_t n = 0; darker > 1 && n < colours; ++n) {
        uchar darkest = 0xff, lightest = 0;
        for (size_t at = first + n; at <= last + n; at += bytes) {
            darkest = std::min(darkest, columns.darkest[at]);
            lightest = std::max(lightest, columns.lightest[at]);
        }
        average[n] = std::max(float(darkest), float(lightest) - (float(lightest) - average[n]) * darker);
    }
    forBytes<bytes>([&](size_t n) { to[n] = uchar(int(average[n] + 0.5f)); });
}

template <int bytes>
QImage ofShades(const QImage& picture, const QRectF& part, QSize dots, const Look& look, const Stop& stop) {
    QImage result(dots, picture.format());
    if (result.isNull()) return result;
    std::vector<Span> across = spans(part.left(), part.width(), dots.width(), picture.width());
    const std::vector<Span> down = spans(part.top(), part.height(), dots.height(), picture.height());
    const int left = across.front().first, right = across.back().last + 1;
    for (Span& span : across) {
        span.first -= left;
        span.last -= left;
    }
    const float darker = boost(look, part, dots);
    Columns columns(size_t(right - left) * bytes, darker > 1);
    for (int y = 0; y < dots.height(); ++y) {
        if (y % rowsBetweenQuestions == 0 && stop.asked()) return result;
        const Span& span = down[size_t(y)];
        columns.clear();
        for (int from = span.first; from <= span.last; ++from)
            columns.add(picture.constScanLine(from) + qsizetype(left) * bytes,
                        span.weight(from) * span.share);
        uchar* to = result.scanLine(y);
        for (const Span& dot : across) {
            writeDot<bytes>(columns, dot, darker, to);
            to += bytes;
        }
    }
    return result;
}

/// The side of the squares of whole pixels that the dots are made of; 0 where they are anything else.
int squares(const QImage& picture, const QRectF& part, QSize dots, const Look& look) {
    constexpr int largest = 16;  // the sum of so many squared fits 16 bits
    const int side = int(part.width()) / dots.width();
    const bool whole = part == QRectF(QPointF(), QSizeF(dots) * side);
    const bool covered =
        (dots.width() - 1) * side < picture.width() && (dots.height() - 1) * side < picture.height();
    return picture.depth() == 32 && whole && covered && side > 1 && side <= largest && look.rasterScale == 0
               ? side
               : 0;
}

/// The quickest way to make a large picture in colour smaller: two channels are added up at once.
QImage ofSquares(const QImage& picture, QSize dots, int side, const Stop& stop) {
    constexpr quint32 everySecond = 0x00ff00ff;
    constexpr int fraction = 24;
    QImage result(dots, picture.format());
    if (result.isNull()) return result;
    struct Sums {
        quint32 even, odd;
    };
    std::vector<Sums> sums(size_t(dots.width()));
    for (int y = 0; y < dots.height() && !stop.asked(); ++y) {
        std::fill(sums.begin(), sums.end(), Sums{});
        const int end = std::min((y + 1) * side, picture.height()), rows = end - y * side;
        for (int row = y * side; row < end; ++row) {
            const auto* pixel = reinterpret_cast<const QRgb*>(picture.constScanLine(row));
            const QRgb* const last = pixel + picture.width();
            for (Sums& sum : sums)
                for (const QRgb* const next = std::min(pixel + side, last); pixel < next; ++pixel) {
                    sum.even += *pixel & everySecond;
                    sum.odd += *pixel >> 8 & everySecond;
                }
        }
        auto* to = reinterpret_cast<QRgb*>(result.scanLine(y));
        for (int x = 0; x < dots.width(); ++x) {
            const int columns = std::min(side, picture.width() - x * side);
            const quint32 share = (1u << fraction) / quint32(rows * columns);
            const auto average = [&](quint32 sum) {
                return (sum * share + (1u << (fraction - 1))) >> fraction;
            };
            const Sums& sum = sums[size_t(x)];
            to[x] = average(sum.even & 0xffff) | average(sum.odd & 0xffff) << 8 |
                    average(sum.even >> 16) << 16 | average(sum.odd >> 16) << 24;
        }
    }
    return result;
}

}  // namespace

QImage drawing::averages(const QImage& picture, const QRectF& part, QSize dots, const Look& look,
                         const Stop& stop) {
    if (picture.isNull() || part.isEmpty() || dots.isEmpty()) return {};
    if (const int side = squares(picture, part, dots, look)) return ofSquares(picture, dots, side, stop);
    switch (picture.format()) {
        case QImage::Format_Mono:
            return ofInk(picture, part, dots, look, stop);
        case QImage::Format_Grayscale8:
            return ofShades<1>(picture, part, dots, look, stop);
        default:
            return ofShades<4>(picture, part, dots, look, stop);
    }
}
