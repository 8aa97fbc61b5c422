#include "parts/windows/install.h"

#include "desktop/windows/installer.h"
#include "parts/draft_sheet.h"
#include "parts/windows/desktop_parts.h"
#include "parts/windows/foldraft.h"
#include "startup/rooms.h"

namespace {

class Drafts : public DraftSheets {
public:
    bool CreateDraftSheet(DocRecord& document) override {
        return ::CreateDraftSheet(document, chooseDraftBase);
    }
};

}  // namespace

void installParts(Installer& installer) {
    installer.provide<DraftSheets, Drafts>();
    installer.onDesktop([](Folfound& desktop) { new DesktopParts(desktop); });
}
