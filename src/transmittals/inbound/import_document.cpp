#include "transmittals/inbound/import_document.h"

#include <QScopeGuard>

#include "config/state.h"
#include "docfiles/application_papers.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/orphans.h"
#include "docfiles/outdated_files.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/predecessor.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/solution.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "platform/ask/afterwards.h"
#include "platform/clock/clock.h"
#include "platform/database/reach.h"
#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "platform/values/values.h"
#include "register/add_to_desk.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/trustees.h"
#include "transmittals/inbound/records.h"
#include "transmittals/inbound/staging.h"
#include "viewer/file_settings.h"

namespace {

using Next = ImportPlan::Next;

ImportOutcome refuse(const QString& why) {
    ask::message(why, ask::Icon::Exclamation);
    return ImportOutcome::Failed;
}

void logReceipt(const ImportFileRecord& entry, const DocRecord& document) {
    errAddTransInEntry({.TransID = entry.TRANSID,
                        .Dwgno = fnSafeTrim(document.DWGNO),
                        .Sheetno = fnSafeTrim(document.SHEETNO),
                        .Revd = fnSafeTrim(document.REVDESCRIPTION),
                        .origfile = entry.SHORTFILE,
                        .Doctype = fnSafeTrim(document.EXT),
                        .Actioned = true,
                        .action = entry.ACTION});
}

/// A transmittal has one receipt for a document. That of a file that has become it stays when another one of
/// its number is cancelled.
void logCancelled(const ImportFileRecord& entry, const DocRecord& document) {
    const auto hasCome = [&](const InTransEntry& receipt) {
        return receipt.Actioned && receipt.action != solutions::cancel &&
               values::same(receipt.Dwgno, fnSafeTrim(document.DWGNO)) &&
               values::same(receipt.Sheetno, fnSafeTrim(document.SHEETNO));
    };
    if (std::ranges::none_of(LoadTransInEntries(entry.TRANSID), hasCome)) logReceipt(entry, document);
}

/// Empty when the name is refused, which has been reported.
QString newFileName(const DocRecord& record) {
    if (glb_ServerSettings.RealNames)
        return GetNewFileNo({}, record.DWGNO, record.SHEETNO, record.REVDESCRIPTION);
    return GetNumber("DNO") + QChar('A' + std::clamp<int>(record.REV, 0, 25)) + '1';
}

QString targetFolder(const DocRecord& record) {
    const QString project = fnSafeTrim(record.PROJECT);
    const QString folder = fnSafeTrim(fnGetProjectPath(project).value_or(QString()));
    if (folder.isEmpty()) throw Failure("The project " + project + " has no folder", failures::pathNotFound);
    return record.DBSOURCE == u"ARCH" ? glb_strCentralPath.trimmed() + "\\OLDIDG" : folder;
}

bool addHistory(const ImportPlan& plan, const ImportFileRecord& entry) {
    const DocKey key = GetDocKey(plan.record);
    const QString legend = fnSafeTrim(plan.record.REVDESCRIPTION);
    // Markups make no revision: who made this one, and why, stays on record.
    if (entry.ACTION == solutions::markUps &&
        std::ranges::any_of(historyOf(key), [&](const HistoryItem& step) { return step.Revto == legend; }))
        return true;
    return AddHistoryItem(key, {.Revfrom = plan.original.legend,
                                .Revto = legend,
                                .revDate = values::format(clocks::now(), u"dd-mm-yyyy"),
                                .Revby = glb_strUserName.trimmed(),
                                .reason = receivedWith + entry.TRANSID});
}

void insertRows(ImportPlan& plan, const ImportFileRecord& entry) {
    DocRecord& record = plan.record;
    const QString file = record.DWGFILE;
    const DocKey folder = folderNow(entry.folder);
    const BorrowedTable documents("NEWMAIN", record.DBSOURCE);
    database::Transaction whole(*documents);
    const bool isNew =
        !plan.predecessor && plan.original.document.DWGNO.isEmpty() && plan.original.legend.isEmpty();
    const DocKey application = folder.DWGNO.isEmpty() ? entry.folder : folder;
    // What is added to a private application is as private. So is what was made in its folder on a laptop,
    // where its trustees are unknown.
    if (isNew && entry.proposed)
        takeOverTrustees({application, true}, record);
    else if (isNew && !entry.restricted) {
        takeOverTrustees({protectedSheetOf(record), true}, record);
        takeOverFromApplication(application, record);
    } else
        takeOverTrustees(plan.original, record);
    require(fnSaveDoc(record, SaveMode::New));
    if (entry.restricted) restrictToUser(GetDocKey(record));
    awaitChange(record);
    const auto stored = findDocument(documents, record.DWGNO, record.SHEETNO, record.DBSOURCE);
    require(stored && stored->DWGFILE == file, "The register can't hold the file name " + file);
    if (folder.DWGNO.isEmpty())
        fileWithOtherSheet(plan.original.document, GetDocKey(record));
    else
        (void)Addtofold(folder, GetDocKey(record));
    if (!plan.predecessor) succeedArchived(plan.original, record);
    // That of a next revision goes on from its predecessor's.
    require(plan.predecessor || addHistory(plan, entry), "The history could not be written");
    logReceipt(entry, record);
    whole.commit();
}

/// Files first, then rows. When a step fails the copies go again; False when that has been reported.
bool placeAndInsert(ImportPlan& plan, const ImportFileRecord& entry) {
    DocRecord& record = plan.record;
    const QString base = record.FILEDESC;
    const files::Lock name(base);
    // Identical copies that no row names are what an interrupted import has left.
    if (isNamedByAnother({}, base) ||
        (!holdsOnlyCopies(base, RemoveExtension(entry.file())) && !mayTakeOverName(base)))
        throw Failure("There are other files of the name " + base);
    QList<ArrivingFile> arriving = filesToBeginWith(entry.file(), record.EXT);
    const auto before = revisionBefore(plan.predecessor, plan.original);
    if (before) markEarlierFiles(arriving, record.EXT, *before);
    arriving.removeIf([&](const ArrivingFile& one) { return files::exists(base + one.extension); });
    const database::Doubt doubt;
    auto undo = qScopeGuard([&] {
        if (doubt) return;
        for (const ArrivingFile& one : std::as_const(arriving))
            quietly([&] { files::remove(base + one.extension); });
    });
    copyArriving(arriving, base, before);
    require(files::exists(record.DWGFILE), "File did not copy: " + entry.file());
    const auto add = [&] { insertRows(plan, entry); };
    if (!plan.predecessor) {
        const auto number = lockRevisions(record);
        JointTransaction whole({.before = databasesToSucceed(plan.original),
                                .deciding = record.DBSOURCE,
                                .made = GetDocKey(record)});
        requirePlaceInForce(record);
        add();
        whole.commit();
    } else if (!handOver(*plan.predecessor, record, add)) {
        return false;
    }
    undo.dismiss();
    return true;
}

/// By its place the document is known again, should the import end before it has left the list.
void noteTarget(const QString& stagingKey, const QString& base) {
    auto staged = ReadImportRec(stagingKey);
    if (!staged) return;
    staged->FILEDESC = base;
    SaveImportRec(stagingKey, *staged);
}

/// False when it was refused, which has been reported.
bool registerPlanned(ImportPlan& plan, const ImportFileRecord& entry) {
    DocRecord& record = plan.record;
    record.DWGNO = fnSafeTrim(record.DWGNO);
    record.SHEETNO = fnSafeTrim(record.SHEETNO);
    record.DBSOURCE = registerKey(record.DBSOURCE);
    require(!record.DWGNO.isEmpty(), legibleName(entry.SHORTFILE) + " has no document number");
    const DocKey before = plan.predecessor ? GetDocKey(plan.predecessor->document) : DocKey();
    if (const QString why = objectionToNumber(record.DWGNO, record.SHEETNO, before); !why.isEmpty())
        throw Failure(why);
    const QString folder = targetFolder(record);
    if (plan.predecessor && !isStillReady(*plan.predecessor)) return false;
    record.DRGNO = newFileName(record);
    if (record.DRGNO.isEmpty()) return false;

    // What the record says of its file may come from outside; the file itself decides. A next revision's
    // ".pdf" stays the ".PDF" that we have, by which an application's form is known.
    const QString type = GetExtension(entry.SHORTFILE);
    if (type.isEmpty() || !values::same(type, fnSafeTrim(record.EXT)))
        record.EXT = type.isEmpty() ? ".UKN" : type;
    record.ARCHIVE = record.DBSOURCE == u"ARCH";
    // On a portable data set a revision stays in the session of the one before it.
    if (!isCopiedOut(record)) record.ONLINE = "ONLINE";
    record.USE = "NO";
    markAsNew(record);
    nameIssuer(record);
    makeProjectFolder(folder);
    setFileBase(record, files::inside(folder, record.DRGNO));
    noteTarget(entry.StagingKey, record.FILEDESC);
    return ask::tellAfterwards([&] { return placeAndInsert(plan, entry); });
}

/// The files of its name that the document has need no import of their own.
void dropWithOthers(const ImportFileRecord& entry, const std::optional<DocRecord>& document) {
    if (document)
        for (const ImportFileRecord& other : stagedBeside(entry))
            if (other.ACTION.isEmpty() && hasBeside(*document, other.file()))
                DeleteImportRec(other.StagingKey);
    DeleteImportRec(entry.StagingKey);
}

/// The document has been imported whatever becomes of these steps; the user hears of each that fails. It
/// leaves the list last: what is still there can be repeated.
void followUp(const ImportPlan& plan, const ImportFileRecord& entry) {
    if (plan.next == Next::Finished)
        attempt(
            "errAddTransInEntry:", [&] { logReceipt(entry, plan.record); }, ask::Icon::Critical);
    if (plan.next != Next::Finished && (plan.predecessor || !plan.original.document.DWGNO.isEmpty()))
        itemsFollowFromArchive(plan.record);
    attempt(
        "ImportDocument:",
        [&] {
            if (plan.next == Next::Finished || plan.predecessor) (void)addHistory(plan, entry);
            (void)AddRecToDesktop(plan.record);
        },
        ask::Icon::Exclamation);
    attempt(
        "DeleteImportRec:", [&] { dropWithOthers(entry, plan.record); }, ask::Icon::Exclamation);
}

/// A consultation gives all its documents back, also those on which nobody has drawn.
bool cameBackUnmarked(const ImportFileRecord& entry, const DocRecord& record) {
    if (entry.ACTION != solutions::markUps || entry.folder.DWGNO.isEmpty() ||
        isConsultationComments(entry.SHORTFILE))
        return false;
    return std::ranges::all_of(filesArrivingWith(entry.file()), [&](const ArrivingFile& one) {
        return values::same(one.extension, record.EXT) || isViewerSettings(one.source);
    });
}

/// Whoever has no program for markups writes his remarks into the file itself.
bool cameBackChanged(const ImportFileRecord& entry, const DocRecord& record) {
    for (const char* source : {"MAIN", "ARCH"})
        if (const auto ours = findDocument(record.DWGNO, record.SHEETNO, source))
            return !isCopyOf(entry.file(), ours->DWGFILE);
    return false;
}

/// The types in which the same delivery has brought the document before, from another folder. Each house may
/// have its "Floor plan".
QStringList typesDelivered(const ImportFileRecord& entry, const DocRecord& document) {
    QStringList types;
    for (const InTransEntry& receipt : LoadTransInEntries(entry.TRANSID))
        if (receipt.Actioned && receipt.action != solutions::cancel &&
            values::same(receipt.Dwgno, fnSafeTrim(document.DWGNO)) &&
            values::same(receipt.Sheetno, fnSafeTrim(document.SHEETNO)) &&
            values::same(RemoveExtension(receipt.origfile), RemoveExtension(entry.SHORTFILE)))
            types += GetExtension(receipt.origfile);  // it may be beside a document of another type
    return types;
}

ImportOutcome importStaged(const QString& key) {
    const auto entry = ReadFileEntry(key);
    if (!entry || !entry->COMPLIANT) return refuse("Cant find import file record or non-compliant");
    auto record = ReadImportRec(key);
    if (!record) return refuse("Can't find import record");

    if (const auto registered = registeredBefore(*entry, *record)) {
        followUp({Next::Register, *registered}, *entry);
        return ImportOutcome::Imported;
    }

    const bool cancelled = entry->ACTION == solutions::cancel;
    if (!cancelled && !files::exists(entry->file()))
        throw Failure("File not found: " + entry->file(), failures::fileNotFound);
    // Who looks at it goes on with the document: what he drew here from now on nobody would see.
    if (!cancelled) files::handOver(entry->file());
    const bool unmarked = !cancelled && cameBackUnmarked(*entry, *record);
    if (unmarked && cameBackChanged(*entry, *record))
        return refuse(legibleName(entry->SHORTFILE) +
                      " came back without mark up files, but it isn't the file that we have.\r\n"
                      "Somebody may have written his remarks into it. View it, and choose another solution");
    if (cancelled) {
        logCancelled(*entry, *record);
        dropWithOthers(*entry, findDocument(record->DWGNO, record->SHEETNO, "MAIN"));
        return ImportOutcome::Dropped;
    }
    if (unmarked) {
        logReceipt(*entry, *record);
        DeleteImportRec(key);
        return ImportOutcome::Dropped;
    }

    // The staged file may itself be a markup of the record's document, and is then among those to copy.
    record->SEEDFILE =
        entry->ACTION == solutions::markUps ? RemoveExtension(entry->file()) + record->EXT : entry->file();
    if (entry->ACTION == solutions::nextSheet && entry->titledByOurs && !entry->typed.contains("TITLE"))
        record->TITLE.clear();
    ImportPlan plan = entry->ACTION.isEmpty()
                          ? planWithoutConflict(*record)
                          : subApplyImportSolution(
                                entry->ACTION, *record, entry->COMMENTS, entry->typed,
                                [&](const DocRecord& document) { return typesDelivered(*entry, document); });
    if (plan.next == Next::Cancelled) return ImportOutcome::Failed;
    if (plan.next == Next::Register && !registerPlanned(plan, *entry)) return ImportOutcome::Failed;
    followUp(plan, *entry);
    return ImportOutcome::Imported;
}

}  // namespace

std::optional<DocRecord> registeredBefore(const ImportFileRecord& entry, const DocRecord& staged) {
    // No import has come so far, or it registers nothing.
    if (!staged.FILEDESC.contains('\\') || entry.ACTION == solutions::markUps) return {};
    for (const InTransEntry& receipt : LoadTransInEntries(entry.TRANSID)) {
        if (!receipt.Actioned || !values::same(receipt.origfile, entry.SHORTFILE)) continue;
        for (const char* source : {"MAIN", "ARCH"})
            if (const auto document = findDocument(receipt.Dwgno, receipt.Sheetno, source);
                document && values::same(document->FILEDESC, staged.FILEDESC))
                return document;
    }
    return {};
}

std::optional<DocRecord> takenBefore(const QString& path, const DocKey& folder) {
    const QList<InTransEntry> receipts = receiptsOf(GetFileNameOfPath(path));
    if (receipts.isEmpty()) return {};
    const QList<DocKey> filed = ReturnFolderSubEntries(folder);
    for (const InTransEntry& receipt : receipts) {
        const DocKey key{receipt.Dwgno, receipt.Sheetno, "MAIN"};
        if (!receipt.Actioned || !filed.contains(key)) continue;
        auto document = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (document && isCopyOf(path, document->DWGFILE)) return document;
    }
    return {};
}

ImportOutcome ImportDocument(const QString& stagingKey) {
    ImportOutcome outcome = ImportOutcome::Failed;
    if (!stagingKey.isEmpty() && mayRegister(false))
        attempt(
            "ImportDocument:", [&] { outcome = importStaged(stagingKey); }, ask::Icon::Exclamation);
    return outcome;
}
