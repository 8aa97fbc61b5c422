#include "lifecycle/import/older_revisions.h"

#include <compare>

#include "foundation/text.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/untold_revisions.h"
#include "lifecycle/import/as_sent.h"
#include "lifecycle/import/warnings.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/revisions.h"
#include "startup/access_rights.h"

namespace {

/// How the sender's revision compares to the one that ours was for him, if that has another legend here.
std::partial_ordering comparedAsSent(const DocRecord& ours, const DocRecord& incoming) {
    const QString cameAs = revisionInName(ours), comesAs = revisionInName(incoming);
    return ours.DSIZE == importedBase && !cameAs.isEmpty() && !comesAs.isEmpty() &&
                   !values::same(cameAs, fnSafeTrim(ours.REVDESCRIPTION))
               ? RevisionOrder(ours.DRAWINGREGISTER).legends(comesAs, cameAs)
               : std::partial_ordering::unordered;
}

QString bothAsSent(const DocRecord& ours, const DocRecord& incoming) {
    return "\r\nTake care: " + sheetName(ours) + " came as revision " + revisionInName(ours) +
           ", and your file as " + revisionInName(incoming) + '.';
}

}  // namespace

void tellOtherLegend(ImportStatus& status, const DocRecord& latest, const DocRecord& incoming) {
    if (status.solutions.contains(solutions::replace) &&
        !values::same(fnSafeTrim(latest.REVDESCRIPTION), fnSafeTrim(incoming.REVDESCRIPTION)))
        status.status += "\r\n\"" + solutions::replace + "\" leaves it revision " +
                         fnSafeTrim(latest.REVDESCRIPTION) + '.';
    if (!status.solutions.contains(solutions::nextRevision) || fnSafeTrim(latest.DRAWINGREGISTER).isEmpty())
        return;
    const QString legend = GetNextRevision(latest).legend;
    if (!legend.isEmpty() && !values::same(legend, fnSafeTrim(incoming.REVDESCRIPTION)))
        status.status += "\r\n\"" + solutions::nextRevision + "\" makes it revision " + legend + '.';
}

void tellThatItIsOlder(ImportStatus& status, const DocRecord& later, const DocRecord& incoming,
                       bool isArchived) {
    // A revision that its sender corrected became the next one here. His own next one only seems older then.
    const bool isAhead = !isArchived && comparedAsSent(later, incoming) >= 0,
               isCertain = isArchived || (!isAhead && !tellsNoRevision(incoming));
    // Where that only puts it into the archive, the latest at its stated revision is as good.
    tellFirst(status, (isCertain ? "Older than " : "May be older than ") + fnSafeTrim(later.DWGNO),
              isAhead || status.solutions.contains(solutions::latestAtStated) ? "" : solutions::cancel);
    if (isAhead)
        status.status += bothAsSent(later, incoming) + " Look which one is later.";
    else
        status.status += "\r\nTake care: your file is OLDER than " + sheetName(later) +
                         (isCertain ? "." : ", or its name lacks the revision: then type that.");
    const auto tellEffect = [&](const QString& solution, const QString& effect) {
        if (status.solutions.contains(solution)) status.status += "\r\n\"" + solution + "\" " + effect;
    };
    tellEffect(solutions::latestAtStated, "only puts it into the archive.");
    tellEffect(solutions::nextRevision,
               isAhead ? "REPLACES that drawing by yours." : "REPLACES the later drawing by yours.");
}

void tellThatItMayBeOlder(ImportStatus& status, const DocRecord& latest, const DocRecord& incoming) {
    const QString ours = fnSafeTrim(latest.REVDESCRIPTION), theirs = fnSafeTrim(incoming.REVDESCRIPTION);
    if (!status.solutions.contains(solutions::latestAtStated) || ours.isEmpty() || theirs.isEmpty() ||
        tellsNoRevision(incoming) ||
        RevisionOrder(latest.DRAWINGREGISTER).legends(theirs, ours) != std::partial_ordering::unordered)
        return;
    // Most count P01, P02, C01, and none go on from C01 with P02.
    const bool isPreliminary = theirs.startsWith(u'P') && ours.startsWith(u'C');
    tellFirst(status, "May be older than " + fnSafeTrim(latest.DWGNO),
              isPreliminary ? solutions::cancel : QString());
    status.status += "\r\nTake care: " + theirs + " may come before " + ours + " or after it. \"" +
                     solutions::latestAtStated + "\" REPLACES that drawing by yours.";
}

void tellThatOursCameLater(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming) {
    if (!(comparedAsSent(existing, incoming) < 0) || !mayKnowOf(existing)) return;
    tellFirst(status, "Older than " + fnSafeTrim(existing.DWGNO), solutions::cancel);
    status.status += bothAsSent(existing, incoming);
}
