#include "platform/drawing/dxf/leaders.h"

#include "platform/drawing/dxf/lettering.h"
#include "platform/drawing/dxf/splines.h"

namespace drawing::dxf {

namespace {

void drawArrow(Pen& pen, QPointF tip, QPointF from, double size) {
    const double far = length(from - tip);
    if (!(size > 0) || far < size) return;
    const QPointF back = (from - tip) * (size / far), side = left(back) / 6;
    const QPointF corners[] = {tip, tip + back + side, tip + back - side};
    pen.add(Kind::Area, corners);
}

/// Reads a leader with its note. What is inside what is told by marks of its own.
class MultiLeader {
public:
    MultiLeader(const Records& record, Pen& pen) : m_record(record), m_pen(pen) {}

    void draw() {
        for (const Records::Value& value : m_record.values()) {
            const std::string_view mark = value.code >= 300 && value.code <= 305 ? m_record.text(value) : "";
            if (value.code == 300 && mark.starts_with("CONTEXT_DATA")) {
                m_place = Place::Note;
            } else if (value.code == 302 && mark.starts_with("LEADER{")) {
                m_place = Place::Leader;
                m_ending = m_elbow = {};
                m_landing = 0;
            } else if (value.code == 304 && mark.starts_with("LEADER_LINE{")) {
                m_place = Place::Line;
                m_line.clear();
            } else if (value.code == 305 && mark.starts_with('}')) {
                drawLine();
                m_place = Place::Leader;
            } else if (value.code == 303 && mark.starts_with('}')) {
                if (m_landing > 0) m_pen.line(m_ending, m_ending + m_elbow * m_landing);
                m_place = Place::Note;
            } else if (value.code == 301 && mark.starts_with('}')) {
                m_place = Place::Outside;
            } else {
                take(value);
            }
        }
        if (m_note.raw.isEmpty()) return;
        m_note.style = m_pen.tables().textStyle({});
        drawParagraphs(m_note, m_pen);
    }

private:
    enum class Place { Outside, Note, Leader, Line };

    void take(const Records::Value& value) {
        const auto number = [&] { return m_record.real(value); };
        if (m_place == Place::Line) {
            if (value.code == 10) m_line.emplace_back(number(), 0);
            if (value.code == 20 && !m_line.empty()) m_line.back().setY(number());
        } else if (m_place == Place::Leader) {
            if (value.code == 10) m_ending.setX(number());
            if (value.code == 20) m_ending.setY(number());
            if (value.code == 11) m_elbow.setX(number());
            if (value.code == 21) m_elbow.setY(number());
            if (value.code == 40) m_landing = number();
        } else if (m_place == Place::Note) {
            if (value.code == 304) m_note.raw = m_pen.tables().decoded(m_record.text(value));
            if (value.code == 12) m_note.at.setX(number());
            if (value.code == 22) m_note.at.setY(number());
            if (value.code == 13) m_note.along.setX(number());
            if (value.code == 23) m_note.along.setY(number());
            if (value.code == 41) m_note.height = number();
            if (value.code == 43) m_note.width = number();
            if (value.code == 140) m_arrow = number();
            if (value.code == 296 && m_record.whole(value))
                m_pen.omit(Omission::Block);  // in place of a text
            if (value.code == 171) m_note.corner = qBound(1, m_record.whole(value), 3);
        }
    }

    void drawLine() {
        if (m_line.empty()) return;
        m_line.push_back(m_ending);
        m_pen.add(Kind::Line, m_line);
        drawArrow(m_pen, m_line[0], m_line[1], m_arrow);
    }

    const Records& m_record;
    Pen& m_pen;
    Place m_place = Place::Outside;
    Paragraphs m_note;
    std::vector<QPointF> m_line;
    QPointF m_ending, m_elbow;
    double m_landing = 0, m_arrow = 0;
};

}  // namespace

void drawLeader(const Records& record, Pen& pen) {
    const std::vector<QPointF> points = record.points(10);
    std::vector<QPointF> line = points;
    if (const bool curved = record.whole(72); curved && points.size() > 2) {
        line.clear();
        addSpline(line, {.fit = points});
    }
    pen.add(Kind::Line, line);
    const DimensionStyle style = pen.tables().dimensionStyle(record);
    if (record.whole(71, 1) && points.size() > 1)
        drawArrow(pen, points[0], points[1], style.arrow * style.scale);
}

void drawMultiLeader(const Records& record, Pen& pen) {
    MultiLeader(record, pen).draw();
}

}  // namespace drawing::dxf
