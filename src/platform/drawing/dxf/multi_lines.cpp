#include "platform/drawing/dxf/multi_lines.h"

#include <QtMath>
#include <algorithm>

namespace drawing::dxf {

namespace {

using Part = Tables::MultiLinePart;

/// A corner that all the lines have.
struct Place {
    QPointF at, across;
    std::vector<std::vector<double>> lines;  ///< of each how far it is beside the corner; then its gaps

    [[nodiscard]] QPointF of(std::size_t line) const {
        const bool any = line < lines.size() && !lines[line].empty();
        return at + across * (any ? lines[line][0] : 0);
    }
    /// Where the outermost lines have it.
    [[nodiscard]] std::pair<QPointF, QPointF> sides() const {
        double least = 0, most = 0;
        for (const std::vector<double>& line : lines) {
            if (line.empty()) continue;
            least = &line == &lines.front() ? line[0] : qMin(least, line[0]);
            most = &line == &lines.front() ? line[0] : qMax(most, line[0]);
        }
        return {at + across * most, at + across * least};
    }
};

std::vector<Place> placesOf(const Records& record) {
    std::vector<Place> places;
    for (const Records::Value& value : record.values()) {
        if (value.code == 11) places.push_back({{record.real(value), 0}, {}, {}});
        if (places.empty()) continue;
        Place& place = places.back();
        if (value.code == 21) place.at.setY(record.real(value));
        if (value.code == 13) place.across.setX(record.real(value));
        if (value.code == 23) place.across.setY(record.real(value));
        if (value.code == 74) place.lines.emplace_back();
        if (value.code == 41 && !place.lines.empty()) place.lines.back().push_back(record.real(value));
    }
    return places;
}

class MultiLine {
public:
    MultiLine(const Records& record, Pen& pen)
        : m_pen(pen), m_style(key(record.text(2))), m_places(placesOf(record)) {
        enum { Closed = 2, OpenStart = 4, OpenEnd = 8 };
        const int flags = record.whole(71);
        if (m_places.empty()) return;
        if (flags & Closed) m_places.push_back(m_places.front());
        fill();
        constexpr std::size_t most = 16;  // that the format allows
        for (std::size_t line = 0; line < qMin(most, m_places.front().lines.size()); ++line) drawLine(line);
        if (flags & Closed || m_places.size() < 2) return;
        if (!(flags & OpenStart)) drawEnd(m_places[0], m_places[1], Part::Start);
        if (!(flags & OpenEnd)) drawEnd(m_places.back(), m_places[m_places.size() - 2], Part::End);
    }

private:
    void add(Kind kind, const std::vector<QPointF>& points, int place) {
        m_pen.add(kind, points);
        tell(place);
    }
    void tell(int place) {
        Content& content = m_pen.content();
        m_pen.tables().addMultiLinePart({&content, content.shapes.size() - 1, m_style, place});
    }

    void fill() {
        std::vector<QPointF> outline, back;
        for (const Place& place : m_places) {
            outline.push_back(place.sides().first);
            back.push_back(place.sides().second);
        }
        outline.insert(outline.end(), back.rbegin(), back.rend());
        add(Kind::Area, outline, Part::Fill);
    }

    /// Straight and round: the style has one of them, or none.
    void drawEnd(const Place& end, const Place& next, int place) {
        const auto [left, right] = end.sides();
        const QPointF half = (left - right) / 2, way = end.at - next.at;
        if (half.isNull() || way.isNull()) return;
        add(Kind::Line, {left, right}, place);
        m_pen.arc((left + right) / 2, half, way * (length(half) / length(way)), 0, M_PI);
        tell(place + Part::Round);
    }

    void drawLine(std::size_t line) {
        const auto draw = [&](const std::vector<QPointF>& points) {
            if (points.size() > 1) add(Kind::Line, points, int(line));
        };
        std::vector<QPointF> points{m_places[0].of(line)};
        for (std::size_t n = 0; n + 1 < m_places.size(); ++n) {
            const QPointF from = m_places[n].of(line), way = m_places[n + 1].of(line) - from;
            const double far = length(way);
            if (line >= m_places[n].lines.size()) break;
            // After the first, numbers are by turns where the line goes on and where it stops.
            const std::vector<double>& stops = m_places[n].lines[line];
            for (std::size_t stop = 1; stop < stops.size() && far > 0; ++stop) {
                const QPointF there = from + way * qBound(0.0, stops[stop] / far, 1.0);
                const bool goesOn = stop % 2 == 1;
                if (goesOn && !points.empty() && there == from) continue;
                if (!goesOn) points.push_back(there);
                draw(points);
                points.clear();
                if (goesOn) points.push_back(there);
            }
            if (points.empty())
                points = {from + way};
            else
                points.push_back(from + way);
        }
        draw(points);
    }

    Pen& m_pen;
    const QByteArray m_style;
    std::vector<Place> m_places;
};

}  // namespace

void drawMultiLine(const Records& record, Pen& pen) {
    MultiLine(record, pen);
}

void Tables::readMultiLineStyle(const Records& record) {
    MultiLineStyle& style = m_multiLineStyles[key(record.text(2))];
    style = {.flags = record.whole(70), .fill = colour(record.whole(62, 256)), .lines = {}};
    for (const Records::Value& value : record.values()) {
        if (value.code == 49) style.lines.emplace_back();
        if (style.lines.empty()) continue;
        if (value.code == 62) style.lines.back().colour = colour(record.whole(value));
        if (value.code == 420) style.lines.back().colour = trueColour(record.whole(value));
        if (value.code == 6) style.lines.back().dashes = dashes(record.text(value));
    }
}

void Tables::settleMultiLines() {
    const MultiLineStyle unknown;
    for (const MultiLinePart& part : m_multiLineParts) {
        Shape& shape = part.content->shapes[part.shape];
        const auto found = m_multiLineStyles.constFind(part.style);
        const MultiLineStyle& style = found == m_multiLineStyles.cend() ? unknown : *found;
        const int flag = part.place == Part::Fill                  ? 1
                         : part.place == Part::Start               ? 16
                         : part.place == Part::Start + Part::Round ? 64
                         : part.place == Part::End                 ? 256
                         : part.place == Part::End + Part::Round   ? 1024
                                                                   : 0;
        if (flag && !(style.flags & flag)) {
            shape = {};
            continue;
        }
        Style look = m_shared.styles[shape.style];
        const auto take = [&look](quint32 colour) {
            if (colour != Style::byLayer && colour != Style::byBlock) look.colour = colour;
        };
        const std::size_t line = flag ? 0 : std::size_t(part.place);
        if (part.place == Part::Fill) {
            take(style.fill);
        } else if (line < style.lines.size()) {
            take(style.lines[line].colour);
            if (!flag && style.lines[line].dashes >= 0) look.dashes = style.lines[line].dashes;
        }
        shape.style = m_shared.styles.add(look);
    }
}

}  // namespace drawing::dxf
