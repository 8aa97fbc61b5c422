#include "platform/windows/grid.h"

#include <QEvent>
#include <algorithm>

#include "platform/windows/grid/delegate.h"
#include "platform/windows/grid/heading.h"
#include "platform/windows/grid/layout.h"
#include "platform/windows/grid/model.h"

Grid::Grid(const QString& name, QWidget* parent)
    : QTableView(parent),
      m_model(new GridModel(this)),
      m_layout(std::make_unique<GridLayout>(*m_model)),
      m_delegate(new GridDelegate(*this, *m_model, *m_layout)),
      m_heading(new GridHeading(*m_model, this)) {
    setObjectName(name);
    setHorizontalHeader(m_heading);
    setModel(m_model);
    setItemDelegate(m_delegate);
    verticalHeader()->hide();
    verticalHeader()->setMinimumSectionSize(1);
    setUsualHeight();

    setShowGrid(false);
    setWordWrap(false);
    setTabKeyNavigation(false);
    setEditTriggers(NoEditTriggers);
    setSelectionBehavior(SelectRows);
    setSelectionMode(SingleSelection);
    setVerticalScrollMode(ScrollPerPixel);
    setHorizontalScrollMode(ScrollPerPixel);
    viewport()->setAcceptDrops(true);

    // The view paints only the cells anew, not what goes on behind the last one.
    connect(selectionModel(), &QItemSelectionModel::selectionChanged, viewport(),
            qOverload<>(&QWidget::update));
    connect(m_heading, &QHeaderView::sectionClicked, this, &Grid::headingPressed);
    connect(m_heading, &GridHeading::resizedByUser, this, &Grid::columnResized);
    connect(m_heading, &QHeaderView::sectionResized, this, &Grid::fitWrappedSoon);
    connect(m_model, &QAbstractItemModel::rowsInserted, this,
            [this](const QModelIndex&, int first, int last) { applyHeights(first, last); });
    connect(m_model, &QAbstractItemModel::layoutChanged, this,
            [this] { applyHeights(0, m_model->rowCount() - 1); });
    connect(m_model, &QAbstractItemModel::modelReset, this,
            [this] { applyHeights(0, m_model->rowCount() - 1); });
}

Grid::~Grid() = default;

bool Grid::isCell(int row, int column) const {
    return row >= 0 && row < rowCount() && column >= 0 && column < columnCount();
}

// --- shape

void Grid::setFormatText(const QString& format) {
    m_format = format;
    QString entries = format;
    const QStringList headings = entries.replace(u'\t', u'|').split(u'|');
    const int count = static_cast<int>(headings.size());
    setColumnCount(hasHeadingRow() ? count : std::max(count, columnCount()));
    for (int column = 0; column < count; ++column) {
        QString heading = headings[column];
        const QChar mark = heading.isEmpty() ? QChar() : heading.front();
        if (mark == u'<') m_model->column(column).alignment = Qt::AlignLeft;
        if (mark == u'^') m_model->column(column).alignment = Qt::AlignHCenter;
        if (mark == u'>') m_model->column(column).alignment = Qt::AlignRight;
        if (mark == u'<' || mark == u'^' || mark == u'>') heading.remove(0, 1);
        if (hasHeadingRow()) setText(0, column, heading);
    }
    viewport()->update();
}

QString Grid::formatText() const {
    return m_format;
}

void Grid::setHeadingRow(bool shown) {
    m_firstRow = shown ? 1 : 0;
    m_heading->setVisible(shown);
}

int Grid::rowCount() const {
    return m_model->count() + m_firstRow;
}

void Grid::setRowCount(int rows) {
    if (rows <= 0 && hasHeadingRow()) setHeadingRow(false);
    const int wanted = std::max(0, rows - m_firstRow);
    if (wanted < m_model->count()) {
        m_model->remove(wanted, m_model->count() - wanted);
    } else {
        addRows(QStringList(wanted - m_model->count()));
    }
}

void Grid::clearRows() {
    setRowCount(m_firstRow);
    if (m_sortable) m_heading->setSortIndicator(-1, Qt::AscendingOrder);  // what comes has its own order
}

int Grid::columnCount() const {
    return m_model->columnCount();
}

void Grid::setColumnCount(int columns) {
    m_model->setColumns(std::max(0, columns));
}

// --- columns

QString Grid::columnKey(int column) const {
    return column >= 0 && column < columnCount() ? m_model->column(column).key : QString();
}

void Grid::setColumnKey(int column, const QString& key) {
    if (column >= 0 && column < columnCount()) m_model->column(column).key = key;
}

int Grid::columnOf(const QString& key) const {
    for (int column = 0; column < columnCount(); ++column)
        if (m_model->column(column).key == key) return column;
    return -1;
}

void Grid::setColumnToolTip(int column, const QString& text) {
    m_model->column(column).toolTip = text;
}

void Grid::setColumnAlignment(int column, Qt::Alignment alignment) {
    if (column < 0 || column >= columnCount()) return;
    m_model->column(column).alignment = alignment;
    viewport()->update();
}

void Grid::setColumnType(int column, Type type) {
    if (column < 0 || column >= columnCount()) return;
    m_model->column(column).kind = static_cast<GridModel::Kind>(type);
    viewport()->update();
}

void Grid::setColumnPictures(int column, const PictureList& pictures) {
    if (column < 0 || column >= columnCount()) return;
    m_model->column(column).pictures = pictures;
    viewport()->update();
}

void Grid::fitColumns(int first, int last, int more) {
    if (last < 0) last = columnCount() - 1;
    for (int column = std::max(0, first); column <= std::min(last, columnCount() - 1); ++column) {
        if (isColumnHidden(column)) continue;
        resizeColumnToContents(column);
        if (more != 0) setColumnWidth(column, std::max(1, columnWidth(column) + more));
    }
}

void Grid::setStretchColumn(int column) {
    for (int other = 0; other < columnCount(); ++other)
        m_heading->setSectionResizeMode(other,
                                        other == column ? QHeaderView::Stretch : QHeaderView::Interactive);
}

void Grid::setColumnLine(int column) {
    m_delegate->lineAfter = column;
    viewport()->update();
}

void Grid::setColumnHidden(int column, bool hidden) {
    if (column < 0 || column >= columnCount()) return;
    m_model->column(column).hidden = hidden;
    QTableView::setColumnHidden(column, hidden);
}

void Grid::setBackground(const QPixmap& picture) {
    m_background = picture;
    m_delegate->hasBackground = !picture.isNull();
    viewport()->update();
}

void Grid::setHint(const QString& hint) {
    m_hint = hint;
    setAccessibleDescription(hint);
    viewport()->update();
}

// --- current row and selection

int Grid::currentRow() const {
    const int position = m_model->positionOf(currentIndex());
    return position < 0 ? noRow : position + m_firstRow;
}

int Grid::currentColumn() const {
    return currentIndex().isValid() ? currentIndex().column() : -1;
}

void Grid::setCurrentCell(int row, int column) {
    commitEdit();
    if (column < 0) column = currentColumn();
    QModelIndex index = m_model->indexOf(position(row), std::max(0, column));
    if (index.isValid() && column < 0) index = index.siblingAtColumn(textColumn(index.row()));
    if (!index.isValid()) selectionModel()->clear();
    setCurrentIndex(index);
}

void Grid::setSeveralRows(bool several) {
    setSelectionMode(several ? ExtendedSelection : SingleSelection);
}

QList<int> Grid::selectedRows() const {
    QList<int> rows;
    for (const QModelIndex& index : selectionModel()->selectedRows())
        rows.append(m_model->positionOf(index) + m_firstRow);
    std::sort(rows.begin(), rows.end());
    return rows;
}

bool Grid::isRowSelected(int row) const {
    return selectionModel()->isRowSelected(m_model->indexOf(position(row), 0).row());
}

// --- sorting

void Grid::setSortable(bool sortable) {
    m_sortable = sortable;
    m_heading->setSortIndicatorShown(sortable);
    m_heading->setSortIndicator(-1, Qt::AscendingOrder);
}

void Grid::sort(int column, Qt::SortOrder order) {
    m_model->sort(column, order);
    if (m_sortable) m_heading->setSortIndicator(column, order);
}

void Grid::headingPressed(int column) {
    commitEdit();
    if (!m_sortable) return;
    // The heading has turned its arrow round already.
    m_model->sort(column, m_heading->sortIndicatorOrder());
}
