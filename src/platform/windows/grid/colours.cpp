#include "platform/windows/grid/colours.h"

#include <algorithm>
#include <cmath>

#include "platform/windows/theme.h"

namespace gridcolours {

namespace {

constexpr double plain = 6;  ///< the theme's own text
constexpr QRgb black = 0xff000000;

double luminance(const QColor& colour) {
    const auto linear = [](double part) {
        return part <= 0.04045 ? part / 12.92 : std::pow((part + 0.055) / 1.055, 2.4);
    };
    return 0.2126 * linear(colour.redF()) + 0.7152 * linear(colour.greenF()) +
           0.0722 * linear(colour.blueF());
}

}  // namespace

double contrast(const QColor& one, const QColor& other) {
    const double light = luminance(one) + 0.05;
    const double otherLight = luminance(other) + 0.05;
    return std::max(light, otherLight) / std::min(light, otherLight);
}

QColor mixed(const QColor& ground, const QColor& over, double share) {
    const auto part = [share](double below, double above) { return below + (above - below) * share; };
    return QColor::fromRgbF(static_cast<float>(part(ground.redF(), over.redF())),
                            static_cast<float>(part(ground.greenF(), over.greenF())),
                            static_cast<float>(part(ground.blueF(), over.blueF())));
}

QColor readable(const QColor& ink, const QColor& ground, double least) {
    if (contrast(ink, ground) >= least) return ink;
    const QColor end = contrast(Qt::white, ground) > contrast(Qt::black, ground) ? Qt::white : Qt::black;
    for (double share = 0.1; share < 1; share += 0.1)
        if (const QColor changed = mixed(ink, end, share); contrast(changed, ground) >= least) return changed;
    return end;
}

QColor ground(QRgb set, const QPalette& theme) {
    return set == 0 || set == white ? theme.color(QPalette::Base) : Theme::cell(QColor(set));
}

QColor ink(QRgb set, const QColor& ground, const QPalette& theme) {
    if (set != 0 && set != black) return readable(QColor(set), ground);
    const QColor usual = theme.color(QPalette::Text);
    if (theme.currentColorGroup() == QPalette::Disabled) return readable(usual, ground, faint);
    if (contrast(usual, ground) >= plain) return usual;
    return contrast(Qt::white, ground) > contrast(Qt::black, ground) ? QColor(Qt::white) : QColor(Qt::black);
}

}  // namespace gridcolours
