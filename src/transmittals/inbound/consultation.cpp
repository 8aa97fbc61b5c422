// How a delivery takes in what has come back from an online consultation.

#include <QRegularExpression>
#include <QSet>

#include "docfiles/application_papers.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbers.h"
#include "docfiles/packages.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "lifecycle/import/check.h"
#include "platform/ask/ask.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/references.h"
#include "startup/access_rights.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/inbound/import_document.h"
#include "transmittals/inbound/side_files.h"

namespace {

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

QStringList filesOf(const QString& folder) {
    QStringList names = files::list(folder);
    names.removeIf(staysInFolder);
    leaveOutLinks(names, folder);
    if (const QStringList inside = files::folders(folder); !inside.isEmpty())
        ask::message("There are folders in it, too. Choose each by itself to take in what it holds:\r\n" +
                         inside.join("\r\n"),
                     ask::Icon::Exclamation);
    return names;
}

/// The comments that an earlier round has brought. An answer to them may be called so, too, and those on
/// another application may lie there as an example.
std::optional<DocRecord> fnFindParleyCommentsDoc(const DocRecord& application, const QString& name) {
    std::optional<DocRecord> likest;
    for (const DocKey& key : ReturnFolderSubEntries(GetDocKey(application))) {
        auto filed = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (!filed || !isConsultationComments(*filed) || isOfOtherSubmission(*filed, application)) continue;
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

/// An applicant may have sent several forms at once, which are cases of their own.
bool isOfOtherForm(const DocRecord& paper, const DocRecord& application) {
    const auto drawing = [](const DocRecord& one) {
        return matchKey(withoutLegend(one.DWGNO, one.REVDESCRIPTION), one.SHEETNO);
    };
    if (drawing(paper) == drawing(application)) return false;
    const DocKey own = GetDocKey(paper);
    const QList<DocKey> folders = foldersAround(paper);
    return !folders.contains(GetDocKey(application)) &&
           (!folders.isEmpty() || fnHasDwgGotChildren(own.DWGNO, own.SHEETNO, own.DBSOURCE));
}

/// Documents come back from a consultation about their own application. Whoever has another one selected
/// would get the answers into that.
bool isMeant(const DocRecord& application, const QList<std::optional<DocRecord>>& returned) {
    const DocRecord* ofOther = nullptr;
    for (const auto& one : returned) {
        // Comments are looked for in the selected one.
        if (!one || submissionIdOf(*one).isEmpty() || isConsultationComments(*one)) continue;
        if (!isOfOtherSubmission(*one, application) && !isOfOtherForm(*one, application)) return true;
        ofOther = &*one;
    }
    return !ofOther || ask::confirmed(sheetName(*ofOther) +
                                          " came back from this consultation, and belongs to "
                                          "another application than " +
                                          sheetName(application) +
                                          ".\r\n\r\nTake the answers into that one all the same ?",
                                      ask::Icon::Exclamation, ask::productName, 2);
}

/// Who answers may have named any drawing of ours, and everybody would see his remarks on that. What lies in
/// the application's folder went out with it, though the form may have moved to another project since.
bool mayHoldAnswers(const DocRecord& ours, const DocRecord& application) {
    const bool isOfOther = isOfOtherSubmission(ours, application);
    if (!isOfOther && values::same(fnSafeTrim(ours.PROJECT), fnSafeTrim(application.PROJECT))) return true;
    // Amended plans come as a submission of their own.
    return foldersAround(ours).contains(GetDocKey(application)) &&
           (!isOfOther || !isExampleIn(application, ours));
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

void Delivery::receiveConsultation(const QString& folder) {
    const QStringList names = filesOf(folder);
    if (names.isEmpty()) return tell("There are no files to import in " + folder);
    const DocRecord application = m_application.value_or(DocRecord{});
    QList<std::optional<DocRecord>> returned;
    for (const QString& name : names)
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
                const QString action = areEarlierComments(one, *known)       ? QString()
                                       : isConsultationComments(name)        ? solutions::replace
                                       : mayHoldAnswers(*known, application) ? solutions::markUps
                                                                             : QString();
                stage(*known, one,
                      {.COMPLIANT = !action.isEmpty(),
                       .COMMENTS = "Import from Vellumark Parley",
                       .ACTION = action,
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
