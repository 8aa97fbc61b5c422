#pragma once

#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

/// Fills the outline of a hatch whose colour goes over into another one.
void fillWithGradient(const Records& hatch, const std::vector<QPointF>& outline, Pen& pen);

}  // namespace drawing::dxf
