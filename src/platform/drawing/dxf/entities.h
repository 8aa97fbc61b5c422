#pragma once

#include <functional>
#include <optional>

#include "platform/drawing/dxf/polylines.h"

namespace drawing::dxf {

/// Turns the entities of a file into shapes.
class Entities {
public:
    /// Gives the number of a block by its name.
    using Blocks = std::function<int(std::string_view)>;

    Entities(Tables& tables, Blocks blocks) : m_tables(tables), m_blocks(std::move(blocks)) {}

    void add(const Records& record, Content& content);
    /// Ends what is still open, at the end of a block or of the file.
    void finish();

private:
    void drawFlat(const Records& record, Pen& pen);
    void drawInPlane(const Records& record, Pen& pen);
    void drawInsert(const Records& record, Pen& pen, bool inPlace);

    Tables& m_tables;
    Blocks m_blocks;
    std::optional<OldPolyline> m_polyline;
};

}  // namespace drawing::dxf
