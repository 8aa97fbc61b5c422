#pragma once

#include <QPainter>
#include <QTextLayout>
#include <map>

#include "platform/report/letters.h"
#include "platform/report/look.h"

namespace report {

/// A table set in columns for a certain paper: how high its rows are, and how they are drawn.
class SetTable {
public:
    SetTable(const Table& table, double available, LetterCase& letters);

    [[nodiscard]] int rowCount() const { return static_cast<int>(m_rows.size()); }
    [[nodiscard]] double headingsHeight() const;
    [[nodiscard]] double rowHeight(int row) const { return m_rows[row].height; }
    /// A row that no page can hold is continued on the next one, between two lines of its texts.
    [[nodiscard]] int rowLines(int row) const { return m_rows[row].lines; }
    [[nodiscard]] double lineHeight(int row) const;

    /// Both return where the next row stands.
    double paintHeadings(QPainter& painter, double top, bool rowsFollow) const;
    double paintRow(QPainter& painter, double top, int row) const;
    double paintLines(QPainter& painter, double top, int row, int fromLine, int toLine) const;
    void paintFrame(QPainter& painter, double top, double bottom) const;

private:
    struct Size {
        float height = 0;
        int lines = 1;
    };
    /// The lines of a row that are drawn, all of them or a range.
    struct Range {
        int from = 0;
        int to = std::numeric_limits<int>::max();
    };

    [[nodiscard]] const Letters& lettersOf(const Look& style) const;
    [[nodiscard]] double textWidth(const Cell& cell, const Look& style, int column) const;
    [[nodiscard]] QSizeF sizeOf(const QImage& picture, const Look& style, int column) const;
    [[nodiscard]] Size measure(const Row& row, Part part) const;
    void paint(QPainter& painter, const Row& row, Part part, double top, double height, Range lines) const;
    void paintCell(QPainter& painter, const Cell& cell, const Look& style, int column, const QRectF& place,
                   Range lines) const;

    const Table& m_table;
    LetterCase& m_letters;
    QList<double> m_widths;
    double m_width = 0;
    double m_scale = 1;
    QList<Size> m_headings;
    QList<Size> m_rows;
    /// The texts of the row that was continued last: to set a long one anew for each page would take for
    /// ever.
    mutable std::map<const Cell*, QTextLayout> m_continued;
    mutable int m_continuedRow = -1;
};

}  // namespace report
