#include "viewer/windows/install.h"

#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "viewer/preferences.h"
#include "viewer/windows/full_view.h"
#include "viewer/windows/view_page.h"

void installViewer(Installer& installer) {
    installer.provide<ViewerPreferences, clsRxPreferences>();
    installer.provide<FullView, LargeViewer>();
    installer.onDesktop([](Folfound& desktop) {
        addViewer(desktop.context());
        addViewerCommands(desktop.context().commands);
    });
}
