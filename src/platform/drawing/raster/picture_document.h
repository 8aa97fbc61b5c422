#pragma once

#include "platform/drawing/formats.h"

namespace drawing {

/// Pictures of one page: of a GIF file with several the first is shown.
[[nodiscard]] Format pngFormat();
[[nodiscard]] Format jpegFormat();
[[nodiscard]] Format bmpFormat();
[[nodiscard]] Format gifFormat();

}  // namespace drawing
