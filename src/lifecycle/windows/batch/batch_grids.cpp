#include "lifecycle/windows/batch/batch_grids.h"

#include "config/applications.h"
#include "config/state.h"
#include "desktop/desk_documents.h"
#include "docfiles/app_table.h"
#include "docfiles/applications.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/values/failure.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/state.h"
#include "startup/windows/frm_people.h"

namespace {

enum PlotColumn { Select, FileName, Utility = 8, Attn, Redline, WaterMark, Range, Copies };

QStringList cellsOf(const DocRecord& document) {
    return {document.DWGNO, document.SHEETNO, document.DBSOURCE, document.TITLE, document.APP, document.EXT};
}

/// A colleague's workstation may call the application by another name, or have had none for such files.
/// Without one this program prints what it can show.
QString plotCommandFor(const DocRecord& document) {
    const QString application = fnSafeTrim(document.APP);
    if (GetAppExt(application)) return GetAppPlotCommand(application);
    const QString here = GetAppNameForExt(fnSafeTrim(document.EXT));
    return here.isEmpty() ? internalPlot : GetAppPlotCommand(here);
}

}  // namespace

BatchGrid::BatchGrid(const QString& name, const QString& headings) : Grid(name) {
    setAccessibleName("Documents");
    setFormatText(headings);
    setColumnType(0, Type::Boolean);
    setColumnType(columnCount() - 1, Type::Boolean);
    setStretchColumn(int(headings.split('|').indexOf("Description")));
    setEditable(true);
    connect(this, &Grid::beforeEdit, this, [this](int row, int column, bool& refuse) {
        refuse = isFinished(row) || !isEditableColumn(column);
    });
}

QList<DocKey> BatchGrid::load() {
    clearRows();
    m_finished.clear();
    QList<DocKey> gone;
    m_documents.clear();
    attempt(
        "ReadRdb:", [&] { m_documents = stillThere(knownDeskDocs(DeskDocs::Selected), &gone); },
        ask::Icon::Exclamation);
    for (const DocRecord& document : std::as_const(m_documents)) addDocument(document);
    fitColumns();
    return gone;
}

void BatchGrid::addDocument(const DocRecord& document) {
    addRow(QStringList{"True"} + cellsOf(document) + QStringList{"False"});
}

DocRecord BatchGrid::documentAt(int row) const {
    return requireStillThere(m_documents.at(row - firstRow()));
}

QList<std::optional<DocRecord>> BatchGrid::documentsNow() const {
    QList<DocKey> keys;
    for (const DocRecord& document : m_documents) keys.append(GetDocKey(document));
    return findDocuments(keys);
}

void BatchGrid::setSelected(int row, bool selected) {
    setTick(row, 0, selected ? GridTick::Ticked : GridTick::Unticked);
}

void BatchGrid::setComplete(int row, bool complete) {
    setTick(row, columnCount() - 1, complete ? GridTick::Ticked : GridTick::Unticked);
    if (complete) setSelected(row, false);
}

void BatchGrid::finish(int row) {
    setComplete(row, true);
    setTextColour(row, QColor(glb_lngGrey));
    m_finished.insert(row);
}

PlotGrid::PlotGrid()
    : BatchGrid("grdBatchPlot",
                "Select|FileName|DwgNo|Sht|Db|Description|Application|Ext|Utility|Attn|Redline|WaterMark|"
                "Range|<Copies|<Complete") {
    setColumnType(Redline, Type::Boolean);
    setColumnType(WaterMark, Type::Boolean);
    setColumnHidden(FileName, true);
    setColumnToolTip(Attn, "Double-click to pick the recipients");
    setColumnToolTip(Range, "ALL, a page, or first and last page: 2,4");
    connect(this, &Grid::startEdit, this, [this](int row, int column, bool& refuse) {
        if (column != Attn) return;
        refuse = true;
        pickRecipients(row);
    });
    connect(this, &Grid::afterEdit, this, &PlotGrid::subClearUnnamedPlots);
}

void PlotGrid::addDocument(const DocRecord& document) {
    const QString utility = plotCommandFor(document);
    addRow(QStringList{values::text(!utility.isEmpty()), document.DWGFILE} + cellsOf(document) +
           QStringList{utility, "", "False", "True", "ALL", "1", "False"});
}

bool PlotGrid::isEditableColumn(int column) const {
    return column == Select || (column >= Attn && column <= Copies);
}

PlotOrder PlotGrid::orderAt(int row) const {
    return {text(row, Utility),       text(row, Attn),  isTicked(row, Redline),
            isTicked(row, WaterMark), text(row, Range), values::toInt16(values::number(text(row, Copies)))};
}

void PlotGrid::subClearUnnamedPlots() {
    if (!glb_ServerSettings.NamedPlots) return;
    for (int row = firstRow(); row <= lastRow(); ++row)
        if (text(row, Attn).isEmpty()) setSelected(row, false);
}

void PlotGrid::pickRecipients(int row) {
    const QString names = attentionText(PickPeople(window(), PeopleMode::Both).names);
    setText(row, Attn, names);
    setText(row, Copies, QString::number(SplitDelimited(names, ';').size()));
    fitColumns(Attn, Attn);
    subClearUnnamedPlots();
}
