#pragma once

#include <QPainter>
#include <map>
#include <memory>

#include "platform/report/letters.h"
#include "platform/report/set_table.h"

namespace report {

/// A document laid out on its paper. The same pages are shown, printed and saved as PDF.
class Pages {
public:
    explicit Pages(const Document& document);
    Pages(const Pages&) = delete;
    Pages& operator=(const Pages&) = delete;

    [[nodiscard]] const Document& document() const { return m_document; }
    [[nodiscard]] int count() const { return static_cast<int>(m_pages.size()); }
    /// In twips.
    [[nodiscard]] QSize paper() const { return m_paper; }

    /// Draws a page, counted from 0, with its corner at the painter's origin and one twip a unit.
    void paint(QPainter& painter, int page) const;
    /// What stands between header and footer of a page: a line for each row, tabs between its cells.
    [[nodiscard]] QString text(int page) const;

private:
    /// What of a block stands on one page: rows of a table, lines of a paragraph, or lines of a single row.
    struct Piece {
        enum class Kind { Lines, Rows, RowLines };
        Kind kind = Kind::Lines;
        int block = 0;
        int from = 0;
        int to = 0;
        int row = 0;
        bool headings = false;
        bool leads = false;  ///< introduces what follows, so it never ends a page
        double height = 0;
    };
    using Page = QList<Piece>;

    void set(int block);
    void setParagraph(int block, const Paragraph& paragraph);
    void setTable(int block, const Table& table);
    void setLongRow(int block, const SetTable& table, int row);
    void place(const Piece& piece);
    /// Starts a page; what introduces the block that did not fit comes along.
    void turn();
    [[nodiscard]] double room() const { return m_body.height() - m_used; }

    void paintEdges(QPainter& painter, int page) const;
    void paintLines(QPainter& painter, double top, const Piece& piece) const;
    void paintTable(QPainter& painter, double top, const Piece& piece) const;

    Document m_document;
    QSize m_paper;
    QRectF m_body;  ///< between the margins
    mutable LetterCase m_letters;
    std::map<int, Table> m_unheaded;
    std::map<int, std::unique_ptr<SetTable>> m_tables;
    QList<Page> m_pages;
    double m_used = 0;  ///< height of the last page that is taken
};

}  // namespace report
