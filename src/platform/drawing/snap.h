#pragma once

#include "platform/drawing/document.h"

namespace drawing {

/// The end or corner of a line that lies nearest to a place of a page, and no farther from it than the reach.
/// Where the reader doesn't know its lines they are traced in an enlarged picture, which is right to about
/// half a line's width. Raster pictures have no lines.
[[nodiscard]] std::optional<QPointF> snap(Document& document, int page, const QPointF& place, double reach);

}  // namespace drawing
