#include "desktop/commands.h"

#include "platform/wait/wait.h"

namespace desk {

void Commands::add(Command command) {
    const QString name = command.name;
    m_commands.insert(name, std::move(command));
}

bool Commands::run(const QString& name, const Situation& now) {
    const auto found = m_commands.constFind(name);
    if (found == m_commands.cend()) return false;
    const State state = menuState(name, now);
    if (!state.visible || !state.enabled) return false;
    const waits::Command command(name);
    if (!command) return false;
    const Command chosen = *found;
    if (!hasWhatItNeeds(chosen)) return false;
    chosen.run();
    return true;
}

bool Commands::hasWhatItNeeds(const Command& command) {
    if (command.needs == Command::Needs::Nothing) return true;
    return CurrentDocument::isSelected() ? m_document.readAgain()
                                         : command.needs == Command::Needs::DocumentIfAny;
}

QString commandOfKey(const QString& key) {
    static const QHash<QString, QString> names = {
        {"EXIT", "Finpull"},
        {"OPEN", "editdrawpull"},
        {"SEARCH", "mnuSearchNewGeneral"},
        {"REPORTS", "Reportpull"},
        {"NEW", "createdoc"},
        {"UPDATE", "mnuDeskUpdate"},
        {"VIEW", "mnuDocView"},
        {"SEND", "mailpull"},
        {"MAILIN", "viewmess"},
        {"SHOWPARTS", "mnuQuickShowParts"},
        {"SHOWREFS", "mnuQuickShowRefs"},
        {"SHOWFOLDERS", "mnuQuickShowFolder"},
        {"SHOWWHEREUSED", "mnuQuickShoWused"},
        {"SHOWWHEREREF", "mnuQuickShowReffed"},
        {"DETAIL", "mnuDesktopDetail"},
        {"WORKFLOW", "mnuWorkflowViewWaiting"},
        {"WORKFLOWDOCS", "mnuViewAllNotes"},
        {"TRANSMIT", "mnucreatetrans"},
    };
    return names.value(key);
}

}  // namespace desk
