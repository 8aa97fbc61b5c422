#include "docfiles/document_moves.h"

#include "config/condition.h"
#include "config/state.h"
#include "docfiles/application_papers.h"
#include "docfiles/backups.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "docfiles/services.h"
#include "docfiles/title_file.h"
#include "foundation/attempt_rest.h"
#include "foundation/connections.h"
#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"
#include "foundation/state.h"
#include "platform/files/file_set.h"
#include "platform/values/failure.h"
#include "register/activity.h"
#include "register/change.h"
#include "register/desk_list.h"
#include "register/distribution.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/links.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/save.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/operations.h"

namespace {

/// The base name for a document's files in a folder below the central one.
QString centralBase(const QString& folder, const DocRecord& document, QString name = {}) {
    if (name.isEmpty()) name = fnSafeTrim(document.DRGNO);
    return glb_strCentralPath.trimmed() + '\\' + folder + '\\' +
           files::cleanName(name.isEmpty() ? fnSafeTrim(document.DWGNO) : name);
}

/// Takes up the copies that an interrupted run has left.
QString archiveBase(const DocRecord& document, const QString& name) {
    const QString base = centralBase("OLDIDG", document, name), source = fnSafeTrim(document.FILEDESC);
    if (!source.isEmpty() && isFileMissing(document)) return source;  // where it is found if it comes back
    const QString unused = unusedBase(document, base);
    const bool leftOver = unused != base && !values::same(base, source) && holdsOnlyCopies(base, source) &&
                          !isNamedByAnother(document, base);
    return leftOver ? base : unused;
}

bool addToArchive(DocRecord& archived) {
    const SaveResult saved = fnSaveDoc(archived, SaveMode::New);
    if (!saved) ask::message("ArchiveDocumentRec:" + saved.error, ask::Icon::Exclamation);
    return saved.saved;
}

void deleteRows(const DocKey& key, const QString& alias, const QString& name, const QString& prefix = {},
                const QString& further = {}) {
    const BorrowedTable table(name, alias);
    table->execute("DELETE FROM " + table.quoted() + " WHERE [" + prefix + "DWGNO] = ? AND [" + prefix +
                       "SHEETNO] = ?" + further,
                   {key.DWGNO, key.SHEETNO});
}

void deleteLinks(const DocKey& key, const QString& source) {
    links::deleteAllOf(key, [&](const QString& name) { return BorrowedTable(name, source); });
}

/// What belongs to a sheet whatever its register: the next document of that number must not inherit it. Where
/// a scan has the number still, all but the leave to publish may be that one's. What lies in the database of
/// the sheet's row can go together with that, the rest only afterwards.
void deleteRowsOfNumber(const DocKey& key, bool isFree, bool besideRow) {
    const QString source = registerKey(key.DBSOURCE),
                  own = isFree ? QString() : " AND [DBSOURCE] = '" + source + '\'';
    const auto isNow = [&](const char* alias) {
        return besideRow == (singleDatabase() || databaseOfAlias(alias) == databaseOfAlias(source));
    };
    const auto remove = [&](const char* alias, const char* name, const QString& further = {}) {
        if (isNow(alias) && DoesTableExist(alias, name)) deleteRows(key, alias, name, {}, further);
    };
    for (const char* table : {"PublishTag", "PublishInstead", "PublishOn", "PublishOff"})
        remove("MAIN", table, own);
    remove("MAIN", "PublishRequest", " AND [UNPUB] = 0" + own);  // what was to be withdrawn still is
    if (!isFree) return;
    // They stay there when a document alone goes to the archive.
    if (source == u"ARCH" && isNow("MAIN")) deleteLinks(key, "MAIN");
    // An archived folder goes on listing what was filed in it.
    if (source != u"ARCH" && isNow("ARCH")) deleteRows(key, "ARCH", "FOLDERTBL", "C");
    remove("MAIN", "SECURITYTBL");
    if (!glb_ServerSettings.PartsEnabled) return;
    for (const char* parts : {"PARTSDB", "ARCHDB"}) remove(parts, "PARTSLISTBL");
}

/// What a wrong revision has taken over isn't lost with it: the next one goes on from the archived one
/// before, which may still be public.
void handBack(const DocRecord& document, const DocRecord& earlier) {
    const DocKey key = GetDocKey(document), before = GetDocKey(earlier);
    handBackRecipients(key, before);
    for (const char* folders : {"MAIN", "ARCH"}) replaceInFolders(key, before, folders);
    if (!fnHasDwgGotChildren(key.DWGNO, key.SHEETNO, key.DBSOURCE)) return;
    // Somebody may have taken papers out of it since. A draft has never taken the earlier one's over.
    const bool isDraft = !isIssued(document) && !values::isUnset(earlier.ISSDATE);
    if (!isDraft) deleteRows(before, before.DBSOURCE, "FOLDERTBL", "F");
    if (!DupeFolder(key, before, fnSafeTrim(document.PROJECT)))
        throw Failure("What it holds could not be handed on");
    const auto withReference = [&](DocRecord form) {
        keepReference(form, document);
        return form;
    };
    if (const ChangeResult form = changeDocument(before, withReference); !form) throw Failure(form.error);
}

}  // namespace

bool isFileMissing(const DocRecord& document) {
    return !isOffline(document) && !isOnRemovableMedium(document) &&
           !fnFileExists(fnSafeTrim(document.FILEDESC) + fnSafeTrim(document.EXT));
}

DocRecord asArchived(DocRecord document, const QString& base) {
    setFileBase(document, base);
    if (const QString name = GetFileNameOfPath(base);
        !storedFormsOfFileName(name).contains(fnSafeTrim(document.DRGNO), Qt::CaseInsensitive))
        document.DRGNO = name;
    document.ISSUE = "ARCHIVED";
    document.DBSOURCE = "ARCH";
    document.ARCHIVE = true;
    return document;
}

bool ArchiveDocumentRec(DocRecord& document, const QString& fileName,
                        const std::function<bool(DocRecord& archived)>& store) {
    const QString base = archiveBase(document, fileName);
    DocRecord archived = asArchived(document, base);
    const bool done =
        moveThenStore(document, base, [&] { return store ? store(archived) : addToArchive(archived); });
    if (done) document = archived;
    return done;
}

bool isFolderAway(const QString& folder) {
    if (files::folderExists(folder)) return false;
    const Condition liesThere = columnBeginsWith("FILEDESC", fnAddBackslash(folder));
    QList<TableQuestion> questions;
    for (const char* source : {"MAIN", "ARCH"})
        questions.append({"NEWMAIN", source, "[FILEDESC],[ONLINE]", liesThere.text, liesThere.values});
    bool any = false;
    readTogether(questions, [&](qsizetype, const database::Reader& row) {
        // Once all has been taken off line, people delete the folder.
        const DocRecord document = documentOf(row, "MAIN");
        any |= !isOffline(document) && !isOnRemovableMedium(document);
    });
    return any;
}

void makeProjectFolder(const QString& folder) {
    requireOfficePlace(fnAddBackslash(folder));
    if (isFolderAway(folder))
        throw Failure(
            "Path not found: " + folder +
                "\r\nDocuments lie there. Somebody may have renamed the folder, or its share is away.",
            failures::pathNotFound);
    files::createFolder(folder);
}

bool MoveDocToProject(DocRecord& document, const DocRecord& before, const std::function<bool()>& store) {
    if (!fnFileExists(fnSafeTrim(before.FILEDESC) + fnSafeTrim(before.EXT))) return false;
    const QString folder = fnSafeTrim(fnGetProjectPath(fnSafeTrim(document.PROJECT)).value_or(QString()));
    if (folder.isEmpty()) {
        ask::message("The path for this project could not be found", ask::Icon::Exclamation);
        return false;
    }
    if (!attempt(
            "MoveDocToProject:", [&] { makeProjectFolder(folder); }, ask::Icon::Exclamation))
        return false;
    const DocRecord unmoved = document;
    const QString source = fnSafeTrim(before.FILEDESC),
                  target = fnAddBackslash(folder) + files::cleanName(storedFileName(before));
    if (!values::same(source, target) && isNamedByAnother(before, target)) {
        ask::message("There are files of this name already: " + target, ask::Icon::Exclamation);
        return false;
    }
    setFileBase(document, target);
    const bool moved = relocateSet(source, target, [&] { return !store || store(); });
    if (!moved) document = unmoved;
    return moved;
}

bool deleteFromRegister(DocRecord document, const std::function<void()>& together) {
    const DocKey key = GetDocKey(document);
    const QString source = registerKey(key.DBSOURCE);
    const auto revisions = lockRevisions(document);
    const BorrowedTable documents("NEWMAIN", source), archive("NEWMAIN", "ARCH");
    // What is handed back to the archive: every workstation locks the files in the same order.
    std::optional<database::Transaction> handedBack;
    if (source == u"MAIN" && !singleDatabase()) handedBack.emplace(*archive);
    database::Transaction whole(*documents);
    if (const QString change = source == u"MAIN" ? objectionOfItsChange(document) : QString();
        !change.isEmpty())
        throw Failure(change);  // somebody may have made one just now
    if (const auto same =
            changeDocument(document, document, {"USE", "ISSUE", "ONLINE", "FILEDESC", "ACTIVEWFID"});
        !same)
        throw Failure(same.error);
    if (together) together();
    const auto before = source == u"SCAN" ? std::nullopt : lastInForce(document);
    if (const SaveResult deleted = fnSaveDoc(document, SaveMode::Delete); !deleted)
        throw Failure(deleted.error);
    const RevisionOrder order(document.DRAWINGREGISTER);
    if (before && order.revisions(*before, document) < 0) handBack(document, *before);
    deleteLinks(key, source);
    const bool isFree = FindDocRegister(key.DWGNO, key.SHEETNO).isEmpty();
    deleteRowsOfNumber(key, isFree, true);
    if (handedBack) handedBack->commit();
    whole.commit();
    return isFree;
}

bool SendToRecycle(const DocRecord& document, const std::function<void()>& together) {
    const DocKey key = GetDocKey(document);
    const QString heading = "SendToRecycle:", target = freeBase(centralBase("Recycle", document));
    const auto leaveNothing = [&](const std::function<void()>& step) {
        attemptRest(
            sheetName(document) +
                " is recycled, but its trustees, parts list or backups could not be deleted. The next "
                "document of this number gets them\r\n",
            step);
    };
    bool isFree = false;
    const auto remove = [&] {
        if (!attempt(
                "The document has not been recycled\r\n",
                [&] { isFree = deleteFromRegister(document, together); }, ask::Icon::Critical))
            return false;
        if (!singleDatabase()) leaveNothing([&] { deleteRowsOfNumber(key, isFree, false); });
        return true;
    };
    std::function<void()> withdraw;
    if (auto* site = provided<WebSite>()) attempt(heading, [&] { withdraw = site->withdrawalOf(document); });
    if (!moveThenStore(document, target, remove)) return false;

    (void)AddLogEntry(key.DWGNO, key.SHEETNO, fnSafeTrim(document.PARTNO), "Document was sent to recycle",
                      "Recycle");
    if (isFree) leaveNothing([&] { recycleDocBackups(key.DWGNO, key.SHEETNO, target); });
    if (withdraw) attempt(heading, withdraw);
    if (auto* notes = provided<UnsignedNotes>(); notes && glb_ServerSettings.WORKFLOW)
        attempt(heading, [&] { notes->leave(key); });
    if (!values::same(fnSafeTrim(document.EXT), u".DAT"))
        attempt(heading, [&] {
            files::createFolder(SplitPath(target).folder);
            const QString file = target + ".DAT";
            WriteTitleFile(document, TitleForm::Plain, isOthersData(file) ? target + " TITLE.DAT" : file);
        });
    RemoveDeskGridRow(key);
    if (glb_IntCurrentDesktop < partsDesk) (void)RemoveFromDeskTray(key.DWGNO, key.SHEETNO, {});
    return true;
}

QString keepInRecycle(const QString& file, const DocRecord& document) {
    const QString wanted = centralBase("Recycle", document);
    files::createFolder(SplitPath(wanted).folder);
    for (;;) {
        const QString base = freeBase(wanted), kept = base + fnGetFileExt(file);
        // Documents may have files of one name, and a colleague replace another one's at this moment.
        const files::Lock name(base);
        if (!files::set(base).isEmpty()) continue;
        transferOrThrow({.steps = {{file, kept}}});
        return kept;
    }
}
