// The rows and cells of a grid.

#include <QTimer>
#include <algorithm>

#include "platform/windows/grid.h"
#include "platform/windows/grid/delegate.h"
#include "platform/windows/grid/heading.h"
#include "platform/windows/grid/layout.h"
#include "platform/windows/grid/model.h"
#include "platform/windows/grid/widths.h"

int Grid::addRow(const QString& texts, int row) {
    return insertRow(std::make_unique<GridRow>(texts), row);
}

int Grid::addRow(const QStringList& cells, int row) {
    return insertRow(std::make_unique<GridRow>(cells), row);
}

int Grid::insertRow(std::unique_ptr<GridRow> added, int row) {
    const int at = row == noRow ? m_model->count() : std::clamp(position(row), 0, m_model->count());
    GridModel::Rows rows;
    rows.push_back(std::move(added));
    m_model->insert(at, std::move(rows));
    fitWrappedSoon();
    return at + m_firstRow;
}

void Grid::addRows(const QStringList& rows) {
    GridModel::Rows added;
    added.reserve(static_cast<std::size_t>(rows.size()));
    for (const QString& texts : rows) added.push_back(std::make_unique<GridRow>(texts));
    m_model->insert(m_model->count(), std::move(added));
    fitWrappedSoon();
}

void Grid::removeRow(int row) {
    if (position(row) >= 0 && position(row) < m_model->count()) m_model->remove(position(row), 1);
}

void Grid::setRowText(int row, const QString& texts) {
    if (position(row) < 0 || row >= rowCount()) return;
    m_model->row(position(row)).setTexts(texts);
    tellChanged(row, 0, columnCount() - 1);
}

void Grid::tellChanged(int row, int first, int last) {
    const QModelIndex begin = m_model->indexOf(position(row), first);
    if (begin.isValid()) Q_EMIT m_model->dataChanged(begin, begin.siblingAtColumn(last));
    fitWrappedSoon();
}

void Grid::setRowText(int row, const QStringList& cells) {
    if (position(row) < 0 || row >= rowCount()) return;
    m_model->row(position(row)).setTexts(cells);
    tellChanged(row, 0, columnCount() - 1);
}

// --- heights

void Grid::setUsualHeight() {
    const int letters = fontMetrics().height();
    m_layout->usualHeight = std::max({m_minimumHeight, letters + 10, GridLayout::pictureSize + 6});
    m_layout->above = (m_layout->usualHeight - letters) / 2;
    verticalHeader()->setDefaultSectionSize(m_layout->usualHeight);
    fitWrappedSoon();
}

void Grid::setMinimumRowHeight(int height) {
    m_minimumHeight = height;
    setUsualHeight();
}

void Grid::setRowHeight(int row, int height) {
    if (position(row) < 0 || row >= rowCount()) return;
    m_model->row(position(row)).height = height;
    m_ownHeights = true;
    const int shown = m_model->indexOf(position(row), 0).row();
    if (shown >= 0) applyHeights(shown, shown);
}

int Grid::rowHeight(int row) const {
    if (row == 0 && hasHeadingRow()) return m_heading->height();
    if (position(row) < 0 || row >= rowCount()) return 0;
    const GridRow& asked = m_model->row(position(row));
    return asked.height > 0 ? asked.height : std::max(asked.fitted, m_layout->usualHeight);
}

void Grid::applyHeights(int firstShown, int lastShown) {
    if (!m_ownHeights) return;
    QHeaderView& heights = *verticalHeader();
    const bool painting = heights.updatesEnabled();
    heights.setUpdatesEnabled(false);
    for (int shown = firstShown; shown <= lastShown; ++shown) {
        const GridRow& row = m_model->shownRow(shown);
        heights.resizeSection(shown,
                              row.height > 0 ? row.height : std::max(row.fitted, m_layout->usualHeight));
    }
    heights.setUpdatesEnabled(painting);
}

void Grid::fitRows(int column) {
    if (column < 0 || column >= columnCount()) return;
    m_model->column(column).wraps = true;
    m_ownHeights = true;
    fitWrapped();
}

void Grid::fitWrappedSoon() {
    if (m_fitting || !m_ownHeights) return;
    m_fitting = true;
    QTimer::singleShot(0, this, &Grid::fitWrapped);
}

void Grid::fitWrapped() {
    m_fitting = false;
    const GridWidths widths(font());
    for (int column = 0; column < columnCount(); ++column) {
        if (!m_model->column(column).wraps) continue;
        for (int at = 0; at < m_model->count(); ++at) {
            GridRow& row = m_model->row(at);
            row.fitted = m_layout->wrappedHeight(row, column, columnWidth(column), font());
        }
    }
    applyHeights(0, m_model->rowCount() - 1);
}

int Grid::sizeHintForColumn(int column) const {
    const GridModel::Column& asked = m_model->column(column);
    const bool plain = asked.kind != GridModel::Kind::Boolean && asked.kind != GridModel::Kind::Money &&
                       asked.pictures.count() == 0 &&
                       !(column == m_model->outlineColumn && m_model->hasOutline());
    QFont bold = font();
    bold.setBold(true);
    const GridWidths widths(font());
    const GridWidths boldWidths(bold);
    double widest = 0;
    for (int shown = 0; shown < m_model->rowCount(); ++shown) {
        const GridRow& row = m_model->shownRow(shown);
        const GridWidths& letters = row.wholeLook(column).bold == 1 ? boldWidths : widths;
        if (plain && !row.look(column))
            widest = std::max(widest, letters.of(row.text(column)) + 2 * GridLayout::beside);
        else
            widest = std::max(
                widest, letters.of(m_model->shownText(row, column)) + m_layout->widthBesideText(row, column));
    }
    return static_cast<int>(widest) + 2;
}

// --- outline

template <typename Change>
void Grid::keepCurrent(Change change) {
    const int column = currentColumn();
    int at = position(currentRow());
    change();
    if (column < 0 || m_model->positionOf(currentIndex()) == at) return;
    const int level = m_model->row(at).level;
    while (at > 0 && (!m_model->indexOf(at, 0).isValid() || m_model->row(at).level > level)) --at;
    setCurrentCell(at + m_firstRow, column);
}

void Grid::setRowOutlineLevel(int row, int level) {
    if (position(row) < 0 || row >= rowCount()) return;
    m_model->setLevel(position(row), level);
    viewport()->update();
}

int Grid::rowOutlineLevel(int row) const {
    return position(row) >= 0 && row < rowCount() ? m_model->row(position(row)).level : 0;
}

void Grid::setRowOpen(int row, bool open) {
    if (position(row) < 0 || row >= rowCount()) return;
    keepCurrent([&] { m_model->setOpen(position(row), open); });
    viewport()->update();
}

bool Grid::isRowOpen(int row) const {
    return position(row) >= 0 && row < rowCount() && m_model->row(position(row)).open;
}

void Grid::openAllRows() {
    openToLevel(std::numeric_limits<int>::max());
}

void Grid::openToLevel(int level) {
    keepCurrent([&] { m_model->openToLevel(level); });
    viewport()->update();
}
