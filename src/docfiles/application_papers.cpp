#include "docfiles/application_papers.h"

#include "config/doc_value.h"
#include "config/state.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

QString textOf(const DocRecord& document, const QString& field) {
    const DocText text = docText(field);
    return text ? text(document) : QString();
}

}  // namespace

QString submissionIdOf(const DocRecord& document) {
    return textOf(document, glb_strSubIDField);
}

QString backOfficeIdOf(const DocRecord& document) {
    return textOf(document, glb_strBcIDField);
}

void keepReference(DocRecord& form, const DocRecord& before) {
    const DocField* reference = memberOfField(glb_strBcIDField.trimmed());
    const auto isEmptyIn = [&](const DocRecord& one) {
        return reference->value(one).toString().trimmed().isEmpty();
    };
    if (reference && isEmptyIn(form) && !isEmptyIn(before) &&
        fnHasDwgGotChildren(before.DWGNO, before.SHEETNO, before.DBSOURCE))
        reference->set(form, reference->value(before));
}

bool isOfOtherSubmission(const DocRecord& document, const DocRecord& application) {
    const QString its = submissionIdOf(application), own = submissionIdOf(document);
    return !its.isEmpty() && !own.isEmpty() && !values::same(own, its);
}

bool areOfOneCase(const DocRecord& one, const DocRecord& other) {
    const QString reference = backOfficeIdOf(one);
    return !reference.isEmpty() && values::same(reference, backOfficeIdOf(other));
}

bool isExampleIn(const DocRecord& application, const DocRecord& document) {
    const QString its = submissionIdOf(application), own = submissionIdOf(document);
    if (own.isEmpty() || values::same(own, its) || (its + backOfficeIdOf(application)).isEmpty() ||
        areOfOneCase(document, application))
        return false;
    const auto isOwn = [&](const std::optional<DocRecord>& folder) {
        return folder && values::same(submissionIdOf(*folder), own) && !areOfOneCase(*folder, application);
    };
    const DocKey key = GetDocKey(document);
    return (fnHasDwgGotChildren(key.DWGNO, key.SHEETNO, key.DBSOURCE) && isOwn(document)) ||
           std::ranges::any_of(findDocuments(foldersAround(document)), isOwn);
}

void tellOfOtherApplication(const DocKey& folder, const QList<DocKey>& documents) {
    const auto application = findDocument(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE);
    if (!application) return;
    QStringList others;
    for (const QString& field : {glb_strSubIDField, glb_strBcIDField}) {
        const DocText text = docText(field);
        const QString its = text ? text(*application) : QString();
        if (its.isEmpty()) continue;
        for (const auto& document : findDocuments(documents))
            if (const QString own = document ? text(*document) : QString();
                !own.isEmpty() && !values::same(own, its))
                others += sheetName(*document) + ": " + GetFieldLabel(field) + ' ' + own;
    }
    if (!others.isEmpty())
        ask::message(
            "These still say that they belong to another application:\r\n" + others.join("\r\n") +
                "\r\n\r\nTheir applicant is found by that, and they are published there. Take them off the "
                "web site if need be, and then correct it in their properties.",
            ask::Icon::Exclamation);
}

bool isConsultationComments(const QString& fileName) {
    return fileName.contains(u"ConsultationComments", Qt::CaseInsensitive);
}

bool isConsultationComments(const DocRecord& document) {
    return values::same(fnSafeTrim(document.DRGTYPE), u"PARLEYCOMMENTS");
}

bool areEarlierComments(const QString& file, const DocRecord& ours) {
    return (isConsultationComments(ours) || isConsultationComments(GetFileNameOfPath(file))) &&
           isNewerCopy(ours.DWGFILE, file);
}

QList<DocKey> foldersAround(const DocRecord& document) {
    DocKey filed = GetDocKey(document);
    QList<DocKey> folders = ReturnParentFolders(filed);
    if (folders.isEmpty() && isInRegister(document, u"MAIN"))
        if (const auto inForce = otherInForce(document)) {
            filed = GetDocKey(*inForce);
            folders = ReturnParentFolders(filed);
        }
    // What came with a submission may lie in another one's folder here, as an example.
    const QString other = isInRegister(document, u"ARCH") ? "MAIN" : "ARCH";
    if (folders.isEmpty() || !submissionIdOf(document).isEmpty())
        folders += ReturnParentFolders({filed.DWGNO, filed.SHEETNO, other});
    // A form that has been corrected keeps a copy of its folder.
    for (DocKey& folder : folders)
        if (registerKey(folder.DBSOURCE) == u"ARCH")
            folder = replacementsOf({folder}).first().value_or(folder);
    return folders;
}

QStringList otherReferences(const DocRecord& document, const QString& reference) {
    if (!submissionIdOf(document).isEmpty() || !backOfficeIdOf(document).isEmpty()) return {};
    QStringList others;
    for (const auto& folder : findDocuments(foldersAround(document)))
        if (const QString its = folder ? backOfficeIdOf(*folder) : QString();
            !its.isEmpty() && !values::same(its, reference) && !others.contains(its, Qt::CaseInsensitive))
            others += its;
    return others;
}

QString noteOnOtherReferences(const DocRecord& document, const QString& reference) {
    const QStringList others = otherReferences(document, reference);
    return others.isEmpty()
               ? QString()
               : sheetName(document) +
                     " belongs to several applications, and is taken off the web site under " + reference +
                     " only.\r\nIf it was published under " + others.join(" or ") + ", too, it stays there";
}

void fileWithOtherSheet(const DocKey& other, const DocKey& sheet) {
    if (!values::same(other.DWGNO, sheet.DWGNO) || values::same(other.SHEETNO, sheet.SHEETNO)) return;
    auto document = findDocument(other.DWGNO, other.SHEETNO, other.DBSOURCE);
    if (!document || submissionIdOf(*document).isEmpty()) return;
    if (const auto inForce = otherInForce(*document)) document = inForce;
    // Beside the form, its second page would count as another form.
    const DocKey first = GetDocKey(*document);
    if (fnHasDwgGotChildren(first.DWGNO, first.SHEETNO, first.DBSOURCE)) return (void)Addtofold(first, sheet);
    for (const DocKey& key : foldersAround(*document))
        if (const auto folder = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
            folder && !isOfOtherSubmission(*document, *folder))
            return (void)Addtofold(key, sheet);
}
