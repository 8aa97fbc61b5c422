#pragma once

#include <QColor>
#include <QIcon>
#include <QList>
#include <QString>

/// The tick box of a cell: none, empty or ticked.
enum class GridTick : quint8 { None, Unticked, Ticked };

/// A whole row, one cell of it, or cells side by side:
///     grid.setBackColour(row, colour);  grid.setBold({row, 2}, true);  grid.setTextColour({row, 1, 4},
///     grey);
struct GridCells {
    GridCells(int wholeRow) : row(wholeRow) {}  // NOLINT: a row number alone means the whole row
    GridCells(int inRow, int column) : row(inRow), first(column), last(column) {}
    GridCells(int inRow, int firstColumn, int lastColumn)
        : row(inRow), first(firstColumn), last(lastColumn) {}

    int row;
    int first = -1;  ///< -1: the whole row
    int last = -1;
};

/// What a grid shows, as data: for printing it as it stands on the screen.
struct GridContent {
    struct Cell {
        QString text;
        QColor back;  ///< invalid: paper
        QColor ink;   ///< invalid: black
        bool bold = false;
        bool underline = false;
        GridTick tick = GridTick::None;
        QIcon picture;
    };
    struct Column {
        QString heading;
        QIcon picture;
        int width = 0;
        Qt::Alignment alignment;
    };
    struct Row {
        int depth = 0;  ///< 0 for a row that belongs to no other
        QList<Cell> cells;
    };
    QList<Column> columns;
    QList<Row> rows;
    bool heading = false;
    int outlineColumn = -1;  ///< among these columns; -1 when no row belongs to another
};
