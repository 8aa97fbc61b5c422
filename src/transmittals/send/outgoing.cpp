#include "transmittals/send/outgoing.h"

#include "foundation/user.h"
#include "startup/access_rights.h"

bool glb_blnAutoDistOpen = false;

bool maySend(const DocRecord& document) {
    return glb_blnSecViewDoc && maySeeStatus(document.ISSUE) &&
           GetDocRights(document, glb_strUserName.trimmed()).View;
}
