#include "submissions/providers.h"

#include "docfiles/application_papers.h"
#include "foundation/provided.h"
#include "foundation/rows_of.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "register/history.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/state.h"
#include "submissions/applications.h"
#include "submissions/publish_requests.h"
#include "submissions/publish_tables.h"
#include "submissions/references.h"
#include "submissions/tasks.h"

namespace {

/// What a document may be called on the web site: an approval has given it another number, and left none of
/// the earlier one. The number of a revision that is registered still is that one's.
QList<DocKey> namesOnSite(const DocRecord& document) {
    QList<DocKey> names{GetDocKey(document)};
    const QString legend = document.REVDESCRIPTION.trimmed();
    if (legendAtEnd(names[0].DWGNO, legend) == 0) return names;
    for (const HistoryItem& step : historyOf(names[0])) {
        const bool hasBefore = !step.Revfrom.isEmpty() && step.Revfrom != u"0";
        if (!hasBefore || !values::same(step.Revto, legend) || values::same(step.Revfrom, legend)) continue;
        DocKey before = names[0];
        before.DWGNO = numberAt(before.DWGNO, legend, step.Revfrom);
        if (FindDocRegister(before.DWGNO, before.SHEETNO).isEmpty()) names += before;
    }
    return names;
}

}  // namespace

bool ForLifeCycle::isPublishable(const QList<DocKey>& documents) {
    return arePublishable(documents).contains(true);
}

bool ForLifeCycle::mayBePublic(const QList<DocKey>& documents) {
    return std::ranges::any_of(onWebSite(documents), &OnWebSite::mayBePublic);
}

QString ForLifeCycle::backOfficeId(const DocRecord& document, bool unpublish, const QString& application) {
    return referenceOf(document, unpublish, application);
}

std::optional<QString> ForLifeCycle::referenceFor(const DocRecord& document, bool unpublish,
                                                  const QString& application) {
    return ::referenceFor(document, unpublish, application);
}

bool ForLifeCycle::AddPublishRequest(const DocRecord& document, const QString& backOfficeId, bool unpublish) {
    bool isAdded = false;
    for (const DocKey& name : unpublish ? namesOnSite(document) : QList{GetDocKey(document)})
        isAdded |= ::AddPublishRequest(name, "", backOfficeId, unpublish);
    return isAdded;
}

void ForLifeCycle::prevent(const DocRecord& document) {
    subSetPublishTag(GetDocKey(document), false);
}

bool ForLifeCycle::takeBackRequest(const DocRecord& document) {
    return ::takeBackRequest(GetDocKey(document));
}

void ForLifeCycle::requestsFollow(const DocKey& before, const DocKey& now) {
    moveTaskDocs(before, now);
}

void ForLifeCycle::staysOffWebSite(const DocKey& before, const DocKey& next) {
    const bool isOff = takenOff({before.DWGNO}).contains(matchKey(before.DWGNO, before.SHEETNO));
    if (isOff && !wasPublished(next)) setTakenOff(next, true);
}

std::function<void()> ForDeletion::withdrawalOf(const DocRecord& document) {
    if (!glb_blnTesser) return {};
    const QString reference = referenceOf(document, true);
    if (reference.isEmpty()) return {};
    const QString note = onWebSite({GetDocKey(document)}).first().mayBePublic
                             ? noteOnOtherReferences(document, reference)
                             : QString();
    // Also without its mark: that may have been taken away since it was published.
    return [=, names = namesOnSite(document)] {
        for (const DocKey& name : names) AddPublishRequest(name, "", reference, true);
        if (!note.isEmpty())
            ask::message(note + ". Ask whoever looks after the web site to take it off",
                         ask::Icon::Exclamation);
    };
}

void ForWorkflow::addResult(const DocRecord& document, const QString& subtype) {
    addResultTask(document, subtype);
}

QString ForTransmittals::fnGetAppContactEmail(const DocKey& document) {
    return ::fnGetAppContactEmail(document);
}

QString ForTransmittals::applicationReference(const DocRecord& document) {
    const QString reference = backOfficeIdOf(document);
    return reference.isEmpty() ? submissionIdOf(document) : reference;
}

QString ForTransmittals::subGetNewAttNo(const DocKey& application, const QString& suffix, int offset) {
    return ::subGetNewAttNo(application, suffix, offset);
}
