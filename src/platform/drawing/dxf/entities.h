#pragma once

#include <optional>

#include "platform/drawing/dxf/blocks.h"
#include "platform/drawing/dxf/polylines.h"

namespace drawing::dxf {

/// Turns the entities of a file into shapes.
class Entities {
public:
    Entities(Tables& tables, Blocks blocks) : m_tables(tables), m_blocks(std::move(blocks)) {}

    /// To a page, which is the model or a sheet of paper, or else to a block.
    void add(const Records& record, Content& content, bool page);
    /// Ends what is still open, at the end of a block or of the file.
    void finish();

private:
    void drawAttribute(const Records& record, Content& content, const Style& style);
    void drawFlat(const Records& record, Pen& pen);
    void drawInPlane(const Records& record, Pen& pen);
    void drawInsert(const Records& record, Pen& pen);
    void drawDimension(const Records& record, Pen& pen);
    void drawTable(const Records& record, Pen& pen);

    Tables& m_tables;
    Blocks m_blocks;
    std::optional<OldPolyline> m_polyline;
    Style m_insert;   ///< of the last insert, which its attributes follow
    Insert m_copies;  ///< the last insert, for its columns and rows
    bool m_insertHidden = false;
};

}  // namespace drawing::dxf
