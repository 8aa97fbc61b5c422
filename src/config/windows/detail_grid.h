#pragma once

#include "config/doc_details.h"

class Grid;

/// A document's properties in a grid. Label and value are on the screen; the other members of DetailRow stand
/// in hidden columns, for the code that lets people edit the value.
namespace detail_column {
enum { label, value, type, field, table, required, length, count };
}

/// With colourRequired, the values that must be filled in are coloured.
void LoadDocDetailGrid(Grid& grid, const DocRecord& document, DetailFields fields,
                       bool colourRequired = false);
/// Colours the values that must be filled in as the user likes it, the others not at all.
void ColourRequiredRows(Grid& grid);
/// Whether each value that is coloured so has been filled in.
[[nodiscard]] bool CheckRequiredFields(const Grid& grid);
