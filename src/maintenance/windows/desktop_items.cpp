#include "maintenance/windows/desktop_items.h"

#include "desktop/desk_documents.h"
#include "desktop/state.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/information_panel.h"
#include "desktop/windows/query_panel.h"
#include "desktop/windows/search/criteria_page.h"
#include "detail/windows/detail_tabs.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "maintenance/item_changes.h"
#include "maintenance/item_desk.h"
#include "maintenance/windows/item_lists.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "register/add_to_desk.h"
#include "register/state.h"
#include "register/trays.h"

namespace {

using For = ItemWindowRequest::For;
using Manner = ItemWindowRequest::Manner;

void makeCurrent(const std::optional<EquipmentRecord>& item) {
    glb_CurrentItem = item.value_or(EquipmentRecord());
    Folfound* desktop = Form::loaded<Folfound>();
    if (!desktop) return;
    desktop->information().refill();
    desktop->context().update();
    ShowtabDetail();
}

void SelectDeskItem(const QString& number) {
    makeCurrent(number.isEmpty() ? std::nullopt : ReadMaintItem(number));
}

void ShowItemProperties() {
    openItem({glb_CurrentItem.ITEM, For::Properties});
}

void updateInspection() {
    if (mayInspect()) openItem({glb_CurrentItem.ITEM, For::Inspection});
}

void showNotes() {
    openItem({glb_CurrentItem.ITEM, For::Notes, Manner::Beside});
}

void newItem() {
    if (mayCreateItems()) openItem({nextItemNumber(), For::NewItem});
}

void addItemsDrawing() {
    const EquipmentRecord item = existingItem(glb_CurrentItem.ITEM);
    if (item.DWGNO.isEmpty()) return showStatus("Item " + item.ITEM + " is on no drawing");
    if (!AddDocToDesktop(item.DWGNO, item.SHEETNO, "MAIN").isEmpty())
        showStatus(item.DWGNO + " lies in " + Form::of<Folfound>().desk().trays().caption(0));
}

void runItemSetup() {
    if (!glb_blnSecUser7) {
        ask::message("You do not have the security clearance", ask::Icon::Exclamation);
        return;
    }
    const QString program = glb_strProgPath.trimmed() + "\\GRENOB.EXE";
    if (!files::exists(program)) {
        ask::message("The equipment set-up (GRENOB.EXE) is not installed on this workstation.",
                     ask::Icon::Exclamation);
        return;
    }
    Displaymes("Running PLINTH Setup", "WAIT");
    const Form::Blocked blocked(Form::loaded<Folfound>());
    glb_strWaitTitle = "Vellumark Maint Setup";
    RunProgramAndWait({program, {}});
    Displaymes({});
}

}  // namespace

void DesktopItems::addTo(Folfound& desktop) {
    glb_CurrentItem = {};
    desktop.desk().provide(itemsDesk, *this);
    desktop.query().criteria().provide(itemsDesk, itemCriteria());

    const desk::Rule withItem{desk::always, [](desk::Facts) { return !glb_CurrentItem.ITEM.isEmpty(); }};
    const auto add = [&](const QString& name, const desk::Rule& rule, void (*command)()) {
        desktop.context().commands.add({name, rule, [command] { warnOnFailure(command); }});
    };
    for (const char* name : {"mnItemuProperties", "mnuItemUpdate", "mnuitemprop"})
        add(name, withItem, ShowItemProperties);
    add("mnuitemupdtinsp", withItem, updateInspection);
    add("mnuitemnotes", withItem, showNotes);
    add("mnuDwgItems", withItem, addItemsDrawing);
    add("mnuNewItem", desk::rules::always, newItem);
    add("mnuItemConfig", desk::rules::always, runItemSetup);

    InformationPanel& information = desktop.information();
    information.provide(InformationPanel::Item,
                        [](Grid& grid) { LoadItemDetailGrid(grid, glb_CurrentItem); });
    const auto addTool = [&](const ToolItem& button, const QString& command) {
        information.addTool(InformationPanel::Item, button, withItem,
                            [&desktop, command] { desktop.context().run(command); });
    };
    constexpr auto button = ToolItem::Kind::Button;
    addTool({"ITEMPROP", "Item Properties", button, "ITEMEDIT", "Properties"}, "mnuitemprop");
    addTool({"TODESK", "Add Docs where item occurrs to desktop", button, "SENDTODESKTOP", "Drawing"},
            "mnuDwgItems");
}

void DesktopItems::load(Grid& grid) {
    makeCurrent({});
    m_columns = loadItemList(grid);
    if (Folfound* desktop = Form::loaded<Folfound>()) desktop->context().update();
}

void DesktopItems::select(const Grid& grid, int row) {
    SelectDeskItem(grid.text(row, DeskColumns::Configured));
    Folfound* desktop = Form::loaded<Folfound>();
    if (!desktop || !m_columns || glb_CurrentItem.ITEM.isEmpty()) return;
    // A colleague may have inspected it since the list was read.
    DeskGrid& list = desktop->desk().grid();
    list.setRowText(row, m_columns->rowText(glb_CurrentItem, list.isTicked(row, DeskColumns::Select),
                                            clocks::now().date()));
}

void DesktopItems::saveTick(const Grid& grid, int row, bool ticked) {
    SaveDeskItemMark(grid.text(row, DeskColumns::Configured), ticked);
}

bool openItem(const ItemWindowRequest& request) {
    return openItemWindow(Form::loaded<Folfound>(), request, showChangedItem);
}

void showChangedItem(const QString& number) {
    Folfound* desktop = Form::loaded<Folfound>();
    if (!desktop) return;
    const auto item = ReadMaintItem(number);
    // A list that is still being loaded reads the item itself.
    if (item && glb_IntCurrentDesktop == itemsDesk && !glb_blnBusy) {
        attempt("AddToDeskMaint:",
                [&] { AddToDeskMaint({item->ITEM}); });  // or its new row couldn't be ticked
        DeskGrid& grid = desktop->desk().grid();
        grid.setCurrentRow(RefreshDeskMaintRow(grid, *item));
        grid.saveScrolling();
    }
    makeCurrent(item);
}

void refreshListedItem(const QString& number) {
    Folfound* desktop = Form::loaded<Folfound>();
    if (number.isEmpty() || !desktop || glb_IntCurrentDesktop != itemsDesk || glb_blnBusy) return;
    DeskGrid& grid = desktop->desk().grid();
    const bool listed =
        grid.findRow(DeskColumns::Configured, number, grid.firstRow(), Qt::CaseInsensitive) != Grid::noRow;
    const auto item = listed ? ReadMaintItem(number) : std::nullopt;
    if (item) RefreshDeskMaintRow(grid, *item);
}
