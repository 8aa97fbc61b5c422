#include <QBoxLayout>
#include <QEvent>

#include "detail/windows/detail_page.h"
#include "detail/windows/item_tabs.h"
#include "detail/windows/pages.h"

namespace {

constexpr auto button = ToolItem::Kind::Button;

class DrawingItemsPage : public DetailPage {
public:
    explicit DrawingItemsPage(ItemTabs& items)
        : DetailPage(Tab::Items, "Dwg Item Information", "ITEM",
                     {{"ITEMADD", "Add a new item to this drawing"},
                      {"ITEMEDIT", "Edit the selected item"},
                      {"ITEMINSP", "Carry out inspection of selected item"},
                      {"ITEMREMOVE", "Remove item from this drawing"},
                      {"ITEMNEW", "Define a new item and add it to the drawing"},
                      {"SEPITEM", {}, ToolItem::Kind::Line},
                      {"ITEMSELECT", "Add items selected on Item desktop to this drawing"},
                      {"ADDONEITEM", "Add selected item to item desktop list"},
                      {"ADDALLITEMS", "Add all items on this drawing to the item desktop list"}}),
          m_items(items) {}

private:
    void fill() override { m_items.LoadDrawingItems(grid(), documentKey()); }
    void DetailToolCommand(const QString& key) override { m_items.run(key, grid()); }

    ItemTabs& m_items;
};

class InspectionPage : public DetailPage {
public:
    explicit InspectionPage(ItemTabs& items)
        : DetailPage(Tab::Inspection, "Item Inspection", "ITEMINSP",
                     {{"NEWSCHED", "Add new Schedule", button, "ADD"},
                      {"DELSCHED", "Delete Selected Schedule", button, "DELETE"},
                      {"EDITSCHED", "Edit Schedule Properties", button, "EDIT"},
                      {"PRINTSCHED", "Print List of Schedules", button, "PRINT"},
                      {"SCHEDSAVE", "Save Schedule Settings", button, "SAVE"},
                      {"SCHEDABORT", "Abort Schedule Changes", button, "ABORT"}}),
          m_items(items),
          m_frame(items.makeScheduleFrame()) {
        layout()->addWidget(m_frame);
        m_frame->installEventFilter(this);
    }

private:
    void fill() override { m_items.LoadScheduleGrid(grid()); }
    [[nodiscard]] bool isEnabledNow(const QString& key) const override {
        return !key.startsWith("SCHED") || !m_frame->isHidden();
    }
    void DetailToolCommand(const QString& key) override { m_items.run(key, grid()); }

    /// Saving and aborting are offered while a schedule is open.
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::ShowToParent || event->type() == QEvent::HideToParent) enableTools();
        return false;
    }

    ItemTabs& m_items;
    QWidget* m_frame;
};

}  // namespace

DetailPage* makeDrawingItemsPage(ItemTabs& items) {
    return new DrawingItemsPage(items);
}

DetailPage* makeInspectionPage(ItemTabs& items) {
    return new InspectionPage(items);
}
