#pragma once

class Grid;

/// Search criteria: lists, dates, free text.
[[nodiscard]] Grid* criteriaGrid();
/// Documents with what belongs to them, ticks, pictures and colours.
[[nodiscard]] Grid* deskGrid();
