#include "lifecycle/windows/install.h"

#include "desktop/windows/installer.h"
#include "lifecycle/archive/unfinished_moves.h"
#include "lifecycle/windows/create/create_commands.h"
#include "lifecycle/windows/issue/install_issue.h"
#include "lifecycle/windows/session/install.h"

void installLifeCycle(Installer& installer) {
    installSessions(installer);
    installCreating(installer);
    installIssueControl(installer);
    installer.onDesktop([](Folfound&) { takeBackUnfinishedMoves(); });
}
