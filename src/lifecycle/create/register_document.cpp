#include "lifecycle/create/register_document.h"

#include <QScopeGuard>

#include "config/applications.h"
#include "config/state.h"
#include "docfiles/application_papers.h"
#include "docfiles/applications.h"
#include "docfiles/arrival.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "docfiles/orphans.h"
#include "foundation/attempt_rest.h"
#include "foundation/logs.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "platform/ask/afterwards.h"
#include "platform/clock/clock.h"
#include "platform/database/reach.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "register/activity.h"
#include "register/add_to_desk.h"
#include "register/document_state.h"
#include "register/exchange_file.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/save.h"
#include "register/state.h"
#include "register/trays.h"
#include "register/trustees.h"
#include "startup/operations.h"

namespace {

/// Thrown when a document can't be stored.
struct Refusal {
    QString why;
    bool isTaken = false;    ///< another document has the number, or the file name that goes with it
    bool isCounted = false;  ///< the next try gets another file name
};

bool refuse(const QString& text, ask::Icon icon = ask::Icon::Exclamation) {
    ask::message(text, icon);
    return false;
}

DocKey folderNamed(const QString& entry) {
    const QStringList items = SplitByChar(entry, ',');
    return {items.value(0).trimmed(), items.value(1).trimmed(), "MAIN"};
}

QString objectionToFolder(const QString& entry) {
    if (entry.isEmpty()) return {};
    const DocKey key = folderNamed(entry);
    const auto folder = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    return folder ? objectionTo(Operation::Change, *folder)
                  : "The folder " + entry + " is no document's number and sheet";
}

bool hasFolderFor(const QString& folder) {
    if (folder.isEmpty()) return refuse("The path for this project could not be found");
    requireOfficePlace(fnAddBackslash(folder));
    if (files::folderExists(folder)) return true;
    const bool isAway = isFolderAway(folder);
    const QString why =
        isAway ? "\r\nDocuments lie there. Somebody may have renamed it, or its share is away." : QString();
    if (!ask::confirmed("The project path for project\r\n\r\n" + folder + "\r\n\r\nDoes not exist" + why +
                            "\r\nWould you like to create it ?",
                        ask::Icon::Question, ask::productName, isAway ? 2 : 1))
        return false;
    return quietly([&] { files::createFolder(folder); }) ||
           refuse("We were unable to create the path", ask::Icon::Critical);
}

QString objectionToNumberOf(const DocRecord& record, const RegisterOptions& options) {
    const DocKey before = options.predecessor ? GetDocKey(options.predecessor->document) : DocKey();
    return options.numberFrom == NumberFrom::Proposal || options.nextNumber
               ? objectionToProposal(record)
               : objectionToNumber(record.DWGNO, record.SHEETNO, before);
}

void requireFreeNumber(const DocRecord& record, const RegisterOptions& options) {
    if (const QString why = objectionToNumberOf(record, options); !why.isEmpty()) {
        // A further proposal doesn't help where something else is missing.
        const bool isWhole = options.numberFrom != NumberFrom::Proposal ||
                             (!record.SHEETNO.isEmpty() && !record.REVDESCRIPTION.isEmpty());
        throw Refusal{"Couldn't register because\r\n" + why,
                      isWhole && objectionToKey(record.DWGNO, record.SHEETNO).isEmpty()};
    }
}

/// Everything that can be found wrong before a number is used up.
bool isFit(const DocRecord& record, const QString& projectFolder, const RegisterOptions& options) {
    if (record.EXT.isEmpty())
        return refuse(
            "Unable to register because the new file has no file extension\r\n"
            "Perhaps you haven't set an application ?");
    requireFreeNumber(record, options);
    if (!hasFolderFor(projectFolder)) return false;
    if (record.SEEDFILE.isEmpty() || !files::exists(record.SEEDFILE))
        return refuse("Unable to register document because the file associated with base document\r\n\r\n" +
                      fnSafeTrim(record.DSIZE) + "\r\n\r\nis missing !!");
    if (record.SEEDFILE.contains(" ."))
        return refuse(
            "Sorry the base document you have selected has a space\r\n"
            "before the extension, for example Myfile .TXT and this\r\n"
            "is not permitted by Vellumark please rename the file \r\nand try again\r\n" +
                record.SEEDFILE,
            ask::Icon::Information);
    if (const QString why = objectionToFolder(options.folder.trimmed()); !why.isEmpty())
        return refuse("Couldn't register because\r\n" + why);
    return !options.predecessor || isStillReady(*options.predecessor);
}

/// Documents share no base name: the files of one would be moved and deleted with the other, and a .PDF that
/// somebody has left there would be sent out as the new drawing's. Identical copies that no row names are
/// what an interrupted registration has left.
bool isTaken(const DocRecord& record, const QList<ArrivingFile>& arriving) {
    const auto isCopy = [&](const QString& there) {
        const QString type = fnGetFileExt(there);
        const auto own = std::ranges::find_if(
            arriving, [&](const ArrivingFile& one) { return values::same(one.extension, type); });
        return isCopyOf(there, own == arriving.end() ? RemoveExtension(record.SEEDFILE) + type : own->source);
    };
    return isNamedByAnother({}, record.FILEDESC) ||
           (!std::ranges::all_of(files::set(record.FILEDESC), isCopy) && !mayTakeOverName(record.FILEDESC));
}

void nameFiles(DocRecord& record, const QString& projectFolder) {
    record.DRGNO = glb_ServerSettings.RealNames
                       ? MakeRealFileName({}, record.DWGNO, record.SHEETNO, record.REVDESCRIPTION)
                       : GetNumber("DNO") + "A1";
    const QString folder =
        record.DBSOURCE == u"ARCH" ? glb_strCentralPath.trimmed() + "\\OLDIDG" : projectFolder;
    files::createFolder(folder);
    record.FILEDESC = files::inside(folder, record.DRGNO);
    record.DWGFILE = files::inside(folder, record.DRGNO + record.EXT);
}

void placeFiles(const DocRecord& record, const RegisterOptions& options) {
    QList<ArrivingFile> arriving = filesToBeginWith(record.SEEDFILE, record.EXT);
    const auto before = revisionBefore(options.predecessor, options.original);
    if (before) markEarlierFiles(arriving, record.EXT, *before);
    if (isTaken(record, arriving))
        throw Refusal{"Unable to register document because the actual file name\r\n\r\n" + record.DWGFILE +
                          "\r\n\r\nExists !!",
                      glb_ServerSettings.RealNames, !glb_ServerSettings.RealNames};
    try {
        const auto isOwn = [&](const ArrivingFile& one) { return values::same(one.extension, record.EXT); };
        if (std::ranges::any_of(arriving, isOwn)) return copyArriving(arriving, record.FILEDESC, before);
    } catch (const Failure& failure) {
        WriteErrorLog("subRegisterDoc", failure, "Resuming");
    }
    throw Refusal{"Unable to register document because Vellumark was unable to copy\r\n" +
                  legibleName(record.SEEDFILE) + "\r\nto\r\n" + record.DWGFILE + "\r\nFile did not copy"};
}

bool isRevision(const RegisterOptions& options) {
    return !options.original.document.DWGNO.isEmpty() && !options.original.makerJoins;
}

/// Whoever may restrict access to his document gets no trustees that he would have to remove first.
bool takesOverTrustees(const RegisterOptions& options) {
    return !(options.restrictAccess && options.original.makerJoins);
}

void addRows(DocRecord& record, const RegisterOptions& options) {
    const bool archived = record.DBSOURCE == u"ARCH";
    JointTransaction whole({.before = archived ? QStringList("MAIN") : databasesToSucceed(options.original),
                            .deciding = archived ? "ARCH" : "MAIN",
                            .made = GetDocKey(record)});
    requirePlaceInForce(record);
    if (takesOverTrustees(options)) takeOverTrustees(options.original, record);
    if (!isRevision(options) && !options.restrictAccess)
        takeOverFromApplication(folderNamed(options.folder), record);
    require(fnSaveDoc(record, SaveMode::New));
    succeedArchived(options.original, record);
    if (options.restrictAccess) restrictToUser(GetDocKey(record));
    require(!isIssued(record) || addIssueStep(record, options.original.legend),
            "The history could not be written");
    whole.commit();
}

/// False when a predecessor couldn't be replaced, which has been told.
bool insert(DocRecord& record, const RegisterOptions& options) {
    if (options.predecessor) {
        const auto add = [&] {
            const QString taken = objectionToNumberOf(record, options);
            require(taken.isEmpty(), taken);
            require(fnSaveDoc(record, SaveMode::New));
        };
        return handOver(*options.predecessor, record, add);
    }
    const auto number = lockRevisions(record);
    requireFreeNumber(record, options);
    addRows(record, options);
    return true;
}

/// Files first, then rows. False when that has failed and been told.
bool placeAndInsert(DocRecord& record, const RegisterOptions& options) {
    const files::Lock name(record.FILEDESC);  // against somebody who registers the same number just now
    const QStringList before = files::set(record.FILEDESC);
    placeFiles(record, options);
    // Left there, the copies would keep another file from being registered under this number.
    const database::Doubt doubt;
    auto undo = qScopeGuard([&] {
        if (doubt) return;
        quietly([&] {
            for (const QString& file : files::set(record.FILEDESC))
                if (!before.contains(file)) files::remove(file);
        });
    });
    if (!insert(record, options)) return false;
    undo.dismiss();
    return true;
}

void putOnDesk(const DocRecord& record) {
    // The tray of recent documents fills itself, and shows the new one when it is loaded next.
    (void)AddRecToDesktop(record, glb_IntCurrentDesktop == recentTray ? deskTable(recentTray) : QString());
}

/// The document is registered whatever becomes of these; the user hears of each that fails.
void followUp(const DocRecord& record, const RegisterOptions& options) {
    const DocKey key = GetDocKey(record);
    // Otherwise nobody has seen it without its trustee.
    if (options.restrictAccess && options.predecessor)
        attemptRest("Access to the document was not restricted:", [&] { restrictToUser(key); });
    (void)DeleteTalloxXml();
    (void)AddLogEntry(key.DWGNO, key.SHEETNO, fnSafeTrim(record.PARTNO), registeredHere, "None");
    if (options.asFolder)
        attempt("Createfold:",
                [&] { (void)Createfold(key.DWGNO, key.SHEETNO, record.PROJECT, key.DBSOURCE); });
    if (options.folder.trimmed().isEmpty())
        attempt("Addtofold:", [&] { fileWithOtherSheet(options.original.document, key); });
    else
        (void)Addtofold(folderNamed(options.folder), key);
    if (options.predecessor || !options.original.document.DWGNO.isEmpty()) itemsFollowFromArchive(record);
    attempt("subRegisterDoc:", [&] { putOnDesk(record); });
}

bool store(DocRecord& record, const RegisterOptions& options) {
    // SEEDFILE stays as it is: without a blank at its end it may name another file.
    for (QString* text : {&record.DWGNO, &record.SHEETNO, &record.EXT, &record.PROJECT})
        *text = fnSafeTrim(*text);
    record.DBSOURCE = registerKey(record.DBSOURCE);
    if (values::isUnset(record.DATE)) record.DATE = clocks::now();
    markAsNew(record);
    nameIssuer(record);
    if (options.own && glb_ServerSettings.Owners) record.CHECKED = glb_strUserName.trimmed().toUpper();

    const QString projectFolder = fnSafeTrim(fnGetProjectPath(record.PROJECT).value_or(QString()));
    if (!isFit(record, projectFolder, options)) return false;
    nameFiles(record, projectFolder);
    return ask::tellAfterwards([&] { return placeAndInsert(record, options); });
}

/// A revision keeps the number of its drawing.
bool hasFixedNumber(const DocRecord& record, const RegisterOptions& options) {
    return options.predecessor || isRevision(options) || registerKey(record.DBSOURCE) == u"ARCH";
}

/// Nothing when there is no other number.
std::optional<NumberFrom> renumber(DocRecord& record, NumberFrom from, const RegisterOptions& options) {
    if (!options.nextNumber) return renumberDocument(record, from, options.numberingRule);
    const QString next = options.nextNumber();
    if (next.isEmpty()) return {};
    record.DWGNO = next;
    return from;
}

/// Goes on to other numbers for as long as somebody else is quicker. Gives the one that the user has seen
/// last.
std::optional<QString> storeUnderFreeNumber(DocRecord& record, const RegisterOptions& options) {
    const bool isFixed = hasFixedNumber(record, options);
    NumberFrom from = options.numberFrom;
    QString wanted = sheetName(record);
    for (;;) {
        DocRecord stored = record;
        try {
            if (!store(stored, options)) return {};
            record = stored;
            return wanted;
        } catch (const Refusal& refusal) {
            // On a laptop lie drawings that the office's counter has named.
            if (refusal.isCounted) continue;
            const bool asks = from == NumberFrom::Person && !options.nextNumber;
            if (!refusal.isTaken || isFixed || asks) (void)refuse(refusal.why);
            const auto next = refusal.isTaken && !isFixed ? renumber(record, from, options) : std::nullopt;
            if (!next) return {};
            from = *next;
            if (asks) wanted = sheetName(record);
        }
    }
}

/// Somebody may begin a document on an empty file of his own. What he has been sent would come in force so.
/// Archives may be meant to stay packed, such as an applicant's.
bool mayBeginOn(const DocRecord& record) {
    const bool isFromOutside = (record.DSIZE == importedBase || record.DSIZE == externalBase) &&
                               !values::same(GetExtension(record.SEEDFILE), u".ZIP");
    const QString why = isFromOutside ? whyNotArrived(record.SEEDFILE) : QString();
    return why.isEmpty() ||
           ask::confirmed(why + ".\r\n" + legibleName(record.SEEDFILE) + "\r\n\r\nRegister it all the same ?",
                          ask::Icon::Exclamation, ask::productName, 2);
}

}  // namespace

QString objectionToRegistering(bool nextRevision) {
    return glb_blnSecCreateDoc || (nextRevision && glb_blnSecRelease)
               ? QString()
               : "You do not have the rights to create new documents";
}

bool mayRegister(bool nextRevision) {
    return !refused(objectionToRegistering(nextRevision));
}

bool subRegisterDoc(DocRecord& record, const RegisterOptions& options) {
    if (!mayRegister(options.predecessor.has_value()) || !mayBeginOn(record)) return false;
    std::optional<QString> wanted;
    try {
        wanted = storeUnderFreeNumber(record, options);
        if (!wanted) return false;
    } catch (const Failure& failure) {
        WriteErrorLog("subRegisterDoc", failure);
        return refuse("Couldn't register because\r\n" + failure.description());
    }
    followUp(record, options);
    if (const QString name = sheetName(record); name != *wanted)
        ask::message(*wanted + " has been taken meanwhile. Your document is registered as " + name + '.',
                     ask::Icon::Information);
    return true;
}

void nameIssuer(DocRecord& record) {
    // The day of its file would count as one on which it came in force.
    if (!isIssued(record) && !isInRegister(record, u"ARCH")) record.ISSDATE = values::unsetDate();
    if (!isIssued(record)) return;
    const QString by = fnSafeTrim(record.ISSUEBY).replace('-', ' ');
    if (by.isEmpty() || values::same(by, u"NOT ISSUED")) record.ISSUEBY = glb_strUserName.trimmed();
    if (values::isUnset(record.ISSDATE)) record.ISSDATE = clocks::now().date().startOfDay();
}

void takeFileType(DocRecord& record, const QString& path) {
    const QString extension = GetExtension(fnSafeTrim(path));
    if (extension.isEmpty()) return;
    // Of several applications for one type, the one that was chosen stays.
    const auto ofChosen = fnSafeTrim(record.APP).isEmpty() ? std::nullopt : GetAppExt(fnSafeTrim(record.APP));
    if (!ofChosen || !values::same(fnSafeTrim(*ofChosen), extension))
        record.APP = GetAppNameForExt(extension);
    if (record.APP.isEmpty()) record.APP = "[INTERNAL]";
    // A revision goes on as .PDF after an applicant's .pdf: consultations know forms by these letters.
    if (!values::same(fnSafeTrim(record.EXT), extension)) record.EXT = extension;
}
