#include "platform/drawing/dxf/entity_order.h"

#include <algorithm>

#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

namespace {

std::size_t endOf(std::size_t entity, const Block& block) {
    return entity + 1 < block.entities.size() ? block.entities[entity + 1].first
                                              : block.content.shapes.size();
}

}  // namespace

std::vector<QPointF> outlineOf(quint64 entity, const Block& block) {
    const auto found = std::ranges::find(block.entities, entity, &EntityStart::handle);
    if (found == block.entities.end()) return {};
    std::vector<QPointF> outline;
    const std::size_t last = endOf(std::size_t(found - block.entities.begin()), block);
    for (std::size_t n = found->first; n < last; ++n) {
        const Shape& shape = block.content.shapes[n];
        const QPointF* points = block.content.points.data() + shape.first;
        std::vector<QPointF> piece;
        if (shape.kind == Kind::Line) piece.assign(points, points + shape.count);
        if (shape.kind == Kind::Arc)
            addArc(piece, points[0], points[1] - points[0], points[2] - points[0], 0, turnOf(points));
        addEdge(outline, std::move(piece));
    }
    return outline.size() < 3 ? std::vector<QPointF>() : outline;
}

void putInOrder(Block& block, const QHash<quint64, quint64>& places) {
    struct Place {
        quint64 place;
        std::size_t entity;
    };
    std::vector<Place> order;
    order.reserve(block.entities.size());
    quint64 last = 0;  // what has no handle stays behind the one before it
    for (std::size_t n = 0; n < block.entities.size(); ++n) {
        const quint64 handle = block.entities[n].handle;
        if (handle != 0) last = places.value(handle, handle);
        order.push_back({last, n});
    }
    std::ranges::stable_sort(order, {}, &Place::place);
    std::vector<Shape>& shapes = block.content.shapes;
    std::vector<Shape> sorted;
    sorted.reserve(shapes.size());
    for (const Place& one : order)
        sorted.insert(sorted.end(), shapes.begin() + block.entities[one.entity].first,
                      shapes.begin() + std::ptrdiff_t(endOf(one.entity, block)));
    shapes = std::move(sorted);
    block.entities.clear();
}

}  // namespace drawing::dxf
