#include "desktop/search/power_search.h"

#include "foundation/connections.h"
#include "foundation/please_wait.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "register/state.h"
#include "startup/databases.h"
#include "startup/state.h"

namespace {

QString powerSearch() {
    return glb_strProgPath.trimmed() + "\\VMSEARCH.EXE";
}

}  // namespace

bool hasPowerSearch() {
    return !programs::find(powerSearch()).isEmpty();
}

bool RunPowerSearch() {
    const bool items = glb_strDeskKind.trimmed() == "MAINT";
    if (!items && glb_IntCurrentDesktop > 2) {
        ask::message("Please select a valid desktop tray first", ask::Icon::Exclamation);
        return false;
    }
    if (!hasPowerSearch()) {
        ask::message(
            "The power search (VMSEARCH.EXE) is not installed on this workstation.\r\n"
            "The Query tab searches by any field.",
            ask::Icon::Exclamation);
        return false;
    }
    const QString desk =
        "/[DESK=" + QString::number(glb_IntCurrentDesktop) + "][USERNAME=" + glb_strUserName.trimmed() + ']';
    CloseAllConnections();
    glb_strWaitTitle = "Vellumark Power Search";
    RunProgramAndWait({powerSearch(), {items ? "/ITEM" : desk}});
    OpenDatabases();
    return true;
}
