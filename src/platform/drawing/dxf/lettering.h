#pragma once

#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

/// How far letters at this angle lean to the right, in heights of a capital.
[[nodiscard]] double leaning(double degrees);
/// A text without the codes for signs that keyboards lack; a part for each stretch with other lines under,
/// over or through it. There is always one.
[[nodiscard]] std::vector<Lettering> plainTexts(const QString& raw);
/// The same without these lines.
[[nodiscard]] QString plainText(const QString& raw);
/// Settles how wide it is, in heights of a capital, and what its letters are if its face has others for them.
void measure(Lettering& lettering, const Face& face);

/// One line: a text, or an attribute of a block. The words are the value of the code that is given.
void drawText(const Records& record, Pen& pen, int code = 1);
/// Several lines, with looks that change on the way. An attribute may have such a text inside it.
void drawParagraphs(const Records& record, Pen& pen);

/// Lines of text as they are laid out: codes and all.
struct Paragraphs {
    QString raw;
    QPointF at, along{1, 0};  ///< a unit long
    double height = 1, width = 0, spacing = 1;
    int corner = 1;  ///< that lies at the point: 1 to 9, from the upper left one row by row
    Tables::TextStyle style;
    bool hidesGround = false;
    std::optional<quint32> ground = {};  ///< the colour behind it, when that isn't the paper's
    double edge = 0.25;                  ///< of this ground around it, in heights of a capital
    double frame = -1;                   ///< how far around the text it is; below 0 there is none
    bool mirrored = false;  ///< it is seen from behind: upwards is to the right of the direction along it
    struct Columns {
        std::vector<double> depths;  ///< none where there is one column without an end
        double gap = 0;
        bool fixed = false;  ///< no more than have a depth; else the last one's holds for all that follow
    } columns = {};
};
/// Returns how wide the text is.
double drawParagraphs(const Paragraphs& text, Pen& pen);

}  // namespace drawing::dxf
