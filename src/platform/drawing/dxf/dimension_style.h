#pragma once

#include <string>

#include "platform/drawing/dxf/records.h"

namespace drawing::dxf {

/// How dimensions look. Each value has a code, by which styles, and entities that differ from their style,
/// tell it, and a name in the file's header. What isn't told is as the format has it.
struct DimensionStyle {
    bool sized = false;  ///< the file tells how large its dimensions are

    // Lengths, before they are multiplied by the scale.
    double scale = 1, arrow = 0.18, text = 0.18, tick = 0, gap = 0.09, centre = 0.09;
    double lineBeyond = 0;  ///< of the dimension line, past the extension lines, where these have ticks
    double extensionOffset = 0.0625, extensionBeyond = 0.18, extensionLength = 1;

    double factor = 1, rounding = 0, plus = 0, minus = 0, alternateFactor = 25.4, alternateRounding = 0;
    double raised = 0;   ///< the text over its line, in heights of the text
    double stacked = 1;  ///< the height of tolerances, as a part of the text's

    // Which lines there are.
    int noExtension1 = 0, noExtension2 = 0, noLine1 = 0, noLine2 = 0;
    int fixedExtension = 0;  ///< extension lines have one length, wherever they come from
    int lineInside = 0;      ///< even where the arrows are outside

    // Where the text is.
    int above = 0, justified = 0, levelInside = 1, levelOutside = 1, forcedInside = 0, fit = 3, moved = 0;

    // How a measure is written.
    int units = 2, decimals = 4, zeros = 0, separator = '.';
    int angleUnits = 0, angleZeros = 0;
    int angleDecimals = 0;  ///< below 0: as many as lengths have
    int tolerance = 0, limits = 0, toleranceDecimals = 4, toleranceZeros = 0;
    int alternate = 0, alternateUnits = 2, alternateDecimals = 2, alternateZeros = 0;
    int alternateToleranceDecimals = 2, alternateToleranceZeros = 0;
    std::string around, alternateAround;  ///< what stands before and after a measure, which is <> or []

    // Colours by their numbers, and weights.
    int lineColour = 0, extensionColour = 0, textColour = 0, lineWeight = -2, extensionWeight = -2;

    /// Another record, which is known by its name or by its handle.
    struct Named {
        std::string text;
        bool byHandle = false;
    };
    Named textStyle;
    Named arrows, arrow1, arrow2, leaderArrow;  ///< blocks
    int twoArrows = 0;                          ///< which differ

    /// Takes what a value tells, by its code or by its name in the header.
    void set(int code, const Records& record, const Records::Value& value);
    void set(std::string_view variable, const Records& record, const Records::Value& value);
    /// Takes what an entity has changed of its style.
    void change(const Records& entity);
};

}  // namespace drawing::dxf
