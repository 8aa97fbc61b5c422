#include "platform/drawing/dxf/line_ends.h"

#include <QtMath>

namespace drawing::dxf {

namespace {

template <class Take>
void endsOf(const Shape& shape, const QPointF* points, const Take& take) {
    if (shape.kind == Kind::Arc) {
        const double turn = turnOf(points);
        constexpr double whole = 2 * M_PI - 1e-6;
        if (turn > whole) return take(points[0]);
        take(points[1]);
        take(points[0] + (points[1] - points[0]) * std::cos(turn) + (points[2] - points[0]) * std::sin(turn));
    } else if (shape.kind == Kind::Line || shape.kind == Kind::Area || shape.kind == Kind::Dot) {
        std::for_each(points, points + shape.count, take);
    }
}

/// Of the shapes that reach into an area.
template <class Take>
void endsIn(const Sheet& sheet, const Box& area, const Styles& looks, const std::vector<int>& hidden,
            const Take& take) {
    const auto meets = [&](const Bounds& bounds) {
        return area.meets(
            {double(bounds.left), double(bounds.top), double(bounds.right), double(bounds.bottom)});
    };
    for (std::size_t group = 0; group < sheet.groups.size(); ++group) {
        if (!meets(sheet.groups[group])) continue;
        const std::size_t last = qMin((group + 1) * Sheet::group, sheet.shapes.size());
        for (std::size_t n = group * Sheet::group; n < last; ++n) {
            const Shape& shape = sheet.shapes[n];
            if (meets(sheet.bounds[n]) &&
                std::find(hidden.begin(), hidden.end(), looks[shape.style].layer) == hidden.end())
                endsOf(shape, sheet.points.data() + shape.first, take);
        }
    }
}

Box around(const QRectF& part, const Affine& place) {
    Box box;
    for (const QPointF corner : {part.topLeft(), part.topRight(), part.bottomLeft(), part.bottomRight()})
        box.add(place(corner));
    return box;
}

/// From a page, which counts downwards from its corner, to the drawing's own measure.
Affine ofPage(const Sheet& sheet) {
    return {1, 0, 0, -1, sheet.corner.x(), sheet.corner.y()};
}

}  // namespace

QList<QPointF> lineEndsOn(const Sheet& page, const Sheet& model, const Styles& looks, const QRectF& part) {
    QList<QPointF> ends;
    endsIn(page, around(part, {}), looks, {}, [&](QPointF point) {
        if (part.contains(point)) ends.append(point);
    });
    const Affine toPage = ofPage(page).inverted();
    for (const Viewport& viewport : page.viewports) {
        const Box& frame = viewport.frame;
        const QRectF seen =
            part & QRectF(toPage({frame.left, frame.top}), toPage({frame.right, frame.bottom})).normalized();
        const Affine place = toPage.after(viewport.place).after(ofPage(model));
        if (seen.isEmpty() || !(place.scale() > 0)) continue;
        std::vector<QPointF> corners = viewport.outline;
        for (QPointF& corner : corners) corner = toPage(corner);
        const Clip outline(std::move(corners));
        endsIn(model, around(seen, place.inverted()), looks, viewport.hiddenLayers, [&](QPointF point) {
            const QPointF at = place(point);
            if (seen.contains(at) && (outline.corners() == 0 || outline.contains(at))) ends.append(at);
        });
    }
    return ends;
}

}  // namespace drawing::dxf
