#include "platform/windows/report_grid.h"

#include <QHash>
#include <QPainter>

#include "platform/windows/grid.h"
#include "platform/windows/theme.h"

namespace {

constexpr int side = 16;
constexpr int sharpness = 4;  // screens show a symbol with fewer dots than paper does

QImage emptySymbol() {
    QImage made(side * sharpness, side * sharpness, QImage::Format_ARGB32);
    made.fill(Qt::transparent);
    made.setDevicePixelRatio(sharpness);
    return made;
}

QImage box(bool ticked) {
    QImage made = emptySymbol();
    QPainter painter(&made);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(QColor(0x5b, 0x66, 0x75), 1));
    painter.drawRoundedRect(QRectF(2.5, 2.5, 11, 11), 1.5, 1.5);
    if (ticked) {
        painter.setPen(QPen(QColor(0x1f, 0x27, 0x33), 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.drawPolyline(QPolygonF({{5, 8.2}, {7.2, 10.6}, {11.2, 5.4}}));
    }
    return made;
}

/// The symbols of a dark desktop are light; on paper their greys are turned round.
void turnGreys(QImage& image) {
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            QColor dot = image.pixelColor(x, y);
            if (dot.hslSaturation() > 60) continue;
            dot.setHsl(dot.hslHue(), dot.hslSaturation(), 255 - dot.lightness(), dot.alpha());
            image.setPixelColor(x, y, dot);
        }
    }
}

/// Each symbol is drawn once, however many cells show it.
class Symbols {
public:
    QImage of(const QIcon& icon) {
        if (icon.isNull()) return {};
        QImage& made = m_drawn[icon.cacheKey()];
        if (!made.isNull()) return made;
        made = emptySymbol();
        QPainter painter(&made);
        icon.paint(&painter, QRect(0, 0, side, side));
        painter.end();
        if (Theme::isDark()) turnGreys(made);
        return made;
    }
    QImage of(GridTick tick) const {
        return tick == GridTick::None ? QImage() : tick == GridTick::Ticked ? m_ticked : m_unticked;
    }

private:
    QHash<qint64, QImage> m_drawn;
    QImage m_ticked = box(true);
    QImage m_unticked = box(false);
};

report::Align alignOf(Qt::Alignment alignment) {
    if (alignment & Qt::AlignHCenter) return report::Align::Centre;
    return alignment & Qt::AlignRight ? report::Align::Right : report::Align::Left;
}

report::Cell cellOf(const GridContent::Cell& cell, Symbols& symbols) {
    report::Cell made(cell.text);
    made.picture = cell.tick == GridTick::None ? symbols.of(cell.picture) : symbols.of(cell.tick);
    if (cell.bold) made.bold = true;
    made.underline = cell.underline;
    made.colour = cell.ink;
    made.back = cell.back;
    return made;
}

}  // namespace

report::Table gridTable(const Grid& grid, GridColumns which) {
    const GridContent content = grid.content();
    Symbols symbols;
    report::Table table;
    table.elastic = true;
    // Where the column that shows the outline is left out, the first one printed takes its place.
    QList<qsizetype> columns;
    report::Row heading;
    double total = 0;
    for (qsizetype at = 0; at < content.columns.size(); ++at) {
        const GridContent::Column& column = content.columns[at];
        if (which == GridColumns::Headed && column.heading.trimmed().isEmpty()) continue;
        if (at == content.outlineColumn) table.outlineColumn = static_cast<int>(columns.size());
        columns.append(at);
        total += column.width;
        report::Cell title(column.heading);
        title.picture = symbols.of(column.picture);
        heading.cells.append(title);
        table.columns.append({alignOf(column.alignment), {report::Width::Kind::Percent, 1.0 * column.width}});
    }
    for (report::Column& column : table.columns) column.width.value *= 100 / total;
    if (content.heading) table.headings.append(heading);
    table.rows.reserve(content.rows.size());
    for (const GridContent::Row& row : content.rows) {
        report::Row made;
        made.level = row.depth;
        for (const qsizetype column : columns) made.cells.append(cellOf(row.cells[column], symbols));
        table.rows.append(made);
    }
    return table;
}
