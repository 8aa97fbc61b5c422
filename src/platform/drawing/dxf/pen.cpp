#include "platform/drawing/dxf/pen.h"

#include <QtMath>

#include "platform/drawing/dxf/signs.h"
#include "platform/values/failure.h"

namespace drawing::dxf {

namespace {

constexpr double wholeTurn = 2 * M_PI;
constexpr std::size_t mostPoints = 32'000'000;

struct Bend {
    QPointF centre;
    double radius, from, turn;
};

Bend bend(QPointF from, QPointF to, double bulge) {
    const QPointF chord = to - from;
    const QPointF centre = (from + to) / 2 + left(chord) * ((1 - bulge * bulge) / (4 * bulge));
    const QPointF start = from - centre;
    return {centre, length(start), std::atan2(start.y(), start.x()), 4 * std::atan(bulge)};
}

/// Where the edges of a wide line run beside a corner, as parts of its half width: at the end of the piece
/// before, and at the start of the one after.
struct Corners {
    QPointF end, start;
};

Corners beside(QPointF before, QPointF after) {
    // Damaged files have pieces without a direction.
    const auto aside = [](QPointF way) { return length(way) > 0 ? left(way) / length(way) : QPointF(); };
    const QPointF first = aside(before), second = aside(after);
    const double along = 1 + QPointF::dotProduct(first, second);
    constexpr double sharp = 0.3;  // beyond this the corner would stick out far, and is cut off
    if (!(along > sharp)) return {first, second};
    return {(first + second) / along, (first + second) / along};
}

/// The outline of a line that is so wide at both ends of each of its pieces.
class Band {
public:
    Band(const std::vector<QPointF>& middle, const std::vector<double>& halves, bool closed)
        : m_middle(middle), m_halves(halves) {
        const std::size_t pieces = middle.size() - 1;
        for (std::size_t n = 0; n < pieces; ++n) {
            const std::size_t before = n > 0 ? n - 1 : closed ? pieces - 1 : n;
            const std::size_t after = n + 1 < pieces ? n + 1 : closed ? 0 : n;
            const Corners corner = beside(way(n), way(after));
            addPiece(n, beside(way(before), way(n)).start * halves[2 * n], corner.end * halves[2 * n + 1]);
            if (corner.end != corner.start) addCorner(n, after, corner);
        }
        addRun();
    }
    [[nodiscard]] const std::vector<QPointF>& outline() const { return m_outline; }

private:
    [[nodiscard]] QPointF way(std::size_t piece) const { return m_middle[piece + 1] - m_middle[piece]; }

    void addPiece(std::size_t n, QPointF start, QPointF end) {
        for (const double side : {1., -1.}) {
            // Where a line bends within its own width, the inner edge ends in the middle of the bend.
            const double size = QPointF::dotProduct(way(n), way(n)),
                         more = QPointF::dotProduct(end - start, way(n)) * side;
            const double part = size + more < 0 ? -size / more * side : side;
            std::vector<QPointF>& edge = side > 0 ? m_left : m_right;
            edge.insert(edge.end(), {m_middle[n] + start * part, m_middle[n + 1] + end * part});
        }
    }

    /// Fills what is open between the outer edges of two pieces.
    void addCorner(std::size_t n, std::size_t after, const Corners& corner) {
        addRun();
        const QPointF to = m_middle[n + 1], end = corner.end * m_halves[2 * n + 1],
                      start = corner.start * m_halves[2 * after];
        const bool turnsLeft = cross(way(n), way(after)) > 0;
        m_left = turnsLeft ? std::vector{to} : std::vector{to, to + end, to + start};
        m_right = turnsLeft ? std::vector{to - end, to - start} : std::vector<QPointF>();
        addRun();
    }

    /// Pieces between sharp corners have one outline. All hang together by lines that are passed twice, and
    /// run the same way round, so that none undoes another where they overlap.
    void addRun() {
        if (m_left.empty()) return;
        const std::size_t first = m_outline.size();
        m_outline.insert(m_outline.end(), m_left.begin(), m_left.end());
        m_outline.insert(m_outline.end(), m_right.rbegin(), m_right.rend());
        m_outline.push_back(QPointF(m_outline[first]));
        if (first > 0) m_outline.push_back(QPointF(m_outline.front()));
        m_left.clear();
        m_right.clear();
    }

    const std::vector<QPointF>& m_middle;
    const std::vector<double>& m_halves;
    std::vector<QPointF> m_left, m_right, m_outline;
};

}  // namespace

Pen::Pen(Tables& tables, Content& content, const Style& style, const Affine& plane)
    : m_tables(tables),
      m_content(content),
      m_style(style),
      m_number(tables.shared().styles.add(style)),
      m_plane(plane) {}

void Pen::setStyle(const Style& style) {
    m_style = style;
    m_number = m_tables.shared().styles.add(style);
}

void Pen::checkSpace(std::size_t points) const {
    if (m_tables.shared().points + points > mostPoints)
        throw Failure(QStringLiteral("The drawing has too many lines to be shown."));
}

void Pen::add(Kind kind, std::span<const QPointF> points) {
    if (points.empty()) return;
    checkSpace(points.size());
    m_tables.shared().points += points.size();
    m_content.shapes.push_back({quint32(m_content.points.size()), quint32(points.size()), m_number, kind});
    for (const QPointF& point : points) m_content.points.push_back(m_plane(point));
}

void Pen::arc(QPointF centre, QPointF first, QPointF second, double from, double turn) {
    if (turn < 0) {
        from += turn;
        turn = -turn;
    }
    if (!(turn > 0)) return;
    const double c = std::cos(from), s = std::sin(from);
    const QPointF start = first * c + second * s, across = second * c - first * s;
    add(Kind::Arc, std::initializer_list<QPointF>{centre, centre + start, centre + across,
                                                  centre + start * qMin(1.0, turn / wholeTurn)});
}

void Pen::insert(const Insert& insert) {
    m_content.shapes.push_back({quint32(m_content.inserts.size()), 0, m_number, Kind::Insert});
    m_content.inserts.push_back(insert);
}

void Pen::polyline(std::vector<Corner> corners, bool closed, Dashes dashes) {
    if (corners.empty()) return;
    if (closed) corners.push_back(corners.front());
    const Style own = m_style;
    Style style = own;
    style.dashesByPiece = dashes == Dashes::ByPiece && own.dashes != 0 && corners.size() > 2;
    setStyle(style);
    addPolyline(corners, closed);
    setStyle(own);
}

void Pen::addPolyline(const std::vector<Corner>& corners, bool closed) {
    // What is wide is filled; the line in its middle is there however small it is drawn.
    const bool wide = std::any_of(corners.begin(), corners.end() - 1,
                                  [](const Corner& one) { return one.from > 0 || one.to > 0; });
    std::vector<QPointF> run{corners.front().at};
    std::vector<std::vector<QPointF>> runs;  // the same with the corners of arcs: dashes begin anew in each
    const auto addRun = [&] {
        if (run.size() > 1 || corners.size() == 1) add(Kind::Line, run);
        if (wide && run.size() > 1) runs.push_back(run);
    };
    for (std::size_t n = 1; n < corners.size(); ++n) {
        const Corner& last = corners[n - 1];
        if (last.bulge != 0 && last.at != corners[n].at) {
            addRun();
            const Bend arc = bend(last.at, corners[n].at, last.bulge);
            circle(arc.centre, arc.radius, arc.from, arc.turn);
            if (wide) addBulge(runs.emplace_back(1, last.at), last.at, corners[n].at, last.bulge);
            run.clear();
        }
        run.push_back(corners[n].at);
    }
    addRun();
    if (!wide) return;
    addDashes(corners, runs);

    std::vector<QPointF> middle{corners.front().at};
    std::vector<double> halves;  // at the start and at the end of each piece
    for (std::size_t n = 1; n < corners.size(); ++n) {
        const Corner& last = corners[n - 1];
        if (last.at == corners[n].at) continue;
        const std::size_t before = middle.size();
        if (last.bulge != 0)
            addBulge(middle, last.at, corners[n].at, last.bulge);
        else
            middle.push_back(corners[n].at);
        constexpr std::size_t cornersOfPiece = 9;  // with those of the area that fills a sharp corner
        checkSpace(cornersOfPiece * middle.size());
        const double pieces = double(middle.size() - before);
        for (double piece = 0; piece < pieces; ++piece)
            for (const double at : {piece / pieces, (piece + 1) / pieces})
                halves.push_back((last.from + (last.to - last.from) * at) / 2);
    }
    if (middle.size() > 1) add(Kind::Band, Band(middle, halves, closed).outline());
}

/// A line that is as wide all along, and may turn out to have gaps.
void Pen::addDashes(const std::vector<Corner>& corners, const std::vector<std::vector<QPointF>>& runs) {
    const double half = corners.front().from / 2;
    const auto differs = [half](const Corner& one) { return one.from != 2 * half || one.to != 2 * half; };
    if (m_style.dashes == 0 || std::any_of(corners.begin(), corners.end() - 1, differs)) return;
    for (const std::vector<QPointF>& run : runs) {
        std::vector<QPointF> points{run[0], run[0] + QPointF(half, 0), run[0] + QPointF(0, half)};
        points.insert(points.end(), run.begin(), run.end());
        add(Kind::Dashes, points);
    }
}

void Pen::text(const Lettering& lettering, QPointF start, QPointF along, QPointF up) {
    if (lettering.text.isEmpty()) return;
    if (m_tables.shared().faces[std::size_t(lettering.face)].plain >= 0)
        return drawSigns(lettering, *this, start, along, up);
    if (m_tables.lacksLetters(lettering)) omit(Omission::Letters);
    std::vector<Lettering>& all = m_tables.shared().letterings;
    all.push_back(lettering);
    add(Kind::Text, std::initializer_list<QPointF>{start, start + along, start + up});
    m_content.shapes.back().count = quint32(all.size() - 1);
}

double turnBetween(double from, double to, double whole) {
    constexpr double rounding = 1e-5;  // of a whole turn: as much as four decimals of a radian leave open
    double turn = std::fmod(to - from, whole);
    if (turn <= 0) turn += whole;
    return to - from > whole && turn < whole * rounding ? whole : turn;
}

void addArc(std::vector<QPointF>& points, QPointF centre, QPointF first, QPointF second, double from,
            double turn) {
    constexpr int piecesOfTurn = 96;
    const double parts = std::ceil(std::abs(turn) / wholeTurn * piecesOfTurn);
    const int pieces = parts < piecesOfTurn ? qMax(1, int(parts)) : piecesOfTurn;
    for (int n = 0; n <= pieces; ++n) {
        const double angle = from + turn * n / pieces;
        points.push_back(centre + first * std::cos(angle) + second * std::sin(angle));
    }
}

void addEdge(std::vector<QPointF>& outline, std::vector<QPointF> edge) {
    if (!outline.empty() && !edge.empty() &&
        length(edge.back() - outline.back()) < length(edge.front() - outline.back()))
        std::reverse(edge.begin(), edge.end());
    outline.insert(outline.end(), edge.begin(), edge.end());
}

void addBulge(std::vector<QPointF>& points, QPointF from, QPointF to, double bulge) {
    if (from == to) return points.push_back(to);
    const Bend arc = bend(from, to, bulge);
    const std::size_t first = points.size();
    addArc(points, arc.centre, {arc.radius, 0}, {0, arc.radius}, arc.from, arc.turn);
    points.erase(points.begin() + std::ptrdiff_t(first));
    points.back() = to;
}

}  // namespace drawing::dxf
