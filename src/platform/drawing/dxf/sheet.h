#pragma once

#include <deque>
#include <optional>

#include "platform/drawing/document.h"
#include "platform/drawing/dxf/clipping.h"
#include "platform/drawing/dxf/content.h"
#include "platform/drawing/dxf/paper.h"

namespace drawing::dxf {

/// Where the shapes of an entity begin in the content of its block. They end where the next one's begin.
struct EntityStart {
    quint64 handle;
    quint32 first;
};

struct Block {
    Content content;
    std::vector<EntityStart> entities;
    QPointF base;
    std::optional<Omission> absent = Omission::Block;  ///< what is missing if it has no content
    bool page = false;                                 ///< it is the model or a sheet of paper
    bool open = false;                                 ///< it is being inserted just now
    double weight = -1;  ///< how much work it is to insert it, once somebody wants to know
};

/// A window in a sheet of paper, through which the model is seen.
struct Viewport {
    Box frame;
    std::vector<QPointF> outline = {};  ///< empty for the frame itself
    Affine place;                       ///< from the model to the paper
    std::vector<int> hiddenLayers;
};

/// Where a shape lies, rounded outwards: a quarter of the room that exact numbers would need.
struct Bounds {
    float left, top, right, bottom;
};

/// A page as it is drawn: blocks are in their places, looks are settled, and points count from the upper left
/// corner downwards. Shapes keep their order. Each group of shapes that follow one another has bounds too:
/// most of a large drawing is passed over by looking at these alone.
struct Sheet {
    static constexpr std::size_t group = 64;

    std::vector<QPointF> points;
    std::vector<Shape> shapes;
    std::vector<Bounds> bounds, groups;
    std::vector<Viewport> viewports;
    QPointF corner;  ///< the upper left one, in the drawing's own measure
    QSizeF size;
    double perInch = 0;
    bool strays = false;  ///< something lies so far away that the page is without it
    Omissions omissions;
};

/// Puts the contents of a file in their places.
class Assembly {
public:
    Assembly(const Shared& shared, std::deque<Block>& blocks, Styles& looks, const Stop& stop)
        : m_shared(shared), m_blocks(blocks), m_looks(looks), m_stop(stop) {}

    /// As large as the first paper on which all of it lies; else as what is drawn.
    [[nodiscard]] Sheet sheet(const Content& content, std::vector<Viewport> viewports = {},
                              std::span<const PaperFrame> papers = {});

private:
    static constexpr quint32 none = ~0u;

    void add(const Content& content, const Affine& place, quint32 around);
    /// What a dimension shows if its block has nothing; null for other inserts.
    [[nodiscard]] const Content* dimensionOf(const Insert& insert) const;
    void addInsert(const Insert& insert, const Affine& place, quint32 look);
    void addShape(const Content& content, const Shape& shape, const Affine& place, quint32 look);
    /// Adds what is left of a shape that is in its place, within the clips from one on.
    void addClipped(const Shape& shape, std::span<const QPointF> points, std::size_t clip);
    /// How far the signs of a line type may get from the line.
    [[nodiscard]] double reachOfSigns(const Shape& shape) const;
    void cutBy(std::size_t clip, const Shape& shape, std::span<const QPointF> points);
    void leaveOutStrays(std::span<const PaperFrame> papers);
    void lengthenRays();
    /// How something looks within a block that looks like this itself.
    [[nodiscard]] quint32 look(quint32 style, quint32 around);
    /// A drawing that would take too long is refused before the work begins.
    [[nodiscard]] double weight(const Content& content, int depth);
    [[noreturn]] static void refuse();
    void count(std::size_t work);
    void finish(std::span<const PaperFrame> papers);

    const Shared& m_shared;
    std::deque<Block>& m_blocks;
    Styles& m_looks;
    const Stop& m_stop;
    std::unordered_map<quint64, quint32> m_known;
    Sheet m_sheet;
    std::vector<Box> m_boxes;
    std::vector<Clip> m_clips;  ///< of the inserts that are open
    std::vector<QPointF> m_placed;
    Box m_extent;
    std::size_t m_work = 0, m_asked = 0;
    int m_depth = 0;
};

/// Where a shape lies, by its points.
[[nodiscard]] Box boxOf(const Shape& shape, const QPointF* points, const Shared& shared);
/// By how many radians an arc turns.
[[nodiscard]] double turnOf(const QPointF* arc);
/// Of a wide line with gaps. In a block that is scaled unevenly it is the same all along.
[[nodiscard]] double halfWidth(const QPointF* dashes);
/// How many points belong to a shape.
[[nodiscard]] inline std::size_t pointsOf(const Shape& shape) {
    return shape.kind == Kind::Text ? 3 : shape.kind == Kind::Insert ? 0 : shape.count;
}

}  // namespace drawing::dxf
