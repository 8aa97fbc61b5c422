#include "detail/windows/install.h"

#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "detail/part_outlines.h"
#include "detail/windows/detail_tabs.h"
#include "detail/windows/frm_folders.h"

void installDetail(Installer& installer) {
    installer.onDesktop([](Folfound& desktop) {
        addDetailTabs(desktop);
        addPartOutlines(desktop.desk().outlines());
        desktop.context().commands.add({"addfold", desk::rules::withDocument, [&desktop] { ShowFolders(&desktop); }});
    });
}
