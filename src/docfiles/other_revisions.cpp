#include "docfiles/other_revisions.h"

#include "docfiles/numbers.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "register/document_state.h"

namespace {

bool isReplaced(const DocRecord& document) {
    return isInRegister(document, u"ARCH");
}

/// Whether a document is what its drawing was before the other one, or will be after it.
bool isOtherRevision(const DocRecord& document, const DocRecord& inForce) {
    const auto drawing = [](const DocRecord& one) {
        return withoutLegend(fnSafeTrim(one.DWGNO), one.REVDESCRIPTION);
    };
    return isIssued(inForce) && !isReplaced(inForce) &&
           values::same(fnSafeTrim(document.SHEETNO), fnSafeTrim(inForce.SHEETNO)) &&
           (isReplaced(document)
                ? values::same(drawing(document), drawing(inForce))
                : !isIssued(document) && values::same(fnSafeTrim(document.TMPOS), fnSafeTrim(inForce.DWGNO)));
}

}  // namespace

bool mayGoBesideInForce(const QList<DocRecord>& documents) {
    QStringList others;
    for (const DocRecord& one : documents)
        if (std::ranges::any_of(documents, [&](const auto& other) { return isOtherRevision(one, other); }))
            others +=
                sheetName(one) + (isReplaced(one) ? ", which has been replaced" : ", which isn't issued yet");
    return others.isEmpty() ||
           ask::confirmed("These would go beside the revisions in force:\r\n" + firstOf(others).join("\r\n") +
                              "\r\n\r\nSend them all the same ?",
                          ask::Icon::Question, ask::productName, 2);
}
