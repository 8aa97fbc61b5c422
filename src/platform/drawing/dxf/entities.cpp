#include "platform/drawing/dxf/entities.h"

#include <QtMath>

#include "platform/drawing/dxf/dimensions.h"
#include "platform/drawing/dxf/hatches.h"
#include "platform/drawing/dxf/leaders.h"
#include "platform/drawing/dxf/lettering.h"
#include "platform/drawing/dxf/multi_lines.h"
#include "platform/drawing/dxf/proxies.h"
#include "platform/drawing/dxf/splines.h"
#include "platform/drawing/dxf/tolerances.h"

namespace drawing::dxf {

namespace {

struct Look {
    Style style;
    bool hidden = false;
};

/// What all entities may say about their look, which stands near their start.
Look lookOf(const Records& record, Tables& tables) {
    constexpr std::size_t near = 40;
    Look look;
    bool named = false;
    int colour = 256;  // by layer
    std::optional<int> trueColour;
    std::size_t seen = 0;
    for (const Records::Value& value : record.values()) {
        if (value.code == 310) continue;
        if (++seen > near || value.code == 101) break;
        switch (value.code) {
            case 8:
                if (!std::exchange(named, true)) look.style.layer = tables.layer(record.text(value));
                break;
            case 6:
                look.style.dashes = tables.dashes(record.text(value));
                break;
            case 62:
                colour = record.whole(value);
                break;
            case 420:
                trueColour = record.whole(value);
                break;
            case 370:
                look.style.weight = record.whole(value);
                break;
            case 440:
                look.style.opacity = Tables::opacity(record.whole(value));
                break;
            case 48:
                if (const double scale = record.real(value); scale > 0) look.style.dashScale = float(scale);
                break;
            case 60:
                look.hidden = record.whole(value) == 1;
                break;
            default:
                break;
        }
    }
    look.style.colour = Tables::colour(colour, trueColour);
    return look;
}

/// An attribute stands after its insert, but takes its looks as if it stood in the block.
Style within(Style own, const Style& insert, const Style& layer) {
    const bool settled = insert.layer != 0;
    if (own.layer == 0) own.layer = insert.layer;
    if (own.colour == Style::byBlock)
        own.colour = settled && insert.colour == Style::byLayer ? layer.colour : insert.colour;
    if (own.weight == Style::weightByBlock) own.weight = insert.weight;
    return own;
}

/// Entities that are known, and can't be drawn.
std::optional<Omission> omissionOf(std::string_view name) {
    if (name == "3DSOLID" || name == "BODY" || name == "REGION" || name.ends_with("SURFACE"))
        return Omission::Solid;
    if (name.ends_with("UNDERLAY")) return Omission::Reference;
    if (name == "OLEFRAME" || name == "OLE2FRAME") return Omission::Embedded;
    return {};
}

/// The plane of an entity, seen from above. Its axes follow from the direction that it faces.
Affine planeOf(const Records& record) {
    const double x = record.real(210), y = record.real(220), z = record.real(230, 1);
    const double size = std::sqrt(x * x + y * y + z * z);
    if (!(size > 0) || (x == 0 && y == 0 && z > 0)) return {};
    const double nx = x / size, ny = y / size, nz = z / size;
    constexpr double steep = 1.0 / 64;
    double ax, ay, az;
    if (std::abs(nx) < steep && std::abs(ny) < steep) {
        ax = nz;
        ay = 0;
        az = -nx;
    } else {
        ax = -ny;
        ay = nx;
        az = 0;
    }
    const double wide = std::sqrt(ax * ax + ay * ay + az * az);
    ax /= wide;
    ay /= wide;
    az /= wide;
    const double height = record.has(38) ? record.real(38) : record.real(30);
    return {ax, ay, ny * az - nz * ay, nz * ax - nx * az, nx * height, ny * height};
}

/// A point has the mark that the drawing gives all of them.
void drawPoint(QPointF at, Pen& pen) {
    const auto [mode, size] = pen.tables().pointMark();
    constexpr int circled = 32, framed = 64;
    enum { Unmarked = 1, Upright = 2, Slanting = 3, Tick = 4 };
    const double half = size / 2;
    if (mode == Unmarked) return;
    // Sizes that depend on the screen are left to the dot.
    if (!(half > 0) || mode == 0) return pen.add(Kind::Dot, std::initializer_list<QPointF>{at});
    const QPointF x(half, 0), y(0, half);
    const int mark = mode % circled;
    if (mark == 0) pen.add(Kind::Dot, std::initializer_list<QPointF>{at});
    if (mark == Upright) {
        pen.line(at - 2 * x, at + 2 * x);
        pen.line(at - 2 * y, at + 2 * y);
    }
    if (mark == Slanting) {
        pen.line(at - x - y, at + x + y);
        pen.line(at - x + y, at + x - y);
    }
    if (mark == Tick) pen.line(at, at + y);
    if (mode & circled) pen.circle(at, half, 0, 2 * M_PI);
    if (mode & framed)
        pen.add(Kind::Line,
                std::initializer_list<QPointF>{at - x - y, at + x - y, at + x + y, at - x + y, at - x - y});
}

/// The corners that a solid or a face has, in the order in which it is drawn.
void drawCorners(const Records& record, Pen& pen) {
    const bool solid = record.name() != "3DFACE";
    std::vector<QPointF> corners{record.point(10), record.point(11), record.point(12)};
    if (record.has(13)) corners.push_back(record.point(13));
    if (solid) {
        if (corners.size() == 4) std::swap(corners[2], corners[3]);
        if (pen.tables().fillsAreas()) return pen.add(Kind::Area, corners);
        corners.push_back(corners.front());
        return pen.add(Kind::Line, corners);
    }
    const int hidden = record.whole(70);
    for (std::size_t n = 0; n < corners.size(); ++n)
        if (!(hidden >> n & 1)) pen.line(corners[n], corners[(n + 1) % corners.size()]);
}

void drawEllipse(const Records& record, Pen& pen, const Affine& plane) {
    const QPointF first = record.point(11);
    const double from = record.real(41), to = record.real(42, 2 * M_PI), ratio = record.real(40, 1);
    // The shorter axis is to the left of the longer one, in a plane that may be seen from below.
    const QPointF second = left(first) * ratio * (plane.determinant() < 0 ? -1 : 1);
    pen.arc(record.point(10), first, second, from, turnBetween(from, to, 2 * M_PI));
}

/// The frame of a picture, or what hides the ground behind it.
void drawPictureFrame(const Records& record, Pen& pen) {
    const QPointF corner = record.point(10), wide = record.point(11), high = record.point(12);
    const QPointF size = record.point(13);
    std::vector<QPointF> outline = record.points(14);
    if (outline.size() == 2) {
        const QPointF one = outline[0], other = outline[1];
        outline = {one, {other.x(), one.y()}, other, {one.x(), other.y()}};
    }
    // Places are those of dots, counted from the middle of the first one in the upper left corner.
    for (QPointF& point : outline)
        point = corner + wide * (point.x() + 0.5) + high * (size.y() - point.y() - 0.5);
    if (record.name() == "IMAGE") pen.omit(Omission::Picture);
    if (outline.empty()) return;
    outline.push_back(outline.front());
    constexpr int inverted = 290;
    if (record.name() == "WIPEOUT" && record.whole(inverted)) {
        // The outline is a hole in the whole picture.
        const QPointF right = wide * size.x(), up = high * size.y();
        outline.insert(outline.end(), {corner, corner + right, corner + right + up, corner + up, corner,
                                       QPointF(outline.front())});
    }
    pen.add(record.name() == "WIPEOUT" ? Kind::Mask : Kind::Line, outline);
}

}  // namespace

void Entities::add(const Records& record, Content& content, bool page) {
    const std::string_view name = record.name();
    if (name == "VERTEX") {
        if (m_polyline) m_polyline->addCorner(record);
        return;
    }
    finish();
    Look look = lookOf(record, m_tables);
    const std::vector<Layer>& layers = m_tables.shared().layers;
    if (name == "ATTRIB") {
        look.style = within(look.style, m_insert, layers[std::size_t(m_insert.layer)].style);
        look.hidden |= m_insertHidden;
    } else {
        const bool insert = name == "INSERT";
        m_insert = insert ? look.style : Style();
        m_copies = {};
        m_insertHidden =
            insert && (look.hidden || (m_insert.layer != 0 && layers[std::size_t(m_insert.layer)].frozen));
    }
    if (look.hidden || name == "SEQEND" || name == "LIGHT") return;
    if (name == "ATTRIB") return drawAttribute(record, content, look.style);
    if (name == "ATTDEF") {
        // A loose definition shows its tag. In a block it gives way to each insert's attribute, unless
        // constant.
        constexpr int constant = 2;
        Pen pen(m_tables, content, look.style, planeOf(record));
        if (page || record.whole(70) & constant) drawText(record, pen, page ? 2 : 1);
        return;
    }
    Pen flat(m_tables, content, look.style, {});
    if (name == "LINE" || name == "3DLINE") return flat.line(record.point(10), record.point(11));
    drawFlat(record, flat);
}

/// Each copy of an insert has the same attributes. They are written once, for the first.
void Entities::drawAttribute(const Records& record, Content& content, const Style& style) {
    constexpr std::size_t pointsOfWords = 100;  // they are dearer than lines
    Pen(m_tables, content, style, {})
        .checkSpace(pointsOfWords * std::size_t(m_copies.columns) * std::size_t(m_copies.rows));
    const Affine plane = planeOf(record);
    for (int row = 0; row < m_copies.rows; ++row)
        for (int column = 0; column < m_copies.columns; ++column) {
            const QPointF step = m_copies.column * column + m_copies.row * row;
            Pen pen(m_tables, content, style, Affine::moved(step).after(plane));
            drawText(record, pen);
        }
}

void Entities::finish() {
    if (m_polyline) m_polyline->draw();
    m_polyline.reset();
}

/// Entities whose points are those of the drawing as a whole; the others lie in planes of their own.
void Entities::drawFlat(const Records& record, Pen& pen) {
    const std::string_view name = record.name();
    if (name == "POINT") {
        // Where dimensions begin is marked on a layer that isn't plotted.
        if (m_tables.layer("DEFPOINTS") != pen.style().layer) drawPoint(record.point(10), pen);
    } else if (name == "ELLIPSE") {
        drawEllipse(record, pen, planeOf(record));
    } else if (name == "SPLINE") {
        std::vector<QPointF> points;
        addSpline(points, readSpline(record));
        pen.add(Kind::Line, points);
    } else if (name == "3DFACE") {
        drawCorners(record, pen);
    } else if (name == "MESH") {
        drawMesh(record, pen);
    } else if (name == "MTEXT") {
        drawParagraphs(record, pen);
    } else if (name == "MLINE") {
        drawMultiLine(record, pen);
    } else if (name == "LEADER") {
        drawLeader(record, pen, m_blocks);
    } else if (name == "MULTILEADER" || name == "MLEADER") {
        drawMultiLeader(record, pen, m_blocks);
    } else if (name == "XLINE" || name == "RAY") {
        pen.ray(record.point(10), record.point(11));
        if (name == "XLINE") pen.ray(record.point(10), -record.point(11));
    } else if (name == "TOLERANCE") {
        drawTolerance(record, pen);
    } else if (name == "WIPEOUT" || name == "IMAGE") {
        drawPictureFrame(record, pen);
    } else if (name.ends_with("DIMENSION")) {
        drawDimension(record, pen);
    } else if (name.ends_with("_TABLE")) {
        drawTable(record, pen);
    } else {
        Pen inPlane(m_tables, pen.content(), pen.style(), planeOf(record));
        drawInPlane(record, inPlane);
    }
}

void Entities::drawInPlane(const Records& record, Pen& pen) {
    const std::string_view name = record.name();
    if (name == "LWPOLYLINE") {
        drawPolyline(record, pen);
    } else if (name == "CIRCLE") {
        pen.circle(record.point(10), record.real(40), 0, 2 * M_PI);
    } else if (name == "ARC") {
        const double from = record.real(50), to = record.real(51);
        pen.circle(record.point(10), record.real(40), qDegreesToRadians(from),
                   qDegreesToRadians(turnBetween(from, to, 360)));
    } else if (name == "TEXT") {
        drawText(record, pen);
    } else if (name == "INSERT") {
        drawInsert(record, pen);
    } else if (name == "HATCH") {
        if (m_tables.fillsAreas()) drawHatch(record, pen);
    } else if (name == "SOLID" || name == "TRACE") {
        drawCorners(record, pen);
    } else if (name == "POLYLINE") {
        constexpr int inSpace = 8 | 16 | 64;
        m_polyline.emplace(record,
                           record.whole(70) & inSpace ? Pen(m_tables, pen.content(), pen.style(), {}) : pen);
    } else if (const auto omission = omissionOf(name)) {
        pen.omit(*omission);
    } else {
        Pen flat(m_tables, pen.content(), pen.style(), {});
        drawProxy(record, flat);
    }
}

void Entities::drawInsert(const Records& record, Pen& pen) {
    const std::string_view block = record.text(2);
    if (block.empty()) return pen.omit(Omission::Block);
    Insert insert{.block = m_blocks.number(block)};
    insert.dictionary = record.handle(360);
    const Affine turned = Affine::turned(qDegreesToRadians(record.real(50)));
    insert.place = pen.plane().after(Affine::moved(record.point(10)).after(turned));
    insert.columns = qMax(1, record.whole(70, 1));
    insert.rows = qMax(1, record.whole(71, 1));
    insert.column = insert.place.along({record.real(44), 0});
    insert.row = insert.place.along({0, record.real(45)});
    insert.place = insert.place.after(Affine::scaled(record.real(41, 1), record.real(42, 1)));
    m_copies = insert;
    pen.insert(insert);
}

/// Programs draw a dimension into a block, in its place. Some leave that to the reader, and a block may also
/// come later in the file.
void Entities::drawDimension(const Records& record, Pen& pen) {
    // Some only hold a formula, "d1=d2/2", by which a program keeps shapes in proportion. They are never
    // plotted.
    if (key(record.text(8)).endsWith("_constraints") && record.text(1).find('=') != std::string_view::npos)
        return;
    Insert insert;
    if (const std::string_view block = record.text(2); !block.empty()) insert.block = m_blocks.number(block);
    if (insert.block < 0 || !m_blocks.drawn(insert.block)) {
        const Style asInserted{Style::byBlock, 0, Style::lineByBlock, Style::weightByBlock, 1};
        Content content;
        Pen own(m_tables, content, asInserted, planeOf(record));
        if (!dxf::drawDimension(record, own, m_blocks)) {
            content = {};
            own.omit(Omission::Dimension);
        }
        std::vector<Content>& all = m_tables.shared().dimensions;
        insert.dimension = int(all.size());
        all.push_back(std::move(content));
    }
    pen.insert(insert);
}

/// A table was drawn into a block. Codes that place other inserts describe its cells here.
void Entities::drawTable(const Records& record, Pen& pen) {
    if (record.text(2).empty()) return pen.omit(Omission::Block);
    Insert insert{.block = m_blocks.number(record.text(2))};
    const QPointF along = record.point(11);
    insert.place = Affine::moved(record.point(10)).after(Affine::turned(std::atan2(along.y(), along.x())));
    pen.insert(insert);
}

}  // namespace drawing::dxf
