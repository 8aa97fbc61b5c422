#include "lifecycle/properties/actions.h"

#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/applications.h"
#include "docfiles/arrival.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/outdated_files.h"
#include "docfiles/packages.h"
#include "foundation/attempt_rest.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/create/predecessor.h"
#include "lifecycle/gates.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "platform/files/files.h"
#include "register/activity.h"
#include "register/add_to_desk.h"
#include "register/desk_list.h"
#include "register/distribution.h"
#include "register/doc_fields.h"
#include "register/document_files.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/operations.h"

using ask::Icon;

namespace {

bool confirmedAgainstDefault(const QString& question) {
    return ask::confirmed(question, Icon::Question, ask::productName, 2);
}

/// The row is written only once the copy has been verified. What is told of the web site holds also if that
/// fails.
bool replaceFile(DocRecord& document, const QString& path, const QString& application, const QString& seen,
                 QString& unpublished) {
    const auto requireAsSeen = [&] {
        const QString later = objectionToStoredSince(document, seen);
        require(later.isEmpty(), later);
    };
    // Choosing may have taken minutes.
    InUseMark mark(document, {"ISSUE", "ONLINE", "EXT", "SEEDFILE", "CHECKED"});
    requireAsSeen();
    const QString base = fnSafeTrim(document.FILEDESC);
    require(!isNamedByAnother(document, base),
            sheetName(document) + " shares its file with another document");
    const QString target = base + GetExtension(path);
    const bool isSame = isCopyOf(path, fnSafeTrim(document.DWGFILE));
    if (!isSame) unpublished = preventPublishing(document);
    QString kept;
    const auto copy = [&] {
        requireAsSeen();  // who has to close a program first may do that tomorrow
        makeProjectFolder(SplitPath(target).folder);
        if (!isSame) outdatePlot(fnSafeTrim(document.DWGFILE), {target});
        if (values::same(path, target)) return;  // an application has saved it beside the document
        // Somebody may have chosen the wrong one.
        if (kept.isEmpty() && files::exists(target) && !isCopyOf(path, target))
            kept = keepInRecycle(target, document);
        transferOrThrow({.steps = {{path, target}}, .isFromOutside = true});
    };
    if (!attemptOnFiles({"Operation Cancelled \r\n\r\n", ask::productName,
                         "If you select Cancel the file is not collected"},
                        copy))
        return false;
    const DocRecord before = document;
    document = mark.store([&](DocRecord& record) {
        record.EXT = GetExtension(path);
        record.SEEDFILE = path;
        record.APP = application;
    });
    if (!kept.isEmpty()) kept = "The earlier " + GetFileNameOfPath(target) + " is at " + kept + "\r\n";
    if (!isSame) kept += recycleEarlierType(before, document, {target});
    if (!kept.isEmpty()) ask::message(kept.trimmed(), Icon::Information);
    return true;
}

/// Of a file that lies on a medium alone; else empty.
QString onMediumAlone(const DocRecord& document) {
    return isFileMissing(document) || fnFileExists(fnSafeTrim(document.DWGFILE)) ? QString()
                                                                                 : placeElsewhere(document);
}

QString nameInMainRegister(const DocRecord& document) {
    if (glb_ServerSettings.RealNames)
        return MakeRealFileName({}, fnSafeTrim(document.DWGNO), fnSafeTrim(document.SHEETNO),
                                fnSafeTrim(document.REVDESCRIPTION));
    const QString old = fnSafeTrim(document.DRGNO);
    return files::cleanName(GetNumber("DNO") + (old.size() > 2 ? old.right(2) : QString()));
}

/// What a colleague has typed while the question was open goes along. A Failure where both have changed a
/// field.
void takeOverOthersChanges(const DocRecord& read, const DocRecord& now, DocRecord& moved) {
    for (const DocField& field : docFields()) {
        const QVariant before = field.value(read), theirs = field.value(now), own = field.value(moved);
        if (theirs == before || theirs == own) continue;
        require(own == before, sheetName(read) + " has been changed by somebody else meanwhile");
        field.set(moved, theirs);
    }
}

bool moveToMain(const DocRecord& read, DocRecord& moved, const QString& folder) {
    moved.DBSOURCE = "MAIN";
    moved.ONLINE = "ONLINE";
    setFileBase(moved, unusedBase(moved, fnAddBackslash(folder) + nameInMainRegister(moved)));
    moved.DRGNO = GetFileNameOfPath(moved.FILEDESC);
    bool hasLeftScans = false;
    const auto moveRow = [&] {
        const auto number = lockRevisions(moved);
        // Somebody may have taken it while the question was open.
        const QString taken = objectionToNumber(fnSafeTrim(moved.DWGNO), fnSafeTrim(moved.SHEETNO));
        require(taken.isEmpty(), taken);
        const bool renumbered = !values::same(fnSafeTrim(read.DWGNO), fnSafeTrim(moved.DWGNO));
        JointTransaction whole(
            {.before = QStringList("ARCH") + (renumbered ? partsDatabase() : QStringList()),
             .after = {"SCAN"},
             .made = GetDocKey(moved)});
        const QStringList ofItsFiles = {"USE", "ONLINE", "FILEDESC", "EXT", "PROJECT", "REVDESCRIPTION"};
        DocRecord scanned = require(changeDocument(read, read, ofItsFiles));
        takeOverOthersChanges(read, scanned, moved);
        requirePlaceInForce(moved);
        require(fnSaveDoc(moved, SaveMode::New));
        relationsFollow(GetDocKey(read), GetDocKey(moved));
        transmittalsFollow(read, moved);
        require(fnSaveDoc(scanned, SaveMode::Delete));
        hasLeftScans = whole.commit();
    };
    if (!moveThenStore(read, moved.FILEDESC,
                       [&] { return attempt("The move failed\r\n", moveRow, Icon::Exclamation); }))
        return false;
    if (!hasLeftScans)
        attemptRest(
            sheetName(read) + " is still listed among the scans, without its file. Recycle it there\r\n",
            [&] { deleteFromRegister(read); });
    itemsFollow(GetDocKey(read), GetDocKey(moved));
    if (!values::same(fnSafeTrim(read.DWGNO), fnSafeTrim(moved.DWGNO)))
        leaveOldNumber(GetDocKey(read), GetDocKey(moved));
    return true;
}

/// The main register takes KH-101 at revision 1 for one of KH-10, and KH-102 at revision 2 for the next one.
/// Nobody can correct a scan's number beforehand.
void tellRevisionInNumber(DocRecord& scan) {
    const QString number = fnSafeTrim(scan.DWGNO), legend = fnSafeTrim(scan.REVDESCRIPTION),
                  whole = number + '/' + legend;
    if (objectionToKey(whole, scan.SHEETNO).isEmpty() &&
        !endsInRevision(number, scan.SHEETNO, legend, "it becomes " + whole))
        scan.DWGNO = whole;
}

/// Another revision goes on with the folder of one that is deleted.
QString noteOnPapersLeft(const DocRecord& deleted) {
    const QString note = noteOnPapersLeftPublic(deleted);
    const bool goesOn = !note.isEmpty() && (lastInForce(deleted) || !othersEverInForce(deleted).isEmpty());
    return goesOn ? QString() : note;
}

/// The document's distribution goes with it, and nobody would tell them that their copy doesn't count.
QString noteOnCopies(const DocRecord& deleted) {
    QStringList names;
    for (const DistributionItem& one : LoadDistributionList(GetDocKey(deleted)))
        if (one.Actioned) names += inOneLine(one.Name);
    names.removeDuplicates();
    return names.isEmpty() ? QString() : "It has gone to " + firstOf(names).join(", ") + "\r\n";
}

}  // namespace

OfferedActions actionsOn(const DocRecord& document) {
    const auto offered = [&, rights = Rights::ofUser()](Operation operation) {
        return isOffered(operation, rights, document);
    };
    return {.archive = offered(Operation::Archive),
            .collect = offered(Operation::CollectFile),
            .bringToMain = offered(Operation::BringToMain),
            .recycle = offered(Operation::Recycle)};
}

bool archiveOnRequest(DocRecord& document) {
    const auto confirmed = [] {
        return confirmedAgainstDefault(
            "You have selected to archive this document.\r\nThe process is not "
            "reversible.\r\nAre you sure you wish to do this ?");
    };
    if (!permitted(Operation::Archive, document, confirmed)) return false;
    DropView(document.FILEDESC);
    const bool done = ArchiveDocumentFull(document);
    // Its row stays, and is no longer of the main register: ticked there, it is found.
    if (done && glb_IntCurrentDesktop < recentTray) {
        (void)RemoveFromDeskTray(fnSafeTrim(document.DWGNO), fnSafeTrim(document.SHEETNO), {});
        (void)AddRecToDesktop(document);
    } else if (done) {
        RefreshDesktopRow(document);
    }
    ask::message(
        done ? ("Document has been moved to the archive data set\r\n" + noteOnMissingFile(document)).trimmed()
             : "Vellumark failed to move the document to the archive",
        Icon::Information);
    return done;
}

bool subRecycleDoc(const DocRecord& document) {
    const QString place = onMediumAlone(document);
    const QString missing = isFileMissing(document) ? "Its file can't be found, and stays wherever it is: " +
                                                          fnSafeTrim(document.DWGFILE)
                            : place.isEmpty() ? QString()
                                              : "Its file stays at " + place;
    const QString note = noteOnCopies(document) + noteOnPapersLeft(document);
    const auto confirmed = [&] {
        return confirmedAgainstDefault(("Are you sure you wish to move this document to the Recycle Bin\r\n"
                                        "It can't be undone !!.\r\n" +
                                        missing + "\r\n" + note)
                                           .trimmed()) &&
               confirmedAgainstDefault(
                   "Are you absolutely sure you wish to recycle this document\r\n"
                   "There is no undo from this function");
    };
    if (!permitted(Operation::Recycle, document, confirmed)) return false;
    DropView(document.FILEDESC);
    const QString target =
        freeBase(glb_strCentralPath.trimmed() + "\\Recycle\\" + files::cleanName(fnSafeTrim(document.DRGNO)));
    if (!SendToRecycle(document, rightKept(Operation::Recycle, document))) return false;
    itemsLeave(document);
    (void)AddLogEntry(fnSafeTrim(document.DWGNO), fnSafeTrim(document.SHEETNO), fnSafeTrim(document.PARTNO),
                      "User deleted a file", "File was deleted from the Properties Dialogue");
    const QString moved =
        "Vellumark has moved the file to the recycle area\r\n" + target + fnSafeTrim(document.EXT);
    ask::message(fnSafeTrim(document.DWGNO) + " sht " + fnSafeTrim(document.SHEETNO) + " recycled\r\n" +
                     (missing.isEmpty() ? moved : missing),
                 Icon::Information);
    return true;
}

bool CollectFile(DocRecord& document, const std::function<QString()>& choose) {
    const QString seen = markOfFile(document);
    const auto confirmed = [] {
        return ask::confirmed(
            "Warning !!!!!!\r\nThis function overwrites the current file with one of your "
            "choice \r\nAre you sure you wish to do this ?\r\n");
    };
    if (!permitted(Operation::CollectFile, document, confirmed)) return false;
    bool done = false;
    QString unpublished;
    const auto collect = [&] {
        const QString path = unpackedIfSentAsZip(choose());  // a blank at its end belongs to it
        require(!path.isEmpty(), {});
        const QString notArrived = whyNotArrived(path);
        require(notArrived.isEmpty(), notArrived);
        const QString application = GetAppNameForExt(GetExtension(path));
        if (application.isEmpty() || !fnFileExists(path))
            ask::message(
                "The file you attempted to collect is not handled by Vellumark\r\n"
                "To collect this file first define an application that edits its file type",
                Icon::Exclamation);
        else
            done = replaceFile(document, path, application, seen, unpublished);
    };
    attempt("Operation Cancelled \r\n\r\n", collect, Icon::Exclamation);
    if (!unpublished.isEmpty()) ask::message(unpublished, Icon::Information);
    return done;
}

bool subMoveScanToMain(const DocRecord& read, DocRecord& edited) {
    DocRecord moved = edited;
    const auto confirmed = [&] {
        tellRevisionInNumber(moved);
        return !refused(objectionToNumber(fnSafeTrim(moved.DWGNO), fnSafeTrim(moved.SHEETNO))) &&
               ask::confirmed(
                   "This will move the selected document into the main database\r\nthis can't be "
                   "reversed. Continue ?");
    };
    if (!permitted(Operation::BringToMain, read, confirmed)) return false;
    if (isFileMissing(read))
        return !refused("The document stays where it is: its file can't be found\r\n" +
                        fnSafeTrim(read.DWGFILE));
    if (const QString place = onMediumAlone(read); !place.isEmpty())
        return !refused("The document stays where it is: its file lies at " + place +
                        "\r\nBring it online first");
    const QString project = fnSafeTrim(edited.PROJECT),
                  folder = fnSafeTrim(fnGetProjectPath(project).value_or(QString()));
    if (folder.isEmpty())
        return !refused("The document can't be brought into the main database because the project " +
                        project + " has no path\r\nPlease correct this problem and retry");
    if (!attempt(
            {}, [&] { makeProjectFolder(folder); }, Icon::Exclamation))
        return false;
    DropView(read.FILEDESC);
    // The sheet may have been drawn anew since it was scanned.
    if (isIssued(moved) && waitsForItsIssue(moved, {})) {
        moved.ISSUE = "REGISTERED";
        moved.ISSDATE = values::unsetDate();
    }
    if (!moveToMain(read, moved, folder)) return false;
    edited = moved;
    attempt("AddFileDescAlias:", [&] { AddFileDescAlias(fnSafeTrim(read.FILEDESC), moved.FILEDESC); });
    if (glb_IntCurrentDesktop < partsDesk) {
        (void)RemoveFromDeskTray(read.DWGNO, read.SHEETNO, {});
        RefreshDesktopRow(moved, GetDocKey(read));
        (void)AddRecToDesktop(moved);
    }
    ask::message("Finished moving document to main Database", Icon::Information);
    return true;
}
