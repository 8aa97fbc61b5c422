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
#include "startup/operations.h"
#include "submissions/applications.h"
#include "submissions/publishing.h"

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

}  // namespace

void bringReferencesUpToDate(QList<DocRecord>& papers) {
    QStringList wanted, names;
    for (const DocRecord& paper : std::as_const(papers)) {
        wanted += newReferenceOf(paper);
        if (!wanted.last().isEmpty())
            names += sheetName(paper) + ": " + backOfficeIdOf(paper) + " instead of " + wanted.last();
    }
    if (names.isEmpty()) return;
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
}
