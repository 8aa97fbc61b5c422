#include "startup/command_rights.h"

#include "platform/values/values.h"
#include "startup/state.h"

namespace {

bool mayDelete(const DocRecord& document) {
    const QString status = values::trimmed(document.ISSUE).toUpper();
    if (status == "ISSUED") return glb_blnSecDel && glb_blnSecSuper;
    if (status == "REGISTERED") return glb_blnSecDel;
    if (status.isEmpty() || status == "ARCHIVED" || status == "SCANNED") return glb_blnSecSuper;
    // While a document is being worked on, only the one who draws it may drop it.
    static const QStringList inWork = {"20%-COMPLETE", "40%-COMPLETE",  "60%-COMPLETE",
                                       "80%-COMPLETE", "100%-COMPLETE", "READY_FOR_CHECKING"};
    return inWork.contains(status) && glb_blnSecDel &&
           values::same(values::trimmed(document.DRAWNBY), values::trimmed(glb_strUserName));
}

}  // namespace

bool fnCheckDocRights(const DocRecord& document, const QString& action) {
    const QString word = action.toUpper();
    if (word == "OPEN") return glb_blnSecEditDoc;
    if (word == "VIEW") return glb_blnSecViewDoc;
    if (word == "RELEASE") return glb_blnSecRelease;
    return word == "DELETE" && mayDelete(document);
}
