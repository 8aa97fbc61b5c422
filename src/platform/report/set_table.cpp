#include "platform/report/set_table.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "platform/report/widths.h"

namespace report {
namespace {

constexpr double least = 60;  // a column narrower than this shows nothing

void line(QPainter& painter, double x1, double y1, double x2, double y2, QRgb colour, int width) {
    painter.setPen(QPen(QColor(colour), width, Qt::SolidLine, Qt::FlatCap));
    painter.drawLine(QPointF(x1, y1), QPointF(x2, y2));
}

/// Thin lines of a picture survive a small zoom only when every dot of it counts.
void drawPicture(QPainter& painter, const QRectF& place, const QImage& picture) {
    const QSize dots = painter.deviceTransform().mapRect(place).size().toSize();
    const bool shrinks = 2 * dots.width() < picture.width() && !dots.isEmpty();
    painter.drawImage(
        place, shrinks ? picture.scaled(dots, Qt::IgnoreAspectRatio, Qt::SmoothTransformation) : picture);
}

}  // namespace

SetTable::SetTable(const Table& table, double available, LetterCase& letters)
    : m_table(table), m_letters(letters) {
    const Fit fitted = fit(table, available, letters);
    m_widths = fitted.widths;
    m_scale = fitted.scale;
    m_width = std::accumulate(m_widths.begin(), m_widths.end(), 0.0);
    for (const Row& row : table.headings) m_headings.append(measure(row, Part::Heading));
    m_rows.reserve(table.rows.size());
    for (const Row& row : table.rows) m_rows.append(measure(row, Part::Body));
}

double SetTable::headingsHeight() const {
    double height = 0;
    for (const Size& size : m_headings) height += size.height;
    return height;
}

double SetTable::lineHeight(int row) const {
    return lettersOf(look(m_table, m_table.rows[row], 0, Part::Body)).lineHeight();
}

const Letters& SetTable::lettersOf(const Look& style) const {
    return m_letters.get(style.fontSize * m_scale, style.bold, style.underline);
}

double SetTable::textWidth(const Cell& cell, const Look& style, int column) const {
    double width = m_widths[column] - 2 * cellMarginX - style.indent;
    if (!cell.picture.isNull()) width -= sizeOf(cell.picture, style, column).width() + pictureGap;
    return width;
}

QSizeF SetTable::sizeOf(const QImage& picture, const Look& style, int column) const {
    return pictureSize(picture, m_widths[column], lettersOf(style).lineHeight());
}

SetTable::Size SetTable::measure(const Row& row, Part part) const {
    Size size;
    double height = lettersOf(look(m_table, row, 0, part)).lineHeight();
    const auto cells = std::min(row.cells.size(), m_widths.size());
    for (int column = 0; column < cells; ++column) {
        const Cell& cell = row.cells[column];
        if (cell.text.isEmpty() && cell.picture.isNull()) continue;
        const Look style = look(m_table, row, column, part);
        const Letters& type = lettersOf(style);
        const double width = textWidth(cell, style, column);
        const int lines = width < least ? 1 : type.lineCount(printable(cell.text), width);
        size.lines = std::max(size.lines, lines);
        height = std::max({height, lines * type.lineHeight(), sizeOf(cell.picture, style, column).height()});
    }
    size.height = static_cast<float>(std::max(std::ceil(height) + 2 * cellMarginY, 1.0 * row.height));
    return size;
}

double SetTable::paintHeadings(QPainter& painter, double top, bool rowsFollow) const {
    for (qsizetype at = 0; at < m_headings.size(); ++at) {
        paint(painter, m_table.headings[at], Part::Heading, top, m_headings[at].height, {});
        top += m_headings[at].height;
    }
    if (rowsFollow && !m_headings.isEmpty() && m_table.rules != Rules::None) {
        line(painter, 0, top, m_width, top, strongRule, strongRuleWidth);
    }
    return top;
}

double SetTable::paintRow(QPainter& painter, double top, int row) const {
    paint(painter, m_table.rows[row], Part::Body, top, m_rows[row].height, {});
    return top + m_rows[row].height;
}

double SetTable::paintLines(QPainter& painter, double top, int row, int fromLine, int toLine) const {
    if (std::exchange(m_continuedRow, row) != row) m_continued.clear();
    const double height = (toLine - fromLine) * lineHeight(row) + 2 * cellMarginY;
    paint(painter, m_table.rows[row], Part::Body, top, height, {fromLine, toLine});
    return top + height;
}

void SetTable::paintFrame(QPainter& painter, double top, double bottom) const {
    if (m_table.rules != Rules::Frame) return;
    line(painter, 0, top, m_width, top, strongRule, ruleWidth);
    line(painter, 0, bottom, m_width, bottom, strongRule, ruleWidth);
    line(painter, 0, top, 0, bottom, strongRule, ruleWidth);
    line(painter, m_width, top, m_width, bottom, strongRule, ruleWidth);
}

void SetTable::paint(QPainter& painter, const Row& row, Part part, double top, double height,
                     Range lines) const {
    static const Cell empty;
    double left = 0;
    for (int column = 0; column < m_widths.size(); ++column) {
        const QRectF place(left, top, m_widths[column], height);
        left += m_widths[column];
        const Cell& cell = column < row.cells.size() ? row.cells[column] : empty;
        const Look style = look(m_table, row, column, part);
        if (style.back.isValid()) painter.fillRect(place, style.back);
        paintCell(painter, cell, style, column, place, lines);
        if (m_table.rules != Rules::Cells) continue;
        painter.setPen(QPen(QColor(strongRule), ruleWidth, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin));
        painter.setBrush(Qt::NoBrush);
        painter.drawRect(place);
    }
    if (m_table.rules == Rules::Rows || m_table.rules == Rules::Frame) {
        line(painter, 0, top + height, m_width, top + height, rule, ruleWidth);
    }
}

void SetTable::paintCell(QPainter& painter, const Cell& cell, const Look& style, int column,
                         const QRectF& place, Range lines) const {
    QRectF inner = place.adjusted(cellMarginX + style.indent, cellMarginY, -cellMarginX, -cellMarginY);
    if (inner.width() < least) return;
    const Letters& type = lettersOf(style);
    const bool continued = lines.to != Range().to;
    QTextLayout own;
    QTextLayout& layout = continued ? m_continued[&cell] : own;
    const QString text = lines.from == 0 || layout.text().isEmpty() ? printable(cell.text) : layout.text();
    if (!cell.picture.isNull() && lines.from == 0) {
        const QSizeF size = sizeOf(cell.picture, style, column);
        const double used = size.width() + (text.isEmpty() ? 0 : pictureGap + type.width(text));
        const double free = std::max(0.0, inner.width() - used);
        if (style.align != Align::Left) inner.adjust(style.align == Align::Right ? free : free / 2, 0, 0, 0);
        const double drop = std::max(0.0, type.lineHeight() - size.height()) / 2;
        drawPicture(painter, QRectF(inner.topLeft() + QPointF(0, drop), size), cell.picture);
        inner.adjust(size.width() + pictureGap, 0, 0, 0);
    }
    if (text.isEmpty() || inner.width() < least) return;

    if (layout.text().isEmpty()) {
        // On each page as measured: a picture stands on the first one only.
        const double width = continued ? textWidth(cell, style, column) : inner.width();
        type.lay(layout, text, width, cell.picture.isNull() ? style.align : Align::Left);
    }
    const int to = std::min(lines.to, layout.lineCount());
    painter.setPen(style.colour);
    for (int at = lines.from; at < to; ++at) {
        layout.lineAt(at).draw(&painter, inner.topLeft() - QPointF(0, lines.from * type.lineHeight()));
    }
}

}  // namespace report
