#include "desktop/commands.h"

#include "desktop/current_document.h"
#include "platform/ask/ask.h"
#include "platform/wait/wait.h"
#include "register/read.h"
#include "register/state.h"

namespace desk {
namespace {

/// Whether the current document is still in its register. It is taken up as it is now.
bool documentIsThere() {
    if (!CurrentDocument::isSelected()) return false;
    const DocKey key = CurrentDocument::key();
    const auto document = ReadRdb(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    if (!document) {
        ask::message("Document " + key.DWGNO + " Sht " + key.SHEETNO + "\r\nCouldn't be located",
                     ask::Icon::Exclamation);
        return false;
    }
    // A file that was found on a removable medium stays found.
    const bool sameFile =
        document->FILEDESC == glb_CurrentDoc.FILEDESC && document->EXT == glb_CurrentDoc.EXT;
    const QString file = sameFile ? glb_CurrentDoc.DWGFILE : document->DWGFILE;
    glb_CurrentDoc = *document;
    glb_CurrentDoc.DWGFILE = file;
    return true;
}

}  // namespace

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
    if (chosen.onDocument && !documentIsThere()) return false;
    chosen.run();
    return true;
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
