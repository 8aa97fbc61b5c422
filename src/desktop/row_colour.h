#pragma once

#include <QColor>

/// The colour of a kind of row as it is drawn: its hue, without the glare of the stored colours.
[[nodiscard]] inline QColor softened(const QColor& kind) {
    const auto towardsGrey = [](int part) { return (part * 3 + 200 * 2) / 5; };
    return {towardsGrey(kind.red()), towardsGrey(kind.green()), towardsGrey(kind.blue())};
}

/// A row below another has the colour of its kind at the outline, and a breath of it behind the texts.
[[nodiscard]] inline QColor behindTexts(const QColor& kind) {
    constexpr double share = 0.25;
    const auto mixed = [](int part) { return static_cast<int>(255 - share * (255 - part)); };
    return {mixed(kind.red()), mixed(kind.green()), mixed(kind.blue())};
}
