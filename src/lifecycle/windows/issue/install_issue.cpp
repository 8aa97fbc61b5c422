#include "lifecycle/windows/issue/install_issue.h"

#include <QApplication>

#include "desktop/command_rules.h"
#include "desktop/desk_documents.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "foundation/status_line.h"
#include "lifecycle/access/administration.h"
#include "lifecycle/access/locks.h"
#include "lifecycle/issue/approval.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/windows/batch/frm_batch.h"
#include "lifecycle/windows/issue/folrevnt.h"
#include "lifecycle/windows/properties/frm_properties.h"
#include "parts/part.h"
#include "parts/part_properties.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/operations.h"
#include "viewer/windows/full_view.h"

namespace {

namespace rules = desk::rules;

/// Adds commands during which the desktop takes no input.
class BlockingCommands {
public:
    explicit BlockingCommands(Folfound& desktop) : m_desktop(desktop) {}

    void add(const QString& name, const desk::Rule& rule, const desk::Work& work,
             desk::Command::Needs needs = desk::Command::Needs::Nothing) const {
        const auto run = [window = &m_desktop, work](const DocRecord& document) {
            const Form::Blocked blocked(window);
            work(document);
        };
        m_desktop.context().commands.add({name, rule, run, needs});
    }
    void addForDocument(const QString& name, const desk::Rule& rule, const desk::Work& work) const {
        add(name, rule, work, desk::Command::Needs::Document);
    }
    void addForShown(const QString& name, const desk::Rule& rule, const desk::Work& work) const {
        add(name, rule, work, desk::Command::Needs::DocumentAsShown);
    }

private:
    Folfound& m_desktop;
};

void reloadDesk(Folfound& desktop) {
    desktop.context().search([] { return true; });
}

void addIssueControl(Folfound& desktop, const BlockingCommands& commands) {
    commands.addForShown("issuepull", rules::issue, [](DocRecord document) {
        IssueDoc(document, IssuedFrom::Desktop) ? QApplication::beep() : showStatus({});
    });
    commands.addForDocument("Releasepull", rules::release, [&desktop](const DocRecord& document) {
        const auto made = ShowNewRevision(&desktop, document);
        if (!made) return;
        desktop.context().document.clear();
        reloadDesk(desktop);
        desktop.desk().selectRowOf(*made);  // the one to be worked on
    });
    commands.addForShown("mnuissapprove", rules::approve, [&desktop](DocRecord document) {
        // It may have another number now.
        if (approveDocument(document)) desktop.desk().selectRowOf(GetDocKey(document));
    });
    commands.addForShown("Delchangepull", rules::deleteChange, [&desktop](const DocRecord& document) {
        if (subDeleteChangeDoc(document.DWGNO, document.SHEETNO)) reloadDesk(desktop);
    });
}

void showProperties(Folfound& desktop) {
    if (glb_IntCurrentDesktop == partsDesk) {
        if (const QString part = fnSafeTrim(glb_CurrentPart.PartNo); !part.isEmpty())
            ShowPartProperties(part);
    } else if (glb_IntCurrentDesktop < partsDesk && isShown(Operation::Change, Rights::ofUser()) &&
               desktop.context().document.readAgain()) {
        ShowDocProperties(&desktop, glb_CurrentDoc);
    }
}

void addAccess(Folfound& desktop, const BlockingCommands& commands) {
    const auto relocateBy = [&desktop](Relocation operation) {
        return [&desktop, operation](const DocRecord&) {
            const DocKey key = CurrentDocument::key();
            const bool wasTicked = fnIsDeskDocSelected(key);
            SaveDeskDocMark(key, true);
            ShowBatch(&desktop, operation);
            // Left ticked after a change of mind, it would be printed or sent with what people tick later.
            if (!wasTicked) SaveDeskDocMark(key, false);
            reloadDesk(desktop);
        };
    };
    commands.addForDocument("offline", rules::takeOffline, relocateBy(Relocation::TakeOffline));
    commands.addForDocument("online", rules::bringOnline, relocateBy(Relocation::BringOnline));
    commands.addForDocument("mnudocmakepub", rules::withDocument, makePublic);
    commands.addForDocument("mnudocsetowner", rules::withDocument, setOwner);
    commands.addForDocument("mnuAccessClearLock", rules::withDocument, clearLock);
    commands.add("clearlock", rules::always, clearFileLocks);
    commands.add("mnusystemclearregloc", rules::always, clearRegisterLocks);
}

void addUtilities(const BlockingCommands& commands) {
    commands.add("configgen", rules::always, runGeneralSetup);
    commands.add("mnusuperdata", rules::always, runDatabaseUtilities);
    commands.add("mnuSystemPartsMain", rules::parts, runPartsMaintenance);
    commands.add("Reportpull", rules::reports, runReports);
    commands.add("mnuUtilityParley", rules::always, openConsultationService);
    commands.add("mnuhelpcontents", rules::always, [] { openUserGuide(readFileLarge); });
    commands.add("mnuHelpForum", rules::always, openSupportForum);
}

}  // namespace

void installIssueControl(Installer& installer) {
    installer.provide<PartPropertiesWindow, PartProperties>();
    installer.onDesktop([](Folfound& desktop) {
        const BlockingCommands commands(desktop);
        addIssueControl(desktop, commands);
        addAccess(desktop, commands);
        addUtilities(commands);
        commands.add("Updatepull", rules::properties, [&desktop] { showProperties(desktop); });
        commands.add("mnuhdrBatch", rules::onDocumentDesk, [&desktop] {
            if (ShowBatch(&desktop)) reloadDesk(desktop);
        });
    });
}
