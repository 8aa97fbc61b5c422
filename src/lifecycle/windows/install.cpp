#include "lifecycle/windows/install.h"

#include <QFileInfo>
#include <algorithm>
#include <array>

#include "desktop/windows/installer.h"
#include "foundation/paths.h"
#include "lifecycle/archive/unfinished_moves.h"
#include "lifecycle/windows/create/create_commands.h"
#include "lifecycle/windows/issue/install_issue.h"
#include "lifecycle/windows/session/install.h"
#include "platform/ask/saving.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/like_text.h"
#include "register/read.h"

namespace {

/// Whichever letter somebody has taken to get there: projects may have one of their own.
bool isOfADocument(const QString& file) {
    const QString base = RemoveExtension(files::usualPath(file));
    return QFileInfo::exists(files::native(file)) &&
           std::ranges::any_of(std::array{"MAIN", "ARCH", "SCAN"}, [&](const char* source) {
               return std::ranges::any_of(
                   errLoadExistNewMainValues("FILEDESC", source, "[FILEDESC] LIKE ?",
                                             {'%' + likeText(GetFileNameOfPath(base))}),
                   [&](const QString& one) { return values::same(files::usualPath(one), base); });
           });
}

}  // namespace

void installLifeCycle(Installer& installer) {
    installSessions(installer);
    installCreating(installer);
    installIssueControl(installer);
    ask::keepFromSaving(isOfADocument);
    installer.onDesktop([](Folfound&) { takeBackUnfinishedMoves(); });
}
