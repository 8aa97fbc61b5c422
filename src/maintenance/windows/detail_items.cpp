// The equipment register's tabs of the detail panel, and the commands of their tool bars.

#include "config/state.h"
#include "desktop/windows/folfound.h"
#include "detail/windows/detail_tabs.h"
#include "docfiles/windows/frm_printer.h"
#include "foundation/logs.h"
#include "foundation/please_wait.h"
#include "foundation/status_line.h"
#include "maintenance/inspection_note.h"
#include "maintenance/item_changes.h"
#include "maintenance/item_desk.h"
#include "maintenance/windows/desktop_items.h"
#include "maintenance/windows/item_lists.h"
#include "maintenance/windows/schedule_editor.h"
#include "platform/ask/ask.h"
#include "register/read.h"
#include "startup/result_security.h"

namespace {

using For = ItemWindowRequest::For;
using Manner = ItemWindowRequest::Manner;

void AddItemToDrawing(const DocKey& drawing) {
    if (!maySaveItems()) return;
    const QString number =
        ask::input({"Please enter item number to add", "Add item to Dwg"}).value_or(QString()).trimmed();
    if (!number.isEmpty() && placeOnDrawing(number, drawing))
        showStatus("Item " + number + " is on " + drawing.DWGNO);
}

void openListedItem(const QString& number, For purpose, const QString& withoutOne) {
    if (number.isEmpty())
        ask::message(withoutOne, ask::Icon::Information, plinth::dashedTitle);
    else
        openItem({number, purpose, Manner::Beside});
}

void NewDrawingItem(const DocKey& drawing) {
    if (!mayCreateItems()) return;
    const bool saved = openItem({nextItemNumber(), For::NewItem, Manner::Waiting});
    const QString number = glb_strItemWindowNo;
    if (number.isEmpty() || !Form::loaded<Folfound>()) return;
    // A number that was only typed may be that of another item, which stays where it is.
    if (!saved)
        warnOnFailure([&] { (void)existingItem(number); });
    else if (placeOnDrawing(number, drawing))
        showChangedItem(number);
}

void addToItemDesk(const QStringList& numbers) {
    AddToDeskMaint(numbers);
    if (!numbers.isEmpty()) showStatus("Added to the item desktop list");
}

QStringList listedItems(const Grid& grid) {
    QStringList numbers;
    for (int row = grid.firstRow(); row <= grid.lastRow(); ++row) numbers.append(grid.text(row, 0));
    return numbers;
}

/// The note is registered as a sheet of the item's drawing, which is the selected document meanwhile.
void previewNote(const report::Document& note, const EquipmentRecord& item) {
    Folfound& desktop = Form::of<Folfound>();
    CurrentDocument& document = desktop.context().document;
    const DocKey drawing{item.DWGNO, item.SHEETNO, "MAIN"};
    const bool onDrawing = !item.DWGNO.isEmpty() && findDocument(drawing.DWGNO, drawing.SHEETNO, "MAIN") &&
                           mayKnowOf(QList{drawing}).first() &&
                           document.select(drawing, CurrentDocument::By::List);
    if (!onDrawing) return ShowPreview(&desktop, note, {"Inspection Note", "Item " + item.ITEM});
    // The notes of all its items share one sheet. Who is to overwrite one reads whose it is.
    ShowPreview(&desktop, note,
                {"Inspection Note of Item " + item.ITEM, drawing.DWGNO, glb_ServerSettings.inspsheet});
    document.clear();
}

void PrintInspectionNote(const QString& number, int schedule) {
    const bool withInstructions = ask::confirmed("Would you like to include inspection instrcutions");
    try {
        Displaymes("Sending Inspection Note To Preview", "COPY");
        const EquipmentRecord item = existingItem(number);
        const report::Document note = inspectionNote(item, schedule, withInstructions);
        Displaymes({});
        previewNote(note, item);
    } catch (const Failure& failure) {
        Displaymes({});
        const QString code = failure.number() == 0 ? QString() : QString::number(failure.number());
        ask::message(failure.description() + code, ask::Icon::Exclamation, "Unable to preview");
    }
}

}  // namespace

ItemTabs::Item DetailItems::currentItem() const {
    return {glb_CurrentItem.ITEM, glb_CurrentItem.DESC};
}

void DetailItems::LoadItemHistory(Grid& grid) {
    try {
        FillHistoryGrid(grid, glb_CurrentItem.ITEM);
    } catch (const Failure& failure) {
        WriteErrorLog("LoadItemHistory", failure, "Continuing");
    }
}

void DetailItems::LoadDrawingItems(Grid& grid, const DocKey& drawing) {
    m_drawing = drawing;
    grid.setFormatText("<Item|<Desc|<BLMA");
    grid.setStretchColumn(2);
    for (const EquipmentRecord& item : itemsOnDrawing(drawing))
        grid.addRow(QStringList{item.ITEM, item.DESC, item.BLMA});
    grid.fitColumns(0, 1, 12);
}

void DetailItems::LoadScheduleGrid(Grid& grid) {
    if (m_editor) refreshListedItem(m_editor->leaveFor(glb_CurrentItem.ITEM));
    ::LoadScheduleGrid(grid, glb_CurrentItem);
}

QWidget* DetailItems::makeScheduleFrame() {
    m_editor = new ScheduleEditor("SchedFrame", ScheduleEditor::Place::DetailPanel);
    QObject::connect(m_editor, &ScheduleEditor::changed, m_editor, showChangedItem);
    return m_editor;
}

void DetailItems::run(const QString& key, Grid& grid) {
    if (key.contains("SCHED")) return runOnSchedules(key, chosenSchedule(grid));
    const DocKey drawing = m_drawing;
    const QString chosen = grid.currentRow() < grid.firstRow() ? QString() : grid.text(grid.currentRow(), 0);
    if (key == "ITEMEDIT") return openListedItem(chosen, For::Editing, "No item selected to edit");
    if (key == "ITEMINSP") return openListedItem(chosen, For::Inspection, "No item selected to Inspect");
    if (key == "ADDONEITEM") return addToItemDesk(chosen.isEmpty() ? QStringList() : QStringList(chosen));
    if (key == "ADDALLITEMS") return addToItemDesk(listedItems(grid));
    if (key == "ITEMADD") AddItemToDrawing(drawing);
    if (key == "ITEMNEW") NewDrawingItem(drawing);
    if (key == "ITEMSELECT") AddSelectedItemsToDrawing(drawing);
    if (key == "ITEMREMOVE" && !chosen.isEmpty()) RemoveItemFromDrawing(chosen, drawing);
    ShowtabDetail();
}

void DetailItems::runOnSchedules(const QString& key, int schedule) {
    const QString item = glb_CurrentItem.ITEM;
    if (item.isEmpty()) return;
    if (key == "NEWSCHED") m_editor->NewItemSchedule(item);
    if (key == "EDITSCHED") m_editor->EditItemSchedule(item, schedule);
    if (key == "DELSCHED") m_editor->DeleteItemSchedule(item, schedule);
    if (key == "SCHEDSAVE") m_editor->SaveItemSchedule();
    if (key == "SCHEDABORT") m_editor->leave();
    if (key == "PRINTSCHED") PrintInspectionNote(item, schedule);
}
