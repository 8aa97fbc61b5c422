#pragma once

#include <QBuffer>
#include <QImage>

/// A PNG picture that can't be read to its end.
inline QByteArray damagedPicture() {
    QImage picture(300, 200, QImage::Format_RGB32);
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x) picture.setPixel(x, y, uint(x * y) * 2654435761u);
    QBuffer file;
    picture.save(&file, "PNG");
    QByteArray content = file.data();
    return content.replace(content.size() / 2, 4, "harm");
}
