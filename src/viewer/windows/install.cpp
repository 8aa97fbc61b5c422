#include "viewer/windows/install.h"

#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "docfiles/viewer_windows.h"
#include "viewer/preferences.h"
#include "viewer/windows/full_view.h"
#include "viewer/windows/view_page.h"
#include "viewer/windows/vm2k_view.h"

namespace {

class BothWindows : public ViewerWindows {
public:
    void empty() override {
        for (Vm2kView* window : Vm2kView::allLoaded()) window->view().CloseFile();
    }
};

}  // namespace

void installViewer(Installer& installer) {
    installer.provide<ViewerPreferences, clsRxPreferences>();
    installer.provide<FullView, LargeViewer>();
    installer.provide<ViewerWindows, BothWindows>();
    installer.onDesktop([](Folfound& desktop) {
        addViewer(desktop.context());
        addViewerCommands(desktop.context().commands);
    });
}
