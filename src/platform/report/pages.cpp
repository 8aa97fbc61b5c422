#include "platform/report/pages.h"

#include <algorithm>
#include <cmath>

#include "platform/report/look.h"

namespace report {
namespace {

constexpr int twipsToPoint = 20;
constexpr int fewestLines = 2;  // of a text, left alone on either side of a page break
constexpr double paragraphGap = 0.4;
constexpr int edgeGap = 200;

QRectF inTwips(const QRectF& points) {
    return {points.topLeft() * twipsToPoint, points.size() * twipsToPoint};
}

/// Headings that would fill the page leave no room for rows: they are printed once, as rows.
Table withoutHeadings(const Table& table) {
    Table made = table;
    made.headings.clear();
    made.rows = table.headings;
    for (Row& row : made.rows) {
        row.bold = row.bold.value_or(true);
        if (!row.back.isValid()) row.back = QColor(headingBack);
    }
    made.rows += table.rows;
    return made;
}

QString rowText(const Row& row) {
    QStringList cells;
    for (const Cell& cell : row.cells) cells.append(printable(cell.text).replace(u'\n', u' '));
    return cells.join(u'\t');
}

}  // namespace

Pages::Pages(const Document& document)
    : m_document(document),
      m_paper(inTwips(document.page().fullRect(QPageLayout::Point)).size().toSize()),
      m_body(inTwips(document.page().paintRect(QPageLayout::Point))),
      m_letters(document.font()),
      m_pages{Page()} {
    for (int block = 0; block < m_document.blocks().size(); ++block) set(block);
    if (m_pages.size() > 1 && m_pages.last().isEmpty()) m_pages.removeLast();
}

void Pages::set(int block) {
    const Block& content = m_document.blocks()[block];
    if (const auto* paragraph = std::get_if<Paragraph>(&content)) {
        setParagraph(block, *paragraph);
    } else if (const auto* table = std::get_if<Table>(&content)) {
        setTable(block, *table);
    } else if (!m_pages.last().isEmpty()) {
        m_pages.append(Page());
        m_used = 0;
    }
}

void Pages::place(const Piece& piece) {
    m_pages.last().append(piece);
    m_used += piece.height;
}

void Pages::turn() {
    Page& page = m_pages.last();
    qsizetype stay = page.size();
    double height = 0;
    while (stay > 0 && page[stay - 1].leads) height += page[--stay].height;
    // So much of it is no introduction but a list of its own.
    if (height > m_body.height() / 5) stay = page.size();
    Page next;
    if (stay > 0) {
        next = page.mid(stay);
        page.resize(stay);
    }
    m_used = 0;
    for (const Piece& piece : next) m_used += piece.height;
    m_pages.append(next);
}

void Pages::setParagraph(int block, const Paragraph& paragraph) {
    const Letters& type = m_letters.get(paragraph.fontSize, paragraph.bold);
    const QString text = printable(paragraph.text);
    const bool introduced = !m_pages.last().isEmpty() && m_pages.last().last().leads;
    if (text.isEmpty()) {
        if (m_used == 0 && m_pages.size() > 1) return;
        place({.block = block, .leads = introduced, .height = type.lineHeight()});
        return;
    }
    const int lines = type.lineCount(text, m_body.width());
    for (int from = 0; from < lines;) {
        int fit = std::min(lines - from, static_cast<int>(room() / type.lineHeight()));
        const int rest = lines - from - fit;
        if (rest > 0 && rest < fewestLines) fit -= fewestLines - rest;
        if (rest > 0 && fit < fewestLines && m_used > 0) {
            turn();
            continue;
        }
        fit = std::max(fit, 1);
        const bool last = from + fit == lines;
        place({.block = block,
               .from = from,
               .to = from + fit,
               .leads = paragraph.bold && lines == 1,
               .height = (fit + (last ? paragraphGap : 0)) * type.lineHeight()});
        from += fit;
        if (!last) turn();
    }
}

void Pages::setTable(int block, const Table& content) {
    auto table = std::make_unique<SetTable>(content, m_body.width(), m_letters);
    if (table->headingsHeight() > m_body.height() / 2) {
        m_unheaded[block] = withoutHeadings(content);
        table = std::make_unique<SetTable>(m_unheaded[block], m_body.width(), m_letters);
    }
    const SetTable& set = *(m_tables[block] = std::move(table));
    const double headings = set.headingsHeight();
    const int rows = set.rowCount();
    if (rows == 0) {
        if (headings > room()) turn();
        place(
            {.kind = Piece::Kind::Rows, .block = block, .headings = true, .leads = true, .height = headings});
        return;
    }
    for (int from = 0; from < rows;) {
        double height = headings;
        int to = from;
        while (to < rows && height + set.rowHeight(to) <= room()) height += set.rowHeight(to++);
        // A last row, often the totals, is not left alone on a page.
        if (to == rows - 1 && to - from > 1) height -= set.rowHeight(--to);
        if (to > from) {
            place({.kind = Piece::Kind::Rows,
                   .block = block,
                   .from = from,
                   .to = to,
                   .headings = true,
                   .height = height});
            from = to;
        } else if (headings + set.rowHeight(from) > m_body.height()) {
            setLongRow(block, set, from++);
            continue;
        }
        if (from < rows) turn();
    }
}

void Pages::setLongRow(int block, const SetTable& set, int row) {
    const int lines = set.rowLines(row);
    const double margins = set.headingsHeight() + 2 * cellMarginY;
    for (int from = 0; from < lines;) {
        const int fit = static_cast<int>((room() - margins) / set.lineHeight(row));
        if (fit < fewestLines && m_used > 0) {
            turn();
            continue;
        }
        const int to = std::min(lines, from + std::max(fit, 1));
        place({.kind = Piece::Kind::RowLines,
               .block = block,
               .from = from,
               .to = to,
               .row = row,
               .headings = true,
               .height = margins + (to - from) * set.lineHeight(row)});
        from = to;
        if (from < lines) turn();
    }
}

void Pages::paint(QPainter& painter, int page) const {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.setRenderHint(QPainter::TextAntialiasing);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    paintEdges(painter, page);
    painter.translate(m_body.topLeft());
    double top = 0;
    for (const Piece& piece : m_pages[page]) {
        if (piece.kind == Piece::Kind::Lines) {
            paintLines(painter, top, piece);
        } else {
            paintTable(painter, top, piece);
        }
        top += piece.height;
    }
    painter.restore();
}

void Pages::paintEdges(QPainter& painter, int page) const {
    const Letters type(m_document.headerFont(), m_document.headerFontSize(), false, false);
    const auto write = [&](const QString& text, double top, Align align, double width) {
        QTextLayout layout;
        const QString line = printable(text).replace(u'\n', u' ');
        type.lay(layout, QFontMetricsF(type.font()).elidedText(line, Qt::ElideRight, width), m_body.width(),
                 align);
        painter.setPen(QColor(faintInk));
        layout.draw(&painter, {m_body.left(), top});
    };
    const QString number = QStringLiteral("Page %1 of %2").arg(page + 1).arg(count());
    const double above = m_body.top() - edgeGap;
    const double below = m_body.bottom() + edgeGap;
    write(m_document.header, above - type.lineHeight() - cellMarginY, Align::Left, m_body.width());
    write(m_document.footer, below + cellMarginY, Align::Left, m_body.width() - type.width(number) - edgeGap);
    write(number, below + cellMarginY, Align::Right, m_body.width());
    painter.setPen(QPen(QColor(rule), ruleWidth));
    if (!m_document.header.isEmpty()) painter.drawLine(QLineF(m_body.left(), above, m_body.right(), above));
}

void Pages::paintLines(QPainter& painter, double top, const Piece& piece) const {
    const auto& paragraph = std::get<Paragraph>(m_document.blocks()[piece.block]);
    if (piece.from == piece.to) return;
    const Letters& type = m_letters.get(paragraph.fontSize, paragraph.bold);
    QTextLayout layout;
    type.lay(layout, printable(paragraph.text), m_body.width(), paragraph.align);
    painter.setPen(QColor(ink));
    for (int line = piece.from; line < std::min(piece.to, layout.lineCount()); ++line) {
        layout.lineAt(line).draw(&painter, {0, top - piece.from * type.lineHeight()});
    }
}

void Pages::paintTable(QPainter& painter, double top, const Piece& piece) const {
    const SetTable& table = *m_tables.at(piece.block);
    double y = table.paintHeadings(painter, top, table.rowCount() > 0);
    if (piece.kind == Piece::Kind::RowLines) {
        y = table.paintLines(painter, y, piece.row, piece.from, piece.to);
    } else {
        for (int row = piece.from; row < piece.to; ++row) y = table.paintRow(painter, y, row);
    }
    table.paintFrame(painter, top, y);
}

QString Pages::text(int page) const {
    QStringList lines;
    for (const Piece& piece : m_pages[page]) {
        const Block& block = m_document.blocks()[piece.block];
        if (const auto* paragraph = std::get_if<Paragraph>(&block)) {
            if (piece.from == 0) lines.append(printable(paragraph->text));
            continue;
        }
        const auto unheaded = m_unheaded.find(piece.block);
        const Table& table = unheaded != m_unheaded.end() ? unheaded->second : std::get<Table>(block);
        for (const Row& row : table.headings) lines.append(rowText(row));
        if (piece.kind == Piece::Kind::RowLines) {
            lines.append(rowText(table.rows[piece.row]));
        } else {
            for (int row = piece.from; row < piece.to; ++row) lines.append(rowText(table.rows[row]));
        }
    }
    return lines.join(u'\n');
}

}  // namespace report
