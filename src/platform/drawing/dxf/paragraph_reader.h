#pragma once

#include "platform/drawing/dxf/lettering.h"

/// Texts of several lines as they are read: words, each with the look that the codes before it settled.
namespace drawing::dxf {

/// How the letters look at some place of a text.
struct Hand {
    double height = 1, wide = 1, slant = 0, raised = 0;
    quint32 colour = Style::byLayer;
    int face = 0;
    bool underlined = false, overlined = false, struck = false;
    bool operator==(const Hand&) const = default;
};

/// A word with the blanks behind it.
struct Word {
    QString text;
    Hand hand;
    double width = 0;
    bool mayBreak = false;   ///< before it
    bool stacked = false;    ///< above or below another, or apart from it
    bool noAdvance = false;  ///< the next one stands above or below it
    bool tab = false;        ///< no word, but the way to the next stop
    double indent = 0;       ///< from where it would begin
    double x = 0;            ///< where it begins
};

/// Where the lines of a paragraph begin and end.
struct Margins {
    double first = 0, left = 0, right = 0;
    std::vector<double> stops = {};
    double step = 1;  ///< between the stops behind these
};

struct TextLine {
    std::vector<Word> words = {};
    double width = 0, height = 0;
    double above = 0, below = 0;  ///< how far it reaches over its height and under its foot
    int align = 0;                ///< 1 left, 2 middle, 3 right; 0 like the whole text
    Margins margins = {};
    bool startsColumn = false;
    std::size_t column = 0;
    double down = 0;  ///< from the top of the column to the line's foot
};

[[nodiscard]] double widthOf(const QString& text, const Hand& hand, Pen& pen);
/// The lines as their writer ended them, not yet broken to fit. There is always one.
[[nodiscard]] std::vector<TextLine> readParagraphs(const Paragraphs& text, Pen& pen);

}  // namespace drawing::dxf
