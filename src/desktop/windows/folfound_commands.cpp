#include "config/state.h"
#include "desktop/additions.h"
#include "desktop/switches.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/menu_table.h"
#include "foundation/maker.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "register/state.h"

namespace {

void mnuhelpabout() {
    const QString version = "V." VELLUMARK_VERSION;
    const QStringList lines = {"Vellumark", maker::name, maker::notice, version,
                               "Redline Extension for this user " + glb_strRedlineExt.trimmed()};
    ask::message(lines.join("\r\n"), ask::Icon::Information, "Vellumark Information");
}

}  // namespace

void Folfound::addCommands() {
    m_commands.add({"Finpull", desk::rules::always, [this] { leave(); }});
    m_commands.add({"mnuDesktopDetail", desk::rules::always,
                    [this] { ShowDetailPanel(glb_UserDeskSettings.simpledesktop); }});
    m_commands.add(
        {"mnuToolsSubItem", desk::rules::always, [] { desk::switchOf("mnuToolsSubItem")->turn(); }});
    m_commands.add({"mnuhelpabout", desk::rules::always, mnuhelpabout});
}

/// A switch for each group of tool buttons of which there is any.
void Folfound::addToolSwitches() {
    const struct {
        QString name;
        QStringList buttons;
    } groups[] = {{"mnuToolsKey", {"SHOWPARTS", "SHOWREFS", "SHOWFOLDERS", "SHOWWHEREUSED", "SHOWWHEREREF"}},
                  {"mnuToolsUser", {"SEND", "MAILIN", "UPDATE"}},
                  {"mnuToolsUtility", {"REPORTS", "TRANSMIT", "WORKFLOW"}},
                  {"mnuToolsOther", {"EXIT"}}};
    for (const auto& [name, buttons] : groups)
        if (std::any_of(buttons.begin(), buttons.end(),
                        [this](const QString& key) { return m_commands.has(desk::commandOfKey(key)); }))
            m_commands.add({name, desk::rules::always, [name = name] { desk::switchOf(name)->turn(); }});
}

/// The Utility menu ends with Exit, too, as soon as there is anything else in it.
void Folfound::addUtilityExit() {
    for (const MenuItem& menu : desktopMenus())
        if (menu.key == "confighead" &&
            std::any_of(menu.items.begin(), menu.items.end(),
                        [this](const MenuItem& item) { return m_commands.has(item.key); }))
            m_commands.add({"mnuConfigExit", desk::rules::always, [this] { leave(); }});
}

void Folfound::LoadAdditionsMenu() {
    if (!glb_ServerSettings.WORKFLOW || glb_strDeskKind.trimmed() == "MAINT") return;
    int count = 0;
    for (const Addition& addition : readAdditions()) {
        const QString name = "addit" + QString::number(count++);
        const auto run = [this, addition](const DocRecord& document) {
            const Blocked blocked(this);
            runAddition(addition, document);
        };
        m_commands.add({.name = name,
                        .rule = desk::rules::withDocument,
                        .run = run,
                        .needs = desk::Command::Needs::Document,
                        .menu = "mnuDocAddition",
                        .caption = addition.caption});
    }
}
