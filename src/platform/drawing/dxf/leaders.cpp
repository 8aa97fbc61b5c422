#include "platform/drawing/dxf/leaders.h"

#include "platform/drawing/dxf/arrowheads.h"
#include "platform/drawing/dxf/lettering.h"
#include "platform/drawing/dxf/splines.h"

namespace drawing::dxf {

namespace {

/// A line that begins at what it points to.
void drawPointer(Pen& pen, std::vector<QPointF> points, bool curved, const Arrowhead& head, double size) {
    if (points.size() < 2) return;
    const QPointF tip = points[0];
    const double first = length(points[1] - tip);
    if (curved && points.size() > 2) {
        const std::vector<QPointF> fit = std::exchange(points, {});
        addSpline(points, {.fit = fit});
        if (points.size() < 2) return;  // all are in one place
    }
    // Where there is no room for an arrow, there is none.
    if (const double far = length(points[1] - tip); size > 0 && first >= size && far > 0) {
        const QPointF away = (points[1] - tip) / far;
        head.draw(pen, tip, -away, size);
        if (head.length() * size < far) points[0] = tip + away * (head.length() * size);
    }
    pen.add(Kind::Line, points);
}

/// Reads a leader with its note. What is inside what is told by marks of its own; how it is drawn follows at
/// the end.
class MultiLeader {
public:
    MultiLeader(const Records& record, Pen& pen, const Blocks& blocks)
        : m_record(record), m_pen(pen), m_blocks(blocks) {}

    void draw() {
        for (const Records::Value& value : m_record.values()) {
            const std::string_view mark = value.code >= 300 && value.code <= 305 ? m_record.text(value) : "";
            if (value.code == 300 && mark.starts_with("CONTEXT_DATA")) {
                m_place = Place::Note;
            } else if (value.code == 302 && mark.starts_with("LEADER{")) {
                m_place = Place::Leader;
                m_landings.emplace_back();
            } else if (value.code == 304 && mark.starts_with("LEADER_LINE{")) {
                m_place = Place::Line;
                m_lines.emplace_back();
            } else if (value.code == 305 && mark.starts_with('}')) {
                if (!m_landings.empty() && !m_lines.empty() && !m_lines.back().empty())
                    m_lines.back().push_back(m_landings.back().at);
                m_place = m_landings.empty() ? Place::Note : Place::Leader;
            } else if (value.code == 303 && mark.starts_with('}')) {
                m_place = Place::Note;
            } else if (value.code == 301 && mark.starts_with('}')) {
                m_place = Place::Outside;
            } else {
                take(value);
            }
        }
        const double wide = drawNote();
        enum { Invisible = 0, Curved = 2 };
        if (m_kind == Invisible) return;
        const Arrowhead head(m_pen.tables().name({m_head, true}), m_blocks);
        for (const std::vector<QPointF>& line : m_lines)
            drawPointer(m_pen, line, m_kind == Curved, head, m_arrow);
        for (const Landing& landing : m_landings) drawLanding(landing, wide);
    }

private:
    enum class Place { Outside, Note, Leader, Line };
    struct Landing {
        QPointF at, along;
        double length = 0;
    };

    void take(const Records::Value& value) {
        const auto number = [&] { return m_record.real(value); };
        if (m_place == Place::Line) {
            std::vector<QPointF>& line = m_lines.back();
            if (value.code == 10) line.emplace_back(number(), 0);
            if (value.code == 20 && !line.empty()) line.back().setY(number());
        } else if (m_place == Place::Leader) {
            Landing& landing = m_landings.back();
            if (value.code == 10) landing.at.setX(number());
            if (value.code == 20) landing.at.setY(number());
            if (value.code == 11) landing.along.setX(number());
            if (value.code == 21) landing.along.setY(number());
            if (value.code == 40) landing.length = number();
        } else if (m_place == Place::Note) {
            takeNote(value);
        } else {
            if (value.code == 170) m_kind = m_record.whole(value);
            if (value.code == 292) m_framed = m_record.whole(value);
            if (value.code == 342) m_head = m_record.text(value);
        }
    }

    void takeNote(const Records::Value& value) {
        const auto number = [&] { return m_record.real(value); };
        const auto whole = [&] { return m_record.whole(value); };
        if (value.code == 304) m_note.raw = m_pen.tables().decoded(m_record.text(value));
        if (value.code == 340) m_style = m_record.text(value);
        if (value.code == 12) m_note.at.setX(number());
        if (value.code == 22) m_note.at.setY(number());
        if (value.code == 13) m_note.along.setX(number());
        if (value.code == 23) m_note.along.setY(number());
        if (value.code == 41) m_note.height = number();
        if (value.code == 43) m_note.width = number();
        if (value.code == 45) m_note.spacing = number();
        if (value.code == 140) m_arrow = number();
        if (value.code == 145) m_gap = number();
        if (value.code == 296 && whole()) m_pen.omit(Omission::Block);  // in place of a text
        if (value.code == 171) m_note.corner = qBound(1, whole(), 3);
        if (value.code == 174) m_attached = whole();
        if (value.code == 175) m_attachedRight = whole();
        if (value.code == 291) m_note.hidesGround = whole();
    }

    /// How wide it is.
    double drawNote() {
        if (m_note.raw.isEmpty()) return 0;
        m_note.style = m_pen.tables().textStyle(m_pen.tables().name({m_style, true}));
        if (m_framed) m_note.frame = m_gap;
        return drawParagraphs(m_note, m_pen);
    }

    /// The last piece, which leads up to the note. It may go on below the words.
    void drawLanding(const Landing& landing, double wide) {
        const bool fromLeft = QPointF::dotProduct(landing.along, m_note.along) > 0;
        const int attached = fromLeft ? m_attached : m_attachedRight;
        enum { UnderLastLine = 5, UnderFirstLine = 6 };
        const bool under = wide > 0 && (attached == UnderLastLine || attached == UnderFirstLine);
        const double reach = landing.length + (under ? m_gap + wide : 0);
        if (reach > 0) m_pen.line(landing.at, landing.at + landing.along * reach);
    }

    const Records& m_record;
    Pen& m_pen;
    const Blocks& m_blocks;
    Place m_place = Place::Outside;
    Paragraphs m_note;
    std::vector<std::vector<QPointF>> m_lines;
    std::vector<Landing> m_landings;
    std::string m_head, m_style;
    double m_arrow = 0, m_gap = 0;
    int m_kind = 1, m_attached = 0, m_attachedRight = 0;
    bool m_framed = false;
};

}  // namespace

void drawLeader(const Records& record, Pen& pen, const Blocks& blocks) {
    const DimensionStyle style = pen.tables().dimensionStyle(record);
    const Arrowhead head(pen.tables().name(style.leaderArrow), blocks);
    const bool arrow = record.whole(71, 1), curved = record.whole(72);
    drawPointer(pen, record.points(10), curved, head, arrow ? style.arrow * style.scale : 0);
}

void drawMultiLeader(const Records& record, Pen& pen, const Blocks& blocks) {
    MultiLeader(record, pen, blocks).draw();
}

}  // namespace drawing::dxf
