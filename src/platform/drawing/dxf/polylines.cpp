#include "platform/drawing/dxf/polylines.h"

namespace drawing::dxf {

namespace {

// Flags of polylines and of their corners.
constexpr int closedFlag = 1, frameCorner = 16, netFlag = 16, closedRows = 32, faces = 64, placeCorner = 64,
              faceRecord = 128, dashesThrough = 128;

Pen::Dashes dashesOf(int flags) {
    return flags & dashesThrough ? Pen::Dashes::Through : Pen::Dashes::ByPiece;
}

}  // namespace

void drawPolyline(const Records& record, Pen& pen) {
    const double width = record.real(43);
    std::vector<Corner> corners;
    for (const Records::Value& value : record.values()) {
        if (value.code == 10)
            corners.push_back({{record.real(value), 0}, 0, width, width});
        else if (corners.empty())
            continue;
        else if (value.code == 20)
            corners.back().at.setY(record.real(value));
        else if (value.code == 40)
            corners.back().from = record.real(value);
        else if (value.code == 41)
            corners.back().to = record.real(value);
        else if (value.code == 42)
            corners.back().bulge = record.real(value);
    }
    const int flags = record.whole(70);
    pen.polyline(std::move(corners), flags & closedFlag, dashesOf(flags));
}

void drawMesh(const Records& record, Pen& pen) {
    constexpr int rounding = 91, faceList = 93, number = 90, edges = 94;
    if (record.whole(rounding) > 0) return pen.omit(Omission::Mesh);
    const std::vector<QPointF> corners = record.points(10);
    std::vector<QPointF> face;
    int left = 0;  // how many corners of a face are still to come
    bool faces = false;
    for (const Records::Value& value : record.values()) {
        if (value.code == edges) break;
        if (value.code == faceList) faces = true;
        if (!faces || value.code != number) continue;
        const int one = record.whole(value);
        if (left <= 0) {
            left = one;
            continue;
        }
        if (one >= 0 && std::size_t(one) < corners.size()) face.push_back(corners[std::size_t(one)]);
        if (--left > 0) continue;
        if (!face.empty()) face.push_back(face.front());
        pen.add(Kind::Line, face);
        face.clear();
    }
}

OldPolyline::OldPolyline(const Records& record, const Pen& pen)
    : m_pen(pen),
      m_flags(record.whole(70)),
      m_rows(record.whole(71)),
      m_columns(record.whole(72)),
      m_from(record.real(40)),
      m_to(record.real(41)) {}

void OldPolyline::addCorner(const Records& record) {
    const int flags = record.whole(70);
    if (flags & faceRecord && !(flags & placeCorner)) return drawFace(record);
    if (flags & frameCorner && !(m_flags & netFlag)) return;  // it only shaped the curve
    m_corners.push_back({record.point(10), record.real(42), record.real(40, m_from), record.real(41, m_to)});
}

void OldPolyline::draw() {
    if (m_flags & faces) return;
    if (m_flags & netFlag) return drawNet();
    m_pen.polyline(std::move(m_corners), m_flags & closedFlag, dashesOf(m_flags));
}

void OldPolyline::drawFace(const Records& record) {
    std::vector<int> corners;
    for (const int code : {71, 72, 73, 74})
        if (const int corner = record.whole(code); corner != 0) corners.push_back(corner);
    for (std::size_t n = 0; n < corners.size(); ++n) {
        // An edge is left out where its first corner is negative.
        const qint64 from = corners[n], to = std::abs(qint64(corners[(n + 1) % corners.size()]));
        if (from > 0 && std::size_t(from) <= m_corners.size() && std::size_t(to) <= m_corners.size())
            m_pen.line(m_corners[std::size_t(from) - 1].at, m_corners[std::size_t(to) - 1].at);
    }
}

void OldPolyline::drawNet() {
    const auto rows = std::size_t(qMax(0, m_rows)), columns = std::size_t(qMax(0, m_columns));
    if (rows == 0 || columns == 0 || rows * columns > m_corners.size()) return;
    const auto draw = [&](std::size_t first, std::size_t step, std::size_t count, bool closed) {
        std::vector<QPointF> points;
        for (std::size_t n = 0; n < count; ++n) points.push_back(m_corners[first + n * step].at);
        if (closed) points.push_back(points.front());
        m_pen.add(Kind::Line, points);
    };
    for (std::size_t row = 0; row < rows; ++row) draw(row * columns, 1, columns, m_flags & closedRows);
    for (std::size_t column = 0; column < columns; ++column)
        draw(column, columns, rows, m_flags & closedFlag);
}

}  // namespace drawing::dxf
