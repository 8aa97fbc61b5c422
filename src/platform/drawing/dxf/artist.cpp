#include "platform/drawing/dxf/artist.h"

#include <QPainterPath>
#include <QPicture>
#include <QtMath>

namespace drawing::dxf {

namespace {

constexpr int usualWeight = 25, heaviest = 211;  // hundredths of a millimetre
constexpr double widest = 10'000;                // dots: enough to cover any picture

double brightness(QRgb colour) {
    return 0.2126 * qRed(colour) + 0.7152 * qGreen(colour) + 0.0722 * qBlue(colour);
}

/// Drawings are mostly made on a black screen. A line that would be lost on the ground keeps its hue, and
/// gets as much darker or lighter as it needs.
QRgb readable(QRgb colour, QRgb ground) {
    constexpr double palest = 0.55, lighter = 60;
    const double own = brightness(colour), paper = brightness(ground);
    const bool light = qGray(ground) >= 128;
    const double limit = light ? paper * palest : paper + lighter;
    if (light ? own <= limit : own >= limit) return colour;
    const double towards = light ? 0 : 255, part = (limit - own) / (towards - own);
    const auto mixed = [&](int value) { return qRound(value + (towards - value) * part); };
    return qRgb(mixed(qRed(colour)), mixed(qGreen(colour)), mixed(qBlue(colour)));
}

}  // namespace

Artist::Artist(const Shared& shared, const Styles& looks, const Look& look, QPaintDevice& picture,
               const Stop& stop)
    : m_shared(shared),
      m_looks(looks),
      m_look(look),
      m_stop(stop),
      m_ground(look.background.rgb()),
      m_contrast(qGray(m_ground) >= 128 ? qRgb(0, 0, 0) : qRgb(255, 255, 255)),
      m_image(dynamic_cast<const QImage*>(&picture)),
      m_recording(dynamic_cast<const QPicture*>(&picture)),
      m_canvas(picture, &m_painter),
      m_painter(&picture) {
    m_painter.setRenderHint(QPainter::Antialiasing);
}

void Artist::draw(const Sheet& sheet, const Window& window) {
    m_window = window;
    m_canvas.setClip(window.clip);
    m_painter.resetTransform();
    m_painter.setClipRect(window.clip);
    m_scale = window.place.scale();
    if (!(m_scale > 0) || window.clip.isEmpty()) return;
    if (window.outline.empty()) return drawShapes(sheet);

    QPainterPath outline;
    m_points = window.outline;
    cutToSeen();
    outline.addPolygon(QPolygonF(QList<QPointF>(m_points.begin(), m_points.end())));
    if (!m_image) {
        m_painter.setClipPath(outline, Qt::IntersectClip);
        return drawShapes(sheet);
    }
    // Most lines are drawn past the painter. So what was beside the outline is put back.
    const QImage before = m_image->copy(window.clip);
    drawShapes(sheet);
    outline.addRect(window.clip);
    m_painter.setClipPath(outline, Qt::IntersectClip);
    m_painter.drawImage(window.clip.topLeft(), before);
}

void Artist::drawShapes(const Sheet& sheet) {
    // What can be seen, in the sheet's measure; thick lines reach in from beside it.
    const double edge = qMax(2.0, heaviest / 100.0 * m_window.millimetre);
    const Affine back = m_window.place.inverted();
    Box seen;
    const QRectF area = QRectF(m_window.clip).adjusted(-edge, -edge, edge, edge);
    for (const QPointF corner : {area.topLeft(), area.topRight(), area.bottomLeft(), area.bottomRight()})
        seen.add(back(corner));
    const auto isSeen = [&](const Bounds& bounds) {
        return double(bounds.left) <= seen.right && double(bounds.right) >= seen.left &&
               double(bounds.top) <= seen.bottom && double(bounds.bottom) >= seen.top;
    };
    const double dot = 1 / m_scale;
    const auto drawDot = [&](const Bounds& bounds, const Ink& ink) {
        const double size = double(qMax(bounds.right - bounds.left, bounds.bottom - bounds.top)) * m_scale;
        constexpr double faintest = 0.35;
        m_canvas.dot(at({(double(bounds.left) + double(bounds.right)) / 2,
                         (double(bounds.top) + double(bounds.bottom)) / 2}),
                     qBound(faintest, size, 1.0), ink.colour);
    };
    const auto isDot = [&](const Bounds& bounds) {
        return double(bounds.right - bounds.left) < dot && double(bounds.bottom - bounds.top) < dot;
    };

    quint32 look = ~0u;
    Ink present;
    const auto inkOf = [&](const Shape& shape) -> const Ink& {
        if (shape.style != look) present = ink(look = shape.style);
        return present;
    };
    for (std::size_t group = 0; group < sheet.groups.size(); ++group) {
        if (!isSeen(sheet.groups[group])) continue;
        if (m_stop.asked()) return;
        constexpr uint mostRecorded = 64 << 20;
        if (m_recording && m_recording->size() > mostRecorded) throw TooManyLines();
        const std::size_t first = group * Sheet::group,
                          last = qMin(first + Sheet::group, sheet.shapes.size());
        if (isDot(sheet.groups[group])) {
            if (const Ink& one = inkOf(sheet.shapes[first]); !one.hidden) drawDot(sheet.groups[group], one);
            continue;
        }
        for (std::size_t n = first; n < last; ++n) {
            if (!isSeen(sheet.bounds[n])) continue;
            const Shape& shape = sheet.shapes[n];
            const Ink& one = inkOf(shape);
            if (one.hidden) continue;
            if (isDot(sheet.bounds[n]) && shape.kind != Kind::Dot && shape.kind != Kind::Mask)
                drawDot(sheet.bounds[n], one);
            else
                drawShape(shape, sheet.points.data() + shape.first, one);
        }
    }
}

Artist::Ink Artist::ink(quint32 number) const {
    const Style& style = m_looks[number];
    Ink ink;
    const bool contrasts = m_look.monochrome || style.colour == Style::ink;
    ink.filling = QColor(contrasts ? m_contrast : style.colour);
    ink.colour = readable(ink.filling.rgb(), m_ground);
    if (style.opacity >= 0) ink.filling.setAlpha(style.opacity);
    const int weight = style.weight < 0 ? usualWeight : qMin(style.weight, heaviest);
    ink.width = qBound(1.0, weight / 100.0 * m_window.millimetre, widest);
    if (style.dashes > 0 && !m_shared.dashes[std::size_t(style.dashes)].empty())
        ink.dashes = &m_shared.dashes[std::size_t(style.dashes)];
    if (const auto signs = m_shared.signs.find(style.dashes); ink.dashes && signs != m_shared.signs.end())
        ink.signs = &signs->second;
    ink.dashScale = double(style.dashScale) * (m_window.dashes > 0 ? m_window.dashes : m_scale);
    ink.dashesByPiece = style.dashesByPiece;
    ink.hidden = m_look.printed && !m_shared.layers[std::size_t(style.layer)].plotted;
    if (const std::vector<int>* hidden = m_window.hiddenLayers)
        ink.hidden |= std::find(hidden->begin(), hidden->end(), style.layer) != hidden->end();
    return ink;
}

QRgb Artist::faded(QRgb colour, double part) const {
    const auto mixed = [part](int ink, int ground) { return int(ink * part + ground * (1 - part)); };
    return qRgb(mixed(qRed(colour), qRed(m_ground)), mixed(qGreen(colour), qGreen(m_ground)),
                mixed(qBlue(colour), qBlue(m_ground)));
}

void Artist::drawShape(const Shape& shape, const QPointF* points, const Ink& ink) {
    switch (shape.kind) {
        case Kind::Line:
            return drawLines(shape, points, ink);
        case Kind::Arc:
            return drawArc(points, ink);
        case Kind::Area:
            return fill(points, shape.count, ink.filling, Qt::OddEvenFill);
        case Kind::Band:
            return fill(points, shape.count, ink.colour, Qt::WindingFill);
        case Kind::Dashes:
            return drawWideDashes(shape, points, ink);
        case Kind::Mask:
            return fill(points, shape.count, m_look.background, Qt::OddEvenFill);
        case Kind::Pattern:
            return drawPattern(shape, points, ink);
        case Kind::Text:
            return drawText(m_shared.letterings[shape.count], at(points[0]), at(points[1]) - at(points[0]),
                            at(points[2]) - at(points[0]), ink);
        case Kind::Dot: {
            const QPointF middle = at(points[0]), half(qMax(1.0, ink.width / 2), 0);
            return m_canvas.line(middle - half, middle + half, 2 * half.x(), ink.colour);
        }
        case Kind::Insert:
        case Kind::Ray:
        case Kind::Omitted:
            break;
    }
}

/// Thick lines need round ends, where the next one goes on; with thin ones nobody sees it.
void Artist::drawWhole(QPointF from, QPointF to, const Ink& ink) {
    constexpr double thin = 2, thick = 4;
    if (ink.width < thin) return m_canvas.line(from, to, ink.width, ink.colour);
    if (!m_canvas.clipped(from, to, 2 * ink.width)) return;
    const double size = length(to - from);
    if (ink.width < thick && size > 0) {
        const QPointF further = (to - from) * (ink.width / 2 / size);
        return m_canvas.line(from - further, to + further, ink.width, ink.colour);
    }
    m_painter.setPen(QPen(QColor(ink.colour), ink.width, Qt::SolidLine, Qt::RoundCap));
    m_painter.drawLine(from, to);
}

void Artist::drawLines(const Shape& shape, const QPointF* points, const Ink& ink) {
    QPointF last = at(points[0]);
    double passed = 0, all = 0;
    if (ink.dashes && !ink.dashesByPiece)
        for (std::size_t n = 1; n < shape.count; ++n) all += length(points[n] - points[n - 1]) * m_scale;
    const Fit fit = fitted(ink, all);
    for (std::size_t n = 1; n < shape.count; ++n) {
        const QPointF next = at(points[n]);
        // Corners closer together than can be seen are passed over.
        constexpr double near = 0.7;
        if (n + 1 < shape.count && std::abs(next.x() - last.x()) < near &&
            std::abs(next.y() - last.y()) < near)
            continue;
        if (ink.dashes && ink.dashesByPiece) {
            drawPiece(last, next, ink, 0, fitted(ink, length(next - last)));
        } else {
            drawPiece(last, next, ink, passed, fit);
            if (ink.dashes) passed += length(next - last);
        }
        last = next;
    }
}

void Artist::drawArc(const QPointF* points, const Ink& ink) {
    const QPointF centre = at(points[0]), first = at(points[1]) - centre, second = at(points[2]) - centre;
    const double radius = qMax(length(first), length(second)), whole = turnOf(points);
    const auto point = [&](double angle) {
        return centre + first * std::cos(angle) + second * std::sin(angle);
    };
    constexpr double rounding = 1e-6;
    const double all = radius * whole;
    const Fit fit = whole < 2 * M_PI - rounding ? fitted(ink, all) : Fit{all, 0, 0};
    const QRectF seen = QRectF(m_canvas.clip()).adjusted(-ink.width, -ink.width, ink.width, ink.width);
    // Halved until it is straight to the eye; halves that can't be seen are left at once.
    const auto part = [&](const auto& self, double from, double to, QPointF start, QPointF end,
                          int depth) -> void {
        const double turn = to - from;
        const double bow = turn > M_PI / 2 ? 2 * radius : radius * (1 - std::cos(turn / 2));
        constexpr double straight = 0.12;
        constexpr int deepest = 30;
        if (qMin(start.x(), end.x()) - bow > seen.right() || qMax(start.x(), end.x()) + bow < seen.left() ||
            qMin(start.y(), end.y()) - bow > seen.bottom() || qMax(start.y(), end.y()) + bow < seen.top())
            return;
        if (depth >= deepest || (bow < straight && turn < M_PI / 2))
            return drawPiece(start, end, ink, from * radius, fit);
        const double middle = from + turn / 2;
        const QPointF between = point(middle);
        self(self, from, middle, start, between, depth + 1);
        self(self, middle, to, between, end, depth + 1);
    };
    part(part, 0, whole, point(0), point(whole), 0);
}

void Artist::fill(const QPointF* points, std::size_t count, const QColor& colour, Qt::FillRule rule) {
    m_points.clear();
    for (std::size_t n = 0; n < count; ++n) m_points.push_back(at(points[n]));
    fillPoints(colour, rule);
}

/// Leaves out what of an outline is far beside the picture: painters know no places that are very far away.
void Artist::cutToSeen() {
    Box box;
    for (const QPointF& point : m_points) box.add(point);
    constexpr double beside = 100, far = 8000;
    const QRectF seen = QRectF(m_canvas.clip()).adjusted(-beside, -beside, beside, beside);
    if (box.left < -far || box.top < -far || box.right > far || box.bottom > far) {
        cut(m_points, [&](QPointF p) { return p.x() - seen.left(); });
        cut(m_points, [&](QPointF p) { return seen.right() - p.x(); });
        cut(m_points, [&](QPointF p) { return p.y() - seen.top(); });
        cut(m_points, [&](QPointF p) { return seen.bottom() - p.y(); });
    }
}

void Artist::fillPoints(const QColor& colour, Qt::FillRule rule) {
    cutToSeen();
    if (m_points.size() < 3) return;
    m_painter.setPen(Qt::NoPen);
    m_painter.setBrush(colour);
    m_painter.drawPolygon(m_points.data(), int(m_points.size()), rule);
}

/// Letters of which only a part may be seen: a painter would fill all of them.
void Artist::drawOutlines(const QString& text, const QFont& font, const QTransform& place, const Ink& ink) {
    QPainterPath path;
    path.addText({}, font, text);
    m_points.clear();
    for (const QPolygonF& outline : path.toSubpathPolygons(place)) {
        m_points.insert(m_points.end(), outline.begin(), outline.end());
        m_points.push_back(m_points.front());  // all hang together, see the areas of hatches
    }
    fillPoints(ink.colour, Qt::WindingFill);
}

void Artist::drawText(const Lettering& lettering, QPointF start, QPointF along, QPointF up, const Ink& ink) {
    const double width = double(lettering.width);
    constexpr double readable = 2.2;
    if (length(up) < readable || length(along) < readable / 4) {
        // A grey stroke shows where words are.
        const QPointF middle = start + up / 2;
        return m_canvas.line(middle, middle + along * width, qMax(1.0, length(up) * 0.7),
                             faded(ink.colour, 0.4));
    }
    const Face& face = m_shared.faces[std::size_t(lettering.face)];
    const QPointF x = along * (face.wide / face.capital), y = -up / face.capital;
    const QTransform place(x.x(), x.y(), y.x(), y.y(), start.x(), start.y());
    constexpr double large = 400;
    if (qMax(length(up), length(along)) > large) return drawOutlines(lettering.text, face.font, place, ink);
    m_painter.setTransform(place);
    m_painter.setPen(QColor(ink.colour));
    m_painter.setFont(face.font);
    m_painter.drawText(QPointF(), lettering.text);
    m_painter.resetTransform();
    constexpr double under = -0.2, over = 1.25, through = 0.4;
    for (const auto& [drawn, height] :
         {std::pair(lettering.underlined, under), {lettering.overlined, over}, {lettering.struck, through}})
        if (drawn)
            m_canvas.line(start + up * height, start + up * height + along * width, ink.width, ink.colour);
}

}  // namespace drawing::dxf
