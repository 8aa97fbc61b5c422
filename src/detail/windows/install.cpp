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
void whereUsedReport(QWidget* owner) {
    const bool ofPart = glb_IntCurrentDesktop == partsDesk;
    if (const QString partNo = fnSafeTrim(ofPart ? glb_CurrentPart.PartNo : glb_CurrentDoc.PARTNO);
        !partNo.isEmpty())
        FindWhereused(owner, partNo);
}

void whereReferencedReport(QWidget* owner) {
    const DocKey document = CurrentDocument::key();
    FindWhereRefUsed(owner, document.DWGNO, document.SHEETNO);
}

void FileCheckReport(QWidget* owner) {
    const DocRecord document = glb_CurrentDoc;
    const FileCheck check = checkFiles(document);
    showFileCheck(owner, document, check.rows, check.path);
}

void addCommands(Folfound& desktop) {
    const auto add = [&desktop](const QString& name, const desk::Rule& rule, void (*show)(QWidget*)) {
        desktop.context().commands.add(
            {name, rule, [&desktop, show] { show(&desktop); }, desk::Command::Needs::Document});
    };
    add("addfold", desk::rules::withDocument, ShowFolders);
    const desk::Rule whereUsed{desk::seesParts,
                               [](desk::Facts now) { return now.selected || now.desk == partsDesk; }};
    desktop.context().commands.add({"mnuDocWhereUsed0", whereUsed, [&desktop] { whereUsedReport(&desktop); },
                                    desk::Command::Needs::DocumentIfAny});
    add("mnuDocWhereUsed1", desk::rules::withDocument, whereReferencedReport);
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
