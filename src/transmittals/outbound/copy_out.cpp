#include "transmittals/outbound/copy_out.h"

#include <QSet>
#include <algorithm>

#include "desktop/desk_documents.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/office_places.h"
#include "docfiles/orphans.h"
#include "docfiles/sent_together.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "lifecycle/access/administration.h"
#include "platform/ask/afterwards.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/files/own_places.h"
#include "platform/programs/program.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "startup/operations.h"
#include "transmittals/outbound/adding.h"
#include "transmittals/send/recipients.h"
#include "transmittals/services.h"

namespace {

const QString folderMark = QStringLiteral("[PARLEY_FOLDER=");

/// Shows a folder. With a dot behind its path, no file that has taken its place meanwhile can be started.
programs::Command fileManagerFor(const QString& folder) {
#ifdef Q_OS_WIN
    return {"explorer", {folder}};
#else
    return {"xdg-open", {files::native(folder) + "/."}};
#endif
}

/// What the To line said when the person had last chosen a folder.
QString chosenLine;

/// A colleague may have written the line of a stored transmittal, behind other recipients or blanks. Those
/// don't get anything.
bool isWanted(const QString& to, const QString& folder) {
    if (to == chosenLine) return true;
    const QStringList others = splitRecipients(to.left(to.indexOf(folderMark, 0, Qt::CaseInsensitive)) + ';' +
                                               to.mid(to.lastIndexOf(']') + 1));
    const QString unserved = others.isEmpty() ? QString() : ", and sends nothing to " + others.join(", ");
    return ask::confirmed("This transmittal copies its documents to the folder\r\n" + placeToShow(folder) +
                              unserved + "\r\n\r\nCopy them there ?",
                          ask::Icon::Question, ask::productName, 2);
}

std::optional<DocRecord> documentOf(const TransEntry& entry) {
    return ReadRdb(entry.document.DWGNO, entry.document.SHEETNO, entry.document.DBSOURCE);
}

QString proposedFolderName(const QList<TransEntry>& entries) {
    if (auto* applications = provided<Applications>())
        for (const TransEntry& entry : entries) {
            const auto document = documentOf(entry);
            const QString reference = document ? applications->applicationReference(*document) : QString();
            if (!reference.isEmpty()) return fnSanitiseText(reference, true, true);
        }
    return values::format(clocks::now(), u"dd-mm-yy-hh-nn-ss");
}

bool holdsFiles(const QString& folder) {
    return !files::list(folder).isEmpty() || !files::folders(folder).isEmpty();
}

/// Ends with a backslash; nothing when the person cancels. Whoever is consulted gets the whole folder: the
/// papers and replies of another consultation about the same application would go along.
std::optional<QString> askForFolder(const QString& name) {
    const QStringList picked = ask::files({.kind = ask::FileChoice::Kind::Folder,
                                           .title = "Copy Documents To VM-Parley Folder and \\" + name,
                                           .folder = glb_strLocalPath.trimmed() + "\\Temp"});
    if (picked.isEmpty()) return std::nullopt;
    QString folder = fnAddBackslash(picked.first()), proposed = name;
    for (int number = 2; holdsFiles(folder + files::cleanName(proposed)); ++number)
        proposed = name + '_' + QString::number(number);
    const auto answer =
        ask::input({"Please Confirm VM-Parley SubFolder Name to Create", "Create Folder", proposed});
    if (!answer) return std::nullopt;
    for (const QString& part : answer->trimmed().split('\\', Qt::SkipEmptyParts))
        folder += files::cleanName(part) + '\\';
    if (holdsFiles(folder) &&
        !ask::confirmed("There are files in the folder\r\n" + folder +
                            "\r\nalready. Whoever gets it gets them, too.\r\n\r\nCopy the documents there ?",
                        ask::Icon::Question, ask::productName, 2))
        return std::nullopt;
    return folder;
}

/// Another file of a document's name, in which somebody outside may have written his remarks. One that lies
/// at the person's own home is nobody else's.
QString keepReplaced(const QString& file, const DocRecord& document) {
    if (!own_places::isOnlyHere(files::native(file))) return keepInRecycle(file, document);
    const QString base = RemoveExtension(file), kept = moveToOrphans(GetFileNameOfPath(base), base, {file});
    if (kept.isEmpty()) throw Failure("There is another file of that name");
    return kept + fnGetFileExt(file);
}

/// Tells the person why a file wasn't copied.
bool copyDocument(const DocRecord& document, const QString& target, QStringList& kept) {
    const QString source = document.FILEDESC.trimmed() + document.EXT.trimmed();
    if (const QString against = objectionTo(Operation::View, document); !against.isEmpty())
        return !refused(against + "\r\nIt was not copied");
    const bool isThere = fnFileExists(source);
    if (!isThere || files::size(source) == 0) {
        ask::message("File " + source + (isThere ? " is empty" : " does not exist"), ask::Icon::Exclamation);
        return false;
    }
    try {
        requireOfficePlace(source);
        // The folder may have come back from somebody outside, with links to other files of this computer.
        if (!files::leadsInto(SplitPath(target).folder, target))
            throw Failure("A link of that name leads to another folder");
        if (files::exists(target) && !isCopyOf(target, source)) kept += keepReplaced(target, document);
        transferOrThrow({.steps = {{source, target}}});
        return true;
    } catch (const Failure& failure) {
        const bool inUse = failure.number() == failures::permissionDenied;
        ask::message((inUse ? "The source or destination file is in use" : failure.description()) +
                         "\r\nSource=" + source + "\r\n\r\nDestination=" + target,
                     inUse ? ask::Icon::Information : ask::Icon::Exclamation);
        return false;
    }
}

/// Documents of different projects may have files of one name: the later one gets a number behind it.
QString freeFileName(const DocRecord& document, QSet<QString>& taken) {
    const QString stem = document.DRGNO.trimmed().isEmpty() ? GetFileNameOfPath(document.FILEDESC.trimmed())
                                                            : document.DRGNO.trimmed();
    QString name = files::cleanName(stem + document.EXT.trimmed());
    for (int number = 2; taken.contains(name.toUpper()); ++number)
        name = files::cleanName(stem + '-' + QString::number(number) + document.EXT.trimmed());
    taken.insert(name.toUpper());
    return name;
}

void offerToGoOn(const QString& summary, const QString& folder) {
    if (ask::confirmed(summary + "\r\n\r\nOpen folder in explorer ?"))
        attempt("The folder can't be opened:\r\n",
                [&] { const programs::Program started(fileManagerFor(folder)); });
    if (ask::confirmed("Connect to Parley Online ?")) openConsultationService();
}

}  // namespace

std::optional<QString> parleyFolderOf(const QString& to) {
    const qsizetype mark = to.indexOf(folderMark, 0, Qt::CaseInsensitive);
    if (mark < 0) return std::nullopt;
    const qsizetype start = mark + folderMark.size(), end = to.lastIndexOf(']');
    const QString folder = end > start ? to.mid(start, end - start).trimmed() : QString();
    const bool absolute = folder.startsWith('\\') || folder.mid(1, 2) == u":\\";
    return absolute ? fnAddBackslash(folder) : QString();
}

void subCreateCopyToFolder(OutboundTransmittal& transmittal, bool withFiledDocuments) {
    transmittal.subCreateNewTransmittal();
    if (!addCurrentDocument(transmittal)) return;
    if (withFiledDocuments) subAddRelatedDocs(transmittal, RelatedDocs::SubFolders);
    subSetCopyToFolder(transmittal);
}

void subSetCopyToFolder(OutboundTransmittal& transmittal) {
    if (transmittal.entries().isEmpty()) {
        ask::message("You must have some attachments first", ask::Icon::Information);
        return;
    }
    attempt("subSetCopyToFolder:", [&] {
        const auto folder = askForFolder(proposedFolderName(transmittal.entries()));
        if (!folder) return;
        files::createFolder(*folder);
        // What has gone stays on record.
        if (transmittal.isActioned() || std::ranges::any_of(transmittal.entries(), &TransEntry::Commited))
            transmittal.detach();
        transmittal.SetTransID();
        chosenLine = folderMark + *folder + ']';
        transmittal.setTo(chosenLine);
        transmittal.setMessage("Copy of Files to external folder");
        transmittal.setSubject("Copy of Files to external VM-Parley folder");
    });
}

void subCopyFilesToFolder(OutboundTransmittal& transmittal, StatusLine& status) {
    const QString folder = parleyFolderOf(transmittal.header().FAO).value_or(QString());
    if (folder.isEmpty()) {
        ask::message("The To line does not name a folder to copy to", ask::Icon::Exclamation);
        return;
    }
    if (!isWanted(transmittal.header().FAO, folder)) return;
    QList<DocKey> keys;
    for (const TransEntry& entry : transmittal.entries()) keys += entry.document;
    QList<DocRecord> documents;
    for (const auto& document : findDocuments(keys))
        if (document) documents += *document;
    if (!mayGoTogether(documents)) return;
    files::createFolder(folder);
    transmittal.setActioned(false);
    if (!transmittal.SaveTransMittal()) return;

    const QList<TransEntry> entries = transmittal.entries();
    QSet<QString> names;
    QStringList kept;
    QList<DocKey> gone;
    QList<ask::Message> told;  // a share may be away, and all its files with it
    int copied = 0, reached = 0;
    for (const TransEntry& entry : entries) {
        const int percent = int(100 * reached++ / entries.size());
        status.progress(percent, QString("%1%").arg(percent));
        if (status.stopWanted()) break;
        const auto document = documentOf(entry);
        if (!document) {
            gone.append(entry.document);
            continue;
        }
        const QString target = folder + freeFileName(*document, names);
        status.show("Copying to " + target);
        bool isCopied = false;
        told += ask::toldBy([&] { isCopied = copyDocument(*document, target, kept); });
        if (!isCopied) continue;
        transmittal.subSetActioned(entry.document);
        ++copied;
    }
    const QString summary = QString("%1 Files Copied of %2").arg(copied).arg(entries.size());
    status.progress(0, {});
    status.show(summary);
    std::ignore =
        transmittal.SaveTransMittal(OutboundTransmittal::Confirmation::None);  // it reports a failure
    ask::tellTogether(told);
    if (!kept.isEmpty())
        ask::message("The folder held other files of these names. They are now at\r\n" + kept.join("\r\n"),
                     ask::Icon::Information);
    tellOfGone("These documents have not been copied", gone);
    offerToGoOn(summary, folder);
}
