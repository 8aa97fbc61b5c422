#include "platform/windows/twips.h"

#include <QRegion>
#include <algorithm>

QRect twips::onScreens(const QRect& place, const QList<QRect>& screens) {
    if (screens.isEmpty()) return place;
    QRegion seen;
    for (const QRect& screen : screens) seen += screen;
    if ((QRegion(place) - seen).isEmpty()) return place;

    const auto shared = [&](const QRect& screen) {
        const QRect common = screen & place;
        return qint64(common.width()) * common.height();
    };
    const QRect screen =
        *std::max_element(screens.begin(), screens.end(),
                          [&](const QRect& one, const QRect& other) { return shared(one) < shared(other); });
    QRect moved(place.topLeft(), place.size().boundedTo(screen.size()));
    moved.moveLeft(std::clamp(moved.left(), screen.left(), screen.left() + screen.width() - moved.width()));
    moved.moveTop(std::clamp(moved.top(), screen.top(), screen.top() + screen.height() - moved.height()));
    return moved;
}
