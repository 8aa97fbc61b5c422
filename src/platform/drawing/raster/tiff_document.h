#pragma once

#include "platform/drawing/formats.h"

namespace drawing {

[[nodiscard]] Format tiffFormat();

}  // namespace drawing
