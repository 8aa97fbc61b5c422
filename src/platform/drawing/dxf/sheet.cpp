#include "platform/drawing/dxf/sheet.h"

#include <QtMath>

#include "platform/drawing/dxf/pen.h"
#include "platform/values/failure.h"

namespace drawing::dxf {

namespace {

constexpr std::size_t mostWork = 16'000'000, betweenQuestions = 100'000;
constexpr std::size_t workOfInsert = 8, cornersOfWork = 8;
constexpr int deepest = 64;  // blocks within blocks
constexpr double farthest = 1e13;

/// False for a number that is none, too.
bool isSound(QPointF point) {
    return std::abs(point.x()) < farthest && std::abs(point.y()) < farthest;
}

Box boxOfArc(const QPointF* points) {
    const QPointF centre = points[0], first = points[1] - centre, second = points[2] - centre;
    const double turn = turnOf(points);
    Box box;
    const auto add = [&](double angle) {
        box.add(centre + first * std::cos(angle) + second * std::sin(angle));
    };
    add(0);
    add(turn);
    // Where it turns back, if it gets that far.
    for (double extreme : {std::atan2(second.x(), first.x()), std::atan2(second.y(), first.y())})
        for (extreme = extreme < 0 ? extreme + M_PI : extreme; extreme < turn; extreme += M_PI) add(extreme);
    return box;
}

/// A point of a ray that is past a box by so many times its size.
QPointF beyond(const QPointF* ray, const Box& box, double times) {
    const QPointF way = ray[1] - ray[0];
    const double far = length(QPointF(box.left, box.top) - ray[0]) + times * (box.width() + box.height()) + 1;
    return ray[0] + way * (far / length(way));
}

float down(double value) {
    return std::nextafter(float(value), -HUGE_VALF);
}
float up(double value) {
    return std::nextafter(float(value), HUGE_VALF);
}

}  // namespace

double turnOf(const QPointF* arc) {
    const QPointF first = arc[1] - arc[0], part = arc[3] - arc[0];
    const double size = QPointF::dotProduct(first, first);
    return size > 0 ? 2 * M_PI * QPointF::dotProduct(part, first) / size : 2 * M_PI;
}

double halfWidth(const QPointF* dashes) {
    return std::sqrt(std::abs(cross(dashes[1] - dashes[0], dashes[2] - dashes[0])));
}

Box boxOf(const Shape& shape, const QPointF* points, const Shared& shared) {
    Box box;
    if (shape.kind == Kind::Arc) return boxOfArc(points);
    if (shape.kind == Kind::Text) {
        constexpr double tail = 0.35, accent = 1.4;
        const QPointF start = points[0], high = points[2] - start;
        const QPointF end = start + (points[1] - start) * double(shared.letterings[shape.count].width);
        for (const QPointF side : {start, end}) {
            box.add(side - high * tail);
            box.add(side + high * accent);
        }
        return box;
    }
    for (std::size_t n = leadOf(shape.kind); n < shape.count; ++n) box.add(points[n]);
    if (shape.kind == Kind::Dashes) {
        const double half = halfWidth(points);
        for (std::size_t n = leadOf(shape.kind); n + 1 < shape.count; ++n) {
            const QPointF way = points[n + 1] - points[n];
            const QPointF aside = way.isNull() ? QPointF() : left(way) * (half / length(way));
            for (const QPointF corner : {points[n], points[n + 1]}) {
                box.add(corner + aside);
                box.add(corner - aside);
            }
        }
    }
    return box;
}

Sheet Assembly::sheet(const Content& content, std::vector<Viewport> viewports,
                      std::span<const PaperFrame> papers) {
    m_sheet = {};
    m_boxes.clear();
    m_extent = {};
    m_sheet.viewports = std::move(viewports);
    for (const Viewport& viewport : m_sheet.viewports) m_extent.add(viewport.frame);
    m_sheet.points.reserve(content.points.size());
    m_sheet.shapes.reserve(content.shapes.size());
    m_boxes.reserve(content.shapes.size());
    if (double(m_work) + weight(content, 0) > double(mostWork)) refuse();
    add(content, {}, none);
    finish(papers);
    return std::move(m_sheet);
}

void Assembly::add(const Content& content, const Affine& place, quint32 around) {
    quint32 style = none, known = none;
    bool inDashes = false;
    for (const Shape& shape : content.shapes) {
        if (shape.style != style) known = look(style = shape.style, around);
        count(1 + pointsOf(shape));
        // A wide line is there with gaps and without.
        if (shape.kind == Kind::Dashes) {
            inDashes =
                m_looks[known].dashes > 0 && !m_shared.dashes[std::size_t(m_looks[known].dashes)].empty();
            if (!inDashes) continue;
        } else if (std::exchange(inDashes, false) && shape.kind == Kind::Band) {
            continue;
        }
        if (shape.kind == Kind::Insert)
            addInsert(content.inserts[shape.first], place, known);
        else
            addShape(content, shape, place, known);
    }
}

const Content* Assembly::dimensionOf(const Insert& insert) const {
    if (insert.dimension < 0) return nullptr;
    const bool drawn = insert.block >= 0 && !m_blocks[std::size_t(insert.block)].content.shapes.empty();
    return drawn ? nullptr : &m_shared.dimensions[std::size_t(insert.dimension)];
}

void Assembly::addInsert(const Insert& insert, const Affine& place, quint32 look) {
    const Layer& layer = m_shared.layers[std::size_t(m_looks[look].layer)];
    if (layer.frozen) return;
    if (const Content* dimension = dimensionOf(insert)) return add(*dimension, place, look);
    Block& block = m_blocks[std::size_t(insert.block)];
    if (block.open || m_depth >= deepest) return m_sheet.omissions.add(Omission::Block);
    if (block.absent && block.content.shapes.empty() && !layer.off) m_sheet.omissions.add(*block.absent);
    const auto clip = m_shared.clips.find(insert.dictionary);
    if (clip != m_shared.clips.end()) {
        const Affine first = place.after(insert.place).after(Affine::moved(-block.base));
        Clip::Points corners = clip->second;
        count(corners.size());
        for (QPointF& corner : corners) corner = first(corner);
        if (!std::ranges::all_of(corners, isSound)) return m_sheet.omissions.add(Omission::Damage);
        m_clips.emplace_back(std::move(corners));
    }
    block.open = true;
    ++m_depth;
    for (int row = 0; row < insert.rows; ++row)
        for (int column = 0; column < insert.columns; ++column) {
            count(workOfInsert);
            const Affine there = Affine::moved(insert.column * column + insert.row * row).after(insert.place);
            add(block.content, place.after(there).after(Affine::moved(-block.base)), look);
        }
    --m_depth;
    block.open = false;
    if (clip != m_shared.clips.end()) m_clips.pop_back();
}

void Assembly::addShape(const Content& content, const Shape& shape, const Affine& place, quint32 look) {
    const Layer& layer = m_shared.layers[std::size_t(m_looks[look].layer)];
    if (layer.off || layer.frozen) return;
    if (shape.kind == Kind::Omitted) return m_sheet.omissions.add(Omission(shape.first));
    m_placed.resize(pointsOf(shape));
    for (std::size_t n = 0; n < m_placed.size(); ++n) {
        m_placed[n] = place(content.points[shape.first + n]);
        if (!isSound(m_placed[n])) return m_sheet.omissions.add(Omission::Damage);
    }
    if (shape.kind == Kind::Ray && m_placed[0] == m_placed[1]) return;  // it points at the viewer
    if ((shape.kind == Kind::Line || shape.kind == Kind::Arc) && !m_shared.dashesWithSigns.empty() &&
        std::ranges::binary_search(m_shared.dashesWithSigns, m_looks[look].dashes))
        m_sheet.omissions.add(Omission::Signs);
    addClipped({0, shape.count, look, shape.kind}, m_placed, 0);
}

void Assembly::addClipped(const Shape& shape, std::span<const QPointF> points, std::size_t clip) {
    Box box = boxOf(shape, points.data(), m_shared);
    if (box.empty()) return;
    for (; clip < m_clips.size(); ++clip) {
        count(m_clips[clip].corners() / cornersOfWork);
        const Clip::Side side = shape.kind == Kind::Ray ? Clip::Side::Both : m_clips[clip].sideOf(box);
        if (side == Clip::Side::Outside) return;
        if (side == Clip::Side::Both) return cutBy(clip, shape, points);
    }
    if (shape.kind != Kind::Ray) m_extent.add(box);
    if (const double reach = reachOfSigns(shape); reach > 0) {
        box.add(QPointF(box.left - reach, box.top - reach));
        box.add(QPointF(box.right + reach, box.bottom + reach));
    }
    m_boxes.push_back(box);
    m_sheet.shapes.push_back({quint32(m_sheet.points.size()), shape.count, shape.style, shape.kind});
    m_sheet.points.insert(m_sheet.points.end(), points.begin(), points.end());
}

double Assembly::reachOfSigns(const Shape& shape) const {
    if (m_shared.signs.empty() || (shape.kind != Kind::Line && shape.kind != Kind::Arc)) return 0;
    const Style& style = m_looks[shape.style];
    const auto signs = m_shared.signs.find(style.dashes);
    double reach = 0;
    if (signs != m_shared.signs.end())
        for (const Sign& sign : signs->second) reach = qMax(reach, sign.reach * double(style.dashScale));
    return reach < farthest ? reach : 0;
}

void Assembly::cutBy(std::size_t number, const Shape& shape, std::span<const QPointF> points) {
    const Clip& clip = m_clips[number];
    const auto add = [&](Kind kind, const Clip::Points& left) {
        count(left.size());
        addClipped({0, quint32(left.size()), shape.style, kind}, left, number + 1);
    };
    Clip::Points line;
    if (shape.kind == Kind::Arc)
        addArc(line, points[0], points[1] - points[0], points[2] - points[0], 0, turnOf(points.data()));
    if (shape.kind == Kind::Ray) line = {points[0], beyond(points.data(), clip.box(), 1)};
    if (!line.empty()) points = line;
    const auto work = [this](std::size_t edges) { count(edges / cornersOfWork); };
    const auto lead = points.first(leadOf(shape.kind));
    const auto addBehindLead = [&](Clip::Points left) {
        left.insert(left.begin(), lead.begin(), lead.end());
        add(shape.kind, left);
    };
    if (shape.kind == Kind::Dashes) {
        for (const Clip::Points& piece : clip.line(points.subspan(lead.size()), work)) addBehindLead(piece);
        return;
    }
    if (shape.kind == Kind::Line || !line.empty()) {
        for (const Clip::Points& piece : clip.line(points, work)) add(Kind::Line, piece);
        return;
    }
    work(points.size() * clip.corners());
    if (shape.kind == Kind::Text || shape.kind == Kind::Dot) {
        // A text is shown whole if its start, its middle or its end is inside.
        QPointF start = points[0], way;
        if (shape.kind == Kind::Text) {
            way = (points[1] - start) * double(m_shared.letterings[shape.count].width);
            start = (start + points[2]) / 2;
        }
        if (clip.contains(start) || clip.contains(start + way / 2) || clip.contains(start + way))
            addClipped(shape, points, number + 1);
    } else {
        Clip::Points left = clip.area(points.subspan(lead.size()));
        if (!left.empty()) addBehindLead(std::move(left));
    }
}

/// Rays don't make a page larger. They become lines that end far beyond it, since viewports may see that far.
void Assembly::lengthenRays() {
    if (m_extent.empty())
        for (const Box& box : m_boxes) m_extent.add(box);
    for (std::size_t n = 0; n < m_sheet.shapes.size(); ++n) {
        Shape& shape = m_sheet.shapes[n];
        if (shape.kind != Kind::Ray) continue;
        constexpr double pages = 100;
        QPointF* points = &m_sheet.points[shape.first];
        points[1] = beyond(points, m_extent, pages);
        shape.kind = Kind::Line;
        m_boxes[n] = boxOf(shape, points, m_shared);
    }
}

quint32 Assembly::look(quint32 style, quint32 around) {
    const quint64 key = quint64(around) << 32 | style;
    if (const auto found = m_known.find(key); found != m_known.end()) return found->second;
    Style settled = m_shared.styles[style];
    const Style outer = around == none ? Style{Style::ink, 0, 0, Style::weightDefault, 1} : m_looks[around];
    if (settled.layer == 0) settled.layer = outer.layer;
    const Style& layer = m_shared.layers[std::size_t(settled.layer)].style;
    if (settled.colour == Style::byLayer) settled.colour = layer.colour;
    if (settled.colour == Style::byBlock) settled.colour = outer.colour;
    if (settled.dashes == Style::lineByLayer) settled.dashes = layer.dashes;
    if (settled.dashes == Style::lineByBlock) settled.dashes = outer.dashes;
    if (settled.weight == Style::weightByLayer) settled.weight = layer.weight;
    if (settled.weight == Style::weightByBlock) settled.weight = outer.weight;
    if (settled.opacity == Style::opacityByLayer) settled.opacity = layer.opacity;
    if (settled.opacity == Style::opacityByBlock) settled.opacity = outer.opacity;
    settled.dashesByPiece &= settled.dashes > 0;
    return m_known[key] = m_looks.add(settled);
}

double Assembly::weight(const Content& content, int depth) {
    double all = 0;
    for (const Shape& shape : content.shapes) {
        all += 1 + double(pointsOf(shape));
        if (shape.kind != Kind::Insert) continue;
        const Insert& insert = content.inserts[shape.first];
        if (const Content* dimension = dimensionOf(insert)) {
            all += weight(*dimension, depth + 1);
            continue;
        }
        Block& block = m_blocks[std::size_t(insert.block)];
        if (block.open || depth >= deepest) continue;
        if (block.weight < 0) {
            block.open = true;
            block.weight = weight(block.content, depth + 1);
            block.open = false;
        }
        all += double(insert.columns) * insert.rows * (double(workOfInsert) + block.weight);
    }
    return all;
}

void Assembly::refuse() {
    throw Failure(QStringLiteral("The drawing has too many lines to be shown."));
}

void Assembly::count(std::size_t work) {
    m_work += work;
    if (m_work > mostWork) refuse();
    if (m_work < m_asked) return;
    m_asked = m_work + betweenQuestions;
    if (m_stop.asked()) throw Failure(QStringLiteral("Reading the drawing was stopped."));
}

/// A few things that were forgotten far away would make the page so large that nothing can be seen on it.
void Assembly::leaveOutStrays(std::span<const PaperFrame> papers) {
    const bool level = m_extent.width() > m_extent.height();
    const double middle = level ? (m_extent.left + m_extent.right) / 2 : (m_extent.top + m_extent.bottom) / 2;
    struct End {
        Box box;
        qint64 things = 0;
    } ends[2];
    const auto add = [&](const Box& box, qint64 things) {
        End& end = ends[(level ? box.left : box.top) < middle ? 0 : 1];
        end.box.add(box);
        end.things += things;
    };
    constexpr qint64 seenThroughViewport = 1000;
    for (const Viewport& viewport : m_sheet.viewports) add(viewport.frame, seenThroughViewport);
    for (std::size_t n = 0; n < m_boxes.size(); ++n)
        if (m_sheet.shapes[n].kind != Kind::Ray) add(m_boxes[n], 1);

    constexpr qint64 few = 10;  // times as many are left
    if (ends[0].things < ends[1].things) std::swap(ends[0], ends[1]);
    // Of a sheet it is known where the drawing is to be.
    const bool onPaper =
        std::ranges::any_of(papers, [&](const PaperFrame& one) { return one.holds(ends[0].box); });
    const double speck = qMax(m_extent.width(), m_extent.height()) / (onPaper ? 10 : 100);
    const auto isSpeck = [&](const End& end) { return qMax(end.box.width(), end.box.height()) < speck; };
    if (!std::ranges::all_of(ends, isSpeck) || (ends[1].things - 1) * few >= ends[0].things - 1) return;
    m_extent = ends[0].box;
    m_sheet.strays = true;
}

/// Settles the page's corner, from which everything is counted.
void Assembly::finish(std::span<const PaperFrame> papers) {
    leaveOutStrays(papers);
    lengthenRays();
    if (m_extent.empty()) return;
    const double size = qMax(m_extent.width(), m_extent.height());
    constexpr double nothing = 1e-9;
    const double edge = size > nothing ? size / 100 : 1;
    Box page{m_extent.left - edge, m_extent.top - edge, m_extent.right + edge, m_extent.bottom + edge};
    const auto paper =
        std::ranges::find_if(papers, [&](const PaperFrame& one) { return one.holds(m_extent); });
    if (paper != papers.end()) {
        page = paper->box;
        m_sheet.perInch = paper->perInch;
    }
    m_sheet.corner = {page.left, page.bottom};
    m_sheet.size = {page.width(), page.height()};
    for (QPointF& point : m_sheet.points)
        point = {point.x() - m_sheet.corner.x(), m_sheet.corner.y() - point.y()};
    m_sheet.bounds.reserve(m_boxes.size());
    for (std::size_t n = 0; n < m_boxes.size(); ++n) {
        const Box& box = m_boxes[n];
        const Bounds bounds{down(box.left - m_sheet.corner.x()), down(m_sheet.corner.y() - box.bottom),
                            up(box.right - m_sheet.corner.x()), up(m_sheet.corner.y() - box.top)};
        m_sheet.bounds.push_back(bounds);
        if (n % Sheet::group == 0) {
            m_sheet.groups.push_back(bounds);
            continue;
        }
        Bounds& group = m_sheet.groups.back();
        group = {qMin(group.left, bounds.left), qMin(group.top, bounds.top), qMax(group.right, bounds.right),
                 qMax(group.bottom, bounds.bottom)};
    }
    m_boxes = {};
}

}  // namespace drawing::dxf
