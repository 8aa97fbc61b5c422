#include "platform/drawing/dxf/hatches.h"

#include <QtMath>

#include "platform/drawing/dxf/splines.h"

namespace drawing::dxf {

namespace {

/// Takes the values of a hatch one after the other: their codes mean different things in different places.
class HatchReader {
public:
    HatchReader(const Records& record, Pen& pen) : m_record(record), m_pen(pen) {}

    void draw() {
        const int loops = whole(91);
        for (int loop = 0; loop < loops && !atEnd(); ++loop) readLoop();
        if (m_outline.size() < 3) return;
        if (m_record.whole(70) || m_record.whole(450)) return fill();
        const int lines = whole(78);
        for (int line = 0; line < lines && !atEnd(); ++line) drawLines();
    }

private:
    [[nodiscard]] bool atEnd() const { return m_at >= m_record.values().size(); }
    [[nodiscard]] bool nextIs(int code) const { return !atEnd() && m_record.values()[m_at].code == code; }
    /// Goes on to the next value of this code.
    const Records::Value* find(int code) {
        while (!atEnd())
            if (const Records::Value& value = m_record.values()[m_at++]; value.code == code) return &value;
        return nullptr;
    }
    int whole(int code) {
        const Records::Value* value = find(code);
        return value ? m_record.whole(*value) : 0;
    }
    double real(int code) {
        const Records::Value* value = find(code);
        return value ? m_record.real(*value) : 0;
    }
    QPointF point(int code) {
        const double x = real(code);
        return {x, real(code + 10)};
    }

    void readLoop() {
        const int kind = whole(92);
        std::vector<QPointF> loop;
        if (kind & 2) {
            const bool bent = whole(72);
            (void)whole(73);
            readCorners(loop, whole(93), bent);
        } else {
            const int edges = whole(93);
            for (int edge = 0; edge < edges && !atEnd(); ++edge) readEdge(loop);
        }
        if (loop.size() < 2) return;
        loop.push_back(loop.front());
        // Loops hang together by lines that are passed twice: so they are one outline, holes and all.
        m_outline.insert(m_outline.end(), loop.begin(), loop.end());
        if (m_outline.size() > loop.size()) m_outline.push_back(m_outline.front());
    }

    void readCorners(std::vector<QPointF>& loop, int count, bool bent) {
        double bulge = 0;
        for (int n = 0; n < count && !atEnd(); ++n) {
            const QPointF corner = point(10);
            if (bulge != 0 && !loop.empty())
                addBulge(loop, loop.back(), corner, bulge);
            else
                loop.push_back(corner);
            bulge = bent && nextIs(42) ? real(42) : 0;
            m_pen.checkSpace(m_outline.size() + loop.size());
        }
        if (bulge != 0 && !loop.empty()) addBulge(loop, loop.back(), QPointF(loop.front()), bulge);
    }

    void readEdge(std::vector<QPointF>& loop) {
        enum { Straight = 1, Round = 2, Elliptic = 3, Free = 4 };
        std::vector<QPointF> edge;
        switch (whole(72)) {
            case Straight:
                edge.push_back(point(10));
                edge.push_back(point(11));
                break;
            case Round: {
                const QPointF centre = point(10);
                const double radius = real(40);
                readArc(edge, centre, {radius, 0}, {0, radius}, 1);
                break;
            }
            case Elliptic: {
                const QPointF centre = point(10), first = point(11);
                const double ratio = real(40);
                readArc(edge, centre, first, left(first) * ratio, ratio);
                break;
            }
            case Free:
                readFreeEdge(edge);
                break;
            default:
                return;
        }
        // Some programs write an edge from its end.
        if (!loop.empty() && !edge.empty() &&
            length(edge.back() - loop.back()) < length(edge.front() - loop.back()))
            std::reverse(edge.begin(), edge.end());
        loop.insert(loop.end(), edge.begin(), edge.end());
        m_pen.checkSpace(m_outline.size() + loop.size());
    }

    void readArc(std::vector<QPointF>& edge, QPointF centre, QPointF first, QPointF second, double ratio) {
        double from = qDegreesToRadians(real(50)), to = qDegreesToRadians(real(51));
        const bool againstClock = whole(73);
        if (ratio != 1 && ratio > 0) {
            // The angles are those seen from the centre.
            const auto seen = [&](double angle) {
                const double turns = std::floor((angle + M_PI) / (2 * M_PI)) * 2 * M_PI;
                return std::atan2(std::sin(angle) / ratio, std::cos(angle)) + turns;
            };
            from = seen(from);
            to = seen(to);
        }
        if (to <= from) to += 2 * M_PI;
        // An arc with the clock has its angles mirrored.
        addArc(edge, centre, first, againstClock ? second : -second, from, qMin(to - from, 2 * M_PI));
    }

    void readFreeEdge(std::vector<QPointF>& edge) {
        Spline spline;
        spline.degree = whole(94);
        const bool weighted = whole(73);
        (void)whole(74);
        const int knots = whole(95), controls = whole(96);
        for (int n = 0; n < knots && !atEnd(); ++n) spline.knots.push_back(real(40));
        for (int n = 0; n < controls && !atEnd(); ++n) {
            spline.control.push_back(point(10));
            if (weighted && nextIs(42)) spline.weights.push_back(real(42));
        }
        addSpline(edge, spline);
    }

    void fill() {
        // Of a colour that goes over into another one, the first is shown.
        if (m_record.whole(450) && m_record.has(421)) {
            Style style = m_pen.style();
            style.colour = Tables::trueColour(m_record.whole(421));
            m_pen.setStyle(style);
        }
        m_pen.add(Kind::Area, m_outline);
    }

    void drawLines() {
        const double angle = qDegreesToRadians(real(53));
        const QPointF base{real(43), real(44)}, step{real(45), real(46)};
        const int count = whole(79);
        constexpr int most = 64;
        std::vector<float> dashes;
        for (int n = 0; n < count && n < most && !atEnd(); ++n) dashes.push_back(float(real(49)));
        std::vector<QPointF> points{base, base + QPointF(std::cos(angle), std::sin(angle)), base + step};
        points.insert(points.end(), m_outline.begin(), m_outline.end());
        Style style = m_pen.style();
        style.dashes = dashes.empty() ? 0 : addDashes(dashes);
        style.dashScale = 1;
        m_pen.setStyle(style);
        m_pen.add(Kind::Pattern, points);
    }

    int addDashes(const std::vector<float>& dashes) {
        std::vector<std::vector<float>>& all = m_pen.tables().shared().dashes;
        // Hatches with the same pattern mostly follow one another.
        constexpr std::size_t near = 32;
        for (std::size_t n = all.size(); n-- > (all.size() > near ? all.size() - near : 0);)
            if (all[n] == dashes) return int(n);
        all.push_back(dashes);
        return int(all.size()) - 1;
    }

    const Records& m_record;
    Pen& m_pen;
    std::size_t m_at = 0;
    std::vector<QPointF> m_outline;
};

}  // namespace

void drawHatch(const Records& record, Pen& pen) {
    HatchReader(record, pen).draw();
}

}  // namespace drawing::dxf
