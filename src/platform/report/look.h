#pragma once

#include "platform/report/document.h"

/// How a report looks, alike on paper and in every file: dark letters, thin rules, quiet shading. Lengths are
/// in twips, 1440 to the inch.
namespace report {

inline constexpr int ruleWidth = 8;
inline constexpr int strongRuleWidth = 16;
inline constexpr int cellMarginX = 90;
inline constexpr int cellMarginY = 45;
inline constexpr int levelIndent = 220;
inline constexpr int pictureGap = 70;
inline constexpr int pixel = 15;

inline constexpr QRgb ink = 0xff1f2733;
inline constexpr QRgb lightInk = 0xffffffff;
inline constexpr QRgb faintInk = 0xff5b6675;
inline constexpr QRgb rule = 0xffd3d9e0;
inline constexpr QRgb strongRule = 0xff8d99a8;
inline constexpr QRgb headingBack = 0xffeef2f6;

/// What a cell looks like once all that it left open is decided.
struct Look {
    Align align = Align::Left;
    bool bold = false;
    bool underline = false;
    double fontSize = 0;
    QColor colour;
    QColor back;  ///< invalid: the paper
    int indent = 0;
};

enum class Part { Heading, Body };
[[nodiscard]] Look look(const Table& table, const Row& row, int column, Part part);

/// A text as it can be printed: "\n" between its lines and no other control characters.
[[nodiscard]] QString printable(const QString& text);

/// A symbol grows and shrinks with the letters beside it, any other picture keeps its size.
[[nodiscard]] bool isSymbol(const QImage& picture);
/// The size of a picture on paper, in a column and beside letters of a certain height.
[[nodiscard]] QSizeF pictureSize(const QImage& picture, double columnWidth, double letterHeight);

}  // namespace report
