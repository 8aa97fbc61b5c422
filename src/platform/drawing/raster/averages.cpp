#include "platform/drawing/raster/averages.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <vector>

using namespace drawing;

namespace {

/// The pixels that a dot covers in one direction: the first and the last in part, the others wholly.
struct Span {
    int first, last;
    float head, tail;
    float length;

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
            all.push_back(
                {first, last, float(first + 1 - at[n]), float(at[n + 1] - last), float(at[n + 1] - at[n])});
    }
    return all;
}

constexpr std::array<uchar, 256> ones = [] {
    std::array<uchar, 256> all{};
    for (size_t n = 1; n < all.size(); ++n) all[n] = uchar(all[n / 2] + n % 2);
    return all;
}();

/// Counts the ink below each dot of a row, in parts of a pixel. What lies left of each edge is counted once
/// and serves the dots on both its sides.
class InkCounter {
public:
    using Ink = quint32;  ///< may run over in a very long row: the differences stay right

    InkCounter(const std::vector<double>& edges, int pixels) : m_bytes(size_t(pixels + 7) / 8) {
        m_before.resize(m_bytes + 1);
        m_row.resize(m_bytes + 1);
        for (const double at : edges) {
            const int pixel = int(at);
            m_edges.push_back({size_t(pixel) / 8, uchar(0xff00 >> (pixel % 8)), uchar(7 - pixel % 8),
                               Ink((at - pixel) * whole)});
            m_lengths.push_back(Ink(pixel) * whole + m_edges.back().part);
        }
        for (size_t n = 1; n < m_lengths.size(); ++n) m_lengths[n - 1] = m_lengths[n] - m_lengths[n - 1];
        m_lengths.pop_back();
        if (pixels % 8) m_lastBits = uchar(0xff00 >> (pixels % 8));
    }

    /// What a dot counts that is all ink.
    [[nodiscard]] const std::vector<Ink>& most() const { return m_lengths; }

    /// False where the row has no ink at all.
    bool count(const uchar* row, std::vector<Ink>& ink) {
        std::memcpy(m_row.data(), row, m_bytes);
        m_row[m_bytes - 1] &= m_lastBits;
        if (std::all_of(m_row.begin(), m_row.end(), [](uchar byte) { return byte == 0; })) return false;
        Ink sum = 0;
        for (size_t n = 0; n < m_bytes; ++n) {
            m_before[n] = sum;
            sum += ones[m_row[n]];
        }
        m_before[m_bytes] = sum;
        Ink left = inkBefore(m_edges.front());
        for (size_t n = 1; n < m_edges.size(); ++n) {
            const Ink right = inkBefore(m_edges[n]);
            ink[n - 1] = right - left;
            left = right;
        }
        return true;
    }

private:
    static constexpr int whole = 4096;  // a pixel

    struct Edge {
        size_t byte;
        uchar before;  ///< the bits of the byte that lie left of the edge
        uchar bit;     ///< the one that the edge cuts
        Ink part;      ///< how much of it lies left
    };

    [[nodiscard]] Ink inkBefore(const Edge& edge) const {
        const uchar byte = m_row[edge.byte];
        return (m_before[edge.byte] + ones[byte & edge.before]) * whole +
               ((byte >> edge.bit) & 1u) * edge.part;
    }

    size_t m_bytes;
    uchar m_lastBits = 0xff;
    std::vector<Edge> m_edges;
    std::vector<Ink> m_lengths, m_before;
    std::vector<uchar> m_row;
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

    std::vector<InkCounter::Ink> ink(size_t(dots.width()));
    std::vector<float> sums(size_t(dots.width()));
    int counted = -1;
    bool any = false;
    for (int y = 0; y < dots.height(); ++y) {
        if (y % rowsBetweenQuestions == 0 && stop.asked()) return result;
        const Span& span = rows[size_t(y)];
        std::fill(sums.begin(), sums.end(), 0.0f);
        for (int from = span.first; from <= span.last; ++from) {
            if (from != counted) any = counter.count(picture.constScanLine(from), ink);
            counted = from;
            if (!any) continue;
            const float weight = span.weight(from) / span.length;
            for (size_t x = 0; x < ink.size(); ++x) sums[x] += weight * float(ink[x]);
        }
        uchar* to = result.scanLine(y);
        for (size_t x = 0; x < sums.size(); ++x)
            to[x] = uchar(255 - std::min(255, int(sums[x] * factors[x] + 0.5f)));
    }
    return result;
}

/// What the pixels below a row of dots have in common, for each byte of their columns.
struct Columns {
    static constexpr quint32 whole = 256;  // a row that lies below the dots all the way

    explicit Columns(size_t bytes, bool withExtremes)
        : sums(bytes), darkest(withExtremes ? bytes : 0), lightest(darkest.size()) {}

    void clear() {
        std::fill(sums.begin(), sums.end(), 0u);
        std::fill(darkest.begin(), darkest.end(), uchar(0xff));
        std::fill(lightest.begin(), lightest.end(), uchar(0));
        weight = 0;
    }

    void add(const uchar* row, quint32 part) {
        quint32* sum = sums.data();
        for (size_t n = 0, end = sums.size(); n < end; ++n) sum[n] += part * row[n];
        for (size_t n = 0, end = darkest.size(); n < end; ++n) {
            darkest[n] = std::min(darkest[n], row[n]);
            lightest[n] = std::max(lightest[n], row[n]);
        }
        weight += part;
    }

    std::vector<quint32> sums;
    std::vector<uchar> darkest, lightest;
    quint32 weight = 0;
};

/// One byte of the pixels below a dot.
template <int bytes>
float shade(const Columns& columns, const Span& span, int byte, float darker) {
    const auto at = [&](int pixel) { return size_t(pixel) * bytes + size_t(byte); };
    float sum = span.head * float(columns.sums[at(span.first)]);
    for (int x = span.first + 1; x < span.last; ++x) sum += float(columns.sums[at(x)]);
    if (span.last > span.first) sum += span.tail * float(columns.sums[at(span.last)]);
    const float average = sum / (span.length * float(columns.weight));
    constexpr int alpha = 3;
    if (darker == 1 || byte == alpha) return average;
    uchar darkest = 0xff, lightest = 0;
    for (int x = span.first; x <= span.last; ++x) {
        darkest = std::min(darkest, columns.darkest[at(x)]);
        lightest = std::max(lightest, columns.lightest[at(x)]);
    }
    return std::max(float(darkest), float(lightest) - (float(lightest) - average) * darker);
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
                        std::max(1u, quint32(span.weight(from) * Columns::whole)));
        uchar* to = result.scanLine(y);
        for (const Span& dot : across)
            for (int byte = 0; byte < bytes; ++byte)
                *to++ = uchar(shade<bytes>(columns, dot, byte, darker) + 0.5f);
    }
    return result;
}

}  // namespace

QImage drawing::averages(const QImage& picture, const QRectF& part, QSize dots, const Look& look,
                         const Stop& stop) {
    if (picture.isNull() || part.isEmpty() || dots.isEmpty()) return {};
    switch (picture.format()) {
        case QImage::Format_Mono:
            return ofInk(picture, part, dots, look, stop);
        case QImage::Format_Grayscale8:
            return ofShades<1>(picture, part, dots, look, stop);
        default:
            return ofShades<4>(picture, part, dots, look, stop);
    }
}
