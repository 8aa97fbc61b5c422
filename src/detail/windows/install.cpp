#include "detail/windows/install.h"

#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "detail/file_check.h"
#include "detail/part_outlines.h"
#include "detail/windows/detail_tabs.h"
#include "detail/windows/frm_folders.h"
#include "parts/part.h"
#include "parts/windows/folwused.h"
#include "register/state.h"
#include "register/trays.h"

namespace {

/// On the parts desk it is about the part itself, which may have no drawing.
void whereUsedReport(QWidget* owner, const DocRecord& document) {
    const bool ofPart = glb_IntCurrentDesktop == partsDesk;
    if (const QString partNo = fnSafeTrim(ofPart ? glb_CurrentPart.PartNo : document.PARTNO);
        !partNo.isEmpty())
        FindWhereused(owner, partNo);
}

void FileCheckReport(QWidget* owner, const DocRecord& document) {
    const FileCheck check = checkFiles(document);
    showFileCheck(owner, document, check.rows, check.path);
}

void addCommands(Folfound& desktop) {
    const auto add = [&desktop](const QString& name, const desk::Rule& rule,
                                void (*show)(QWidget*, const DocRecord&)) {
        desktop.context().commands.add(
            {name, rule, [&desktop, show](const DocRecord& document) { show(&desktop, document); },
             desk::Command::Needs::Document});
    };
    // Folders are listed by project, so nothing has to be selected.
    desktop.context().commands.add({"addfold", desk::rules::always,
                                    [&desktop](const DocRecord&) { ShowFolders(&desktop); },
                                    desk::Command::Needs::DocumentIfAny});
    const desk::Rule whereUsed{desk::seesParts,
                               [](desk::Facts now) { return now.selected || now.desk == partsDesk; }};
    desktop.context().commands.add(
        {"mnuDocWhereUsed0", whereUsed,
         [&desktop](const DocRecord& document) { whereUsedReport(&desktop, document); },
         desk::Command::Needs::DocumentIfAny});
    add("mnuDocWhereUsed1", desk::rules::withDocument, FindWhereRefUsed);
    add("fileCheckPull", desk::rules::withDocument, FileCheckReport);
}

}  // namespace

void installDetail(Installer& installer) {
    installer.onDesktop([](Folfound& desktop) {
        addDetailTabs(desktop);
        addPartOutlines(desktop.desk().outlines());
        addCommands(desktop);
    });
}
