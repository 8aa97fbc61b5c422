#pragma once

#include "platform/drawing/formats.h"

/// The formats whose readers work in a process of their own: their libraries can't be stopped, and a damaged
/// or hostile file may crash them or keep them busy for ever.
namespace drawing {

[[nodiscard]] Format pdfFormat();
[[nodiscard]] Format svgFormat();

}  // namespace drawing
