#include "platform/drawing/dxf/dimension_line.h"

namespace drawing::dxf {

namespace {

/// Where the text and the arrows are: between the extension lines, or outside.
struct Fit {
    bool textInside = true, arrowsInside = true;
};

Fit fitting(const DimensionParts& parts, double room, double text) {
    const DimensionStyle& style = parts.style();
    const double arrows = 2 * parts.arrowRoom();
    const bool beside = style.above != 0 && !style.levelInside;
    const bool both = (beside ? qMax(text, arrows) : text + arrows) <= room;
    enum { TextFirst = 2, Best = 3 };
    Fit fit{both, both};
    if (both) return fit;
    if (style.fit != TextFirst && style.fit != 0) fit.textInside = text <= room;
    if (style.fit == TextFirst || (style.fit == Best && !fit.textInside)) fit.arrowsInside = arrows <= room;
    if (style.forcedInside) fit.textInside = true;
    return fit;
}

class DimensionLine {
public:
    DimensionLine(DimensionParts& parts, const Course& course)
        : m_parts(parts),
          m_course(course),
          m_fit(fitting(parts, course.span, 2 * (reach(course.span / 2, true) + parts.gap()))) {}

    void draw(QPointF outwards, int start) {
        const double span = m_course.span, arrow = m_parts.arrowRoom();
        const DimensionStyle& style = m_parts.style();
        placeText(outwards);
        if (m_fit.arrowsInside) {
            const double beyond = arrow > 0 ? 0 : style.lineBeyond * style.scale;
            m_parts.line(m_course, m_parts.arrowRoom(start) - beyond,
                         span - m_parts.arrowRoom(1 - start) + beyond, true);
        } else {
            if (style.lineInside) m_parts.line(m_course, 0, span, true);
            m_parts.line(m_course, -2 * arrow, -m_parts.arrowRoom(start));
            m_parts.line(m_course, span + m_parts.arrowRoom(1 - start), span + 2 * arrow);
        }
        // The ends of an arrow lie on the line, which may be bent.
        const double tail = m_fit.arrowsInside ? arrow : -arrow;
        drawArrow(start, 0, tail);
        drawArrow(1 - start, span, span - tail);
        drawToText();
    }

private:
    /// A text that isn't between the arrows may have a line that leads to it.
    void drawToText() {
        enum { WithLine, Leader };
        const int moved = m_parts.style().moved;
        const double span = m_course.span, far = reach(m_text, false);
        if (!m_parts.hasText()) return;
        if (m_parts.moved() && moved == Leader)
            return m_parts.line(m_course.at(span / 2), *m_parts.toldPlace());
        const double aside = std::abs(m_course.asideOf(m_parts.textPlace()));
        if (m_fit.textInside || moved != WithLine || aside > m_parts.textHeight() + 2 * m_parts.gap()) return;
        if (m_text < 0) m_parts.line(m_course, m_text - far, 0);
        if (m_text > span) m_parts.line(m_course, span, m_text + far);
    }

    /// How far the text reaches along the line to either side, somewhere on the line.
    [[nodiscard]] double reach(double way, bool inside) const {
        const QPointF along = m_course.along(way);
        return m_parts.reach(along, m_parts.textDirection(along, inside));
    }

    void placeText(QPointF outwards) {
        m_text = usualPlace();
        if (const std::optional<QPointF> told = m_parts.toldPlace()) {
            const double way = m_course.wayOf(*told), aside = m_course.asideOf(*told);
            if (m_parts.moved()) {
                take(way);
                return m_parts.place(*told, m_parts.textDirection(m_course.along(way), m_fit.textInside));
            }
            // Some programs write texts above the line, whatever they say in the style.
            constexpr double rounding = 0.95;
            const double clear = m_parts.textHeight() / 2;
            const bool beside = std::abs(aside) > rounding * clear;
            if (possible(way, aside) && (beside || hasRoom(way))) take(way);
            if (m_text == way && beside) {
                const QPointF along = m_course.along(way);
                const double far = qMax(std::abs(aside), clear + m_parts.gap() / 2);
                return m_parts.place(m_course.at(way) + left(along) * std::copysign(far, aside),
                                     m_parts.readable(along), false);
            }
        }
        const QPointF along = m_course.along(m_text), text = m_parts.textDirection(along, m_fit.textInside);
        const QPointF aside = m_parts.beside(along, text, outwards);
        m_parts.place(m_course.at(m_text) + aside, text, aside.isNull());
    }

    /// On its way along the line.
    [[nodiscard]] double usualPlace() const {
        const double span = m_course.span, gap = m_parts.gap(), arrow = m_parts.arrowRoom();
        if (!m_fit.textInside) return span + gap + reach(span, false) + (m_fit.arrowsInside ? 0 : 2 * arrow);
        enum { ByFirst = 1, BySecond, OverFirst, OverSecond };
        const double edge = qMin(span / 2, arrow + gap + reach(0, true));
        const int justified = m_parts.style().justified;
        if (justified == ByFirst || justified == OverFirst) return edge;
        return justified == BySecond || justified == OverSecond ? span - edge : span / 2;
    }

    /// Whether a file may mean the place that it tells. Some programs only repeat another point.
    [[nodiscard]] bool possible(double way, double aside) const {
        const double span = m_course.span, far = reach(span / 2, true) + 4 * m_parts.textHeight();
        constexpr double end = 1e-3;
        return std::abs(way - span / 2) < span / 2 + 2 * far && std::abs(aside) < far &&
               std::abs(way) > end * span && std::abs(way - span) > end * span;
    }

    /// Whether the line has room for the text somewhere.
    [[nodiscard]] bool hasRoom(double way) const {
        const double span = m_course.span, outside = std::abs(way - span / 2) - span / 2;
        if (outside < 0) return m_fit.textInside;
        return outside >= (m_fit.arrowsInside ? 0 : 2 * m_parts.arrowRoom()) + reach(way, false);
    }

    void take(double way) {
        m_text = way;
        m_fit.textInside = way > 0 && way < m_course.span;
    }

    void drawArrow(int end, double tip, double tail) {
        const QPointF way = m_course.at(tip) - m_course.at(tail), along = m_course.along(tip);
        const double size = length(way);
        m_parts.arrow(end, m_course.at(tip), size > 0 ? way / size : tip > 0 ? along : -along);
    }

    DimensionParts& m_parts;
    const Course& m_course;
    Fit m_fit;
    double m_text = 0;  ///< where its middle is on the way along the line
};

}  // namespace

void drawDimensionLine(DimensionParts& parts, const Course& course, QPointF outwards, int start) {
    DimensionLine(parts, course).draw(outwards, start);
}

}  // namespace drawing::dxf
