#pragma once

#include <QColor>

/// A row below another has the colour of its kind at the outline, and a breath of it behind the texts.
[[nodiscard]] inline QColor behindTexts(const QColor& kind) {
    constexpr double share = 0.25;
    const auto mixed = [](int part) { return static_cast<int>(255 - share * (255 - part)); };
    return {mixed(kind.red()), mixed(kind.green()), mixed(kind.blue())};
}
