#include "desktop/windows/install.h"

#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "desktop/windows/search/criteria_page.h"
#include "desktop/windows/search/quick_finds.h"
#include "desktop/windows/search/register_tree_page.h"
#include "desktop/windows/trustees_command.h"

void installDesktop(Installer& installer) {
    installer.provide<Desktop, DesktopForm>();
    installer.onDesktop([](Folfound& desktop) {
        addTrusteesCommand(desktop.context());
        addCriteriaSearch(desktop.context());
        addRegisterTrees(desktop.context());
        addQuickFinds(desktop.context());
    });
}
