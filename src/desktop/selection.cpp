#include "desktop/selection.h"

#include "config/state.h"
#include "docfiles/state.h"
#include "foundation/file_helpers.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "startup/state.h"

namespace {

QString messageOf(const DocRecord& document) {
    if (isUnderChange(document)) return "This document is under modification !!";
    const Status status = statusOf(document);
    if (status == Status::IssuedUnderChange) return "A later version is available !!";
    if (status == Status::Archived) return "This document is archived !!";
    return status == Status::Issued ? "This document is Issued and read only !!" : "";
}

}  // namespace

SelectionMarks marksOf(const DocRecord& document) {
    return {.redline = fnDocHasRedline(document),
            .workflow = glb_ServerSettings.WORKFLOW && !fnGetDocWorkFlowName(document).isEmpty(),
            .online = !fnSafeTrim(document.FILEDESC).isEmpty() && fnFileExists(document.DWGFILE),
            .message = messageOf(document)};
}

bool isForeign(const DocRecord& document) {
    if (glb_strSwitch.isEmpty()) return false;
    const QString wanted = fnSafeTrim(glb_RecoverDoc.EXT);
    return !wanted.isEmpty() && !values::same(wanted, fnSafeTrim(document.EXT));
}
