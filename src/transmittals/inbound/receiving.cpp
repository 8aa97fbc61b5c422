// How files reach a delivery, and the records that they are staged with.

#include <QSet>
#include <algorithm>

#include "config/doc_value.h"
#include "config/pick_lists.h"
#include "config/state.h"
#include "docfiles/application_papers.h"
#include "docfiles/incoming_files.h"
#include "docfiles/known_drawings.h"
#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/packages.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/import/check.h"
#include "lifecycle/import/common_description.h"
#include "lifecycle/import/counterparts.h"
#include "lifecycle/import/incoming_values.h"
#include "platform/ask/afterwards.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/references.h"
#include "register/revisions.h"
#include "register/trustees.h"
#include "startup/access_rights.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/inbound/rows.h"
#include "transmittals/inbound/side_files.h"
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

/// As the numbers that are read from files' names do. Otherwise a sender's Q-101 at revision 1 would pass for
/// the drawing before his Q-102 at revision 2, and his third revision of Q-X for the first, which is just
/// Q-X.
void tellRevisionInNumber(DocRecord& record) {
    const QString number = fnSafeTrim(record.DWGNO), legend = fnSafeTrim(record.REVDESCRIPTION),
                  whole = number + '/' + legend;
    const bool isTold =
        legendAtEnd(number, legend) > 0 && !endsInRevisionByChance(number, record.SHEETNO, legend);
    if (!number.isEmpty() && !legend.isEmpty() && !isTold && objectionToKey(whole, record.SHEETNO).isEmpty())
        record.DWGNO = whole;
}

void fillIfBlank(QString& value, const QString& otherwise) {
    if (fnSafeTrim(value).isEmpty()) value = otherwise;
}

/// Other offices have a register GENERAL, too. Nobody would sign a drawing that its sender has put there,
/// though all that comes with the delivery is to be signed.
void leaveUnsignedPlace(DocRecord& sent, const InTransRecord& header) {
    const auto isSigned = [&](DocRecord there) {
        fillIfBlank(there.PROJECT, header.Project);
        fillIfBlank(there.DRAWINGREGISTER, header.Register);
        return !fnGetDocWorkFlowName(there).isEmpty();
    };
    const bool namesAny = !fnSafeTrim(sent.PROJECT + sent.DRAWINGREGISTER + sent.DRGTYPE).isEmpty();
    if (!glb_ServerSettings.WORKFLOW || !namesAny || isSigned(sent)) return;
    for (const auto member : {&DocRecord::DRAWINGREGISTER, &DocRecord::PROJECT}) {
        DocRecord elsewhere = sent;
        (elsewhere.*member).clear();
        if (isSigned(elsewhere)) return (void)(sent = elsewhere);
    }
    leaveTypeToBeChosen(sent);
}

/// Such as APPROVED, which would read as if somebody here had approved it.
bool isSendersOwnStatus(const DocRecord& record) {
    return statusOf(record) == Status::InWork &&
           !LoadIssueList(IssueLevels::All).contains(fnSafeTrim(record.ISSUE), Qt::CaseInsensitive);
}

/// By what its sender says, and else by our drawing. Whether that has given the title.
bool describe(DocRecord& record) {
    const bool titledByOurs = describeByOurs(record);
    fillIfBlank(record.TITLE, noTitle);
    return titledByOurs;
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
        const AsksOnce once;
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
    leaveSendersNames(record);
    const QString noted = sendersNotes(record);
    tellRevisionInNumber(record);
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
    bool titledByOurs = false;
    const bool untitled = record.TITLE == path;  // no side file has given one
    if (m_application) {
        if (untitled) record.TITLE = name + " Added on " + today();
        takeApplicationValues(record, name);
    } else {
        if (untitled) record.TITLE.clear();
        record.SHEETNO = sheetAsWritten(record.DWGNO, record.REVDESCRIPTION, record.SHEETNO);
        titledByOurs = describe(record);
    }
    if (const QString field = glb_strSubIDField.trimmed(); !field.isEmpty())
        SetDocValue(record, field, submission);
    takeHeaderDefaults(record);
    // Who wants to check what comes has said so for all of it, whatever its sender calls it.
    const bool isChecked = !m_issue.isEmpty() && statusOf(m_issue) != Status::Issued;
    if (isChecked && record.ISSUE != m_issue && (isIssued(record) || isSendersOwnStatus(record)))
        record.ISSUE = m_issue;

    record.FILEDESC.clear();
    if (fnSafeTrim(record.DRGNO).isEmpty())
        record.DRGNO = record.FILEDESC =
            MakeRealFileName({}, record.DWGNO, record.SHEETNO, record.REVDESCRIPTION);
    record.DRGNO = files::cleanName(record.DRGNO);
    for (QString* text : {&record.CUSTOMER, &record.DRAWNBY, &record.DRGNO}) *text = text->right(30);
    record.DSIZE = "[IMPORT]";
    record.NOTES = (noted + "\r\n" + note).trimmed();
    stage(record, path,
          {.folder = m_application ? GetDocKey(*m_application) : DocKey{},
           .proposed = m_application.has_value(),
           .titledByOurs = titledByOurs});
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

void Delivery::takeApplicationValues(DocRecord& record, const QString& fileName) {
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
}

void Delivery::describeAnew(DocRecord& record, const DocRecord& before, ImportFileRecord& entry) const {
    DocRecord sent;
    QStringList told;  // when the file arrived
    ReadDiFile(RemoveExtension(entry.file()) + ".V_I", sent, &told);
    leaveSendersNames(sent);
    forgetOurs(record, before, madeFrom(sent, MadeAs::Received));
    if (!entry.typed.contains("PARTNO")) leaveOthersPart(record);
    entry.titledByOurs = describe(record);
    takeHeaderDefaults(record);
}

void Delivery::leaveHiddenTitle(ImportFileRecord& entry) const {
    auto record = ReadImportRec(entry.StagingKey);
    if (!record) return;
    const auto ours = latestRevisionOf(*record);
    const bool isHidden = ours && !mayKnowOf(*ours), isShown = ours && !isHidden && entry.TITLE != noTitle;
    if (entry.titledByOurs && !isShown && !entry.typed.contains("TITLE")) {
        record->TITLE.clear();
        (void)describe(*record);
        const QString before = entry.TITLE;
        entry.describe(*record);
        if (entry.TITLE != before) saveStaged(entry, *record);
    }
    // The comment says more of it. It isn't stored so: the colleague has chosen his solution by it.
    if (isHidden) entry.COMMENTS = entry.COMMENTS.section("\r\n", 0, 0);
}

void Delivery::leaveSendersNames(DocRecord& sent) const {
    if (glb_ServerSettings.ProjectSecurity && !sent.PROJECT.isEmpty() && !m_header.Project.isEmpty() &&
        !projectTrustees(m_header.Project).isEmpty())
        sent.PROJECT.clear();
    const QString drawingRegister = fnSafeTrim(sent.DRAWINGREGISTER);
    if (!m_header.Register.isEmpty() && !drawingRegister.isEmpty() &&
        !rowsAreThere({{"REGISTERS", "CRVDB", "[Register]", "[Register] = ?", {drawingRegister}}}).first())
        sent.DRAWINGREGISTER.clear();
    leaveUnsignedPlace(sent, m_header);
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
