#pragma once

#include "platform/report/document.h"

class Grid;

/// Which columns of a grid are printed: all that are shown, or of those the ones that have a heading.
enum class GridColumns { Shown, Headed };

/// A grid as it stands on the screen, with its open rows, colours, ticks and pictures, as a table of a
/// report.
[[nodiscard]] report::Table gridTable(const Grid& grid, GridColumns columns = GridColumns::Shown);
