#pragma once

#include <QPointer>

#include "desktop/windows/desk_panel.h"
#include "detail/windows/item_tabs.h"
#include "maintenance/item_desk.h"
#include "maintenance/windows/vmitem.h"

class Folfound;
class ScheduleEditor;

/// Equipment items on the desktop: their desk with its criteria and information tab, and the Item menus.
class DesktopItems : public OtherDesk {
public:
    void addTo(Folfound& desktop);

    void load(Grid& grid) override;
    void select(const Grid& grid, int row) override;
    void saveTick(const Grid& grid, int row, bool ticked) override;
    [[nodiscard]] QString openCommand() const override { return "mnuitemprop"; }
    [[nodiscard]] QString hint() const override {
        return "To list equipment here, open the Query tab, fill in what you know and press Search.";
    }

private:
    std::optional<ItemColumns> m_columns;  ///< of the list
};

/// The tabs of the detail panel that list a drawing's items, and an item's inspections and schedules.
class DetailItems : public ItemTabs {
public:
    [[nodiscard]] Item currentItem() const override;
    void LoadItemHistory(Grid& grid) override;
    void LoadDrawingItems(Grid& grid, const DocKey& drawing) override;
    void LoadScheduleGrid(Grid& grid) override;
    [[nodiscard]] QWidget* makeScheduleFrame() override;
    void run(const QString& key, Grid& grid) override;

private:
    void runOnSchedules(const QString& key, int schedule);

    QPointer<ScheduleEditor> m_editor;
    DocKey m_drawing;  ///< whose items are listed
};

/// Opens the item window from the desktop, which then follows what is stored there.
bool openItem(const ItemWindowRequest& request);
/// Shows an item as it is now, wherever the desktop shows it. On the item desk it becomes the current one.
void showChangedItem(const QString& number);
/// The same where it may be listed, while another one is current.
void refreshListedItem(const QString& number);
