#pragma once

#include "platform/drawing/formats.h"

namespace drawing {

/// Drawings in the format by which drawing programs exchange them, as text or in its binary form.
[[nodiscard]] Format dxfFormat();

}  // namespace drawing
