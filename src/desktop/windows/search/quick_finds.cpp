#include "desktop/windows/search/quick_finds.h"

#include "desktop/search/item_finder.h"
#include "desktop/search/personal.h"
#include "desktop/search/quick_find.h"
#include "desktop/windows/desk_context.h"
#include "foundation/provided.h"
#include "register/state.h"
#include "register/trays.h"

namespace {

/// On the desk of equipment items, every find by number looks for items.
bool findByNumber(const QString& scope) {
    if (glb_IntCurrentDesktop != itemsDesk) return QuickFindByNumber(scope);
    auto* items = provided<ItemFinder>();
    return items && items->quickFind();
}

}  // namespace

void addQuickFinds(const DeskContext& desk) {
    const auto add = [&](const QString& name, const desk::Rule& rule, const std::function<bool()>& search) {
        desk.commands.add({name, rule, [fill = desk.search, search] { fill(search); }});
    };
    const desk::Rule byNumber{desk::always,
                              [](desk::Facts now) { return desk::onTray(now) || now.desk == itemsDesk; }};
    add("Searchbynum", byNumber, [] { return findByNumber("MAIN"); });
    add("mnuSearchScannedByDwgno", byNumber, [] { return findByNumber("SCAN"); });
    add("mnuSearchActive", byNumber, [] { return findByNumber("ACTIVE"); });
    add("SearchPartno", desk::rules::findByPartNumber, QuickFindByPartNumber);
    desk.commands.add({"mnuSearchPrevious", desk::rules::previousVersions,
                       [fill = desk.search](const DocRecord& document) {
                           fill([document] { return FindPreviousVersions(document); });
                       },
                       desk::Command::Needs::Document});
    add("LOADINTRAY", desk::rules::onDocumentDesk, LoadMailInTray);
}
