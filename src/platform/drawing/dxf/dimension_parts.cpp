#include "platform/drawing/dxf/dimension_parts.h"

#include <QtMath>

#include "platform/drawing/dxf/lettering.h"
#include "platform/drawing/dxf/sheet.h"

namespace drawing::dxf {

namespace {

Arrowhead arrowhead(const DimensionStyle& style, int end, const Tables& tables, const Blocks& blocks) {
    if (style.tick > 0) return {"_oblique", blocks};
    const DimensionStyle::Named& own = end == 0 ? style.arrow1 : style.arrow2;
    return {tables.name(style.twoArrows ? own : style.arrows), blocks};
}

double arrowSize(const DimensionStyle& style) {
    return (style.tick > 0 ? 2 * style.tick : style.arrow) * style.scale;
}

/// The directions that are level are told the other way round.
QPointF levelOf(const Records& record) {
    const double turn = -qDegreesToRadians(record.real(51));
    return {std::cos(turn), std::sin(turn)};
}

}  // namespace

QPointF Course::at(double way) const {
    if (!(radius > 0)) return from + direction * way;
    return centre() - left(along(way)) * radius;
}

QPointF Course::along(double way) const {
    return radius > 0 ? Affine::turned(way / radius)(direction) : direction;
}

double Course::wayOf(QPointF point) const {
    const QPointF out = point - (radius > 0 ? centre() : from);
    if (!(radius > 0)) return QPointF::dotProduct(out, direction);
    const double turn = turnTo(std::atan2(QPointF::dotProduct(out, direction), -cross(direction, out)));
    // What is nearer to the start than to the end lies before the start.
    return radius * (turn > M_PI + span / radius / 2 ? turn - 2 * M_PI : turn);
}

double Course::asideOf(QPointF point) const {
    return radius > 0 ? radius - length(point - centre()) : cross(direction, point - from);
}

DimensionParts::DimensionParts(const Records& record, Pen& pen, const Blocks& blocks)
    : m_record(record),
      m_pen(pen),
      m_style(pen.tables().dimensionStyle(record)),
      m_look(pen.style()),
      m_fromDrawing(pen.plane().inverted()),
      m_level(levelOf(record)),
      m_arrows{arrowhead(m_style, 0, pen.tables(), blocks), arrowhead(m_style, 1, pen.tables(), blocks)} {}

bool DimensionParts::write(Measure kind, double measured, double line) {
    // Most dimensions of a drawing get the same size.
    constexpr double part = 1.0 / 30;
    if (!m_style.sized && line > 0 && m_style.text > 0)
        m_style.scale = std::exp2(std::round(qMax(0.0, std::log2(line * part / m_style.text))));
    constexpr int paper = 67;
    // A factor below 0 is one for sheets of paper only.
    double factor = kind == Measure::Angle ? 1 : m_style.factor;
    if (factor < 0) factor = m_record.whole(paper) ? -factor : 1;
    if (factor == 0) factor = 1;
    QString text = m_pen.tables().decoded(m_record.text(1));
    const QString mark = QStringLiteral("<>");
    if (text.isEmpty()) text = mark;
    if (text.contains(mark)) {
        if (!agrees(kind, measured, measured * factor)) return false;
        QString measure = measureText(kind, measured * factor, m_style, m_pen.tables());
        // People write the sign of a radius or a diameter themselves, too.
        const QString before = plainText(text.left(text.indexOf(mark))).trimmed();
        if (!before.isEmpty() && !measure.isEmpty() && !measure[0].isDigit() && before.back() == measure[0])
            measure.remove(0, 1);
        text.replace(mark, measure);
    }
    if (!text.trimmed().isEmpty()) set(text);
    return true;
}

bool DimensionParts::isChecked() const {
    constexpr int unknown = -1;
    const double told = m_record.real(42);
    // Where the text comes after it, it is the text's angle: that is how a widespread library writes it.
    const std::vector<Records::Value>& values = m_record.values();
    const auto measure = std::ranges::find(values, 42, &Records::Value::code);
    const bool angle = std::any_of(measure, values.end(), [](const auto& value) { return value.code == 1; });
    return told != 0 && told != unknown && !angle;
}

/// Files may tell what was measured, with or without the factor. What differs from that isn't to be trusted.
bool DimensionParts::agrees(Measure kind, double measured, double multiplied) const {
    if (!isChecked()) return true;
    const double told = m_record.real(42);
    constexpr double part = 0.005;
    const double rounding = std::pow(10, -m_style.decimals) / 2;
    const auto same = [&](double value) {
        return std::abs(std::abs(told) - value) <= qMax(rounding, value * part);
    };
    return same(measured) || same(multiplied) ||
           (kind == Measure::Angle && same(qRadiansToDegrees(measured)));
}

void DimensionParts::set(const QString& text) {
    Paragraphs paragraphs;
    paragraphs.raw = "\\A1;" + text;  // tolerances are in the middle beside their measure
    const std::string style = m_pen.tables().name(m_style.textStyle);
    paragraphs.style = m_pen.tables().textStyle(style.empty() ? "standard" : style);
    paragraphs.height = paragraphs.style.height > 0 ? paragraphs.style.height : m_style.text * m_style.scale;
    constexpr int middle = 5;
    paragraphs.corner = middle;
    Style look = m_look;
    look.colour = Tables::colour(m_style.textColour);
    Pen pen(m_pen.tables(), m_text, look, {});
    drawParagraphs(paragraphs, pen);
    Box box;
    for (const Shape& shape : m_text.shapes) {
        if (shape.kind != Kind::Text) continue;
        const QPointF* points = &m_text.points[shape.first];
        const double width = double(m_pen.tables().shared().letterings[shape.count].width);
        box.add(points[0]);
        box.add(points[0] + (points[1] - points[0]) * width + (points[2] - points[0]));
    }
    if (box.empty()) return;
    // What stands above or below a line of text counts, too.
    m_size = {box.width(), box.height()};
    const QPointF centre((box.left + box.right) / 2, (box.top + box.bottom) / 2);
    for (QPointF& point : m_text.points) point -= centre;
}

void DimensionParts::place(QPointF middle, QPointF along, bool onLine) {
    if (!hasText()) return;
    const QPointF up = left(along);
    const Affine toDrawing{along.x(), along.y(), up.x(), up.y(), middle.x(), middle.y()};
    m_toText = toDrawing.inverted();
    m_middle = middle;
    m_margin = onLine ? gap() : -m_size.height() / 10;
    for (const Shape& shape : m_text.shapes) {
        m_pen.setStyle(m_pen.tables().shared().styles[shape.style]);
        std::vector<QPointF> points(pointsOf(shape));
        for (std::size_t n = 0; n < points.size(); ++n) points[n] = toDrawing(m_text.points[shape.first + n]);
        m_pen.add(shape.kind, points);
        if (shape.kind == Kind::Text) m_pen.content().shapes.back().count = shape.count;
    }
    if (!(m_style.gap < 0)) return;
    const double x = m_size.width() / 2 + gap(), y = m_size.height() / 2 + gap();
    std::vector<QPointF> frame = {{-x, -y}, {x, -y}, {x, y}, {-x, y}, {-x, -y}};
    for (QPointF& point : frame) point = toDrawing(point);
    use(m_style.lineColour, m_style.lineWeight);
    m_pen.add(Kind::Line, frame);
}

double DimensionParts::reach(QPointF direction, QPointF along) const {
    return (std::abs(QPointF::dotProduct(direction, along)) * m_size.width() +
            std::abs(cross(direction, along)) * m_size.height()) /
           2;
}

QPointF DimensionParts::textDirection(QPointF line, bool inside) const {
    if (const double turn = m_record.real(53); turn != 0)
        return Affine::turned(qDegreesToRadians(turn))({1, 0});
    return (inside ? m_style.levelInside : m_style.levelOutside) ? m_level : readable(line);
}

QPointF DimensionParts::beside(QPointF line, QPointF text, QPointF outwards) const {
    enum { Centred, Above, Outside, Standard, Below };
    constexpr double slanting = 1e-4;
    const QPointF up = left(text);
    const double middle = m_size.height() / 2;
    if (m_style.above == Centred) return up * (m_style.raised * 2 * middle);
    if (std::abs(cross(line, text)) > slanting) return {};  // it would touch the line
    const bool below =
        m_style.above == Below || (m_style.above == Outside && QPointF::dotProduct(outwards, up) < 0);
    return up * (below ? -middle - gap() : middle + gap());
}

QPointF DimensionParts::readable(QPointF direction) const {
    constexpr double nearlyUpright = 1e-4;
    const double forwards = QPointF::dotProduct(direction, m_level), upwards = cross(m_level, direction);
    return forwards > nearlyUpright || (forwards > -nearlyUpright && upwards > 0) ? direction : -direction;
}

std::optional<QPointF> DimensionParts::toldPlace() const {
    const QPointF told = m_record.point(11);
    return moved() || !told.isNull() ? std::optional(told) : std::nullopt;
}

bool DimensionParts::moved() const {
    constexpr int movedFlag = 128;
    return m_record.has(11) && m_record.whole(70) & movedFlag;
}

double DimensionParts::arrowRoom(int end) const {
    return m_arrows[end].length() * arrowSize(m_style);
}

void DimensionParts::use(int colour, int weight) {
    Style look = m_look;
    look.colour = Tables::colour(colour);
    look.weight = weight;
    m_pen.setStyle(look);
}

bool DimensionParts::covers(QPointF point) const {
    const QPointF at = m_toText(point);
    return hasText() && std::abs(at.x()) < m_size.width() / 2 + m_margin &&
           std::abs(at.y()) < m_size.height() / 2 + m_margin;
}

void DimensionParts::line(const Course& course, double from, double to, bool halves) {
    use(m_style.lineColour, m_style.lineWeight);
    if (!(to > from)) return;
    const double nearest = qBound(from, course.wayOf(m_middle), to);
    const bool covered = covers(course.at(nearest)), split = halves && (m_style.noLine1 || m_style.noLine2);
    if (!covered && !split) return drawPiece(course, from, to);
    // Up to the text, and on from there.
    const auto edge = [&](double outside) {
        if (!covered) return (from + to) / 2;
        if (covers(course.at(outside))) return outside;
        double inside = nearest;
        for (int step = 0; step < 30; ++step) {
            const double middle = (inside + outside) / 2;
            (covers(course.at(middle)) ? inside : outside) = middle;
        }
        return outside;
    };
    if (!halves || !m_style.noLine1) drawPiece(course, from, edge(from));
    if (!halves || !m_style.noLine2) drawPiece(course, edge(to), to);
}

void DimensionParts::line(QPointF from, QPointF to) {
    const double size = length(to - from);
    if (size > 0) line({from, (to - from) / size, size}, 0, size);
}

void DimensionParts::drawPiece(const Course& course, double from, double to) {
    if (!(to > from)) return;
    if (!(course.radius > 0)) return m_pen.line(course.at(from), course.at(to));
    const QPointF start = course.at(from) - course.centre();
    m_pen.circle(course.centre(), course.radius, std::atan2(start.y(), start.x()),
                 (to - from) / course.radius);
}

void DimensionParts::arrow(int end, QPointF tip, QPointF direction) {
    use(m_style.lineColour, m_style.lineWeight);
    m_arrows[end].draw(m_pen, tip, direction, arrowSize(m_style));
}

void DimensionParts::extension(int end, QPointF from, QPointF to) {
    const double far = length(to - from), scale = m_style.scale, offset = m_style.extensionOffset * scale;
    if ((end == 0 ? m_style.noExtension1 : m_style.noExtension2) || !(far > 0)) return;
    use(m_style.extensionColour, m_style.extensionWeight);
    const QPointF along = (to - from) / far;
    double start = qMin(offset, far);
    if (m_style.fixedExtension) start = qMax(start, far - m_style.extensionLength * scale);
    m_pen.line(from + along * start, to + along * m_style.extensionBeyond * scale);
}

void DimensionParts::centreMark(QPointF centre, double radius) {
    const double size = std::abs(m_style.centre) * m_style.scale;
    if (!(size > 0)) return;
    use(m_style.extensionColour, m_style.extensionWeight);
    for (const QPointF along : {QPointF(1, 0), QPointF(0, 1)}) {
        m_pen.line(centre - along * size, centre + along * size);
        if (!(m_style.centre < 0) || radius < 2 * size) continue;
        // Lines through the whole circle.
        for (const double side : {-1, 1})
            m_pen.line(centre + along * side * 2 * size, centre + along * side * (radius + size));
    }
}

}  // namespace drawing::dxf
