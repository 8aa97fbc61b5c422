#include "submissions/applications.h"

#include <QRegularExpression>
#include <QSet>

#include "config/doc_value.h"
#include "config/state.h"
#include "desktop/search/search.h"
#include "docfiles/application_papers.h"
#include "docfiles/applications.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/schema_upkeep.h"
#include "foundation/text.h"
#include "platform/clock/clock.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/result_security.h"
#include "submissions/server_logs.h"

namespace {

const QString typeOfAdditions = "Additional Information";

QList<DocRecord> applicationFiles(const QString& source, const QString& field, const QString& value) {
    const BorrowedTable documents("NEWMAIN", source);
    if (field.isEmpty()) throw Failure("The submission settings name no document field to search");
    if (!documents->catalogue().column(documents.name(), field))
        throw Failure("The register has no field \"" + field + "\", which the submission settings name");
    const Condition wanted =
        columnIs(field, value) && columnIsOneOf("EXT", applicationFileTypes) && mayBeShown();
    auto row = documents->read(
        "SELECT * FROM " + documents.quoted() + " WHERE " + wanted.text + " ORDER BY [DWGNO],[SHEETNO]",
        wanted.values);
    QList<DocRecord> found;
    while (row.next()) found.append(documentOf(row, source));
    return found;
}

QList<DocRecord> knownToUser(const QList<DocRecord>& documents) {
    QList<const DocRecord*> records;
    for (const DocRecord& document : documents) records.append(&document);
    const QList<std::optional<int>> codes = accessCodes(records);
    QList<DocRecord> known;
    for (qsizetype at = 0; at < documents.size(); ++at)
        if (codes[at]) known.append(documents[at]);
    return known;
}

/// The folders in which a document lies, less those of other applications.
QList<DocRecord> foldersAbove(const DocKey& document, bool alsoInArchive) {
    const auto own = findDocument(document.DWGNO, document.SHEETNO, document.DBSOURCE);
    const auto foldersIn = [&](const QString& source) {
        QList<DocRecord> folders;
        for (auto& folder : findDocuments(ReturnParentFolders({document.DWGNO, document.SHEETNO, source})))
            // Another application may have the document, too, as an example.
            if (folder && !(own && isOfOtherSubmission(*own, *folder))) folders += *std::move(folder);
        return folders;
    };
    // An archived document stays in its folders of the main register.
    const bool isArchived = registerKey(document.DBSOURCE) != u"MAIN";
    QList<DocRecord> folders = foldersIn(document.DBSOURCE);
    if (isArchived || (alsoInArchive && folders.isEmpty()))
        folders += foldersIn(isArchived ? "MAIN" : "ARCH");
    const auto cameWithIt = [&](const DocRecord& folder) {
        return own && !submissionIdOf(*own).isEmpty() && !submissionIdOf(folder).isEmpty();
    };
    if (std::ranges::any_of(folders, cameWithIt)) folders.removeIf(std::not_fn(cameWithIt));
    return folders;
}

/// What the numbers of an application's documents begin with: all up to their second-last dash.
QString numberHead(const DocKey& application) {
    QList<DocKey> candidates = {application};
    if (application.DWGNO.count('-') < 2) candidates = ReturnFolderSubEntries(application);
    for (const DocKey& candidate : std::as_const(candidates))
        if (candidate.DWGNO.count('-') >= 2) return candidate.DWGNO.section('-', 0, -3) + '-';
    return {};
}

qint64 highestRunningNumber(const QString& head) {
    static const QRegularExpression tail("-.*/"), digits("^\\d{1,15}");
    const Condition begins = columnBeginsWith("DWGNO", head);
    qint64 highest = 0;
    // What has been deleted may still stand on a transmittal, which would then send another document. Or wait
    // to be taken off the web site, which the next one would then be. Or a colleague has it before him still,
    // and would publish or delete the next one in its place: the log knows it longest.
    static constexpr const char* tables[][2] = {{"NEWMAIN", "MAIN"},
                                                {"NEWMAIN", "ARCH"},
                                                {"TRANSENTRIES", "MAIN"},
                                                {"PublishRequest", "MAIN"},
                                                {"LOGTBL", "LOGDB"}};
    for (const auto& [table, source] : tables) {
        if (!DoesTableExist(source, table)) continue;
        const BorrowedTable documents(table, source);
        auto row = documents->read("SELECT [DWGNO] FROM " + documents.quoted() + " WHERE " + begins.text,
                                   begins.values);
        while (row.next())
            if (const QString number = row.text(0); number.mid(head.size()).contains(tail))
                highest =
                    std::max(highest, digits.match(number.section('-', -2, -2)).captured().toLongLong());
    }
    return highest;
}

/// The office's own letters may lie in an overview beside the form, and papers that somebody has put there.
/// If the applicant has sent several forms at once that are cases by now, none speaks for the others.
std::optional<DocRecord> formIn(const DocRecord& overview) {
    QList<DocRecord> forms;
    for (const DocKey& key : ReturnFolderSubEntries(GetDocKey(overview)))
        if (auto paper = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
            paper && !submissionIdOf(*paper).isEmpty() && !isAddition(*paper))
            forms += *std::move(paper);
    if (forms.size() > 1)
        forms.removeIf([](const DocRecord& one) {
            return backOfficeIdOf(one).isEmpty() && ReturnFolderSubEntries(GetDocKey(one)).isEmpty();
        });
    return forms.size() == 1 ? std::optional(forms.first()) : std::nullopt;
}

bool isSameDrawing(const DocRecord& one, const DocRecord& other) {
    const auto drawing = [](const DocRecord& revision) {
        return matchKey(withoutLegend(revision.DWGNO, revision.REVDESCRIPTION), revision.SHEETNO);
    };
    return drawing(one) == drawing(other);
}

}  // namespace

bool isApplicationOverview(const DocRecord& document) {
    return values::same(fnSafeTrim(document.EXT), u".XLS") &&
           document.DWGNO.contains("/PP-", Qt::CaseInsensitive);
}

bool isAddition(const DocRecord& document) {
    return values::same(fnSafeTrim(document.DRGTYPE), typeOfAdditions);
}

bool fnCheckAppDoc(const DocRecord& document) {
    QString reason;
    if (!applicationFileTypes.contains(fnSafeTrim(document.EXT)))
        reason = "The document does not appear to be an application based on its file extension";
    else if (isApplicationOverview(document))
        reason = "The document selected is the application holder and not the application itself";
    else if (submissionIdOf(document).isEmpty())
        reason = "The document does not have a SubID so isnt an appliction";
    if (!reason.isEmpty()) ask::message(reason, ask::Icon::Exclamation);
    return reason.isEmpty();
}

DocRecord formOf(const DocRecord& document) {
    if (isApplicationOverview(document)) return formIn(document).value_or(document);
    if (!ReturnFolderSubEntries(GetDocKey(document)).isEmpty()) return document;
    // The office's own letters have no submission, and may lie in the folders of several.
    const QString submission = submissionIdOf(document);
    // What the applicant's submission has brought into an overview may be a further form.
    const bool mayBeForm = !submission.isEmpty() && !isAddition(document);
    // An application that came on paper has none either, but a reference, or a paper that was added to it.
    const auto isForm = [&](const DocRecord& folder) {
        return !submissionIdOf(folder).isEmpty() ||
               (submission.isEmpty() && !isAddition(folder) &&
                (isAddition(document) || !backOfficeIdOf(folder).isEmpty()));
    };
    QList<DocRecord> forms;
    for (const DocKey& key : foldersAround(document)) {
        auto folder = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (folder && isApplicationOverview(*folder)) folder = mayBeForm ? std::nullopt : formIn(*folder);
        if (!folder || GetDocKey(*folder) == GetDocKey(document) || !isForm(*folder) ||
            (!submission.isEmpty() && !values::same(submissionIdOf(*folder), submission)))
            continue;
        const auto same =
            std::ranges::find_if(forms, [&](const DocRecord& one) { return isSameDrawing(one, *folder); });
        if (same == forms.end())
            forms += *folder;
        else if (GetDocKey(*same) != GetDocKey(*folder))
            *same = latestOf({*same, *folder});
    }
    return forms.isEmpty() || (submission.isEmpty() && forms.size() > 1) ? document : forms.first();
}

QList<DocRecord> fnFindDocBySubID(const QString& subId, const QString& reference) {
    const QString field = (subId.isEmpty() ? glb_strBcIDField : glb_strSubIDField).trimmed();
    const QString value = subId.isEmpty() ? reference : subId;
    QList<DocRecord> found;
    if (value.isEmpty()) return found;
    attempt("fnFindDocBySubID:", [&] {
        found = knownToUser(applicationFiles("MAIN", field, value) + applicationFiles("SCAN", field, value));
    });
    return found;
}

QString subGetRelatedBoID(const DocKey& document, bool alsoInArchive) {
    // Folders may hold one another, so each is looked at once. They may also lie in each other by thousands,
    // for which a function that calls itself has no room.
    QSet<QString> visited;
    for (QList<DocKey> left{document}; !left.isEmpty();) {
        const DocKey next = left.takeFirst();
        const QString key = matchKey(next.DWGNO, next.SHEETNO) + registerKey(next.DBSOURCE);
        if (visited.contains(key)) continue;
        visited.insert(key);
        QList<DocKey> above;
        for (const DocRecord& folder : foldersAbove(next, alsoInArchive)) {
            if (const QString reference = backOfficeIdOf(folder); !reference.isEmpty()) return reference;
            above += GetDocKey(folder);
        }
        left = above + left;
    }
    return {};
}

QString fnGetAppContactEmail(const DocKey& document) {
    const auto record = ReadRdb(document.DWGNO, document.SHEETNO, document.DBSOURCE);
    const QString subId = record ? submissionIdOf(*record) : QString();
    if (subId.isEmpty()) return {};
    // He may have entered several. A line shows none of those that stand behind a hundred blanks.
    const QString address = LoadSubLog(subId).value_or(SubLogRecord()).MAILADDRESS.simplified();
    return address.startsWith("SMTP:", Qt::CaseInsensitive) ? address.mid(5) : address;
}

QString subGetNewAttNo(const DocKey& application, const QString& suffix, int offset) {
    const QString head = numberHead(application);
    QString number;
    if (head.isEmpty())
        ask::message(
            "Couldn't create a new document number based on document given\r\n"
            "Please drag and drop document and then register against main folder",
            ask::Icon::Information);
    else
        attempt("subGetNewAttNo:", [&] {
            number = head + QString::number(highestRunningNumber(head) + 1 + offset) + "-1/" + suffix;
        });
    return number;
}

DocRecord additionTo(const DocRecord& application, const QString& file) {
    DocRecord added = madeFrom(application, MadeAs::Sheet);
    added.SEEDFILE = file;
    added.EXT = GetExtension(file).toUpper();
    added.APP = GetAppNameForExt(added.EXT);
    if (added.APP.isEmpty()) added.APP = "[INTERNAL]";
    added.DSIZE = "Import " + values::format(clocks::now(), u"dd/mm/yyyy");
    added.DRGTYPE = typeOfAdditions;
    added.DRAWNBY = application.DRAWNBY;  // of the applicant, as all that belongs to it
    added.CHECKED = application.CHECKED;
    added.NOTES.clear();
    // On a portable data set, what lies in a folder comes home with that.
    added.ONLINE = added.LOCATION = "ONLINE";
    added.LOCATIONNOTE = "n/a";
    return added;
}
