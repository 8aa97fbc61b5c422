// How a search by criteria begins from the menus.

#include "desktop/search/power_search.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/query_panel.h"
#include "desktop/windows/search/criteria_page.h"
#include "foundation/status_line.h"
#include "register/trays.h"
#include "startup/state.h"

namespace {

/// Documents are searched onto a tray of one's own, not among those used last.
void showCriteria(CriteriaPage& page) {
    auto& window = Form::of<Folfound>();
    if (window.desk().trays().current() == recentTray) window.desk().trays().setCurrent(0);
    window.query().tabs().setCurrent(QueryPanel::Query);
    page.begin();
}

}  // namespace

void addCriteriaSearch(const DeskContext& desk) {
    auto* page = new CriteriaPage(desk, documentCriteria());
    Form::of<Folfound>().query().setCriteria(page);
    QObject::connect(&Form::of<Folfound>().desk().trays(), &TabStrip::switched, page, [page] {
        if (glb_strDeskKind.trimmed() != "MAINT") page->searchMain();
    });
    const TabStrip* tabs = &Form::of<Folfound>().query().tabs();
    QObject::connect(tabs, &TabStrip::switched, page, [page, tabs](int, int now) {
        // Whoever goes through the tabs with the arrow keys may be on the way to the next one.
        if (now == QueryPanel::Query && !tabs->bar()->hasFocus()) page->begin();
    });
    // Without the power search, the criteria are the way to search for anything.
    desk.commands.add({"mnuSearchNewGeneral", desk::rules::always, [desk, page] {
                           if (hasPowerSearch()) return startPowerSearch(desk);
                           showCriteria(*page);
                           showStatus(
                               "The power search (VMSEARCH.EXE) is not installed: search by fields here");
                       }});
}

void startPowerSearch(const DeskContext& desk) {
    const Form::Blocked blocked(Form::find("Folfound"));
    desk.search(RunPowerSearch);
}
