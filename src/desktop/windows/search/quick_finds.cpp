#include "desktop/windows/search/quick_finds.h"

#include "desktop/search/personal.h"
#include "desktop/search/quick_find.h"
#include "desktop/windows/desk_context.h"
#include "register/state.h"

void addQuickFinds(const DeskContext& desk) {
    using Needs = desk::Command::Needs;
    const auto add = [&](const QString& name, const desk::Rule& rule, const std::function<bool()>& search,
                         Needs needs = Needs::Nothing) {
        desk.commands.add({name, rule, [fill = desk.search, search] { fill(search); }, needs});
    };
    add("Searchbynum", desk::rules::onTray, [] { return QuickFindByNumber("MAIN"); });
    add("mnuSearchScannedByDwgno", desk::rules::onTray, [] { return QuickFindByNumber("SCAN"); });
    add("mnuSearchActive", desk::rules::onTray, [] { return QuickFindByNumber("ACTIVE"); });
    add("SearchPartno", desk::rules::findByPartNumber, QuickFindByPartNumber);
    add(
        "mnuSearchPrevious", desk::rules::previousVersions,
        [] { return FindPreviousVersions(glb_CurrentDoc); }, Needs::Document);
    add("LOADINTRAY", desk::rules::onDocumentDesk, LoadMailInTray);
}
