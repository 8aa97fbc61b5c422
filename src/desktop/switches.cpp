#include "desktop/switches.h"

#include <QHash>

#include "config/state.h"
#include "desktop/folfound_settings.h"

std::optional<desk::Switch> desk::switchOf(const QString& name) {
    UserDeskSettings& user = glb_UserDeskSettings;
    static bool subItemTools = true;  // governs no button, and isn't kept
    static const QHash<QString, Switch> switches = {
        {"mnuDesktopAutoView", {&user.AutoView}},
        {"mnuDesktopDetail", {&user.simpledesktop, true}},
        {"mnuShowParts", {&user.ShowParts}},
        {"mnuShowRefs", {&user.Showrefs}},
        {"mnuShowFolder", {&user.showfolders}},
        {"mnuWhereUsed", {&user.showwhereused}},
        {"mnuShowWhereRef", {&user.showwhereref}},
        {"mnuToolsKey", {&user.ToolKey}},
        {"mnuToolsSubItem", {&subItemTools}},
        {"mnuToolsUser", {&user.ToolUser}},
        {"mnuToolsUtility", {&user.ToolUtility}},
        {"mnuToolsOther", {&user.ToolOther}},
        {"mnuDeskTopShowRootFolder", {&glb_FolfoundSettings.showRootFolder}},
    };
    const auto found = switches.constFind(name);
    return found == switches.cend() ? std::nullopt : std::optional(*found);
}
