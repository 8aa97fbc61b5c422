#include "platform/drawing/dxf/dimensions.h"

#include <QtMath>

#include "platform/drawing/dxf/dimension_line.h"

namespace drawing::dxf {

namespace {

QPointF unit(QPointF v) {
    const double size = length(v);
    return size > 0 ? v / size : QPointF();
}

QPointF towards(double radians) {
    return {std::cos(radians), std::sin(radians)};
}

double angleOf(QPointF v) {
    return std::atan2(v.y(), v.x());
}

class Dimension {
public:
    Dimension(const Records& record, Pen& pen, const Blocks& blocks)
        : m_record(record),
          m_parts(record, pen, blocks),
          m_style(m_parts.style()),
          m_facesDown(pen.plane().determinant() < 0) {}

    [[nodiscard]] bool draw() {
        switch (kind()) {
            case Rotated:
                return has({10, 13, 14}) && drawStraight(towards(qDegreesToRadians(m_record.real(50))));
            case Aligned:
                return has({10, 13, 14}) && drawStraight(unit(m_parts.point(14) - m_parts.point(13)));
            case Angular:
                return has({10, 13, 14, 15, 16}) && drawBetweenLines();
            case AngularByPoints:
                return has({10, 13, 14, 15}) && drawBetweenPoints();
            case Diameter:
            case Radius:
                return has({10, 15}) && drawRound(kind() == Diameter);
            case Ordinate:
                return has({10, 13, 14}) && drawOrdinate();
            default:
                return false;
        }
    }

private:
    enum Kind { Rotated, Aligned, Angular, Diameter, Radius, AngularByPoints, Ordinate };

    /// Its number tells the kind, or else the last mark of a class does.
    [[nodiscard]] int kind() const {
        if (m_record.has(70)) return m_record.whole(70) & 7;
        static constexpr std::string_view marks[] = {"Rotated", "Aligned",       "2LineAngular", "Diametric",
                                                     "Radial",  "3PointAngular", "Ordinate"};
        int kind = Rotated;
        for (const Records::Value& value : m_record.values())
            for (int n = 0; value.code == 100 && n < int(std::size(marks)); ++n)
                if (m_record.text(value).ends_with(std::string(marks[n]) + "Dimension")) kind = n;
        return kind;
    }

    [[nodiscard]] bool has(std::initializer_list<int> codes) const {
        return std::ranges::all_of(codes, [this](int code) { return m_record.has(code); });
    }

    [[nodiscard]] bool drawStraight(QPointF along) {
        const QPointF first = m_parts.point(13), second = m_parts.point(14), at = m_parts.point(10);
        QPointF side = left(along), slant = towards(qDegreesToRadians(m_record.real(52)));
        constexpr double level = 0.01;
        if (m_record.real(52) == 0 || std::abs(QPointF::dotProduct(slant, side)) < level) slant = side;
        const auto onLine = [&](QPointF from) {
            return from + slant * (QPointF::dotProduct(at - from, side) / QPointF::dotProduct(slant, side));
        };
        const QPointF from = onLine(first), to = onLine(second);
        const double span = length(to - from);
        // Slanting extension lines may or may not change what is measured.
        constexpr double same = 1e-6;
        const double straight = std::abs(QPointF::dotProduct(second - first, along));
        if (std::abs(straight - span) > same * span && !m_parts.isChecked()) return false;
        if (!(span > 0) || !m_parts.write(Measure::Distance, span, span)) return false;
        m_parts.extension(0, first, from);
        m_parts.extension(1, second, to);
        drawDimensionLine(m_parts, {from, (to - from) / span, span}, at - first);
        return true;
    }

    [[nodiscard]] bool drawBetweenLines() {
        const QPointF one[] = {m_parts.point(13), m_parts.point(14)};
        const QPointF other[] = {m_parts.point(15), m_parts.point(10)};
        const QPointF first = unit(one[1] - one[0]), second = unit(other[1] - other[0]);
        const double turned = cross(first, second);
        constexpr double parallel = 1e-6;
        if (std::abs(turned) < parallel) return false;
        // Programs disagree on whether the arc's place is told in the plane when that faces down.
        if (m_facesDown && !m_parts.isChecked()) return false;
        const QPointF centre = one[0] + first * (cross(other[0] - one[0], second) / turned);
        // Of the four angles the one in which the arc is.
        const QPointF at = m_record.point(16) - centre;
        const QPointF towardsFirst = cross(at, second) / turned < 0 ? -first : first;
        const QPointF towardsSecond = cross(first, at) / turned < 0 ? -second : second;
        const double radius = length(at);
        const auto end = [&](const QPointF(&line)[2], QPointF direction) {
            const double near = QPointF::dotProduct(line[0] - centre, direction),
                         far = QPointF::dotProduct(line[1] - centre, direction);
            return centre + direction * qBound(qMin(near, far), radius, qMax(near, far));
        };
        return drawAngle(centre, end(one, towardsFirst), end(other, towardsSecond), towardsFirst,
                         towardsSecond, at);
    }

    [[nodiscard]] bool drawBetweenPoints() {
        const QPointF centre = m_parts.point(15), first = m_parts.point(13), second = m_parts.point(14);
        return drawAngle(centre, first, second, unit(first - centre), unit(second - centre),
                         m_parts.point(10) - centre);
    }

    /// The arc goes through a point that is told from the centre.
    [[nodiscard]] bool drawAngle(QPointF centre, QPointF first, QPointF second, QPointF towardsFirst,
                                 QPointF towardsSecond, QPointF through) {
        const double radius = length(through);
        double from = angleOf(towardsFirst), turn = turnTo(angleOf(towardsSecond) - from);
        if (!(radius > 0) || towardsFirst.isNull() || towardsSecond.isNull() || !(turn > 0)) return false;
        int start = 0;
        if (turnTo(angleOf(through) - from) > turn) {
            from += turn;
            turn = 2 * M_PI - turn;
            start = 1;
        }
        const double span = radius * turn;
        if (!m_parts.write(Measure::Angle, turn, span)) return false;
        m_parts.extension(0, first, centre + towardsFirst * radius);
        m_parts.extension(1, second, centre + towardsSecond * radius);
        const Course course{centre + towards(from) * radius, left(towards(from)), span, radius};
        drawDimensionLine(m_parts, course, through, start);
        return true;
    }

    [[nodiscard]] bool drawRound(bool whole) {
        const QPointF start = m_parts.point(10), end = m_parts.point(15);
        const double size = length(end - start), arrow = m_parts.arrowRoom(), gap = m_parts.gap();
        if (!(size > 0) || !m_parts.write(whole ? Measure::Diameter : Measure::Radius, size, size))
            return false;
        QPointF along = (end - start) / size, tip = end;
        const QPointF centre = whole ? (start + end) / 2 : start;
        const double radius = whole ? size / 2 : size;
        QPointF text = m_parts.textDirection(along, true);
        bool inside = 2 * (m_parts.reach(along, text) + gap) + 2 * arrow <= size;
        if (!inside) text = m_parts.textDirection(along, false);
        QPointF place =
            inside ? (start + end) / 2 : end + along * (2 * arrow + gap + m_parts.reach(along, text));
        place += m_parts.beside(along, text, along);
        const auto told = m_parts.toldPlace();
        if (told &&
            (m_parts.moved() || length(*told - centre) < 2 * size + 4 * m_parts.reach(along, along))) {
            place = *told;
            inside = length(place - centre) < radius;
            text = m_parts.textDirection(along, inside);
            // A diameter may be told on its other side.
            if (whole && QPointF::dotProduct(place - centre, along) < 0) {
                along = -along;
                tip = start;
            }
        }
        m_parts.place(place, text, m_parts.beside(along, text, along).isNull());
        if (inside || m_style.lineInside) {
            m_parts.line(start, end);
            if (whole) m_parts.arrow(0, centre - along * radius, -along);
        } else {
            m_parts.centreMark(centre, radius);
        }
        m_parts.arrow(1, tip, inside || m_style.lineInside ? along : -along);
        if (!inside && m_parts.hasText()) lead(tip, place, along, text);
        return true;
    }

    /// A line from the circle to the text, which may be level.
    void lead(QPointF tip, QPointF place, QPointF along, QPointF text) {
        const QPointF base = place - m_parts.beside(text, text, along);
        const double side = QPointF::dotProduct(place - tip, text) < 0 ? -1 : 1;
        const double far = m_parts.reach(text, text) + m_parts.gap();
        const QPointF elbow = base - text * (side * far);
        m_parts.line(tip, elbow);
        m_parts.line(elbow, base + text * (side * far));
    }

    [[nodiscard]] bool drawOrdinate() {
        constexpr int alongX = 64;
        const QPointF x = m_parts.level(), y = left(x), origin = m_parts.point(10), from = m_parts.point(13),
                      to = m_parts.point(14);
        const bool sideways = m_record.whole(70) & alongX;
        const double measured = std::abs(QPointF::dotProduct(from - origin, sideways ? x : y));
        if (!m_parts.write(Measure::Distance, measured, length(to - from))) return false;
        QPointF along = sideways ? y : x;
        if (QPointF::dotProduct(to - from, along) < 0) along = -along;
        const QPointF text = m_parts.readable(along);
        const double far = m_parts.gap() + m_parts.reach(along, text);
        const QPointF aside = m_parts.beside(along, text, {});
        const auto told = m_parts.toldPlace();
        const bool possible = told && (m_parts.moved() || length(*told - to) < 4 * far);
        m_parts.place(possible ? *told : to + along * far + aside, text, aside.isNull());
        // Both ends of the line run straight, with a slanting piece between them.
        const double way = QPointF::dotProduct(to - from, along), arrow = m_style.arrow * m_style.scale;
        const double end = qMin(2 * arrow, way / 3),
                     start = qMin(m_style.extensionOffset * m_style.scale, way);
        if (std::abs(cross(along, to - from)) > end / 100) {
            m_parts.line(from + along * start, from + along * (way - 2 * end));
            m_parts.line(from + along * (way - 2 * end), to - along * end);
            m_parts.line(to - along * end, to);
        } else {
            m_parts.line(from + along * start, to);
        }
        if (!aside.isNull()) m_parts.line(to, to + along * 2 * far);
        return true;
    }

    const Records& m_record;
    DimensionParts m_parts;
    const DimensionStyle& m_style;
    const bool m_facesDown;
};

}  // namespace

bool drawDimension(const Records& record, Pen& pen, const Blocks& blocks) {
    // Other kinds have names of their own. One that is seen from its edge measures what can't be seen.
    constexpr double slanting = 1e-6;
    if (record.name() != "DIMENSION" || std::abs(std::abs(pen.plane().determinant()) - 1) > slanting)
        return false;
    return Dimension(record, pen, blocks).draw();
}

}  // namespace drawing::dxf
