#include "desktop/command_state.h"

#include <algorithm>
#include <array>

#include "config/state.h"
#include "desktop/command_rules.h"
#include "desktop/current_document.h"
#include "desktop/services.h"
#include "desktop/state.h"
#include "foundation/provided.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/state.h"

namespace desk {
namespace {

using Test = bool (*)(Facts);

bool reports(Facts now) {
    return rules::reports.visible(now);
}

/// The rule of a menu or of a tool-bar button. Those of the entries come with their commands.
struct NamedRule {
    QStringView name;
    Test visible = always;
    Test enabled = always;
    Test ticked = nullptr;
};

constexpr std::array menuRules = {
    NamedRule{u"mnuHeadWorkflow", [](Facts now) { return now.workflow && !now.hosted; }},
    NamedRule{u"mnuItemHead", [](Facts now) { return now.deskKind == u"MAINT"; }},
    NamedRule{u"Createhead", [](Facts now) { return now.rights.CreateDoc; }},
    NamedRule{u"mnuDocAddition", always, selected},
    NamedRule{u"mnuAddToDeskTopHDR", selected},
};

constexpr std::array buttonRules = {
    NamedRule{u"NEW", [](Facts now) { return now.rights.CreateDoc; }},
    NamedRule{u"VIEW", [](Facts now) { return now.rights.ViewDoc; },
              [](Facts now) { return now.selected && now.rights.ViewDoc; }},
    NamedRule{u"OPEN", [](Facts now) { return now.rights.EditDoc; },
              [](Facts now) { return rules::edit.enabled(now); }},
    NamedRule{u"SEND", [](Facts now) { return now.toolUser; }},
    NamedRule{u"MAILIN", [](Facts now) { return now.toolUser; }, [](Facts now) { return now.mailWaiting; }},
    NamedRule{u"UPDATE", [](Facts now) { return now.toolUser; }},
    NamedRule{u"DETAIL",
              [](Facts now) {
                  const Rights& may = now.rights;
                  return may.ViewPartL || may.ViewDist || may.ViewHist || may.Timing;
              }},
    NamedRule{u"REPORTS", [](Facts now) { return now.toolUtility && reports(now); }},
    NamedRule{u"TRANSMIT", [](Facts now) { return now.toolUtility && now.rights.Issue && !now.hosted; }},
    NamedRule{u"WORKFLOW", [](Facts now) { return now.toolUtility && !(now.workflow && now.hosted); },
              [](Facts now) { return now.workflow; }},
    NamedRule{u"KEYPANEL", [](Facts now) { return now.toolKey; }},
    NamedRule{u"EXIT", [](Facts now) { return now.toolOther; }},

    // The colour key: one button for each kind of row that can stand below a document.
    NamedRule{u"SHOWPARTS", seesParts},
    NamedRule{u"SHOWREFS", [](Facts now) { return now.references; }},
    NamedRule{u"SHOWWHEREUSED", seesParts},
    NamedRule{u"SHOWWHEREREF", [](Facts now) { return now.references; }},

    NamedRule{u"SEARCHADD", always, always, [](Facts now) { return !now.replaceDesktop; }},
};

template <typename Rules>
State stateOf(const Rules& rules, const QString& name, Facts now) {
    const auto rule =
        std::find_if(rules.begin(), rules.end(), [&](const NamedRule& one) { return one.name == name; });
    if (rule == rules.end()) return {};
    return {rule->visible(now), rule->enabled(now), rule->ticked && rule->ticked(now)};
}

bool trayOffered(int tab, Facts now) {
    if (now.deskKind == u"MAINT") return tab == 0 || tab == itemsDesk;
    if (!now.deskKind.isEmpty() && now.deskKind != u"DRAWING") return tab == 0;
    return tab <= recentTray || (tab == partsDesk && seesParts(now));
}

bool detailOffered(int tab, Facts now) {
    switch (tab) {
        case DetailTabs::Distribution:
            return onDocumentDesk(now) && now.rights.ViewDist;
        case DetailTabs::History:
            return now.desk != partsDesk && now.rights.ViewHist;
        case DetailTabs::PartsList:
            return now.desk != itemsDesk && seesParts(now) && now.rights.ViewPartL;
        case DetailTabs::Activity:
            return onDocumentDesk(now) && now.rights.Timing;
        case DetailTabs::Items:
            return onDocumentDesk(now) && now.equipment;
        case DetailTabs::Inspection:
            return now.desk == itemsDesk && now.equipment;
        default:
            return false;
    }
}

bool queryOffered(int tab, Facts now) {
    if (now.desk == recentTray) return tab == QueryTabs::View;
    if (!onDocumentDesk(now)) return tab == QueryTabs::Query;
    return tab <= QueryTabs::RegisterTree;
}

bool informationOffered(int tab, Facts now) {
    if (now.desk == itemsDesk) return tab == InformationTabs::Item;
    return tab == InformationTabs::PartInfo
               ? seesParts(now)
               : tab == InformationTabs::Details || tab == InformationTabs::FileDetail;
}

}  // namespace

Situation Situation::now() {
    const UserDeskSettings& user = glb_UserDeskSettings;
    const DocRecord& document = glb_CurrentDoc;
    const auto* submissions = provided<DeskSubmissions>();
    return {.rights = Rights::ofUser(),
            .workflow = glb_ServerSettings.WORKFLOW,
            .parts = glb_ServerSettings.PartsEnabled,
            .equipment = glb_blnPlinth,
            .references = glb_blnEnableReferences,
            .hosted = !glb_strSwitch.isEmpty(),
            .deskKind = glb_strDeskKind.trimmed(),
            .desk = glb_IntCurrentDesktop,
            .mailWaiting = glb_blnMailWaiting,
            .selected = CurrentDocument::isSelected(),
            .document = document,
            .greyed = isForeign(document),
            .publishable = submissions && submissions->currentOnWebSite().publishable,
            .toolKey = user.ToolKey,
            .toolUser = user.ToolUser,
            .toolUtility = user.ToolUtility,
            .toolOther = user.ToolOther,
            .replaceDesktop = user.ReplaceDesktop};
}

State Rule::operator()(Facts now) const {
    return {visible(now), enabled(now), ticked && ticked(now)};
}

State menuState(const QString& name, const Situation& now) {
    return stateOf(menuRules, name, now);
}

State buttonState(const QString& key, const Situation& now) {
    return stateOf(buttonRules, key, now);
}

bool tabOffered(Strip strip, int tab, const Situation& now) {
    switch (strip) {
        case Strip::Title:
            return trayOffered(tab, now);
        case Strip::Detail:
            return detailOffered(tab, now);
        case Strip::Query:
            return queryOffered(tab, now);
        case Strip::Information:
            return informationOffered(tab, now);
    }
    return false;
}

int suitableTab(Strip strip, int current, const Situation& now) {
    if (tabOffered(strip, current, now)) return current;
    // On the parts desk the part itself is what people came for.
    if (strip == Strip::Information && now.desk == partsDesk &&
        tabOffered(strip, InformationTabs::PartInfo, now))
        return InformationTabs::PartInfo;
    for (int tab = 0; tab < 7; ++tab)
        if (tabOffered(strip, tab, now)) return tab;
    return current;
}

}  // namespace desk
