#include "parts/windows/install.h"

#include "desktop/state.h"
#include "desktop/windows/installer.h"
#include "parts/draft_sheet.h"
#include "parts/parts_desk.h"
#include "parts/windows/desktop_parts.h"
#include "parts/windows/foldraft.h"
#include "parts/windows/frm_ticked_list.h"
#include "startup/services.h"

namespace {

class Drafts : public DraftSheets {
public:
    bool CreateDraftSheet(DocRecord& document) override {
        return ::CreateDraftSheet(document, chooseDraftBase);
    }
};

struct OnDesktop : PartsDisplay {
    void partSaved(const QString& partNo) override {
        if (parts && glb_blnDesktopOpen) parts->partSaved(partNo);
    }
    QPointer<DesktopParts> parts;
};

}  // namespace

void installParts(Installer& installer) {
    installer.provide<DraftSheets, Drafts>();
    installer.provide<TickedList, TickedListWindow>();
    auto& display = installer.provide<PartsDisplay, OnDesktop>();
    installer.onDesktop([&display](Folfound& desktop) { display.parts = new DesktopParts(desktop); });
}
