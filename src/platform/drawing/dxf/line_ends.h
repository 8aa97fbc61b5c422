#pragma once

#include "platform/drawing/dxf/sheet.h"

namespace drawing::dxf {

/// The ends and corners of lines, the ends of arcs and the centres of circles in a part of a page, with those
/// of the model that are seen through its viewports.
[[nodiscard]] QList<QPointF> lineEndsOn(const Sheet& page, const Sheet& model, const Styles& looks,
                                        const QRectF& part);

}  // namespace drawing::dxf
