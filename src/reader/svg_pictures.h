#pragma once

#include <QImage>
#include <QSizeF>
#include <QStringList>
#include <optional>

namespace svg {

/// A picture that stands in a drawing itself.
struct Picture {
    QString link;  ///< with nothing but dots
    QSizeF size;   ///< in pixels of the drawing
    QStringList leftOut;
};

/// The picture in a link like data:image/png;base64, within so many others. It may be a drawing: that is
/// drawn here, as carefully as the one around it, and as sharp as its share of that needs. Nothing if it
/// can't be read.
[[nodiscard]] std::optional<Picture> picture(const QString& link, int depth, double share);

/// A smaller picture whose dots are the averages of the pixels that they cover, so that no line is lost.
[[nodiscard]] QImage averaged(const QImage& picture, QSize dots);

}  // namespace svg
