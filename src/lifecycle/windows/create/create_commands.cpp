#include "lifecycle/windows/create/create_commands.h"

#include <QTimer>

#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "docfiles/application_papers.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/status_line.h"
#include "lifecycle/create/prepared_records.h"
#include "lifecycle/windows/create/import_commands.h"
#include "lifecycle/windows/create/new_document.h"
#include "parts/services.h"
#include "platform/files/files.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/operations.h"

namespace {

class DetailRegistration : public PartDetailRegistration {
public:
    void registerDetail(const DocRecord& document) override {
        CreateNewDoc(document, Form::front(), {.numberingRule = NumberFor::Detail});
    }
};

void createFolder(const DocRecord& selected) {
    const DocKey key = GetDocKey(selected);
    const auto confirmed = [&] {
        return ask::confirmed("Are you sure you would like to make\n" + key.DWGNO + "\nA new group folder",
                              ask::Icon::Question, "About to create new group folder", 2);
    };
    if (!permitted(Operation::Change, selected, confirmed)) return;
    if (!Createfold(key.DWGNO, key.SHEETNO, fnSafeTrim(selected.PROJECT), key.DBSOURCE)) return;
    RefreshDesktopRow(selected);
    showStatus(sheetName(selected) + " is a folder now");
}

void dropIntoFolder(const DocKey& dragged, const DocKey& target) {
    const auto folder = ReadRdb(target.DWGNO, target.SHEETNO, target.DBSOURCE);
    const auto confirmed = [&] {
        return ask::confirmed("Would you like to put \r\n" + dragged.DWGNO + " sht. " + dragged.SHEETNO +
                              "\r\n\r\nInto a folder " + target.DWGNO + " sht " + target.SHEETNO);
    };
    if (refused(folder ? "" : "Folder action failed") || !permitted(Operation::Change, *folder, confirmed))
        return;
    const DocKey key = GetDocKey(*folder);
    (void)Createfold(key.DWGNO, key.SHEETNO, fnSafeTrim(folder->PROJECT), key.DBSOURCE);
    if (!Addtofold(key, dragged)) return;
    RefreshDesktopRow(*folder);
    showStatus("Item added to folder");
    tellOfOtherApplication(key, {dragged});
}

/// Runs once the drag is over: the program that it came from would wait for every question otherwise.
void afterDrop(Folfound& desktop, std::function<void()> work) {
    QTimer::singleShot(0, &desktop, [&desktop, work = std::move(work)] {
        if (desktop.isBlocked()) return;
        desktop.bringToFront();
        attempt("Titlegrid_FileDrop:", work);
    });
}

void takeDrops(Folfound& desktop) {
    DeskGrid* grid = &desktop.desk().grid();
    QObject::connect(grid, &Grid::filesDropped, &desktop, [&desktop](const QStringList& paths) {
        afterDrop(desktop, [&desktop, paths] { importDroppedFiles(&desktop, paths); });
    });
    QObject::connect(grid, &Grid::rowDropped, &desktop, [&desktop, grid](Grid* from, int row) {
        if (from != grid || row == Grid::noRow || glb_IntCurrentDesktop > recentTray) return;
        const DocKey dragged = grid->documentAt(grid->currentRow()), target = grid->documentAt(row);
        if (!dragged.DWGNO.isEmpty() && dragged != target)
            afterDrop(desktop, [dragged, target] { dropIntoFolder(dragged, target); });
    });
}

void addCommands(Folfound& desktop) {
    using Needs = desk::Command::Needs;
    namespace rules = desk::rules;
    desk::Commands& commands = desktop.context().commands;
    const auto create = [&desktop](const std::optional<DocRecord>& prepared, const Original& original = {},
                                   NumberFrom numberFrom = NumberFrom::Person) {
        if (prepared) CreateNewDoc(*prepared, &desktop, {.original = original, .numberFrom = numberFrom});
    };
    const auto selected = [](const DocRecord& document) { return Original{GetDocKey(document), true}; };
    const bool configurations = files::exists(glb_strCentralPath.trimmed() + "\\EDITDWG.CFG");
    const desk::Rule configuration{.visible = desk::always,
                                   .enabled = [configurations](desk::Facts) { return configurations; }};

    // CreateNewDoc() lets nobody register two at a time, but others while one that is made is worked on.
    constexpr bool reentrant = true;
    commands.add({"createdoc", rules::always, [create] { create(DocRecord()); }, Needs::Nothing, reentrant});
    commands.add({"Createsheet", rules::basedOnSelected,
                  [=](const DocRecord& document) {
                      create(nextSheetOf(document), selected(document), NumberFrom::NextSheet);
                  },
                  Needs::Document, reentrant});
    commands.add({"mnuNewDocBasedOn", rules::basedOnSelected,
                  [=](const DocRecord& document) { create(basedOn(document), selected(document)); },
                  Needs::Document, reentrant});
    commands.add({"mnunewconfig", configuration,
                  [=](const DocRecord& document) {
                      if (isOrAskSelected(document)) create(newConfigurationOf(document), selected(document));
                  },
                  Needs::DocumentIfAny, reentrant});
    commands.add({"mnucreatedraft", rules::editsSelected,
                  [=](const DocRecord& document) { create(draftOf(document), selected(document)); },
                  Needs::Document, reentrant});
    commands.add({"mnuCreateFolder", rules::editsSelected, createFolder, Needs::Document});
    commands.add({"mnuDocumentCollectRev", rules::always,
                  [&desktop](const DocRecord& document) { collectNewRevision(&desktop, document); },
                  Needs::DocumentIfAny, reentrant});
}

}  // namespace

void installCreating(Installer& installer) {
    installer.provide<PartDetailRegistration, DetailRegistration>();
    installer.onDesktop(addCommands);
    installer.onDesktop(takeDrops);
}
