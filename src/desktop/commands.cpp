#include "desktop/commands.h"

#include "platform/wait/wait.h"

namespace desk {

void Commands::add(Command command) {
    const QString name = command.name;
    m_commands.insert(name, std::move(command));
}

bool Commands::run(const QString& name, const std::function<Situation()>& situation) {
    const auto found = m_commands.constFind(name);
    const auto isOffered = [&] {
        const State state = menuState(name, situation());
        return state.visible && state.enabled;
    };
    if (found == m_commands.cend() || !isOffered()) return false;
    const waits::Command command(name);
    if (!command) return false;
    const Command chosen = *found;
    // Somebody else may have issued the document since it was selected.
    if (!hasWhatItNeeds(chosen) || !isOffered()) return false;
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
