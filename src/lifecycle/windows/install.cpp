#include "lifecycle/windows/install.h"

#include "desktop/windows/installer.h"
#include "lifecycle/archive/unfinished_moves.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/windows/create/create_commands.h"
#include "lifecycle/windows/issue/install_issue.h"
#include "lifecycle/windows/session/install.h"
#include "platform/ask/saving.h"

void installLifeCycle(Installer& installer) {
    installSessions(installer);
    installCreating(installer);
    installIssueControl(installer);
    ask::keepFromSaving(isReachedAsOurs);
    installer.onDesktop([](Folfound&) { takeBackUnfinishedMoves(); });
}
