#include "platform/drawing/snap.h"

#include <QLineF>
#include <array>
#include <cmath>
#include <vector>

using namespace drawing;

namespace {

constexpr int side = 160;  ///< dots of the enlarged picture, which is four times the reach wide
constexpr int arm = 10;    ///< dots for which a line is followed to see where it goes

/// Clockwise from above.
constexpr std::array<QPoint, 8> neighbours{
    {{0, -1}, {1, -1}, {1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}, {-1, -1}}};

/// The middle lines of the ink in a picture, one dot wide.
class Skeleton {
public:
    explicit Skeleton(const QImage& picture) {
        constexpr int lightest = 170;
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                const QRgb dot = picture.pixel(x, y);
                m_ink[index({x, y})] = std::min({qRed(dot), qGreen(dot), qBlue(dot)}) < lightest ? 1 : 0;
            }
        for (bool thinner = true; thinner;) {
            thinner = peel(true);
            thinner = peel(false) || thinner;
        }
    }

    [[nodiscard]] bool ink(QPoint at) const {
        return QRect(0, 0, side, side).contains(at) && m_ink[index(at)];
    }

    /// How many lines leave a dot.
    [[nodiscard]] int branches(QPoint at) const {
        int count = 0;
        for (size_t n = 0; n < neighbours.size(); ++n)
            count += !ink(at + neighbours[n]) && ink(at + neighbours[(n + 1) % neighbours.size()]);
        return count;
    }

    /// How far the line through a dot bends there: from -1 (straight on) over 0 (a right angle) to 1.
    [[nodiscard]] double bend(QPoint at) const {
        QList<QPoint> passed{at};
        const QPointF one = follow(at, passed) - at, other = follow(at, passed) - at;
        const double lengths = std::hypot(one.x(), one.y()) * std::hypot(other.x(), other.y());
        return lengths < arm * arm / 3.0 ? -1 : QPointF::dotProduct(one, other) / lengths;
    }

private:
    static size_t index(QPoint at) { return size_t(at.y()) * side + size_t(at.x()); }

    /// One pass of the thinning by Zhang and Suen. False when nothing was left to take away.
    bool peel(bool lowerRight) {
        std::vector<size_t> gone;
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                const QPoint at(x, y);
                if (!m_ink[index(at)]) continue;
                const auto has = [&](size_t way) { return ink(at + neighbours[way]); };
                const auto around = std::count_if(neighbours.begin(), neighbours.end(),
                                                  [&](QPoint way) { return ink(at + way); });
                const bool inner = lowerRight ? has(2) && has(4) && (has(0) || has(6))
                                              : has(0) && has(6) && (has(2) || has(4));
                if (around >= 3 && around <= 6 && !inner && branches(at) == 1) gone.push_back(index(at));
            }
        for (const size_t dot : gone) m_ink[dot] = false;
        return !gone.empty();
    }

    /// Goes along a line, to the sides before the corners so that no dot is left behind.
    QPoint follow(QPoint at, QList<QPoint>& passed) const {
        for (int step = 0; step < arm; ++step)
            for (const size_t way : {0u, 2u, 4u, 6u, 1u, 3u, 5u, 7u}) {
                const QPoint next = at + neighbours[way];
                if (!ink(next) || passed.contains(next)) continue;
                passed.append(at = next);
                break;
            }
        return at;
    }

    std::vector<char> m_ink = std::vector<char>(side * side);
};

QList<QPointF> tracedEnds(Document& document, int page, const QRectF& part) {
    QImage picture(side, side, QImage::Format_RGB32);
    picture.fill(Qt::white);
    document.draw(page, part, {}, picture, {});
    const Skeleton lines(picture);
    const auto isCorner = [&](QPoint at) {
        constexpr double slightest = -0.7;
        const double bend = lines.bend(at);
        return bend > slightest && std::none_of(neighbours.begin(), neighbours.end(), [&](QPoint way) {
                   return lines.ink(at + way) && lines.bend(at + way) > bend;
               });
    };
    // Only the middle is within reach; at the picture's edges every line seems to end.
    QList<QPoint> ends, corners;
    for (int y = side / 4; y < side * 3 / 4; ++y)
        for (int x = side / 4; x < side * 3 / 4; ++x) {
            if (!lines.ink({x, y})) continue;
            if (lines.branches({x, y}) != 2)
                ends.append({x, y});
            else if (isCorner({x, y}))
                corners.append({x, y});
        }
    // Beside a crossing lines seem to bend, because they are followed round it.
    corners.removeIf([&](QPoint corner) {
        return std::any_of(ends.begin(), ends.end(),
                           [&](QPoint end) { return (end - corner).manhattanLength() <= arm; });
    });
    QList<QPointF> places;
    for (const QPoint dot : ends + corners)
        places.append(part.topLeft() + (dot + QPointF(0.5, 0.5)) * part.width() / side);
    return places;
}

}  // namespace

std::optional<QPointF> drawing::snap(Document& document, int page, const QPointF& place, double reach) {
    if (!document.page(page).pixels.isEmpty()) return {};
    const QRectF part(place - QPointF(2 * reach, 2 * reach), QSizeF(4 * reach, 4 * reach));
    std::optional<QList<QPointF>> ends = document.lineEnds(page, part);
    if (!ends) ends = tracedEnds(document, page, part);
    std::optional<QPointF> nearest;
    for (const QPointF& end : *ends)
        if (const double distance = QLineF(place, end).length(); distance <= reach) {
            reach = distance;
            nearest = end;
        }
    return nearest;
}
