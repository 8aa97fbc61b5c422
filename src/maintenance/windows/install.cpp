#include "maintenance/windows/install.h"

#include "desktop/search/item_finder.h"
#include "desktop/windows/installer.h"
#include "docfiles/item_list.h"
#include "lifecycle/placed_items.h"
#include "maintenance/item_desk.h"
#include "maintenance/windows/desktop_items.h"
#include "startup/state.h"

namespace {

class Finder : public ItemFinder {
public:
    bool quickFind() override { return quickFindItems(); }
};

class ListFile : public ItemListFile {
public:
    void WriteItemListFile(const DocKey& drawing) override { ::WriteItemListFile(drawing); }
};

class OnDrawings : public PlacedItems {
public:
    void move(const DocKey& from, const DocKey& to) override {
        if (glb_blnPlinth) moveItemsOfDrawing(from, to);
    }
};

}  // namespace

void installMaintenance(Installer& installer) {
    installer.provide<ItemFinder, Finder>();
    installer.provide<ItemListFile, ListFile>();
    installer.provide<PlacedItems, OnDrawings>();
    installer.provide<ItemTabs, DetailItems>();
    auto& items = installer.keep<DesktopItems>();
    installer.onDesktop([&items](Folfound& desktop) { items.addTo(desktop); });
}
