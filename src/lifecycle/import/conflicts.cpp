#include "lifecycle/import/conflicts.h"

#include <algorithm>

#include "foundation/text.h"
#include "lifecycle/create/predecessor.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"

Conflict withExisting(Status status, bool later) {
    using namespace solutions;
    switch (status) {
        case Status::Issued:
            return {"Document Exists (Issued)", {nextRevision, nextSheet, markUps}};
        case Status::IssuedUnderChange:
            return {"Document Exists (Issued - Under Change)", {nextSheet, markUps}};
        case Status::ReleasedForChange:
        case Status::ReadyForReissue:
            return {"Document Exists (Under Modification)", {replace, nextSheet, markUps}};
        case Status::Archived:
            return {
                later ? "The Document Exists (Archived) and also a later one" : "Document Exists (Archived)",
                {nextRevision, nextSheet, markUps}};
        default:
            break;
    }
    return {"Document Exists (Non-Issued)", {replace, nextRevision, nextSheet, markUps}};
}

Conflict withRelated(Status status, bool later, bool isNext) {
    using namespace solutions;
    const QString text =
        QString("The document does not exist but a %1 Document Exists").arg(later ? "later" : "related");
    const QStringList asLatest = isNext ? QStringList() : QStringList(latestAtStated);
    const QStringList asStated = later && !isNext ? QStringList(statedRevision) : QStringList();
    switch (status) {
        case Status::Issued:
            return {text + " (Issued) - Details:", asLatest + QStringList{nextRevision, nextSheet, markUps}};
        case Status::IssuedUnderChange:
            return {text + " (Issued - Under Change)- Details:", {nextSheet, markUps}};
        case Status::ReleasedForChange:
        case Status::ReadyForReissue:
            return {text + " (Under Modification)- Details:",
                    (later ? QStringList() : QStringList(latestAtStated)) + QStringList{replace, nextSheet}};
        case Status::Archived:
            return {text + " (Archived)- Details:", asStated + QStringList{nextRevision, nextSheet}};
        default:
            break;
    }
    return {text + " (Non-Issued)- Details:",
            QStringList(replace) + asLatest + QStringList{nextRevision, nextSheet}};
}

Status stateForImport(const DocRecord& document) {
    const Status status = statusOf(document);
    const bool hasOwnRow = isIssued(document) || isUnderChange(document) || status == Status::Archived;
    return !hasOwnRow && previousVersionOf(document) ? Status::ReleasedForChange : status;
}

void withhold(ImportStatus& status, const DocRecord& named, const DocRecord& latest, bool earlier) {
    const auto forbid = [&](const QStringList& some, Operation operation, const DocRecord& document) {
        if (std::ranges::none_of(some, [&](const auto& one) { return status.solutions.contains(one); }))
            return;
        for (const Objection& against : objectionsTo(operation, document)) {
            if (against.kind != Objection::Person) continue;
            for (const QString& one : some)
                if (status.solutions.removeAll(one) > 0) status.withheld.append(one);
            status.status += "\r\n" + against.text;
            return;
        }
    };
    forbid({solutions::replace}, Operation::ReplaceFile, named);
    if (isInRegister(latest, u"MAIN"))
        forbid(
            QStringList(solutions::nextRevision) +
                (earlier ? QStringList() : QStringList(solutions::latestAtStated)),
            operationFor(stateForImport(latest) == Status::ReleasedForChange ? Predecessor::Fate::Relieved
                                                                             : Predecessor::Fate::Archived),
            latest);
    if (status.withheld.contains(solutions::nextRevision))
        status.status += "\r\nLeave the next revision to somebody who may: \"" + solutions::nextSheet +
                         "\" makes your file another sheet of " + fnSafeTrim(latest.DWGNO) + '.';
}
