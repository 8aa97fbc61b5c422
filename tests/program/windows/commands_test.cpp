#include "desktop/windows/menu_table.h"
#include "support/desktop.h"

namespace {

QStringList withoutCommand(const std::vector<MenuItem>& items, const desk::Commands& commands) {
    QStringList keys;
    for (const MenuItem& item : items) {
        // Additions is a menu that the site fills.
        if (item.key.isEmpty() || item.key == u"mnuDocAddition") continue;
        if (item.items.empty() && !commands.has(item.key)) keys += item.key;
        keys += withoutCommand(item.items, commands);
    }
    return keys;
}

using WholeProgram = DesktopTest;

// The desktop leaves out what has no command without a word, so a misspelt name would only hide its entry.
TEST_F(WholeProgram, EveryMenuEntryAndToolButtonHasACommand) {
    Folfound& desktop = openDesktop();
    const desk::Commands& commands = desktop.context().commands;
    EXPECT_EQ(withoutCommand(desktopMenus(), commands).join(' '), "");
    for (const char* key : {"NEW", "SEARCH", "VIEW", "OPEN", "SEND", "MAILIN", "UPDATE", "DETAIL", "REPORTS",
                            "TRANSMIT", "WORKFLOW", "WORKFLOWDOCS", "EXIT", "SHOWPARTS", "SHOWREFS",
                            "SHOWFOLDERS", "SHOWWHEREUSED", "SHOWWHEREREF"})
        EXPECT_TRUE(commands.has(desk::commandOfKey(key))) << key;
}

}  // namespace
