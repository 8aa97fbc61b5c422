#include "desktop/windows/desk_grid.h"

#include <QScrollBar>

#include "desktop/folfound_settings.h"
#include "desktop/row_colour.h"
#include "platform/windows/twips.h"
#include "register/trays.h"
#include "startup/result_security.h"
#include "startup/state.h"

namespace {

using Own = DeskColumns::Own;

constexpr int outlineWidth = 22, boxWidth = 26;
/// A long title leaves room for what stands behind it.
constexpr int widest = 380;
/// What can still be recognised of a text that is cut.
constexpr int narrowest = 120;

/// What may be done with a document, in the order of the numbers in its column.
const QStringList accessPictures = {"READ", "WRITE", "WRITEME", "LOCKED",  "OFFLINE", "",
                                    "PART", "TOTAL", "SCAN",    "ARCHIVE", "RIP"};

}  // namespace

DeskGrid::DeskGrid() : Grid("Titlegrid") {
    setAccessibleName("Documents");
    setMinimumRowHeight(twips::toPixels(320));
    connect(this, &Grid::columnResized, this, [this](int column) {
        m_sized.insert(column);
        // The desks of parts and items have something else in that place.
        if (columnKey(column) == u"DWGNO")
            glb_FolfoundSettings.documentColumn = twips::fromPixels(columnWidth(column));
    });
}

void DeskGrid::setColumns(const DeskColumns& columns, const PictureList& applications) {
    clearRows();
    setFormatText(columns.headings());
    for (int column = 0; column < columns.all().size(); ++column) {
        setColumnKey(column, columns.all()[column].key);
        setColumnHidden(column, columns.all()[column].hidden || column == Own::Data);
    }
    setColumnType(Own::Select, Type::Boolean);
    setColumnPictures(Own::AppsIcon, applications);
    setColumnPictures(Own::Access, PictureList(accessPictures));
    setPicture(0, Own::Tree, "PARTSLIST");
    setPicture(0, Own::Select, "SELECT");
    setPicture(0, Own::Access, "SECURITY");
    setColumnToolTip(Own::Tree, "Outline");
    setColumnToolTip(Own::Select, "Selected");
    setColumnToolTip(Own::AppsIcon, "Application");
    setColumnToolTip(Own::Access, "Access");
    setColumnWidth(Own::Tree, outlineWidth);
    for (const int column : {Own::Select, Own::AppsIcon, Own::Access}) setColumnWidth(column, boxWidth);
    m_dwgNo = columns.dwgNo();
    m_sheetNo = columns.sheetNo();
    m_sized.clear();
    if (const int width = glb_FolfoundSettings.documentColumn; width > 0) {
        setColumnWidth(m_dwgNo, twips::toPixels(width));
        m_sized.insert(m_dwgNo);
    }
}

void DeskGrid::fit() {
    fitColumns(Own::Tree, Own::Tree);
    setColumnWidth(Own::Tree, std::max(outlineWidth, columnWidth(Own::Tree)));
    for (int column = Own::Configured; column < columnCount(); ++column) {
        if (m_sized.contains(column)) continue;
        fitColumns(column, column, twips::toPixels(5));
        if (columnWidth(column) > widest) setColumnWidth(column, widest);
    }
    narrowWidestColumn(5, m_sized);
    showUpToProject();
}

void DeskGrid::showUpToProject() {
    const int last = columnOf("PROJECT");
    int over = -placeForColumns();
    for (int column = 0; column <= last; ++column) over += columnWidth(column);
    QList<std::pair<int, int>> narrowed;
    for (const char* key : {"TITLE", "PROJECT", "ISSUE"}) {
        const int column = columnOf(key);
        if (over <= 0 || column < 0 || column > last || m_sized.contains(column)) continue;
        const int taken = std::clamp(columnWidth(column) - narrowest, 0, over);
        narrowed.append({column, columnWidth(column) - taken});
        over -= taken;
    }
    if (over > 0) return;  // people must scroll in any case
    for (const auto& [column, width] : narrowed) setColumnWidth(column, width);
}

int DeskGrid::placeForColumns() {
    updateGeometries();
    // A scroll bar that has just become necessary has not taken its place yet.
    const int bar = verticalScrollBar()->maximum() > 0 ? verticalScrollBar()->sizeHint().width() : 0;
    return maximumViewportSize().width() - bar;
}

void DeskGrid::narrowWidestColumn(int parts, const std::set<int>& kept) {
    int over = -placeForColumns(), longest = Own::Configured;
    for (int column = 0; column < columnCount(); ++column) {
        over += columnWidth(column);
        if (columnWidth(column) > columnWidth(longest)) longest = column;
    }
    if (over > 0 && over <= columnWidth(longest) / parts && !kept.contains(longest))
        setColumnWidth(longest, columnWidth(longest) - over);
}

void DeskGrid::add(const QList<TrayRow>& rows, int at) {
    const int first = at == noRow ? rowCount() : at;
    QStringList texts;
    texts.reserve(rows.size());
    for (const TrayRow& row : rows) texts.append(row.texts);
    if (at == noRow)
        addRows(texts);
    else
        for (int added = 0; added < texts.size(); ++added) addRow(texts[added], first + added);
    for (int added = 0; added < rows.size(); ++added) {
        const TrayRow& row = rows[added];
        if (row.level > 0) setRowOutlineLevel(first + added, row.level);
        if (row.back.isValid()) {
            setBackColour(first + added, behindTexts(row.back));
            setBackColour({first + added, Own::Tree}, row.level > 0 ? softened(row.back) : row.back);
        }
        dress(first + added, row);
    }
}

void DeskGrid::dress(int row, const TrayRow& as) {
    const GridCells texts(row, Own::Select, columnCount() - 1);
    if (as.folder) setPicture(row, Own::Tree, "OPEN");
    if (as.underlined) setUnderline(texts, true);
    if (as.greyed) setTextColour(texts, QColor(glb_lngGrey));
}

void DeskGrid::refresh(int row, const TrayRow& now) {
    setRowText(row, now.texts);
    setPicture(row, Own::Tree, QIcon());
    setUnderline(row, false);
    setTextColour(row, {});
    dress(row, now);
}

bool DeskGrid::shows(int row, const DocRecord& document, const DeskColumns& columns) const {
    if (!mayStillBe(text(row, Own::Access).toInt(), document)) return false;
    for (int column = Own::Configured; column < columns.all().size(); ++column) {
        const DeskColumns::Column& shown = columns.all()[column];
        if (shown.text && text(row, column) != shown.cell(document)) return false;
    }
    return true;
}

void DeskGrid::tick(const DocKey& document, bool ticked) {
    for (const int row : rowsOf(document))
        setTick(row, Own::Select, ticked ? GridTick::Ticked : GridTick::Unticked);
}

void DeskGrid::takeOut(int row) {
    for (int last = endOf(row) - 1; last >= row; --last) removeRow(last);
}

int DeskGrid::endOf(int row) const {
    const int level = rowOutlineLevel(row);
    do ++row;
    while (row < rowCount() && rowOutlineLevel(row) > level);
    return row;
}

DocKey DeskGrid::documentAt(int row) const {
    if (row < firstRow() || row >= rowCount()) return {};
    return {text(row, m_dwgNo), text(row, m_sheetNo), text(row, Own::Data)};
}

QList<int> DeskGrid::rowsOf(const DocKey& document) const {
    QList<int> rows, elsewhere;
    for (int row = findRow(m_dwgNo, document.DWGNO, firstRow()); row != noRow;
         row = findRow(m_dwgNo, document.DWGNO, row + 1)) {
        const DocKey shown = documentAt(row);
        if (shown.SHEETNO != document.SHEETNO || isScan(shown) != isScan(document)) continue;
        (shown.DBSOURCE == document.DBSOURCE ? rows : elsewhere).append(row);
    }
    return rows.isEmpty() ? elsewhere : rows;
}
