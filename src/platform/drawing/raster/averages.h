#pragma once

#include "platform/drawing/document.h"

namespace drawing {

/// A part of a picture at another size: each dot is the average of the pixels that it covers, so that lines
/// turn grey where they get thin, but none is lost. With the other raster scale a line of two pixels keeps
/// its darkness however small it gets; flat areas look the same either way.
///
/// A bitonal picture (Format_Mono) has ink where its bits are set. The others are Format_Grayscale8, RGB32
/// and ARGB32_Premultiplied. The result is grey for the first two, else of the same format. The part may
/// reach beyond the picture by less than one dot.
[[nodiscard]] QImage averages(const QImage& picture, const QRectF& part, QSize dots, const Look& look,
                              const Stop& stop);

}  // namespace drawing
