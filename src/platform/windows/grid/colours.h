#pragma once

#include <QColor>
#include <QPalette>

/// Colours of cells under any theme.
namespace gridcolours {

inline constexpr QRgb white = 0xffffffff;

/// How well one colour is read on another, from 1 (not at all) to 21.
[[nodiscard]] double contrast(const QColor& one, const QColor& other);
/// The least contrast of a text, and of one that is greyed.
inline constexpr double legible = 4.5, faint = 3;
/// The ink itself where it can be read on this ground; otherwise the same hue, darker or lighter.
[[nodiscard]] QColor readable(const QColor& ink, const QColor& ground, double least = legible);
[[nodiscard]] QColor mixed(const QColor& ground, const QColor& over, double share);

/// What a cell is painted in: white paper and black ink are the theme's own.
[[nodiscard]] QColor ground(QRgb set, const QPalette& theme);
[[nodiscard]] QColor ink(QRgb set, const QColor& ground, const QPalette& theme);

}  // namespace gridcolours
