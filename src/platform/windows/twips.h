#pragma once

#include <QList>
#include <QRect>

/// Places and sizes are stored in twips, 1440 to the inch, whatever the screen.
namespace twips {

[[nodiscard]] inline int fromPixels(int pixels) {
    return pixels * 15;
}
[[nodiscard]] inline int toPixels(int twips) {
    return (twips + (twips < 0 ? -7 : 7)) / 15;
}
[[nodiscard]] inline QRect fromPixels(const QRect& pixels) {
    return {fromPixels(pixels.x()), fromPixels(pixels.y()), fromPixels(pixels.width()),
            fromPixels(pixels.height())};
}
[[nodiscard]] inline QRect toPixels(const QRect& twips) {
    return {toPixels(twips.x()), toPixels(twips.y()), toPixels(twips.width()), toPixels(twips.height())};
}

/// A window's place moved, and cut where it must be, so that it can be reached on the screens given: a place
/// stored with a screen that is gone comes back onto one that exists. A window may lie across two screens.
[[nodiscard]] QRect onScreens(const QRect& place, const QList<QRect>& screens);

}  // namespace twips
