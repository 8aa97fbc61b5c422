#pragma once

#include <set>

#include "desktop/desk_rows.h"
#include "platform/windows/grid.h"

/// The list of documents on the desk. Every row names its own document, also one that stands below another.
class DeskGrid : public Grid {
public:
    DeskGrid();

    /// The columns, and the pictures of applications and kinds of file as the columns number them.
    void setColumns(const DeskColumns& columns, const PictureList& applications);
    /// Makes the columns as wide as their contents, but those that the person has sized.
    void fit();

    /// For the desks of parts and items, which fit their columns themselves.
    void saveScrolling() { narrowWidestColumn(3, {}); }

    /// Adds rows at the end, or as row number `at` and those that follow.
    void add(const QList<TrayRow>& rows, int at = noRow);
    /// Shows a row's document as it is now; place, level and colour of the row stay.
    void refresh(int row, const TrayRow& now);
    /// Whether the row still says what the record says. Rights aren't looked up for that.
    [[nodiscard]] bool shows(int row, const DocRecord& document, const DeskColumns& columns) const;
    void tick(const DocKey& document, bool ticked);
    /// Takes a row out, with what stands below it.
    void takeOut(int row);
    /// The row after the last one that stands below this one.
    [[nodiscard]] int endOf(int row) const;

    [[nodiscard]] DocKey documentAt(int row) const;
    /// The rows that show a document. One that has moved to another register is still found.
    [[nodiscard]] QList<int> rowsOf(const DocKey& document) const;

private:
    void dress(int row, const TrayRow& as);
    /// A list that is a little wider than its place takes the rest from its widest column: at most one of so
    /// many parts, and nothing from a column that is to be kept.
    void narrowWidestColumn(int parts, const std::set<int>& kept);
    /// What stands before the project and the project itself are seen without scrolling, where that can be.
    void showUpToProject();
    [[nodiscard]] int placeForColumns();

    int m_dwgNo = 0, m_sheetNo = 0;
    std::set<int> m_sized;
};
