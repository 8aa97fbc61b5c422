#pragma once

#include <QImage>

namespace drawing {

/// A picture as the content of a TIFF file, in colour, with its resolution and without loss. A Failure when
/// it can't be made.
[[nodiscard]] QByteArray asTiff(const QImage& picture);

}  // namespace drawing
