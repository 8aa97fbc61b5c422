#pragma once

#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

/// An entity that only the program that made it understands, such as a door or a stair: it may carry a list
/// of drawing commands for all others. Without one, or with one that can't be followed to its end, it is
/// reported.
void drawProxy(const Records& record, Pen& pen);

}  // namespace drawing::dxf
