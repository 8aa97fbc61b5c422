#pragma once

#include <QHash>

#include "platform/drawing/dxf/sheet.h"

namespace drawing::dxf {

/// The corners of a closed line that is an entity of a block; none when there is no such thing.
[[nodiscard]] std::vector<QPointF> outlineOf(quint64 entity, const Block& block);

/// Puts the shapes of a block in the order that somebody gave its entities: each has another's handle for its
/// place, or else its own.
void putInOrder(Block& block, const QHash<quint64, quint64>& places);

}  // namespace drawing::dxf
