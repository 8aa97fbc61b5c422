#include "desktop/selection.h"

#include "config/state.h"
#include "docfiles/state.h"
#include "foundation/file_helpers.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "register/document_marks.h"
#include "startup/state.h"

namespace {

QString messageOf(const QString& status) {
    if (status == "ISSUED_") return "A later version is available !!";
    if (status == "ARCHIVED") return "This document is archived !!";
    if (status == "RELEASED_FOR_CHANGE" || status == "READY_FOR_REISSUE")
        return "This document is under modification !!";
    if (status == "ISSUED") return "This document is Issued and read only !!";
    return {};
}

}  // namespace

SelectionMarks marksOf(const DocRecord& document) {
    return {.redline = fnDocHasRedline(document),
            .workflow = glb_ServerSettings.WORKFLOW && !fnGetDocWorkFlowName(document).isEmpty(),
            .online = !fnSafeTrim(document.FILEDESC).isEmpty() && fnFileExists(document.DWGFILE),
            .message = messageOf(fnSafeTrim(document.ISSUE))};
}

bool isForeign(const DocRecord& document) {
    if (glb_strSwitch.isEmpty()) return false;
    const QString wanted = fnSafeTrim(glb_RecoverDoc.EXT);
    return !wanted.isEmpty() && !values::same(wanted, fnSafeTrim(document.EXT));
}
