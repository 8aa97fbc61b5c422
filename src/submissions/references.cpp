#include "submissions/references.h"

#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/application_papers.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/change.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"
#include "submissions/applications.h"
#include "submissions/publish_tables.h"

namespace {

/// The one that its application has instead; empty when there is nothing to be corrected.
QString newReferenceOf(const DocRecord& paper) {
    const QString own = backOfficeIdOf(paper);
    // Others have only what somebody has typed there.
    if (own.isEmpty() || (submissionIdOf(paper).isEmpty() && !isAddition(paper))) return {};
    const auto folders = findDocuments(foldersAround(paper));
    bool isMoved = isAddition(paper) && !folders.isEmpty();
    for (const auto& folder : folders) {
        if (folder && values::same(backOfficeIdOf(*folder), own)) return {};
        isMoved &= folder && isOfOtherSubmission(paper, *folder);
    }
    // It was filed with the wrong application first. An example lies in its own one's folder, too.
    const QString its = backOfficeIdOf(isMoved ? *folders.first() : formOf(paper));
    return values::same(its, own) || !fnIsDocPublishable(GetDocKey(paper)) ? QString() : its;
}

/// One of our own letters may lie in the folders of several applications.
std::optional<QString> referenceMeant(const DocRecord& document, const QString& found, bool unpublish) {
    const QStringList all = QStringList(found) + otherReferences(document, found);
    if (found.isEmpty() || all.size() == 1) return found;
    for (const QString& one : all)
        if (ask::confirmed(
                sheetName(document) + " belongs to several applications: " + all.join(", ") + ".\r\n\r\n" +
                    (unpublish ? "Take it off the web site under " : "Publish it with ") + one + " ?",
                ask::Icon::Question, ask::productName, 2))
            return one;
    return {};
}

}  // namespace

bool bringReferencesUpToDate(QList<DocRecord>& papers) {
    QStringList wanted, names;
    for (const DocRecord& paper : std::as_const(papers)) {
        wanted += newReferenceOf(paper);
        if (!wanted.last().isEmpty())
            names += sheetName(paper) + ": " + backOfficeIdOf(paper) + " instead of " + wanted.last();
    }
    if (names.isEmpty()) return false;
    const bool isAgreed = ask::confirmed(
        "These don't have the reference of their application:\r\n" + firstOf(names).join("\r\n") +
            "\r\n\r\nGive them that, and publish them under it ?\r\nIf they are on the web site "
            "under the other one, answer No and choose UnPublish first.",
        ask::Icon::Exclamation, ask::productName, 2);
    QList<DocRecord> left;
    for (qsizetype at = 0; at < papers.size(); ++at) {
        if (wanted[at].isEmpty()) {
            left += papers[at];
        } else if (isAgreed && !refused(objectionTo(Operation::Change, papers[at]))) {
            DocRecord corrected = papers[at];
            memberOfField(glb_strBcIDField.trimmed())->set(corrected, wanted[at]);
            const ChangeResult result = changeDocument(papers[at], corrected);
            if (!result) throw Failure(result.error);
            left += result.document;
        }
    }
    papers = left;
    return true;
}

QString referenceOf(const DocRecord& document, bool unpublish, const QString& application) {
    const QString own = backOfficeIdOf(document);
    if (!own.isEmpty()) return own;
    if (!application.isEmpty()) return application;
    const QString related = subGetRelatedBoID(GetDocKey(document), unpublish);
    if (!related.isEmpty()) return related;
    // Another revision has taken its place in the application, which may be closed by now.
    for (const DocRecord& other : othersEverInForce(document))
        if (const QString its = subGetRelatedBoID(GetDocKey(other), unpublish); !its.isEmpty()) return its;
    return {};
}

std::optional<QString> referenceFor(const DocRecord& document, bool unpublish, const QString& application) {
    if (!application.isEmpty()) return referenceOf(document, unpublish, application);
    QList<DocRecord> papers{document};
    if (!unpublish) (void)bringReferencesUpToDate(papers);
    if (papers.isEmpty()) return {};
    return referenceMeant(papers[0], referenceOf(papers[0], unpublish), unpublish);
}
