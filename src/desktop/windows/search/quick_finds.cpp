#include "desktop/windows/search/quick_finds.h"

#include "desktop/search/personal.h"
#include "desktop/search/quick_find.h"
#include "desktop/windows/desk_context.h"
#include "register/state.h"

void addQuickFinds(const DeskContext& desk) {
    using Needs = desk::Command::Needs;
    const auto add = [&](const QString& name, const std::function<bool()>& search,
                         Needs needs = Needs::Nothing) {
        desk.commands.add({name, [fill = desk.search, search] { fill(search); }, needs});
    };
    add("Searchbynum", [] { return QuickFindByNumber("MAIN"); });
    add("mnuSearchScannedByDwgno", [] { return QuickFindByNumber("SCAN"); });
    add("mnuSearchActive", [] { return QuickFindByNumber("ACTIVE"); });
    add("SearchPartno", QuickFindByPartNumber);
    add(
        "mnuSearchPrevious", [] { return FindPreviousVersions(glb_CurrentDoc); }, Needs::Document);
    add("LOADINTRAY", LoadMailInTray);
}
