#include "lifecycle/windows/create/import_commands.h"

#include <QHash>
#include <QScopeGuard>

#include "config/doc_value.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbering.h"
#include "docfiles/outdated_files.h"
#include "docfiles/packages.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/namesakes.h"
#include "lifecycle/import/incoming_values.h"
#include "lifecycle/import/plans.h"
#include "lifecycle/windows/create/file_choice.h"
#include "lifecycle/windows/create/frm_import_problem.h"
#include "lifecycle/windows/create/new_document.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/values.h"
#include "platform/windows/form.h"
#include "register/read.h"

namespace {

using Next = ImportPlan::Next;

void warn(const QString& text) {
    ask::message(text, ask::Icon::Exclamation);
}

/// What has become of the dropped files, by their names without the type.
using Taken = QHash<QString, DocRecord>;

QString nameOf(const QString& path) {
    return baseOnArrival(path).toUpper();
}

/// Senders give a drawing as several files of one name, such as .DWG and .PDF: the others have come along
/// with the first.
bool hasComeAlong(const Taken& taken, const QString& path) {
    const auto first = taken.find(nameOf(path));
    return first != taken.end() && hasBeside(*first, path);
}

/// False when the import was cancelled, and the user wants none of the files that are left either. Gives the
/// document that the file has become, if any, and those that are to be opened.
bool carryOut(QWidget* desktop, ImportPlan plan, QList<DocRecord>& toOpen, qsizetype filesLeft = 0,
              std::optional<DocRecord>* made = nullptr) {
    if (plan.next == Next::Cancelled && filesLeft > 0)
        return ask::confirmed(
            QString("Import was Cancelled\r\n\r\nGo on with the remaining %1 file/s ?").arg(filesLeft));
    if (made && plan.next == Next::Finished) *made = plan.record;
    if (plan.next != Next::Register) {
        ask::message(plan.next == Next::Finished ? "Operation Complete" : "Import was Cancelled",
                     ask::Icon::Information);
        return true;
    }
    applyImportDefaults(plan.record);
    // Of what is imported only a further sheet is one that its maker joins.
    const auto registered =
        CreateNewDoc(plan.record, desktop,
                     {.predecessor = plan.predecessor,
                      .original = plan.original,
                      .numberFrom = plan.original.makerJoins ? NumberFrom::NextSheet : NumberFrom::Person,
                      .open = [&](const DocRecord& document) { toOpen.append(document); }});
    if (made) *made = registered;
    return true;
}

struct Described {
    DocRecord record;
    QStringList typed;  ///< what the user has said of it, and the file hasn't
};

/// The record of the file that the user settles on, with the details that were typed for it.
std::optional<Described> describe(QWidget* desktop, QString path) {
    for (;;) {
        DocRecord record = PrepareImportRec(path);
        const auto picked = PickImportFile(desktop, {record.SEEDFILE, record.DWGNO, record.SHEETNO,
                                                     record.REVDESCRIPTION, record.TITLE, record.ISSUE});
        if (!picked) return {};
        path = picked->file;
        // A package that is chosen here is unpacked, and then shown with what it says about itself. So is
        // another drawing: what still stands there is the number of the first.
        const bool isAnother = nameOf(path) != nameOf(record.SEEDFILE) && !record.DWGNO.isEmpty() &&
                               picked->DWGNO == fnSafeTrim(record.DWGNO) &&
                               picked->SHEETNO == fnSafeTrim(record.SHEETNO);
        if (picked->invalid || isPackage(path) || isAnother) continue;
        const bool isTitled = picked->TITLE != inOneLine(record.TITLE).simplified();
        // The file's name may tell one that no document can have. Later it can't be changed any more.
        if (const QString unfit = objectionToKey(picked->DWGNO, picked->SHEETNO); !unfit.isEmpty()) {
            warn(unfit);
            continue;
        }
        if (!endsInRevision(picked->DWGNO, picked->SHEETNO, picked->REVDESCRIPTION)) continue;
        if (path != record.SEEDFILE) record = PrepareImportRec(path);
        QStringList typed;
        if (isTitled) typed += "TITLE";
        if (picked->DWGNO != fnSafeTrim(record.DWGNO)) typed += "DWGNO";
        record.DWGNO = picked->DWGNO;
        record.SHEETNO = picked->SHEETNO.isEmpty() ? "01" : picked->SHEETNO;
        record.REVDESCRIPTION = picked->REVDESCRIPTION;
        record.TITLE = picked->TITLE;
        record.ISSUE = picked->ISSUE;
        if (typed.contains("DWGNO")) leaveOthersPart(record);
        leaveTypeToBeChosen(record);
        return Described{record, typed};
    }
}

/// Empty when there is none, and the user has been told unless he declined.
QString CollectRevisionFile(QWidget* desktop, const DocRecord& selected) {
    if (registerKey(selected.DBSOURCE) != u"MAIN" || !values::same(fnSafeTrim(selected.ONLINE), u"ONLINE")) {
        warn("The document must be in the main database and online\r\nto perform this task");
        return {};
    }
    if (!ask::confirmed(
            "Warning !!!!!!\r\nThis function will archive the old version and import a new one as the "
            "latest version\r\nAre you sure you wish to do this ?\r\n"))
        return {};
    const QString filter = "All File|*.*|" + fnSafeTrim(selected.APP) + " Files|*" + fnSafeTrim(selected.EXT);
    const QString file =
        ChooseDocumentFiles(desktop, {.title = "Collect New Revision", .filter = filter}).value(0);
    if (file.isEmpty())
        warn("Operation Cancelled \r\n\r\n");
    else if (!files::exists(file))
        warn(
            "The file you attempted to collect is not handled by Vellumark\r\n"
            "To collect this file first define an application that edits its file type");
    else if (isPackage(file))
        warn(packageHoldsSeveral);
    else
        return unpackedIfSentAsZip(file);
    return {};
}

/// What runs alone is over by then: people import others while they work on one for hours.
void open(const QList<DocRecord>& documents, QWidget* desktop) {
    for (const DocRecord& document : documents) {
        auto* const window = Form::loaded<Folfound>();
        if (!window) return;
        window->desk().selectRowOf(GetDocKey(document));  // it may be the turn of one that was made long ago
        startWork(document, desktop);
    }
}

void importFiles(QWidget* desktop, QStringList paths, QList<DocRecord>& toOpen) {
    const waits::Command drop("Titlegrid_FileDrop");
    if (!drop) return;
    if (!glb_blnSecCreateDoc) return warn("Sorry you do not have the rights to add Documents to the system");
    if (!ask::confirmed(paths.size() == 1 ? "Are you sure you wish to import this file "
                                          : "Are you sure you wish to import these files "))
        return;
    const auto isLink = [](const QString& path) { return !files::leadsInto(SplitPath(path).folder, path); };
    QStringList links;
    std::ranges::copy_if(paths, std::back_inserter(links), isLink);
    if (!links.isEmpty() && !mayTakeLinks(links)) paths.removeIf(isLink);
    putDocumentsFirst(paths);
    const ChosenFiles chosen(paths);
    const Form::Blocked blocked(desktop);
    const auto over = qScopeGuard([] { showStatus({}); });
    const auto choose = [&](const ImportStatus& status) { return ChooseImportSolution(desktop, status); };
    bool goesOn = true;
    Taken taken;
    for (qsizetype number = 1; goesOn && number <= paths.size(); ++number) {
        const QString& path = paths[number - 1];
        if (hasComeAlong(taken, path)) continue;
        showStatus(QString("Importing file %1 of %2").arg(number).arg(paths.size()));
        if (files::folderExists(path)) {
            warn(path + " is a folder.\r\nOpen it, and drop the files that it holds.");
            continue;
        }
        if (isPackage(path))
            return warn(
                "VZP Not supported in this version\r\nPlease use the VZP Utility to unpack the files first");
        attempt(
            "Import:",
            [&] {
                const auto file = describe(desktop, path);
                const ImportPlan plan =
                    file ? planImport(file->record, choose, file->typed) : ImportPlan{Next::Cancelled};
                std::optional<DocRecord> made;
                goesOn = carryOut(desktop, plan, toOpen, paths.size() - number, &made);
                if (made) taken[nameOf(made->SEEDFILE)] = *made;
            },
            ask::Icon::Exclamation);
    }
}

void collect(QWidget* desktop, const DocRecord& selected, QList<DocRecord>& toOpen) {
    const waits::Command alone("DocumentCollectRev");
    if (!alone) return;
    if (!glb_blnSecRelease) return warn("You do not have the security rights to up-level this document");
    if (GetDocKey(selected).DWGNO.isEmpty()) return warn("Select a document first");
    attempt(
        "DocumentCollectRev:",
        [&] {
            const QString file = CollectRevisionFile(desktop, selected);
            const ImportPlan plan = file.isEmpty()
                                        ? ImportPlan{Next::Cancelled}
                                        : planNextRevision(selected, file, [&](const ImportStatus& status) {
                                              return ChooseImportSolution(desktop, status);
                                          });
            carryOut(desktop, plan, toOpen);
        },
        ask::Icon::Exclamation);
}

}  // namespace

void importDroppedFiles(QWidget* desktop, const QStringList& paths) {
    QList<DocRecord> toOpen;
    const NamesakesOfAll namesakes;
    importFiles(desktop, paths, toOpen);
    namesakes.tell();
    open(toOpen, desktop);
}

void collectNewRevision(QWidget* desktop, const DocRecord& selected) {
    QList<DocRecord> toOpen;
    collect(desktop, selected, toOpen);
    open(toOpen, desktop);
}
