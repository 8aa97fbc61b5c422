#include "parts/windows/desktop_parts.h"

#include "desktop/desk_documents.h"
#include "desktop/windows/detail_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/information_panel.h"
#include "desktop/windows/query_panel.h"
#include "desktop/windows/search/criteria_page.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "parts/document_part.h"
#include "parts/part_properties.h"
#include "parts/parts_desk.h"
#include "parts/windows/frm_sel_part.h"
#include "register/state.h"
#include "register/trays.h"

namespace {

using Own = DeskColumns::Own;
enum Column { PartNo = Own::Configured, Description, DwgNo, SheetNo };

bool onPartsDesk() {
    return glb_IntCurrentDesktop == partsDesk;
}

QString shownPartNo() {
    return fnSafeTrim(onPartsDesk() ? glb_CurrentPart.PartNo : glb_CurrentDoc.PARTNO);
}

void showPart(Grid& grid, int row, const PartDeskRow& part) {
    const DocKey& drawing = part.document;
    grid.setRowText(row, QStringList{{},
                                     values::text(part.ticked),
                                     {},
                                     {},
                                     drawing.DBSOURCE,
                                     part.part.PartNo,
                                     part.part.DESC,
                                     drawing.DWGNO,
                                     drawing.SHEETNO});
    grid.setPicture(row, Own::AppsIcon, "PART");
    grid.setPicture(row, Own::Access, glb_blnSecEditPart ? "WRITE" : "READ");
}

int AddPartDeskRow(Grid& grid, const PartDeskRow& part) {
    const int row = grid.addRow(QStringList());
    showPart(grid, row, part);
    return row;
}

void fitTexts(Grid& grid) {
    grid.fitColumns(PartNo, SheetNo, 12);
}

/// The same fields stand in the same places for every part, so the person's place in the list stays.
void LoadPartGrid(Grid& grid) {
    PropertySheet fields;
    attempt("ShowInfoTab:", [&] {
        glb_CurrentPart = partOrPlaceholder(shownPartNo(), glb_CurrentDoc);
        const bool nothing = glb_CurrentPart.PartNo.isEmpty() && fnNoDocSelected();
        fields = partProperties(nothing ? PartRec{.DESC = glb_CurrentPart.DESC} : glb_CurrentPart);
    });
    grid.setRowCount(int(fields.size()));
    for (int row = 0; row < fields.size(); ++row)
        grid.setRowText(row, QStringList{fields[row].label, fields[row].value});
}

bool mayChoosePart(desk::Facts now) {
    return now.selected && desk::onDocumentDesk(now) && now.rights.EditDoc;
}

}  // namespace

DesktopParts::DesktopParts(Folfound& desktop) : QObject(&desktop), m_desktop(desktop) {
    desktop.desk().provide(partsDesk, *this);
    desktop.query().criteria().provide(partsDesk, partCriteria());
    desktop.information().provide(InformationPanel::PartInfo, LoadPartGrid);
    addTools();
    desk::Commands& commands = desktop.context().commands;
    commands.add({"mnuCreateNewPart", desk::rules::newPart, [] { CreateNewPart(); }});
    commands.add({"mnuSearchForParts",
                  {desk::seesParts, mayChoosePart},
                  [this](const DocRecord& document) { choosePart(document); },
                  desk::Command::Needs::Document});
}

void DesktopParts::addTools() {
    const auto add = [this](const ToolItem& button, const desk::Rule& rule,
                            const std::function<void()>& run) {
        m_desktop.information().addTool(InformationPanel::PartInfo, button, rule, run);
    };
    const auto hasPart = [](desk::Facts) { return !shownPartNo().isEmpty(); };
    using enum ToolItem::Kind;
    add({"PARTDETAIL", "Create Part Detail", Button, "NEW", "Detail"},
        {[](desk::Facts now) { return now.desk == partsDesk && !now.selected; }, hasPart},
        [this] { createDetail(); });
    add({"PARTEDIT", "Edit Part Details", Button, "EDIT", "Edit"}, {desk::always, hasPart},
        [] { ShowPartProperties(shownPartNo(), glb_CurrentDoc.TITLE); });
    add({"PARTSELECT", "Select a Part Detailed by this file", Button, {}, "Select"},
        {desk::onDocumentDesk, mayChoosePart}, [this] { m_desktop.context().run("mnuSearchForParts"); });
}

void DesktopParts::choosePart(const DocRecord& document) {
    if (attachPart(document, [this] { return selectPart(&m_desktop); }))
        m_desktop.information().tabs().setCurrent(InformationPanel::PartInfo);
}

void DesktopParts::createDetail() {
    const PartRec part = glb_CurrentPart;
    CreatePartDetail(part);
    Grid& grid = m_desktop.desk().grid();
    if (const int row = refreshRow(part.PartNo); row != Grid::noRow) {
        grid.setCurrentRow(row);
        select(grid, row);
    }
}

void DesktopParts::load(Grid& grid) {
    glb_CurrentPart = {};
    m_desktop.information().refill();
    grid.setFormatText("|sel||Acc||PartNo.|Description|DwgNo|SheetNo");
    for (int column = PartNo; column <= SheetNo; ++column) {
        grid.setColumnKey(column, {});
        grid.setColumnHidden(column, false);
    }
    LoadPartDesktop([&](const QList<PartDeskRow>& parts) {
        for (const PartDeskRow& part : parts) AddPartDeskRow(grid, part);
    });
    fitTexts(grid);
    m_desktop.context().update();
}

void DesktopParts::select(const Grid& grid, int row) {
    // The information panel reads the rest of the part when it hears of the document.
    glb_CurrentPart = {.PartNo = grid.text(row, PartNo)};
    m_desktop.information().tabs().setCurrent(InformationPanel::PartInfo);
    m_desktop.context().document.select(
        {grid.text(row, DwgNo), grid.text(row, SheetNo), grid.text(row, Own::Data)});
    if (TabStrip& details = m_desktop.detail().tabs(); details.offered(DetailPanel::PartsList))
        details.setCurrent(DetailPanel::PartsList);
}

void DesktopParts::saveTick(const Grid& grid, int row, bool ticked) {
    SaveDeskPartMark(grid.text(row, PartNo), ticked);
}

/// A part opens its drawing; one without a drawing, its properties.
QString DesktopParts::openCommand() const {
    if (fnNoDocSelected()) return "Updatepull";
    const DeskContext& context = m_desktop.context();
    const desk::State edit = context.commands.state("editdrawpull", context.situation());
    return edit.visible && edit.enabled ? "editdrawpull" : "mnuDocView";
}

void DesktopParts::partSaved(const QString& partNo) {
    refreshRow(partNo);
    m_desktop.information().refill();
    m_desktop.context().update();
}

int DesktopParts::refreshRow(const QString& partNo) {
    const auto part = onPartsDesk() ? partDeskRow(partNo) : std::nullopt;
    if (!part) return Grid::noRow;
    Grid& grid = m_desktop.desk().grid();
    int row = grid.findRow(PartNo, partNo, grid.firstRow(), Qt::CaseInsensitive);
    if (row == Grid::noRow)
        row = AddPartDeskRow(grid, *part);
    else
        showPart(grid, row, *part);
    fitTexts(grid);
    return row;
}
