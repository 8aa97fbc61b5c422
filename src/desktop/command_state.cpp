#include "desktop/command_state.h"

#include <algorithm>
#include <array>

#include "config/state.h"
#include "desktop/current_document.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/state.h"

namespace desk {
namespace {

using Facts = const Situation&;
using Test = bool (*)(Facts);

bool always(Facts) {
    return true;
}
bool selected(Facts now) {
    return now.selected;
}
bool documents(Facts now) {
    return now.desk <= recentTray;
}
/// One that people fill themselves.
bool tray(Facts now) {
    return now.desk < recentTray;
}
/// Parts are shown where the site keeps them and the user may see them.
bool parts(Facts now) {
    return now.parts && now.rights.ViewPart;
}
bool reports(Facts now) {
    return now.rights.GenRep && !now.hosted;
}

// The selected document's register and status, as the commands tell them apart.
bool inMain(Facts now) {
    return now.dbSource.isEmpty() || now.dbSource == u"MAIN" || now.dbSource == u"CRVDB";
}
bool issued(Facts now) {
    return now.issue == u"ISSUED" || now.issue == u"ISSUED_";
}

bool mayEdit(Facts now) {
    if (!now.selected || now.greyed) return false;
    // An issued document is opened to be looked at.
    return now.rights.EditDoc || (inMain(now) && issued(now) && now.rights.ViewDoc);
}
bool mayIssue(Facts now) {
    return now.selected && inMain(now) && !issued(now) && now.rights.Issue;
}
bool mayRelease(Facts now) {
    return now.selected && inMain(now) && now.issue == u"ISSUED" && now.rights.Release;
}
bool mayDeleteChange(Facts now) {
    return now.selected && inMain(now) && now.issue == u"RELEASED_FOR_CHANGE" && now.rights.Del;
}
bool mayApprove(Facts now) {
    return now.selected && inMain(now) && now.issue != u"ISSUED_";
}
bool mayBaseOn(Facts now) {
    return now.selected && !now.greyed && now.rights.EditDoc;
}

struct Rule {
    QStringView name;
    Test visible = always;
    Test enabled = always;
    Test ticked = nullptr;
};

constexpr std::array menuRules = {
    Rule{u"mnuHeadWorkflow", [](Facts now) { return now.workflow && !now.hosted; }},
    Rule{u"mnuItemHead", [](Facts now) { return now.deskKind == u"MAINT"; }},
    Rule{u"Createhead", [](Facts now) { return now.rights.CreateDoc; }},
    Rule{u"Createsheet", always, mayBaseOn},
    Rule{u"mnuNewDocBasedOn", always, mayBaseOn},
    Rule{u"mnucreatedraft", always, [](Facts now) { return now.selected && now.rights.EditDoc; }},
    Rule{u"mnuCreateFolder", always, [](Facts now) { return now.selected && now.rights.EditDoc; }},
    Rule{u"mnuCreateNewPart", parts, [](Facts now) { return now.rights.CreatePart; }},

    Rule{u"editdrawpull", [](Facts now) { return now.rights.EditDoc; }, mayEdit},
    Rule{u"mnuDocView", [](Facts now) { return now.rights.ViewDoc; },
         [](Facts now) { return now.selected && now.rights.ViewDoc; }},
    Rule{u"mnuDocRapidview", [](Facts now) { return now.rights.ViewDoc; }, selected},
    Rule{u"mnuDocAddition", always, selected},
    Rule{u"Updatepull", always,
         [](Facts now) { return now.rights.EditDB && (now.selected || now.desk == 4); }},
    Rule{u"ClearJob", always, selected},
    Rule{u"mnuAddToDeskTopHDR", selected},
    Rule{u"addfold", always, selected},
    Rule{u"fileCheckPull", always, selected},
    Rule{u"mnuDocPublishPrivateTag", always, selected, [](Facts now) { return now.publishable; }},

    Rule{u"mnuedittrsut", [](Facts now) { return now.rights.EditDoc; }},
    Rule{u"offline", always, [](Facts now) { return now.selected && now.online == u"ONLINE"; }},
    Rule{u"online", always, [](Facts now) { return now.selected && now.online == u"OFFLINE"; }},

    Rule{u"Searchbynum", always, tray},
    Rule{u"mnuSearchScannedByDwgno", always, tray},
    Rule{u"mnuSearchActive", always, tray},
    Rule{u"SearchPartno", parts, documents},
    Rule{u"mnuSearchPrevious", always, [](Facts now) { return now.selected && documents(now); }},
    Rule{u"LOADINTRAY", always, documents},
    Rule{u"mnuSearchForParts", parts},
    Rule{u"mnuissapprove", always, mayApprove},
    Rule{u"issuepull", [](Facts now) { return now.rights.Issue; }, mayIssue},
    Rule{u"Releasepull", [](Facts now) { return now.rights.Release; }, mayRelease},
    Rule{u"Delchangepull", always, mayDeleteChange},

    Rule{u"Reportpull", reports},
    Rule{u"mnuSystemPartsMain", parts},

    Rule{u"mnuShowParts", parts},
    Rule{u"mnuWhereUsed", [](Facts now) { return now.parts; }, parts},
    Rule{u"mnuShowRefs", [](Facts now) { return now.references; }},
    Rule{u"mnuShowWhereRef", [](Facts now) { return now.references; }},
    Rule{u"mnuQuickShowParts", parts, selected},
    Rule{u"mnuQuickShoWused", parts, selected},
    Rule{u"mnuQuickShowRefs", [](Facts now) { return now.references; }, selected},
    Rule{u"mnuQuickShowReffed", [](Facts now) { return now.references; }, selected},
    Rule{u"mnuQuickShowFolder", always, selected},
    Rule{u"MnuAddSel0", always, selected},
};

constexpr std::array buttonRules = {
    Rule{u"NEW", [](Facts now) { return now.rights.CreateDoc; }},
    Rule{u"VIEW", [](Facts now) { return now.rights.ViewDoc; },
         [](Facts now) { return now.selected && now.rights.ViewDoc; }},
    Rule{u"OPEN", [](Facts now) { return now.rights.EditDoc; }, mayEdit},
    Rule{u"SEND", [](Facts now) { return now.toolUser; }},
    Rule{u"MAILIN", [](Facts now) { return now.toolUser; }},
    Rule{u"UPDATE", [](Facts now) { return now.toolUser; }},
    Rule{u"DETAIL",
         [](Facts now) {
             const Rights& may = now.rights;
             return may.ViewPartL || may.ViewDist || may.ViewHist || may.Timing;
         }},
    Rule{u"REPORTS", [](Facts now) { return now.toolUtility && reports(now); }},
    Rule{u"TRANSMIT", [](Facts now) { return now.toolUtility && now.rights.Issue && !now.hosted; }},
    Rule{u"WORKFLOW", [](Facts now) { return now.toolUtility && !(now.workflow && now.hosted); },
         [](Facts now) { return now.workflow; }},
    Rule{u"KEYPANEL", [](Facts now) { return now.toolKey; }},
    Rule{u"EXIT", [](Facts now) { return now.toolOther; }},

    // The colour key: one button for each kind of row that can stand below a document.
    Rule{u"SHOWPARTS", parts},
    Rule{u"SHOWREFS", [](Facts now) { return now.references; }},
    Rule{u"SHOWWHEREUSED", parts},
    Rule{u"SHOWWHEREREF", [](Facts now) { return now.references; }},

    Rule{u"SEARCHADD", always, always, [](Facts now) { return !now.replaceDesktop; }},
};

template <typename Rules>
State stateOf(const Rules& rules, const QString& name, Facts now) {
    const auto rule =
        std::find_if(rules.begin(), rules.end(), [&](const Rule& one) { return one.name == name; });
    if (rule == rules.end()) return {};
    return {rule->visible(now), rule->enabled(now), rule->ticked && rule->ticked(now)};
}

bool trayOffered(int tab, Facts now) {
    if (now.deskKind == u"MAINT") return tab == 0 || tab == 5;
    if (!now.deskKind.isEmpty() && now.deskKind != u"DRAWING") return tab == 0;
    return tab <= recentTray || (tab == 4 && parts(now));
}

bool detailOffered(int tab, Facts now) {
    switch (tab) {
        case 0:
            return documents(now) && now.rights.ViewDist;
        case 1:
            return now.desk != 4 && now.rights.ViewHist;
        case 2:
            return now.desk != 5 && parts(now) && now.rights.ViewPartL;
        case 3:
            return documents(now) && now.rights.Timing;
        case 4:
            return documents(now) && now.equipment;
        case 5:
            return now.desk == 5 && now.equipment;
        default:
            return false;
    }
}

bool queryOffered(int tab, Facts now) {
    if (now.desk == recentTray) return tab == 1;
    if (!documents(now)) return tab == 2;
    return tab <= 3;
}

bool informationOffered(int tab, Facts now) {
    if (now.desk == 5) return tab == 3;
    return tab == 1 ? parts(now) : tab == 0 || tab == 2;
}

}  // namespace

Rights Rights::ofUser() {
    return {.ViewDoc = glb_blnSecViewDoc,
            .EditDoc = glb_blnSecEditDoc,
            .CreateDoc = glb_blnSecCreateDoc,
            .CreatePart = glb_blnSecCreatePart,
            .ViewPart = glb_blnSecViewPart,
            .Release = glb_blnSecRelease,
            .Issue = glb_blnSecIssue,
            .GenRep = glb_blnSecGenRep,
            .Del = glb_blnSecDel,
            .EditDB = glb_blnSecEditDB,
            .Super = glb_blnSecSuper,
            .ViewHist = glb_blnSecViewHist,
            .ViewPartL = glb_blnSecViewPartL,
            .ViewDist = glb_blnSecViewDist,
            .Timing = glb_blnSecTiming,
            .Approve = glb_blnSecApprove};
}

Situation Situation::now() {
    const UserDeskSettings& user = glb_UserDeskSettings;
    const DocRecord& document = glb_CurrentDoc;
    return {.rights = Rights::ofUser(),
            .workflow = glb_ServerSettings.WORKFLOW,
            .parts = glb_ServerSettings.PartsEnabled,
            .equipment = glb_blnPlinth,
            .references = glb_blnEnableReferences,
            .hosted = !glb_strSwitch.isEmpty(),
            .deskKind = glb_strDeskKind.trimmed(),
            .desk = glb_IntCurrentDesktop,
            .selected = CurrentDocument::isSelected(),
            .issue = fnSafeTrim(document.ISSUE),
            .dbSource = fnSafeTrim(document.DBSOURCE),
            .online = fnSafeTrim(document.ONLINE),
            .greyed = isForeign(document),
            .toolKey = user.ToolKey,
            .toolUser = user.ToolUser,
            .toolUtility = user.ToolUtility,
            .toolOther = user.ToolOther,
            .replaceDesktop = user.ReplaceDesktop};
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
    if (strip == Strip::Information && now.desk == 4 && tabOffered(strip, 1, now)) return 1;
    for (int tab = 0; tab < 7; ++tab)
        if (tabOffered(strip, tab, now)) return tab;
    return current;
}

}  // namespace desk
