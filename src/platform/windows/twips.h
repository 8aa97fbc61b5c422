#pragma once

#include <QWidget>

/// Places and sizes are stored in twips, 1440 to the inch, whatever the screen.
namespace twips {

[[nodiscard]] inline int fromPixels(int pixels) {
    return pixels * 15;
}
[[nodiscard]] inline int toPixels(int twips) {
    return (twips + (twips < 0 ? -7 : 7)) / 15;
}

}  // namespace twips
