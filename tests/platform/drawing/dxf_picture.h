#pragma once

#include "platform/drawing/dxf_file.h"

/// What small drawings look like, for tests that ask where there is ink.
namespace dxf_picture {

using namespace dxf_file;

// Every picture has the same frame around it: 100 units in each direction, two dots a unit.
inline constexpr int units = 100, dots = 2;
inline const QByteArray frame = "LWPOLYLINE|90 4|70 1|10 0|20 0|10 100|20 0|10 100|20 100|10 0|20 100";

inline QImage picture(const Opened& file, int page = 0, const drawing::Look& look = {}) {
    return file.picture(page, QRectF(1, 1, units, units), {units * dots, units * dots}, look);
}

inline QImage framed(Parts parts, const drawing::Look& look = {}) {
    parts.entities.prepend(frame);
    return picture(Opened(text(parts)), 0, look);
}

/// The strongest ink in an area, which is given by its middle: "-" for none. Ink that covers a dot in part is
/// that of the whole dot.
inline QString inkIn(const QImage& image, QPointF at, double around = 0.8, QColor background = Qt::white) {
    const QPointF middle(at.x() * dots, (units - at.y()) * dots);
    const QRectF area(middle - QPointF(around, around) * dots, QSizeF(2 * around, 2 * around) * dots);
    const QRect seen = area.toAlignedRect().intersected(image.rect());
    int strongest = 60, red = 0, green = 0, blue = 0;
    for (int y = seen.top(); y <= seen.bottom(); ++y)
        for (int x = seen.left(); x <= seen.right(); ++x) {
            const QColor colour = image.pixelColor(x, y);
            const int r = colour.red() - background.red(), g = colour.green() - background.green(),
                      b = colour.blue() - background.blue();
            if (const int strength = qMax(std::abs(r), qMax(std::abs(g), std::abs(b)));
                strength > strongest) {
                strongest = strength;
                red = background.red() + r * 255 / strength;
                green = background.green() + g * 255 / strength;
                blue = background.blue() + b * 255 / strength;
            }
        }
    if (strongest == 60) return "-";
    const char* names[] = {"black", "blue", "green", "cyan", "red", "magenta", "yellow", "white"};
    return names[(red > 127) * 4 + (green > 127) * 2 + (blue > 127)];
}

}  // namespace dxf_picture
