// Where documents and their files lie.

#include "docfiles/numbering.h"
#include "docfiles/outdated_files.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/properties/actions.h"
#include "newdataset/documents.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "program/life/deeds.h"
#include "program/life/trouble.h"
#include "register/distribution.h"
#include "register/document_state.h"
#include "register/history.h"
#include "register/read.h"
#include "register/save.h"

namespace life {

namespace {

Outcome archive(Step& step) {
    auto document = step.pick(Operation::Archive);
    if (!document) return Outcome::NotOffered;
    step.endsForce = isInForce(*document);
    step.say("archives " + named(*document));
    return outcomeOf(archiveOnRequest(*document));
}

Outcome archiveWithOthers(Step& step) {
    const auto document = step.pick(Operation::ArchiveInBatch);
    if (!document) return Outcome::NotOffered;
    step.endsForce = isInForce(*document);
    step.say("archives " + named(*document) + " from the batch window");
    return outcomeOf(archiveInBatch(*document).done);
}

/// Its history, its lists and its folder stay behind.
Outcome moveToArchive(Step& step) {
    const auto document = step.pick(Operation::ArchiveInBatch);
    if (!document) return Outcome::NotOffered;
    step.endsForce = isInForce(*document);
    step.changesLinks = true;
    step.types(*document);  // the notes say so
    step.say("moves " + named(*document) + " alone to the archive");
    return outcomeOf(
        relocate(*document, {.operation = Relocation::MoveToArchive, .nameByNumber = step.chance.oneIn(2)})
            .done);
}

Outcome takeOffline(Step& step) {
    const auto document = step.pick(Operation::TakeOffline,
                                    [](const DocRecord& one) { return fits(Relocation::TakeOffline, one); });
    if (!document) return Outcome::NotOffered;
    const bool isRemovable = step.chance.oneIn(3);
    step.say("takes " + named(*document) + " off line" + (isRemovable ? " on a removable disc" : ""));
    const bool done = relocate(*document, {.folder = medium,
                                           .note = step.words("Disc 7"),
                                           .removable = isRemovable,
                                           .nameByNumber = step.chance.oneIn(2)})
                          .done;
    if (done && !isRemovable && !step.before.sharesFile(*document) && step.chance.oneIn(2)) {
        step.say("and makes room on the share");
        // Where the disk refuses that, they stay.
        for (const QString& file : files::set(document->FILEDESC)) quietly([&] { files::remove(file); });
    }
    return outcomeOf(done);
}

Outcome bringOnline(Step& step) {
    const auto document = step.pick(Operation::MoveFiles, isAway);
    if (!document) return Outcome::NotOffered;
    if (!hasFixedStatus(*document) && step.chance.oneIn(3)) {
        step.say("works on " + named(*document) + " off line");
        step.office.letTimePass(5);
        step.office.write(document->LOCATION + document->EXT);
        // Once the plot here has gone, only he can tell that the one there is of before.
        if (plotOf(document->DWGFILE).path.isEmpty()) {
            step.givesUp(document->LOCATION + ".PDF");  // perhaps a sender's own file
            step.office.plot(document->LOCATION + document->EXT);
        }
        step.stored += sheetOf(*document);  // a colleague may have taken it off line a moment ago
    }
    step.say("brings " + named(*document) + " back on line");
    return outcomeOf(relocate(*document, {.operation = Relocation::BringOnline, .folder = medium}).done);
}

/// The files lie at their old place again, or never left it.
Outcome recommission(Step& step) {
    const auto document = step.pick(Operation::MoveFiles, isAway);
    if (!document) return Outcome::NotOffered;
    step.say("re-commissions " + named(*document));
    return outcomeOf(relocate(*document, {.operation = Relocation::Recommission}).done);
}

Outcome changeProject(Step& step) {
    const auto document = step.pick(Operation::MoveFiles);
    if (!document) return Outcome::NotOffered;
    const QString project = document->PROJECT == u"BRIDGE" ? "SCHOOL" : "BRIDGE";
    step.types(*document);
    step.say("moves " + named(*document) + " to the project " + project);
    return outcomeOf(moveToProject(*document, project).done);
}

/// Scanned drawings are indexed by a program of their own.
Outcome scan(Step& step) {
    if (!glb_blnSecCreateDoc) return Outcome::NotOffered;
    DocRecord scanned{.DWGNO = QString("OLD-%1-1").arg(step.chance.below(3)),
                      .TITLE = "Scanned",
                      .EXT = ".TXT",
                      .ISSUE = "SCANNED",
                      .APP = "NOTE",
                      .REV = 1,
                      .REVDESCRIPTION = "1",
                      .SHEETNO = "01",
                      .PROJECT = "BRIDGE",
                      .DRAWNBY = glb_strUserName,
                      .DBSOURCE = "SCAN"};
    const auto number = lockRevisions(scanned);
    if (findDocument(scanned.DWGNO, "01", "SCAN")) return Outcome::NotOffered;
    const trouble::Calm calm;
    documents::complete(scanned, DataSet::in("C:\\Vellumark", "Test"), {});
    if (files::exists(scanned.DWGFILE)) return Outcome::NotOffered;
    files::createFolder(SplitPath(scanned.DWGFILE).folder);
    step.office.write(scanned.DWGFILE);
    step.isAbout(scanned);
    step.changesLinks = true;
    step.say("scans " + scanned.DWGNO);
    const DocKey key = GetDocKey(scanned);
    return outcomeOf(fnSaveDoc(scanned, SaveMode::New) &&
                     AddHistoryItem(key, {.Revto = "1", .revDate = "01-02-2020", .reason = "Scanned"}) &&
                     AddDistributionItem(key, {"CLIENT", "01/02/2020"}));
}

Outcome bringToMain(Step& step) {
    const auto scanned = step.pick(Operation::BringToMain);
    if (!scanned) return Outcome::NotOffered;
    step.say("brings the scanned " + named(*scanned) + " to the main register");
    DocRecord edited = *scanned;
    return outcomeOf(subMoveScanToMain(*scanned, edited));
}

}  // namespace

QList<Deed> deedsOnPlaces() {
    return {{"archive", 3, archive},
            {"archive in a batch", 2, archiveWithOthers},
            {"move to the archive", 1, moveToArchive},
            {"take off line", 2, takeOffline},
            {"bring on line", 4, bringOnline},
            {"re-commission", 1, recommission},
            {"change the project", 3, changeProject},
            {"scan", 2, scan},
            {"bring to main", 3, bringToMain}};
}

}  // namespace life
