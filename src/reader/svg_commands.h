#pragma once

#include <QColor>
#include <QString>
#include <cmath>
#include <optional>

/// The library that draws SVG files knows neither clipping, masks, markers nor patterns. SvgWriter puts
/// rectangles of certain colours around what needs them, and SvgComposer takes these as commands when they
/// are drawn.
namespace svg {

enum class Command {
    Clip,         ///< what follows is the outline
    ClipContent,  ///< and this is what is clipped
    ClipEnd,
    Mask,              ///< what follows is the mask
    MaskContent,       ///< and this is what shows where the mask is bright
    AlphaMaskContent,  ///< or where there is any mask
    MaskEnd,
    StartMarker,  ///< what follows, up to RecordEnd, is drawn later
    MidMarker,
    EndMarker,
    Pattern,
    RecordEnd,
    MarkerTurn,   ///< x: 0 for a marker that lies as it is drawn, 1 along the line, 2 also against it at its
                  ///< start; y: 1 if it grows with the width of the line
    Tile,         ///< the part of a pattern that is repeated
    TileOfShape,  ///< the same as a share of the shape that it fills
    DrawMarkers,  ///< on the shape before
    // The rest are colours that are known only later.
    PatternColour,
    LineColour,
};

constexpr QRgb firstColour = 0xff'f7a300;

inline QString colourOf(Command command) {
    return QColor(firstColour + QRgb(command)).name();
}
inline std::optional<Command> commandOf(const QColor& colour) {
    const QRgb code = (colour.rgb() | 0xff'000000) - firstColour;
    return code <= QRgb(Command::LineColour) ? std::optional(Command(code)) : std::nullopt;
}

/// The library draws no lines of 32,768 units and more. From here on the width in its file is a logarithm.
constexpr double widest = 32'000;

inline double writtenWidth(double width) {
    return width > widest ? widest + std::log2(width / widest) : width;
}
inline double meantWidth(double written) {
    return written > widest ? widest * std::exp2(written - widest) : written;
}

}  // namespace svg
