#include "docfiles/drafts.h"

#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "register/document_state.h"

bool maySendDrafts(const QList<DocRecord>& documents) {
    QStringList drafts;
    for (const DocRecord& draft : documents) {
        const auto isReplacedByIt = [&](const DocRecord& one) {
            return isIssued(one) && values::same(fnSafeTrim(one.DWGNO), fnSafeTrim(draft.TMPOS)) &&
                   values::same(fnSafeTrim(one.SHEETNO), fnSafeTrim(draft.SHEETNO));
        };
        if (!isIssued(draft) && std::ranges::any_of(documents, isReplacedByIt)) drafts += sheetName(draft);
    }
    if (drafts.isEmpty()) return true;
    return ask::confirmed("These are not issued yet, and would go beside the revisions in force:\r\n" +
                              firstOf(drafts).join("\r\n") + "\r\n\r\nSend them all the same ?",
                          ask::Icon::Question, ask::productName, 2);
}
