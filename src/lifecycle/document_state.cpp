#include "lifecycle/document_state.h"

#include <QHash>

#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "register/read.h"
#include "startup/access_rights.h"

StatusRules rulesOfStatus(const QString& status) {
    static const QHash<QString, StatusRules> table = {
        {"ISSUED", {.fieldsLocked = true, .changeLocked = true, .statusFixed = true, .issued = true}},
        {"ISSUED_", {.fieldsLocked = true, .changeLocked = true, .statusFixed = true, .issued = true}},
        {"IN-WORKFLOW", {.fieldsLocked = true, .changeLocked = true, .statusFixed = true}},
        {"RELEASED_FOR_CHANGE", {.changeLocked = true, .underChange = true}},
        {"READY_FOR_REISSUE", {.changeLocked = true, .underChange = true}},
        {"ARCHIVED", {.statusFixed = true}}};
    return table.value(fnSafeTrim(status).toUpper());
}

bool isInUse(const DocRecord& document) {
    const QString use = fnSafeTrim(document.USE);
    return !use.isEmpty() && !values::same(use, u"NO");
}

bool isOffline(const DocRecord& document) {
    return values::same(fnSafeTrim(document.ONLINE), u"OFFLINE");
}

bool isInWorkflow(const DocRecord& document) {
    return !fnSafeTrim(document.ACTIVEWFID).isEmpty();
}

bool isInRegister(const DocRecord& document, QStringView source) {
    return registerKey(document.DBSOURCE) == source;
}

QString sheetName(const DocRecord& document) {
    return fnSafeTrim(document.DWGNO) + " Sht. " + fnSafeTrim(document.SHEETNO);
}

QString objectionToEditing(const DocRecord& document) {
    if (glb_blnSecEditDoc && GetDocRights(document, glb_strUserName).Edit) return {};
    return "You do not have the rights to change " + sheetName(document);
}

QString objectionToMoving(const DocRecord& document) {
    const QString objection = objectionToEditing(document);
    return objection.isEmpty() ? objectionIfInUse(document) : objection;
}

QString objectionIfInUse(const DocRecord& document) {
    return isInUse(document) ? sheetName(document) + " is in use (" + fnSafeTrim(document.USE) + ")"
                             : QString();
}

bool refused(const QString& objection) {
    if (!objection.isEmpty()) ask::message(objection, ask::Icon::Exclamation);
    return !objection.isEmpty();
}
