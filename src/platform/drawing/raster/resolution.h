#pragma once

#include <QIODevice>
#include <QSizeF>

namespace drawing {

/// How many pixels an inch a PNG, JPEG or BMP file says it has across and down; empty where it doesn't say.
[[nodiscard]] QSizeF resolutionOf(QIODevice& file);
/// What nobody would scan or draw at isn't believed.
[[nodiscard]] QSizeF likelyResolution(QSizeF perInch);

}  // namespace drawing
