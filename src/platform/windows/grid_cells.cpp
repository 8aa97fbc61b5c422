// What the cells of a grid hold and how they look.

#include <QPainter>

#include "platform/windows/grid.h"
#include "platform/windows/grid/delegate.h"
#include "platform/windows/grid/heading.h"
#include "platform/windows/grid/layout.h"
#include "platform/windows/grid/model.h"

QString Grid::text(int row, int column) const {
    if (!isCell(row, column)) return {};
    if (row < m_firstRow) return m_model->column(column).heading;
    return m_model->row(position(row)).text(column).toString();
}

void Grid::setText(int row, int column, const QString& text) {
    if (!isCell(row, column)) return;
    if (row < m_firstRow) {
        m_model->column(column).heading = text;
        Q_EMIT m_model->headerDataChanged(Qt::Horizontal, column, column);
        return;
    }
    m_model->row(position(row)).setText(column, text);
    tellChanged(row, column, column);
}

int Grid::findRow(int column, QStringView text, int from, Qt::CaseSensitivity letters) const {
    for (int at = std::max(0, position(from)); at < m_model->count(); ++at) {
        const QStringView cell = m_model->row(at).text(column);
        if (cell.size() == text.size() && cell.compare(text, letters) == 0) return at + m_firstRow;
    }
    return noRow;
}

template <typename Change>
void Grid::changeLook(const GridCells& cells, Change change) {
    if (position(cells.row) < 0 || cells.row >= rowCount()) return;
    GridRow& row = m_model->row(position(cells.row));
    if (cells.first < 0) {
        row.changeLooks(change);  // what single cells had gives way to the row's
        change(row.changeLook(-1));
    } else {
        for (int column = cells.first; column <= std::min(cells.last, columnCount() - 1); ++column)
            change(row.changeLook(column));
    }
    viewport()->update();
}

void Grid::setBackColour(GridCells cells, const QColor& colour) {
    changeLook(cells, [back = colour.isValid() ? colour.rgb() : 0](GridLook& look) { look.back = back; });
}

QColor Grid::backColour(int row, int column) const {
    if (position(row) < 0 || !isCell(row, column)) return {};
    const QRgb back = m_model->row(position(row)).wholeLook(column).back;
    return back == 0 ? QColor() : QColor(back);
}

void Grid::setTextColour(GridCells cells, const QColor& colour) {
    changeLook(cells, [ink = colour.isValid() ? colour.rgb() : 0](GridLook& look) { look.ink = ink; });
}

void Grid::setBold(GridCells cells, bool bold) {
    changeLook(cells, [bold](GridLook& look) { look.bold = bold ? 1 : 0; });
}

void Grid::setUnderline(GridCells cells, bool underline) {
    changeLook(cells, [underline](GridLook& look) { look.underline = underline ? 1 : 0; });
}

void Grid::setPicture(int row, int column, const QString& key, Qt::Alignment alignment) {
    setPicture(row, column, pictures::icon(key), alignment);
    if (row >= m_firstRow) changeLook({row, column}, [&](GridLook& look) { look.pictureName = key; });
}

void Grid::setPicture(int row, int column, const QIcon& picture, Qt::Alignment alignment) {
    if (!isCell(row, column)) return;
    if (row < m_firstRow) {
        m_model->column(column).headingPicture = picture;
        Q_EMIT m_model->headerDataChanged(Qt::Horizontal, column, column);
        return;
    }
    changeLook({row, column}, [&](GridLook& look) {
        look.picture = picture;
        look.pictureAlignment = alignment;
        look.pictureName.clear();
    });
}

void Grid::setTick(int row, int column, GridTick tick) {
    if (position(row) < 0 || !isCell(row, column)) return;
    m_model->setTick(position(row), column, tick);
    tellChanged(row, column, column);
}

GridTick Grid::tick(int row, int column) const {
    if (position(row) < 0 || !isCell(row, column)) return GridTick::None;
    return m_model->tick(m_model->row(position(row)), column);
}

GridContent Grid::content() const {
    GridContent content;
    content.heading = hasHeadingRow();
    QList<int> columns;
    for (int column = 0; column < columnCount(); ++column) {
        if (isColumnHidden(column) || columnWidth(column) == 0) continue;
        const GridModel::Column& shown = m_model->column(column);
        if (column == m_model->outlineColumn && m_model->hasOutline())
            content.outlineColumn = static_cast<int>(columns.size());
        columns.append(column);
        content.columns.append({shown.heading, shown.headingPicture, columnWidth(column),
                                shown.alignment & Qt::AlignHorizontal_Mask});
    }
    for (int shown = 0; shown < m_model->rowCount(); ++shown) {
        const GridRow& row = m_model->shownRow(shown);
        GridContent::Row copy{row.depth, {}};
        for (const int column : columns) {
            const GridLook look = row.wholeLook(column);
            copy.cells.append({m_model->shownText(row, column), look.back == 0 ? QColor() : QColor(look.back),
                               look.ink == 0 ? QColor() : QColor(look.ink), look.bold == 1,
                               look.underline == 1, m_model->tick(row, column),
                               m_model->picture(row, column)});
        }
        content.rows.append(copy);
    }
    return content;
}

// --- painting

/// The background behind all rows, and the rows' lines and colours beyond the last column.
void Grid::paintEvent(QPaintEvent* event) {
    if (!m_background.isNull()) {
        QPainter painter(viewport());
        QRect place(QPoint(0, 0), m_background.deviceIndependentSize().toSize());
        place.moveCenter(viewport()->rect().center());
        painter.drawPixmap(place, m_background);
    }
    QTableView::paintEvent(event);
    QPainter painter(viewport());
    const int end = m_heading->length() - m_heading->offset();
    for (int y = 0; end < viewport()->width() && y < viewport()->height();) {
        const int shown = QTableView::rowAt(y);
        if (shown < 0) break;
        const QRect rest(end, rowViewportPosition(shown), viewport()->width() - end,
                         QTableView::rowHeight(shown));
        m_delegate->paintRest(painter, rest, shown);
        y = rest.bottom() + 1;
    }
    if (!m_hint.isEmpty() && rowCount() <= firstRow()) {
        constexpr int hintMargin = 24;
        painter.setPen(palette().color(QPalette::PlaceholderText));
        painter.drawText(viewport()->rect().adjusted(hintMargin, hintMargin, -hintMargin, -hintMargin),
                         Qt::AlignHCenter | Qt::AlignTop | Qt::TextWordWrap, m_hint);
    }
    if (keysHaveNoCell()) {
        painter.setPen(palette().color(QPalette::Highlight));
        painter.drawRect(viewport()->rect().adjusted(0, 0, -1, -1));
    }
}

/// The grid has the focus, and no current cell that would show it.
bool Grid::keysHaveNoCell() const {
    return hasFocus() && !currentIndex().isValid();
}

void Grid::scrollContentsBy(int dx, int dy) {
    QTableView::scrollContentsBy(dx, dy);
    if (!m_background.isNull() || keysHaveNoCell()) viewport()->update();  // these don't move with the rows
}
