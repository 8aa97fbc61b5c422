#include "desktop/command_rules.h"

#include "register/trays.h"
#include "startup/operations.h"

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

bool mayBaseOn(Facts now) {
    return now.selected && !now.greyed && now.rights.EditDoc;
}

/// As the table of operations has it, for the selected document.
std::function<bool(Facts)> offered(Operation operation) {
    return [operation](Facts now) { return now.selected && isOffered(operation, now.rights, now.document); };
}
std::function<bool(Facts)> shown(Operation operation) {
    return [operation](Facts now) { return isShown(operation, now.rights); };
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

const Rule rules::edit{shown(Operation::Edit),
                       [](Facts now) { return !now.greyed && offered(Operation::Edit)(now); }};
const Rule rules::view{shown(Operation::View), offered(Operation::View)};
const Rule rules::rapidView{shown(Operation::View), selected};
const Rule rules::properties{
    desk::always, [](Facts now) { return now.rights.EditDB && (now.selected || now.desk == partsDesk); }};
const Rule rules::allowPublish{desk::always, selected, [](Facts now) { return now.publishable; }};
const Rule rules::trustees{shown(Operation::AlterTrustees), desk::always};
const Rule rules::takeOffline{desk::always, [](Facts now) {
                                  return now.selected && desk::onDocumentDesk(now) &&
                                         now.document.ONLINE.trimmed() == u"ONLINE";
                              }};
const Rule rules::bringOnline{desk::always, [](Facts now) {
                                  return now.selected && desk::onDocumentDesk(now) && isOffline(now.document);
                              }};

const Rule rules::findByPartNumber{seesParts, desk::onDocumentDesk};
const Rule rules::previousVersions{desk::always,
                                   [](Facts now) { return now.selected && desk::onDocumentDesk(now); }};

const Rule rules::approve{desk::always, offered(Operation::Approve)};
const Rule rules::issue{shown(Operation::Issue), offered(Operation::Issue)};
const Rule rules::release{shown(Operation::Release), offered(Operation::Release)};
const Rule rules::deleteChange{desk::always, offered(Operation::DeleteChange)};

const Rule rules::reports{[](Facts now) { return now.rights.GenRep && !now.hosted; }, desk::always};

const Rule rules::whereUsedSwitch{[](Facts now) { return now.parts; }, seesParts};
const Rule rules::referencesSwitch{[](Facts now) { return now.references; }, desk::always};

}  // namespace desk
