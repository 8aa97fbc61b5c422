#include "platform/drawing/dxf/arrowheads.h"

#include <QtMath>

namespace drawing::dxf {

/// In sizes of the arrow, with the line coming from the left and its end in the origin.
struct Arrowhead::Shape {
    QByteArray name;
    double length;
    std::vector<QPointF> area;
    std::vector<std::vector<QPointF>> lines = {};
    std::vector<double> circles = {};
    double dot = 0;
};

const std::vector<Arrowhead::Shape>& Arrowhead::shapes() {
    constexpr double thin = 1.0 / 6, wide = 0.268, datum = 0.577, bar = 0.053;
    const std::vector<QPointF> none, square = {{-.5, -.5}, {.5, -.5}, {.5, .5}, {-.5, .5}, {-.5, -.5}};
    const std::vector<QPointF> tail = {{-.5, 0}, {-1, 0}}, whole = {{0, 0}, {-1, 0}};
    static const std::vector<Shape> all = {
        {"", 1, {{0, 0}, {-1, thin}, {-1, -thin}}},
        {"closedblank", 1, none, {{{0, 0}, {-1, thin}, {-1, -thin}, {0, 0}}}},
        {"closed", 1, none, {{{0, 0}, {-1, thin}, {-1, -thin}, {0, 0}}, whole}},
        {"open", 1, none, {{{-1, thin}, {0, 0}, {-1, -thin}}, whole}},
        {"open30", 1, none, {{{-1, wide}, {0, 0}, {-1, -wide}}, whole}},
        {"open90", 1, none, {{{-.5, .5}, {0, 0}, {-.5, -.5}}, whole}},
        {"dot", 1, none, {tail}, {}, .5},
        {"dotsmall", 0, none, {}, {}, .3125},
        {"dotblank", 1, none, {tail}, {.5}},
        {"small", 0, none, {}, {.25}},
        {"origin", 1, none, {whole}, {.5}},
        {"origin2", 1, none, {tail}, {.5, .25}},
        {"oblique", 0, none, {{{-.5, -.5}, {.5, .5}}}},
        {"archtick",
         0,
         {{-.5 - bar, -.5 + bar}, {.5 - bar, .5 + bar}, {.5 + bar, .5 - bar}, {-.5 + bar, -.5 - bar}}},
        {"none", 0, none},
        {"boxblank", 1, none, {square, tail}},
        {"boxfilled", 1, square, {tail}},
        {"datumblank", 1, none, {{{0, datum}, {-1, 0}, {0, -datum}, {0, datum}}}},
        {"datumfilled", 1, {{0, datum}, {-1, 0}, {0, -datum}}},
        {"integral", 0, none, {{{-.45, -.5}, {-.2, -.4}, {0, 0}, {.2, .4}, {.45, .5}}}},
    };
    return all;
}

Arrowhead::Arrowhead(const std::string& name, const Blocks& blocks) {
    QByteArray known = key(name);
    if (known.startsWith('_')) known.remove(0, 1);
    if (known == "closedfilled") known.clear();
    const auto found = std::ranges::find(shapes(), known, &Shape::name);
    if (found != shapes().end()) {
        m_shape = &*found;
    } else if (const int block = blocks.number(name); blocks.drawn(block)) {
        m_block = block;
    } else {
        m_shape = &shapes().front();
    }
}

double Arrowhead::length() const {
    return m_shape ? m_shape->length : 1;
}

void Arrowhead::draw(Pen& pen, QPointF tip, QPointF direction, double size) const {
    if (!(size > 0)) return;
    const QPointF along = direction * size, up = left(along);
    if (!m_shape) {
        const Affine place{along.x(), along.y(), up.x(), up.y(), tip.x(), tip.y()};
        return pen.insert({.block = m_block, .place = pen.plane().after(place)});
    }
    const auto placed = [&](std::vector<QPointF> points) {
        for (QPointF& point : points) point = tip + along * point.x() + up * point.y();
        return points;
    };
    if (!m_shape->area.empty()) pen.add(Kind::Area, placed(m_shape->area));
    for (const std::vector<QPointF>& line : m_shape->lines) pen.add(Kind::Line, placed(line));
    for (const double radius : m_shape->circles) pen.circle(tip, radius * size, 0, 2 * M_PI);
    if (!(m_shape->dot > 0)) return;
    std::vector<QPointF> dot;
    addArc(dot, tip, {m_shape->dot * size, 0}, {0, m_shape->dot * size}, 0, 2 * M_PI);
    pen.add(Kind::Area, dot);
}

}  // namespace drawing::dxf
