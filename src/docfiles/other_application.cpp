#include "docfiles/other_application.h"

#include "config/doc_value.h"
#include "config/state.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"

namespace {

QString submissionOf(const DocRecord& document) {
    const DocText text = docText(glb_strSubIDField);
    return text ? text(document) : QString();
}

}  // namespace

bool isOfOtherSubmission(const DocRecord& document, const DocRecord& application) {
    const QString its = submissionOf(application), own = submissionOf(document);
    return !its.isEmpty() && !own.isEmpty() && !values::same(own, its);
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

void fileWithOtherSheet(const DocKey& other, const DocKey& sheet) {
    if (!values::same(other.DWGNO, sheet.DWGNO) || values::same(other.SHEETNO, sheet.SHEETNO)) return;
    const auto document = findDocument(other.DWGNO, other.SHEETNO, other.DBSOURCE);
    if (!document || submissionOf(*document).isEmpty()) return;
    QList<DocKey> folders = ReturnParentFolders(other);
    if (folders.isEmpty())
        folders = ReturnParentFolders({other.DWGNO, other.SHEETNO, "ARCH"});  // it is closed
    for (const DocKey& key : std::as_const(folders))
        if (const auto folder = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
            folder && key != other && !isOfOtherSubmission(*document, *folder))
            (void)Addtofold(key, sheet);
}
