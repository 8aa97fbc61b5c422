#include "desktop/command_rules.h"

#include "register/trays.h"

namespace desk {

bool always(Facts) {
    return true;
}
bool selected(Facts now) {
    return now.selected;
}
bool onDocumentDesk(Facts now) {
    return now.desk <= recentTray;
}
bool onTray(Facts now) {
    return now.desk < recentTray;
}
bool seesParts(Facts now) {
    return now.parts && now.rights.ViewPart;
}

namespace {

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

}  // namespace

const Rule rules::always{desk::always, desk::always};
const Rule rules::withDocument{desk::always, selected};
const Rule rules::onTray{desk::always, desk::onTray};
const Rule rules::onDocumentDesk{desk::always, desk::onDocumentDesk};
const Rule rules::parts{seesParts, desk::always};

const Rule rules::basedOnSelected{desk::always, mayBaseOn};
const Rule rules::editsSelected{desk::always, [](Facts now) { return now.selected && now.rights.EditDoc; }};
const Rule rules::newPart{seesParts, [](Facts now) { return now.rights.CreatePart; }};

const Rule rules::edit{[](Facts now) { return now.rights.EditDoc; }, mayEdit};
const Rule rules::view{[](Facts now) { return now.rights.ViewDoc; },
                       [](Facts now) { return now.selected && now.rights.ViewDoc; }};
const Rule rules::rapidView{[](Facts now) { return now.rights.ViewDoc; }, selected};
const Rule rules::properties{
    desk::always, [](Facts now) { return now.rights.EditDB && (now.selected || now.desk == partsDesk); }};
const Rule rules::allowPublish{desk::always, selected, [](Facts now) { return now.publishable; }};
const Rule rules::trustees{[](Facts now) { return now.rights.EditDoc; }, desk::always};
const Rule rules::takeOffline{desk::always, [](Facts now) {
                                  return now.selected && desk::onDocumentDesk(now) && now.online == u"ONLINE";
                              }};
const Rule rules::bringOnline{
    desk::always,
    [](Facts now) { return now.selected && desk::onDocumentDesk(now) && now.online == u"OFFLINE"; }};

const Rule rules::findByPartNumber{seesParts, desk::onDocumentDesk};
const Rule rules::previousVersions{desk::always,
                                   [](Facts now) { return now.selected && desk::onDocumentDesk(now); }};

const Rule rules::approve{desk::always, mayApprove};
const Rule rules::issue{[](Facts now) { return now.rights.Issue; }, mayIssue};
const Rule rules::release{[](Facts now) { return now.rights.Release; }, mayRelease};
const Rule rules::deleteChange{desk::always, mayDeleteChange};

const Rule rules::reports{[](Facts now) { return now.rights.GenRep && !now.hosted; }, desk::always};

const Rule rules::whereUsedSwitch{[](Facts now) { return now.parts; }, seesParts};
const Rule rules::referencesSwitch{[](Facts now) { return now.references; }, desk::always};
const Rule rules::showParts{seesParts, selected};

}  // namespace desk
