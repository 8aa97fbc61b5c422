#include "platform/drawing/dxf/hatches.h"

#include <QtMath>

#include "platform/drawing/dxf/clipping.h"
#include "platform/drawing/dxf/gradients.h"
#include "platform/drawing/dxf/named_patterns.h"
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
        joinLoops();
        if (m_unknown) m_pen.omit(Omission::Hatch);
        if (m_outline.size() < 3) return;  // some programs leave hatches behind that cover nothing
        if (m_record.whole(450)) return fillWithGradient(m_record, m_outline, m_pen);
        if (m_record.whole(70)) return m_pen.add(Kind::Area, m_outline);
        const int kinds = whole(78);
        for (int kind = 0; kind < kinds && !atEnd(); ++kind) readLines();
        if (m_lines.empty()) m_lines = linesOfName();
        if (m_lines.empty()) m_pen.omit(Omission::Hatch);
        fillGround();
        drawLines();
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
    /// Some programs leave out what has its usual value.
    int wholeIfNext(int code, int otherwise) { return nextIs(code) ? whole(code) : otherwise; }

    void readLoop() {
        const int kind = whole(92);
        std::vector<QPointF> loop;
        if (kind & 2) {
            const bool bent = wholeIfNext(72, 0);
            (void)wholeIfNext(73, 1);
            readCorners(loop, whole(93), bent);
        } else {
            const int edges = whole(93);
            for (int edge = 0; edge < edges && !atEnd(); ++edge) readEdge(loop);
        }
        if (loop.size() < 2) return;
        loop.push_back(loop.front());
        m_corners += loop.size();
        m_loops.push_back(std::move(loop));
    }

    /// Loops hang together by lines that are passed twice: so they are one outline, holes and all.
    void joinLoops() {
        enum { Outermost = 1, WithoutHoles = 2 };
        const int style = m_record.whole(75);
        const std::size_t deepest = style == Outermost ? 1 : style == WithoutHoles ? 0 : m_loops.size();
        const std::vector<std::size_t> depth =
            m_loops.size() > deepest + 1 ? depths() : std::vector<std::size_t>(m_loops.size());
        for (std::size_t n = 0; n < m_loops.size(); ++n) {
            if (depth[n] > deepest) continue;
            const bool first = m_outline.empty();
            m_outline.insert(m_outline.end(), m_loops[n].begin(), m_loops[n].end());
            if (!first) m_outline.push_back(m_outline.front());
        }
    }

    /// In how many others each loop lies.
    [[nodiscard]] std::vector<std::size_t> depths() const {
        std::vector<std::size_t> all(m_loops.size());
        constexpr std::size_t mostWork = 10'000'000;
        if (m_corners * m_loops.size() > mostWork) return all;
        const std::vector<Clip> loops(m_loops.begin(), m_loops.end());
        const auto lies = [&](std::size_t inner, std::size_t outer) {
            const Box &small = loops[inner].box(), &large = loops[outer].box();
            if (!(small.width() * small.height() < large.width() * large.height()) || !large.meets(small))
                return false;
            // Neighbours may have a few corners in common.
            constexpr std::size_t tried = 8;
            const std::vector<QPointF>& corners = m_loops[inner];
            for (std::size_t n = 0; n < corners.size(); n += 1 + corners.size() / tried)
                if (!loops[outer].contains(corners[n])) return false;
            return true;
        };
        for (std::size_t inner = 0; inner < m_loops.size(); ++inner)
            for (std::size_t outer = 0; outer < m_loops.size(); ++outer) all[inner] += lies(inner, outer);
        return all;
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
            m_pen.checkSpace(m_corners + loop.size());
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
                m_unknown = true;
                return;
        }
        addEdge(loop, std::move(edge));  // some programs write an edge from its end
        m_pen.checkSpace(m_corners + loop.size());
    }

    void readArc(std::vector<QPointF>& edge, QPointF centre, QPointF first, QPointF second, double ratio) {
        double from = qDegreesToRadians(real(50)), to = qDegreesToRadians(real(51));
        const bool againstClock = wholeIfNext(73, 1);
        if (ratio != 1 && ratio > 0) {
            // The angles are those seen from the centre.
            const auto seen = [&](double angle) {
                const double turns = std::floor((angle + M_PI) / (2 * M_PI)) * 2 * M_PI;
                return std::atan2(std::sin(angle) / ratio, std::cos(angle)) + turns;
            };
            from = seen(from);
            to = seen(to);
        }
        // An arc with the clock has its angles mirrored.
        addArc(edge, centre, first, againstClock ? second : -second, from, turnBetween(from, to, 2 * M_PI));
    }

    void readFreeEdge(std::vector<QPointF>& edge) {
        Spline spline;
        spline.degree = whole(94);
        const bool weighted = wholeIfNext(73, 0);
        (void)wholeIfNext(74, 0);
        const int knots = whole(95), controls = whole(96);
        for (int n = 0; n < knots && !atEnd(); ++n) spline.knots.push_back(real(40));
        for (int n = 0; n < controls && !atEnd(); ++n) {
            spline.control.push_back(point(10));
            if (weighted && nextIs(42)) spline.weights.push_back(real(42));
        }
        // The same code begins the list of what the loop was made from.
        if (nextIs(97) && m_at + 1 < m_record.values().size() && m_record.values()[m_at + 1].code == 11)
            for (int n = whole(97); n > 0 && nextIs(11); --n) spline.fit.push_back(point(11));
        addSpline(edge, spline);
    }

    /// Between the lines, if that has a colour.
    void fillGround() {
        constexpr int program = 1001, number = 1071, exact = 0xC2, byIndex = 0xC3;
        bool ground = false;
        for (const Records::Value& value : m_record.values()) {
            if (value.code == program) ground = m_record.text(value) == "HATCHBACKGROUNDCOLOR";
            if (!ground || value.code != number) continue;
            const auto code = quint32(m_record.whole(value));
            if (code >> 24 != exact && code >> 24 != byIndex) return;
            const Style own = m_pen.style();
            Style filled = own;
            filled.colour = code >> 24 == exact ? Tables::trueColour(int(code & 0xFFFFFF))
                                                : Tables::colour(int(code & 0xFF));
            m_pen.setStyle(filled);
            m_pen.add(Kind::Area, m_outline);
            return m_pen.setStyle(own);
        }
    }

    void readLines() {
        const double angle = qDegreesToRadians(real(53));
        const QPointF base{real(43), real(44)}, step{real(45), real(46)};
        const int count = whole(79);
        constexpr int most = 64;
        std::vector<float> dashes;
        for (int n = 0; n < count && n < most && !atEnd(); ++n) dashes.push_back(float(real(49)));
        m_lines.push_back({base, {std::cos(angle), std::sin(angle)}, step, std::move(dashes)});
    }

    /// Some programs leave it to the reader to know the pattern.
    [[nodiscard]] std::vector<PatternLines> linesOfName() const {
        const double scale = m_record.real(41, 1), angle = m_record.real(52);
        // They may also write radians, which then are a part of half a turn that is no round number of
        // degrees.
        constexpr double part = M_PI / 12, rounding = 1e-6;
        const bool inRadians = std::abs(std::remainder(angle, part)) < rounding;
        return namedPattern(m_record.text(2), (scale > 0 ? scale : 1) * m_pen.tables().perPatternMillimetre(),
                            inRadians ? angle : qDegreesToRadians(angle));
    }

    void drawLines() {
        double ink = 0;
        for (const PatternLines& lines : m_lines) ink += lines.ink();
        for (const PatternLines& lines : m_lines) {
            const double times = ink / lines.ink();
            const double shares = std::isfinite(times) ? times : double(m_lines.size());
            std::vector<QPointF> points{lines.base, lines.base + lines.along, lines.base + lines.step,
                                        lines.base + lines.along * shares};
            points.insert(points.end(), m_outline.begin(), m_outline.end());
            Style style = m_pen.style();
            style.dashes = lines.dashes.empty() ? 0 : addDashes(lines.dashes);
            style.dashScale = 1;
            m_pen.setStyle(style);
            m_pen.add(Kind::Pattern, points);
        }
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
    std::vector<std::vector<QPointF>> m_loops;
    std::size_t m_corners = 0;  ///< of all loops
    std::vector<QPointF> m_outline;
    std::vector<PatternLines> m_lines;
    bool m_unknown = false;
};

}  // namespace

void drawHatch(const Records& record, Pen& pen) {
    HatchReader(record, pen).draw();
}

}  // namespace drawing::dxf
