// How files reach a delivery, and the records that they are staged with.

#include <QRegularExpression>
#include <QSet>
#include <algorithm>

#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/application_papers.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/packages.h"
#include "docfiles/received_names.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/create/common_description.h"
#include "lifecycle/create/import_check.h"
#include "platform/ask/afterwards.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/document_files.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/references.h"
#include "startup/access_rights.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/inbound/import_document.h"
#include "transmittals/inbound/rows.h"
#include "transmittals/services.h"
#include "viewer/file_settings.h"

namespace {

QString today() {
    return values::format(clocks::now(), u"dd/mm/yyyy");
}

/// What tells something about the document beside it. The second is left there when somebody has looked at
/// what has arrived.
bool isSideFile(const QString& path) {
    return values::same(GetExtension(path), u".V_I") || isViewerSettings(path) || isReferenceList(path);
}

/// Which files have a side file. Each folder is listed once: looking for a missing file, in any letter case,
/// would read the whole folder every time.
class SideFiles {
public:
    bool existFor(const QString& path) {
        const auto [folder, name] = SplitPath(path);
        if (!m_names.contains(folder)) {
            const QStringList all = files::list(folder);
            // A share that fails for a moment lists nothing, not even the file that has come.
            if (!all.contains(name, Qt::CaseInsensitive))
                return files::exists(RemoveExtension(path) + ".V_I");
            QSet<QString>& names = m_names[folder];
            for (const QString& file : all)
                if (values::same(GetExtension(file), u".V_I")) names.insert(RemoveExtension(file).toUpper());
        }
        return m_names[folder].contains(RemoveExtension(name).toUpper());
    }

private:
    QHash<QString, QSet<QString>> m_names;
};

QString submissionIdOf(const std::optional<DocRecord>& application) {
    const QString field = glb_strSubIDField.trimmed();
    const QString id = application && !field.isEmpty() ? GetDocValue(field, *application) : QString();
    return values::same(id, u"Sub ID") ? QString() : id;
}

/// For a file whose name tells no number that a document can have: as much of the name as leaves room for the
/// rest.
QString guessedStem(const QString& fileName, const QString& revision, const QString& submission) {
    const QString name = nameBeforeDots(fileName);
    const qsizetype most = std::max<qsizetype>(1, 25 - revision.size() - submission.size());
    return withShorterWords(name, most).right(most).trimmed();
}

void fillIfBlank(QString& value, const QString& otherwise) {
    if (fnSafeTrim(value).isEmpty()) value = otherwise;
}

/// Numbered markup layers, and the files that the consultation service or a system keeps for itself.
bool staysInFolder(const QString& name) {
    static const QRegularExpression ending(R"(\.(|\d{0,2}[1-9]|XML|RML|V_I)$)",
                                           QRegularExpression::CaseInsensitiveOption);
    return name.contains(ending) || isSystemsOwn(name);
}

/// The person has chosen the folder, and not what its links lead to.
void leaveOutLinks(QStringList& names, const QString& folder) {
    QStringList links;
    names.removeIf([&](const QString& name) {
        const bool leadsAway = !files::leadsInto(folder, fnAddBackslash(folder) + name);
        if (leadsAway) links.append(legibleName(name));
        return leadsAway;
    });
    if (!links.isEmpty())
        ask::message("These are links to other folders, and are left out:\r\n" + links.join("\r\n"),
                     ask::Icon::Exclamation);
}

bool isComments(const DocRecord& document) {
    return values::same(fnSafeTrim(document.DRGTYPE), u"PARLEYCOMMENTS");
}

/// The comments that an earlier round has brought. An answer to them may be called so, too, and those on
/// another application may lie there as an example.
std::optional<DocRecord> fnFindParleyCommentsDoc(const DocRecord& application, const QString& name) {
    std::optional<DocRecord> likest;
    for (const DocKey& key : ReturnFolderSubEntries(GetDocKey(application))) {
        auto filed = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (!filed || !isComments(*filed) || isOfOtherSubmission(*filed, application)) continue;
        const QString cameAs = GetFileNameOfPath(fnSafeTrim(filed->SEEDFILE));
        if (values::same(cameAs, name)) return filed;
        if (!likest && (cameAs.isEmpty() || cameAs.startsWith(u"ConsultationComments", Qt::CaseInsensitive)))
            likest = filed;
    }
    return likest;
}

/// What a consultee has packed with our drawing, as our own e-mails bring it, counts as lying in the folder:
/// his remarks may be in the plot, which then needs a row of its own.
QStringList returnedIn(const QString& path, const DocRecord& ours) {
    const QString document = values::same(fnSafeTrim(ours.EXT), u".ZIP") ? path : unpackedIfSentAsZip(path);
    if (document == path || isConsultationComments(GetFileNameOfPath(path))) return {document};
    QStringList files = files::set(RemoveExtension(document));
    files.removeIf(
        [&](const QString& one) { return one == document || !values::same(GetExtension(one), u".PDF"); });
    return QStringList(document) + files;
}

/// Documents come back from a consultation about their own application. Whoever has another one selected
/// would get the answers into that.
bool isMeant(const DocRecord& application, const QList<std::optional<DocRecord>>& returned) {
    const DocRecord* ofOther = nullptr;
    for (const auto& one : returned) {
        // Comments are looked for in the selected one.
        if (!one || submissionIdOf(*one).isEmpty() || isComments(*one)) continue;
        if (!isOfOtherSubmission(*one, application)) return true;
        ofOther = &*one;
    }
    return !ofOther || ask::confirmed(sheetName(*ofOther) +
                                          " came back from this consultation, and belongs to "
                                          "another application than " +
                                          sheetName(application) +
                                          ".\r\n\r\nTake the answers into that one all the same ?",
                                      ask::Icon::Exclamation, ask::productName, 2);
}

std::optional<DocRecord> documentOfReturnedFile(const QString& path, const DocRecord& application) {
    const QString name = GetFileNameOfPath(path);
    const bool isComments = isConsultationComments(name);
    if (isComments)
        if (auto earlier = fnFindParleyCommentsDoc(application, name)) return earlier;
    // Comments are a document of their own, also if they are named after the one that they are about.
    const auto found = isComments ? std::nullopt : FindDocByFileName(name);
    // The consultation's folder keeps the new documents that have been taken from it.
    if (!found) return takenBefore(path, GetDocKey(application));
    return findDocument(found->document.DWGNO, found->document.SHEETNO, found->document.DBSOURCE);
}

}  // namespace

void Delivery::addToApplication(const DocRecord& application) {
    m_application = application;
    m_intBulkCount = 0;
}

void Delivery::receive(QStringList paths) {
    putDocumentsFirst(paths);
    SaveGridXmitIn();
    const QString comments = m_header.Comments == u"N/A" ? QString() : m_header.Comments;
    const QString note = (comments.isEmpty() ? "" : comments + ". ") + "Received: " + today();
    SideFiles sideFiles;
    QStringList unread, links;
    QList<ask::Message> told;
    QSet<QString> above = listedSheets();
    const auto take = [&](const QString& chosen) {
        // What an applicant sends stays as it came.
        const QString path = m_application ? chosen : unpackedIfSentAsZip(chosen);
        const qsizetype listed = m_rows.size();
        told += ask::toldBy([&] {
            attempt("AddUnknownFileToTransIn:",
                    [&] { AddUnknownFileToTransIn(path, note, sideFiles.existFor(path), unread); });
            // At once, so that whoever stops it has a list that is checked as far as it goes.
            if (m_rows.size() > listed) checkRow(int(listed), above);
        });
    };
    for (qsizetype at = 0; at < paths.size() && !stopWanted(); ++at) {
        const QString& path = paths.at(at);
        const bool isLink = !files::leadsInto(SplitPath(path).folder, path);
        if (isLink && !isSideFile(path)) links.append(path);
        if (!isLink && !isSideFile(path)) take(path);
        showProgress(at + 1, paths.size());
    }
    if (!stopWanted() && mayTakeLinks(links)) {
        m_links += links;
        std::ranges::for_each(links, take);
    }
    ask::tellTogether(told);
    tellUnread(unread);
}

void Delivery::receivePackage(const QString& package) {
    QStringList documents = unpackDocuments(package, m_status);
    if (documents.isEmpty()) return;  // stopped
    const qsizetype missing = documents.removeAll(QString());
    if (documents.isEmpty()) throw Failure(package + " holds no document", failures::fileNotFound);
    receive(documents);
    if (stopWanted()) {
        QSet<QString> listed;
        for (const ImportFileRecord& entry : std::as_const(m_rows)) listed.insert(entry.file().toUpper());
        documents.removeIf([&](const QString& path) { return listed.contains(path.toUpper()); });
        return removeUnpacked(documents);
    }
    if (missing > 0)
        throw Failure(
            QString("%1 lacks the files of %2 of its documents").arg(package, QString::number(missing)),
            failures::fileNotFound);
}

void Delivery::receiveConsultation(const QString& folder) {
    QStringList names = files::list(folder);
    names.removeIf(staysInFolder);
    leaveOutLinks(names, folder);
    if (const QStringList inside = files::folders(folder); !inside.isEmpty())
        ask::message("There are folders in it, too. Choose each by itself to take in what it holds:\r\n" +
                         inside.join("\r\n"),
                     ask::Icon::Exclamation);
    if (names.isEmpty()) return tell("There are no files to import in " + folder);
    const DocRecord application = m_application.value_or(DocRecord{});
    QList<std::optional<DocRecord>> returned;
    for (const QString& name : std::as_const(names))
        returned += documentOfReturnedFile(fnAddBackslash(folder) + name, application);
    if (!isMeant(application, returned) || !fnCreateInboundTransmittal("Parley Folder:" + folder)) return;
    m_header.Register = fnSafeTrim(application.DRAWINGREGISTER);
    m_header.Project = fnSafeTrim(application.PROJECT);
    SaveGridXmitIn();

    SideFiles sideFiles;
    QStringList unread, ofOthers;
    QSet<QString> above;
    for (qsizetype at = 0; at < names.size() && !stopWanted(); ++at) {
        const QString& name = names.at(at);
        const qsizetype listed = m_rows.size();
        const QString path = fnAddBackslash(folder) + name;
        // As a new document of the application, a private one would be everybody's.
        const auto& known = returned.at(at);
        if (known && !mayKnowOf(*known))
            ofOthers.append(legibleName(name));
        else if (known)
            for (const QString& one : returnedIn(path, *known)) {
                // Somebody may have chosen an earlier consultation's folder again.
                const bool isOutdated = isConsultationComments(name) && isNewerCopy(known->DWGFILE, one);
                const QString action = isConsultationComments(name) ? solutions::replace : solutions::markUps;
                stage(*known, one,
                      {.COMPLIANT = !isOutdated,
                       .COMMENTS = "Import from Vellumark Parley",
                       .ACTION = isOutdated ? "" : action,
                       .folder = GetDocKey(application)});
            }
        else
            attempt("AddUnknownFileToTransIn:",
                    [&] { AddUnknownFileToTransIn(path, {}, sideFiles.existFor(path), unread); });
        for (qsizetype row = listed; row < m_rows.size(); ++row) checkRow(int(row), above);
        showProgress(at + 1, names.size());
    }
    tellUnread(unread);
    if (!ofOthers.isEmpty())
        ask::message("These need somebody with other rights, and are left out:\r\n" + ofOthers.join("\r\n"),
                     ask::Icon::Exclamation);
}

void Delivery::stage(DocRecord record, const QString& path, ImportFileRecord entry) {
    record.SEEDFILE = path;
    entry.SHORTFILE = SplitPath(path).file;
    entry.PATH = SplitPath(path).folder;
    // After a backup was restored, the counter gives numbers again that deliveries here still have.
    do entry.StagingKey = GetNumber("INTRANS");
    while (ReadFileEntry(entry.StagingKey));
    entry.TRANSID = m_header.TransID;
    entry.describe(record);
    saveStaged(entry, record);
    m_rows.append(entry);
}

void Delivery::AddUnknownFileToTransIn(const QString& path, const QString& note, bool hasSideFile,
                                       QStringList& unread) {
    const QString name = legibleName(GetFileNameOfPath(path)), submission = submissionIdOf(m_application);
    DocRecord record = FillImportRec(path, name, hasSideFile, &unread);
    fillIfBlank(record.REVDESCRIPTION, "A");
    if (!hasSideFile && !objectionToKey(record.DWGNO, record.SHEETNO).isEmpty()) record.DWGNO.clear();
    if (fnSafeTrim(record.DWGNO).isEmpty()) {
        const auto guess = [&](const QString& from) {
            record.DWGNO = guessedStem(from, record.REVDESCRIPTION, submission) + '/' + record.REVDESCRIPTION;
        };
        // Whoever names many files at once has "Scan (1).pdf", and no "Scan.pdf".
        const QString first = nameBeforeCopying(name);
        guess(first);
        if (first != name && !latestRevisionOf(record)) guess(name);
    }
    if (!submission.isEmpty()) record.DWGNO.prepend(submission + '/');
    bool proposed = false;
    const bool untitled = record.TITLE == path;  // no side file has given one
    if (m_application) {
        if (untitled) record.TITLE = name + " Added on " + today();
        proposed = takeApplicationValues(record, name);
    } else {
        if (untitled) record.TITLE.clear();
        record.SHEETNO = sheetAsWritten(record.DWGNO, record.REVDESCRIPTION, record.SHEETNO);
        describeByOurs(record);
        fillIfBlank(record.TITLE, "Additional Information");
    }
    if (const QString field = glb_strSubIDField.trimmed(); !field.isEmpty())
        SetDocValue(record, field, submission);
    takeHeaderDefaults(record);
    // Who wants to check what comes has said so for all of it, whatever its sender calls it.
    if (isIssued(record) && !m_issue.isEmpty() && statusOf(m_issue) != Status::Issued) record.ISSUE = m_issue;

    record.FILEDESC.clear();
    if (fnSafeTrim(record.DRGNO).isEmpty())
        record.DRGNO = record.FILEDESC =
            MakeRealFileName({}, record.DWGNO, record.SHEETNO, record.REVDESCRIPTION);
    record.DRGNO = files::cleanName(record.DRGNO);
    for (QString* text : {&record.CUSTOMER, &record.DRAWNBY, &record.DRGNO}) *text = text->right(30);
    record.DSIZE = "[IMPORT]";
    record.NOTES = note;
    stage(record, path,
          {.folder = m_application ? GetDocKey(*m_application) : DocKey{}, .proposed = proposed});
}

bool Delivery::numberAnew(int row) {
    ImportFileRecord entry = m_rows.at(row);
    auto record = ReadImportRec(entry.StagingKey);
    auto* applications = provided<Applications>();
    if (!record || !applications || !entry.proposed || isCancelled(entry)) return false;
    if (entry.typed.contains("DWGNO")) return false;
    if (objectionToProposal(*record).isEmpty()) return false;  // something else is wrong
    const QString taken = record->DWGNO;
    const QSet<QString> listed = listedSheets();
    constexpr int most = 1000;  // numbers that came by other ways don't count for the proposal
    for (int further = 0; listed.contains(sheetOf(entry)) || !objectionToProposal(*record).isEmpty();
         ++further) {
        if (further > most) return false;
        record->DWGNO = applications->subGetNewAttNo(entry.folder, record->REVDESCRIPTION, further);
        if (record->DWGNO.isEmpty()) return false;
        entry.describe(*record);
    }
    ask::message(taken + " has been taken meanwhile. The number of " + legibleName(entry.SHORTFILE) +
                     " is now " + record->DWGNO + '.',
                 ask::Icon::Information);
    saveStaged(entry, *record);
    m_rows[row] = entry;
    CheckInXmitDocRow(row, repeatsEarlierRow(row));
    return true;
}

bool Delivery::takeApplicationValues(DocRecord& record, const QString& fileName) {
    QString number;
    if (auto* applications = provided<Applications>())
        number =
            applications->subGetNewAttNo(GetDocKey(*m_application), record.REVDESCRIPTION, m_intBulkCount);
    if (!number.isEmpty()) record.DWGNO = number;
    record.CUSTOMER = m_application->CUSTOMER;
    record.DRAWNBY = m_application->DRAWNBY;
    record.PROJECT = m_application->PROJECT;
    if (isConsultationComments(fileName)) {
        record.TITLE = "Vellumark Parley Online Comments";
        record.DRGTYPE = "PARLEYCOMMENTS";
        record.ISSUE = "REGISTERED";
    }
    // As Add Document to Application does. Otherwise hundreds of letters wait for somebody who types it.
    fillIfBlank(record.DRGTYPE, "Additional Information");
    ++m_intBulkCount;
    return !number.isEmpty();
}

void Delivery::describeAnew(DocRecord& record, const DocRecord& before, const QString& path) const {
    DocRecord sent;
    QStringList told;  // when the file arrived
    ReadDiFile(RemoveExtension(path) + ".V_I", sent, &told);
    forgetOurs(record, before, madeFrom(sent, MadeAs::Received));
    describeByOurs(record);
    fillIfBlank(record.TITLE, "Additional Information");
    takeHeaderDefaults(record);
}

void Delivery::takeHeaderDefaults(DocRecord& record) const {
    // Senders have names of their own for it.
    if (!m_header.Project.isEmpty() && !values::same(record.PROJECT, m_header.Project) &&
        fnGetProjectPath(record.PROJECT).value_or(QString()).isEmpty())
        record.PROJECT.clear();
    fillIfBlank(record.PROJECT, m_header.Project);
    fillIfBlank(record.PROJECT, temporaryProject);
    fillIfBlank(record.DRAWINGREGISTER, m_header.Register);
    fillIfBlank(record.DRAWINGREGISTER, "IMPORT");
    fillIfBlank(record.DRAWNBY, m_header.From);
    fillIfBlank(record.CUSTOMER, m_header.From);
    fillIfBlank(record.ISSUE, m_issue);
}
