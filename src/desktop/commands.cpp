#include "desktop/commands.h"

#include "platform/values/failure.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "register/state.h"

namespace desk {

void Commands::add(Command command) {
    const QString name = command.name;
    if (!command.rule.visible || !command.rule.enabled) throw Failure("The command " + name + " has no rule");
    if (!command.run) throw Failure("The command " + name + " does nothing");
    if (has(name)) throw Failure("The command " + name + " is added twice");
    m_commands.insert(name, std::move(command));
    m_order.append(name);
}

QList<Command> Commands::all() const {
    QList<Command> commands;
    for (const QString& name : m_order) commands.append(m_commands[name]);
    return commands;
}

State Commands::state(const QString& name, const Situation& now) const {
    const auto found = m_commands.constFind(name);
    return found == m_commands.cend() ? State{false, false} : found->rule(now);
}

bool Commands::run(const QString& name, const std::function<Situation()>& situation) {
    const auto found = m_commands.constFind(name);
    const auto isOffered = [&] {
        const State now = state(name, situation());
        return now.visible && now.enabled;
    };
    if (found == m_commands.cend() || !isOffered()) return false;
    const waits::Command command(name);
    if (!command && !found->reentrant) return false;
    const waits::Busy pointer;
    const Command chosen = *found;
    // Somebody else may have issued the document since it was selected.
    if (!hasWhatItNeeds(chosen) || !isOffered()) return false;
    chosen.run(glb_CurrentDoc);
    return true;
}

bool Commands::hasWhatItNeeds(const Command& command) {
    if (command.needs == Command::Needs::Nothing) return true;
    if (!CurrentDocument::isSelected()) return command.needs == Command::Needs::DocumentIfAny;
    using File = CurrentDocument::File;
    return m_document.readAgain(command.needs == Command::Needs::DocumentAsShown ? File::AsShown : File::Any);
}

static const QHash<QString, QString>& commandsOfKeys() {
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
        {"WORKFLOW", "WORKFLOW"},
        {"WORKFLOWDOCS", "mnuViewAllNotes"},
        {"TRANSMIT", "mnucreatetrans"},
    };
    return names;
}

QString commandOfKey(const QString& key) {
    return commandsOfKeys().value(key);
}

bool hasButton(const QString& command) {
    return !commandsOfKeys().key(command).isEmpty();
}

}  // namespace desk
