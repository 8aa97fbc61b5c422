#include "docfiles/sent_together.h"

#include "docfiles/application_papers.h"
#include "docfiles/numbers.h"
#include "docfiles/outdated_files.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/read.h"
#include "startup/access_rights.h"
#include "startup/operations.h"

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

/// Each that may not be meant, and why.
QStringList hardlyMeant(const QList<DocRecord>& documents) {
    QList<DocKey> keys;
    for (const DocRecord& document : documents)
        if (const DocKey key = GetDocKey(document); !key.DWGNO.isEmpty()) keys += key;  // it may have gone
    const auto ofApplicant =
        std::ranges::find_if(documents, [](const auto& one) { return !submissionIdOf(one).isEmpty(); });
    // A standard detail goes out with drawings every day, also where only a few may change it.
    const QList<DocKey> restricted = ofApplicant == documents.end()
                                         ? keptFromOthers(keys, keys, KeptBy::ItsTrustees)
                                         : keptFromOthers(keys, {GetDocKey(*ofApplicant)});
    const auto whyNot = [&](const DocRecord& document) -> QString {
        const bool isInForce = isIssued(document) && !isReplaced(document);
        if (!isInForce &&
            std::ranges::any_of(documents, [&](const auto& one) { return isOtherRevision(document, one); }))
            return isReplaced(document) ? "which has been replaced" : "which isn't issued yet";
        if (ofApplicant != documents.end() && isOfOtherSubmission(document, *ofApplicant) &&
            !areOfOneCase(document, *ofApplicant))
            return "which belongs to another application than " + sheetName(*ofApplicant);
        // What is closed to the sender himself doesn't go.
        const bool isRestricted =
            restricted.contains(GetDocKey(document)) && objectionTo(Operation::View, document).isEmpty();
        return isRestricted ? "which its trustees keep from others" : "";
    };
    QStringList lines;
    for (const DocRecord& document : documents)
        if (const QString why = whyNot(document); !why.isEmpty()) lines += sheetName(document) + ", " + why;
    return lines;
}

QStringList marksOf(const QList<DocRecord>& documents) {
    QStringList marks;
    for (const DocRecord& document : documents) marks += markOfFile(document);
    return marks;
}

}  // namespace

bool mayGoTogether(const QList<DocRecord>& documents) {
    QStringList lines = hardlyMeant(documents), agreed,
                seen = lines.isEmpty() ? QStringList() : marksOf(documents);
    // Before he answers, a colleague may go on with a draft, or restrict another document.
    while (std::ranges::any_of(lines, [&](const QString& line) { return !agreed.contains(line); })) {
        if (!ask::confirmed("Some of these may not be meant for whoever gets the others:\r\n" +
                                firstOf(lines).join("\r\n") + "\r\n\r\nSend them all the same ?",
                            ask::Icon::Question, ask::productName, 2))
            return false;
        agreed = std::exchange(lines, hardlyMeant(documents));
        const QStringList before = std::exchange(seen, marksOf(documents));
        for (qsizetype at = 0; at < documents.size(); ++at) {
            if (seen[at] == before[at]) continue;
            const QString line = sheetName(documents[at]) + ", which has been changed just now";
            agreed.removeAll(line);  // that was about the change before this one
            lines.prepend(line);
        }
    }
    return true;
}

bool remarksMayGo(const DocRecord& drawing) {
    return ask::confirmed("Some of these have a .PDF that people have written into, such as " +
                              sheetName(drawing) + ".\r\n\r\nSend it with their remarks ?",
                          ask::Icon::Question, ask::productName, 2);
}

bool mayGoWithRemarks(const QList<DocRecord>& drawings) {
    const auto marked = std::ranges::find_if(drawings, [](const DocRecord& drawing) {
        const Plot plot = plotOf(fnSafeTrim(drawing.DWGFILE));
        return !plot.path.isEmpty() && !plot.isEarlier && hasRemarks(plot.path, Stamps::DontCount);
    });
    return marked == drawings.end() || remarksMayGo(*marked);
}
