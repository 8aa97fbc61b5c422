#pragma once

#include "platform/drawing/dxf/blocks.h"
#include "platform/drawing/dxf/pen.h"

namespace drawing::dxf {

/// What stands at the end of a dimension line.
class Arrowhead {
public:
    /// By the name of its block, which files may do without for the usual ones. Without a name it is an
    /// arrow.
    Arrowhead(const std::string& name, const Blocks& blocks);

    /// The direction is that in which it points; it has the length of one.
    void draw(Pen& pen, QPointF tip, QPointF direction, double size) const;
    /// How much room it takes between the tip and the line, as a part of its size.
    [[nodiscard]] double length() const;

private:
    struct Shape;
    static const std::vector<Shape>& shapes();

    const Shape* m_shape = nullptr;
    int m_block = -1;
};

}  // namespace drawing::dxf
