#include "maintenance/windows/install.h"

#include "desktop/search/item_finder.h"
#include "desktop/windows/installer.h"
#include "docfiles/item_list.h"
#include "maintenance/item_desk.h"
#include "maintenance/windows/desktop_items.h"

namespace {

class Finder : public ItemFinder {
public:
    bool quickFind() override { return quickFindItems(); }
};

class ListFile : public ItemListFile {
public:
    void WriteItemListFile(const DocKey& drawing) override { ::WriteItemListFile(drawing); }
};

}  // namespace

void installMaintenance(Installer& installer) {
    installer.provide<ItemFinder, Finder>();
    installer.provide<ItemListFile, ListFile>();
    installer.provide<ItemTabs, DetailItems>();
    auto& items = installer.keep<DesktopItems>();
    installer.onDesktop([&items](Folfound& desktop) { items.addTo(desktop); });
}
