#pragma once

#include <QByteArray>
#include <QFont>
#include <QHash>
#include <QString>
#include <optional>
#include <unordered_map>
#include <vector>

#include "platform/drawing/dxf/geometry.h"
#include "platform/drawing/dxf/omissions.h"

/// What a drawing is made of once it has been read: flat lists of shapes and their points.
namespace drawing::dxf {

/// How a shape looks. While a block is read some of it is left open: the layer or whoever inserts the block
/// decides.
struct Style {
    static constexpr quint32 byLayer = 1, byBlock = 2, ink = 3;  ///< else a colour: 0xFFrrggbb
    static constexpr int lineByLayer = -1, lineByBlock = -2;
    static constexpr int opacityByLayer = -1, opacityByBlock = -2;
    static constexpr int weightByLayer = -1, weightByBlock = -2, weightDefault = -3;

    quint32 colour = byLayer;
    int layer = 0;
    int dashes = lineByLayer;    ///< which pattern; 0 is an unbroken line
    int weight = weightByLayer;  ///< hundredths of a millimetre
    float dashScale = 1;
    int opacity = opacityByLayer;  ///< of areas; 255 hides what was drawn before
    bool dashesByPiece = false;    ///< the pattern begins anew at each corner
    bool operator==(const Style&) const = default;
};

/// What the points of a shape are.
enum class Kind : quint8 {
    Line,     ///< the corners of an open line
    Arc,      ///< centre, ends of both half axes, end of the first half axis times its part of a whole turn
    Area,     ///< an outline, filled; where it crosses itself an even number of times, there is a hole
    Band,     ///< an outline, filled all over
    Dashes,   ///< a wide line with gaps: any place, from there half the width in two directions; then its
              ///< corners
    Mask,     ///< an outline that hides what was drawn before
    Pattern,  ///< origin, a unit along the lines, the step to the next one, as many units along the lines as
              ///< the whole pattern has times their ink; then the outline, as of an area
    Text,     ///< start of the baseline, and from there a capital's height along it and upwards; count is the
              ///< text
    Dot,      ///< one point
    // The rest is settled when a page is put together, and never drawn.
    Insert,   ///< no points: first is the insert
    Ray,      ///< where it starts, and a point that it passes
    Omitted,  ///< no points: first is the Omission
};

/// How many points stand before the corners of a shape.
constexpr std::size_t leadOf(Kind kind) {
    return kind == Kind::Pattern ? 4 : kind == Kind::Dashes ? 3 : 0;
}

struct Shape {
    quint32 first = 0, count = 0;
    quint32 style = 0;
    Kind kind = Kind::Line;
};

struct Insert {
    int block = -1;
    int dimension = -1;  ///< of those that the file has not drawn itself: it is there if the block is empty
    Affine place;
    int columns = 1, rows = 1;
    QPointF column, row;     ///< steps from one to the next
    quint64 dictionary = 0;  ///< the handle by which its clipping is found
};

/// The model, a sheet of paper or a block.
struct Content {
    std::vector<QPointF> points;
    std::vector<Shape> shapes;
    std::vector<Insert> inserts;
};

struct Layer {
    Style style{Style::ink, 0, 0, Style::weightDefault, 1};
    QByteArray handle;
    bool off = false, frozen = false;
    bool plotted = true;
};

struct Face {
    static constexpr int measured = 128;
    QFont font;                      ///< of a size at which letters are measured
    double capital = 1;              ///< its height at this size
    double wide = 1;                 ///< letters are drawn so many times as wide as they are
    std::vector<float> widths = {};  ///< of the first letters, in heights of a capital
    bool greek = false;              ///< letters stand for Greek ones
    bool missing = false;            ///< letters stand for pictures, such as a tick, that no other face has
    int plain = -1;  ///< if letters stand for signs, which are drawn with lines: the face of the others
};

struct Lettering {
    QString text;
    int face = 0;
    float width = 0;  ///< in heights of a capital
    bool underlined = false, overlined = false, struck = false;
};

/// What a line type repeats between its dashes: a text or a few lines. Lengths are those of the dashes, along
/// the line and to its left.
struct Sign {
    std::size_t dash = 0;  ///< behind which it stands
    QPointF at;            ///< from there
    bool upright = false;  ///< it doesn't turn with the line
    std::vector<QPointF> points =
        {};  ///< of its lines; or how long a capital of the text is along and upwards
    std::optional<Lettering> text = {};
    double reach = 0;  ///< how far it gets from the line
};

/// A list in which each value stands once.
class Styles {
public:
    [[nodiscard]] quint32 add(const Style& style);
    [[nodiscard]] const Style& operator[](quint32 number) const { return m_all[number]; }
    [[nodiscard]] std::size_t size() const { return m_all.size(); }

private:
    struct Hash {
        std::size_t operator()(const Style& style) const;
    };
    std::vector<Style> m_all;
    std::unordered_map<Style, quint32, Hash> m_numbers;
    quint32 m_last = 0;
};

/// What the model, the sheets and the blocks of a file share.
struct Shared {
    Styles styles;
    std::vector<Layer> layers;
    std::vector<std::vector<float>> dashes{{}};        ///< lengths drawn (0: a dot) and, below 0, left out
    std::unordered_map<int, std::vector<Sign>> signs;  ///< by their dashes
    std::vector<int> dashesWithSigns;  ///< with others between them that can't be drawn, in order
    bool dashesOnPaper = false;        ///< seen through a viewport, they are as long as if drawn on the paper
    std::vector<Face> faces;
    std::vector<Lettering> letterings;
    std::vector<Content> dimensions;
    std::size_t points = 0;  ///< of all contents together
    /// Outlines beyond which nothing of an insert is seen, in its block's measure; by Insert::dictionary.
    std::unordered_map<quint64, std::vector<QPointF>> clips;
};

}  // namespace drawing::dxf
