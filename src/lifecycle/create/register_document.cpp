#include "lifecycle/create/register_document.h"

#include "config/applications.h"
#include "config/state.h"
#include "docfiles/applications.h"
#include "docfiles/file_copies.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "foundation/attempt_rest.h"
#include "foundation/logs.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "lifecycle/joint_transaction.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "register/activity.h"
#include "register/add_to_desk.h"
#include "register/document_state.h"
#include "register/exchange_file.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/save.h"
#include "register/state.h"
#include "register/trays.h"
#include "register/trustees.h"
#include "startup/operations.h"

namespace {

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
    if (files::folderExists(folder)) return true;
    if (!ask::confirmed("The project path for project\r\n\r\n" + folder +
                        "\r\n\r\nDoes not exist\r\nWould you like to create it ?"))
        return false;
    return quietly([&] { files::createFolder(folder); }) ||
           refuse("We were unable to create the path", ask::Icon::Critical);
}

/// Everything that can be found wrong before a number is used up.
bool isFit(const DocRecord& record, const QString& projectFolder, const RegisterOptions& options) {
    if (record.EXT.isEmpty())
        return refuse(
            "Unable to register because the new file has no file extension\r\n"
            "Perhaps you haven't set an application ?");
    if (const QString why = objectionToNumber(record.DWGNO, record.SHEETNO); !why.isEmpty())
        return refuse("Couldn't register because\r\n" + why);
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

/// Documents share no base name: the files of one would be moved and deleted with the other. Identical copies
/// that no row names are what an interrupted registration has left.
bool isTaken(const DocRecord& record, const QList<ArrivingFile>& arriving) {
    const auto meetsAnother = [&](const ArrivingFile& one) {
        const QString place = record.FILEDESC + one.extension;
        return files::exists(place) && !isCopyOf(place, one.source);
    };
    return std::ranges::any_of(arriving, meetsAnother) || isNamedByAnother({}, record.FILEDESC);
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

/// Gives the reason when the file isn't there afterwards.
QString placeFiles(const DocRecord& record) {
    const QList<ArrivingFile> arriving = filesArrivingWith(record.SEEDFILE, record.EXT);
    if (isTaken(record, arriving))
        return "Unable to register document because the actual file name\r\n\r\n" + record.DWGFILE +
               "\r\n\r\nExists !!";
    try {
        const auto isOwn = [&](const ArrivingFile& one) { return values::same(one.extension, record.EXT); };
        if (std::ranges::any_of(arriving, isOwn)) {
            copyArriving(arriving, record.FILEDESC);
            return {};
        }
    } catch (const Failure& failure) {
        WriteErrorLog("subRegisterDoc", failure, "Resuming");
    }
    return "Unable to register document because Vellumark was unable to copy\r\n" + record.SEEDFILE +
           "\r\nto\r\n" + record.DWGFILE + "\r\nFile did not copy";
}

/// Whoever may restrict access to his document gets no trustees that he would have to remove first.
bool takesOverTrustees(const RegisterOptions& options) {
    return !(options.restrictAccess && options.original.makerJoins);
}

void addRows(DocRecord& record, const RegisterOptions& options) {
    const bool archived = record.DBSOURCE == u"ARCH";
    JointTransaction whole(
        {.before = archived ? QStringList("MAIN") : QStringList(), .deciding = archived ? "ARCH" : "MAIN"});
    if (takesOverTrustees(options)) takeOverTrustees(options.original, record);
    require(fnSaveDoc(record, SaveMode::New));
    whole.commit();
}

/// Nothing when the row has been added, else the reason; an empty one has been told already.
std::optional<QString> insert(DocRecord& record, const RegisterOptions& options) {
    const files::Lock number = lockNumber(record);
    if (options.predecessor) {
        const auto add = [&] { require(fnSaveDoc(record, SaveMode::New)); };
        return handOver(*options.predecessor, record, add) ? std::nullopt : std::optional(QString());
    }
    try {
        addRows(record, options);
        return {};
    } catch (const Failure& failure) {
        return "Couldn't register because\r\n" + failure.description();
    }
}

void putOnDesk(const DocRecord& record) {
    // The tray of recent documents fills itself, and shows the new one when it is loaded next.
    (void)AddRecToDesktop(record, glb_IntCurrentDesktop == recentTray ? deskTable(recentTray) : QString());
}

/// The document is registered whatever becomes of these; the user hears of each that fails.
void followUp(const DocRecord& record, const RegisterOptions& options) {
    const DocKey key = GetDocKey(record);
    if (options.restrictAccess)
        attemptRest("Access to the document was not restricted:", [&] {
            if (docTrustees(key.DWGNO, key.SHEETNO).isEmpty())
                SetDocTrustee(glb_strUserName.trimmed(), "P", key.DWGNO, key.SHEETNO, TrusteeRights::all());
        });
    (void)DeleteTalloxXml();
    (void)AddLogEntry(key.DWGNO, key.SHEETNO, fnSafeTrim(record.PARTNO), "Document Registered", "None");
    if (options.asFolder)
        attempt("Createfold:",
                [&] { (void)Createfold(key.DWGNO, key.SHEETNO, record.PROJECT, key.DBSOURCE); });
    if (!options.folder.trimmed().isEmpty()) (void)Addtofold(folderNamed(options.folder), key);
    attempt("subRegisterDoc:", [&] { putOnDesk(record); });
}

bool store(DocRecord& record, const RegisterOptions& options) {
    for (QString* text : {&record.DWGNO, &record.SHEETNO, &record.EXT, &record.PROJECT, &record.SEEDFILE})
        *text = fnSafeTrim(*text);
    record.DBSOURCE = registerKey(record.DBSOURCE);
    if (values::isUnset(record.DATE)) record.DATE = clocks::now();
    nameIssuer(record);
    if (options.own && glb_ServerSettings.Owners) record.CHECKED = glb_strUserName.trimmed().toUpper();

    const QString projectFolder = fnSafeTrim(fnGetProjectPath(record.PROJECT).value_or(QString()));
    if (!isFit(record, projectFolder, options)) return false;
    nameFiles(record, projectFolder);
    QString why;
    {
        const files::Lock name(record.FILEDESC);  // against somebody who registers the same number just now
        const QStringList before = files::set(record.FILEDESC);
        why = placeFiles(record);
        if (why.isEmpty()) {
            const auto refusal = insert(record, options);
            if (!refusal) return true;
            why = *refusal;
            // Left there, the copies would keep another file from being registered under this number.
            quietly([&] {
                if (isNamedByAnother({}, record.FILEDESC)) return;
                for (const QString& file : files::set(record.FILEDESC))
                    if (!before.contains(file)) files::remove(file);
            });
        }
    }
    return !why.isEmpty() && refuse(why);
}

}  // namespace

bool mayRegister(bool nextRevision) {
    return glb_blnSecCreateDoc || (nextRevision && glb_blnSecRelease) ||
           refuse("You do not have the rights to create new documents");
}

bool subRegisterDoc(DocRecord& record, const RegisterOptions& options) {
    if (!mayRegister(options.predecessor.has_value())) return false;
    DocRecord stored = record;
    try {
        if (!store(stored, options)) return false;
    } catch (const Failure& failure) {
        WriteErrorLog("subRegisterDoc", failure);
        return refuse("Couldn't register because\r\n" + failure.description());
    }
    record = stored;
    followUp(record, options);
    return true;
}

void nameIssuer(DocRecord& record) {
    if (statusOf(record) != Status::Issued) return;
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
    record.EXT = extension;
}

QList<ArrivingFile> filesArrivingWith(const QString& path, const QString& otherwise) {
    if (GetExtension(path).isEmpty()) return {{path, otherwise}};
    QList<ArrivingFile> arriving;
    for (const QString& member : files::set(RemoveExtension(path)))
        if (const QString extension = member.mid(RemoveExtension(path).size());
            !extension.isEmpty() && !values::same(extension, u".V_I"))
            arriving.append({member, extension});
    return arriving;
}

void copyArriving(const QList<ArrivingFile>& arriving, const QString& base) {
    QList<files::Step> steps;
    for (const ArrivingFile& one : arriving) steps.append({one.source, base + one.extension});
    files::copyAll(steps);
    // Base drawings, and files from a disc, are often protected; the document's own must take its edits.
    for (const files::Step& step : steps)
        if (files::readOnly(step.to)) files::setReadOnly(step.to, false);
}
