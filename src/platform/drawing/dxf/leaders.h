#pragma once

#include "platform/drawing/dxf/blocks.h"
#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

/// An arrow from a note to what it speaks of. The note is an entity of its own.
void drawLeader(const Records& record, Pen& pen, const Blocks& blocks);
/// Several arrows and their note in one.
void drawMultiLeader(const Records& record, Pen& pen, const Blocks& blocks);

}  // namespace drawing::dxf
