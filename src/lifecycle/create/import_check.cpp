#include "lifecycle/create/import_check.h"

#include <QRegularExpression>
#include <algorithm>

#include "docfiles/file_copies.h"
#include "docfiles/numbers.h"
#include "docfiles/received_names.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/import_warnings.h"
#include "lifecycle/create/predecessor.h"
#include "parts/side_files.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/values/values.h"
#include "register/distribution.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/access_rights.h"
#include "startup/operations.h"

namespace {

QString described(const DocRecord& document) {
    return "Doc No. " + fnSafeTrim(document.DWGNO) + " Sht. " + fnSafeTrim(document.SHEETNO) +
           "\r\nTitle:" + fnSafeTrim(document.TITLE);
}

/// A number can't be kept from somebody who asks for it, but a title can.
QString describedForUser(DocRecord document) {
    if (!mayKnowOf(document)) document.TITLE.clear();
    return described(document);
}

/// A document may have got another number since its file was named, or two numbers may give one name.
bool isFileNameTaken(const DocRecord& incoming) {
    const QString name =
        MakeRealFileName({}, fnSafeTrim(incoming.DWGNO), incoming.SHEETNO, incoming.REVDESCRIPTION);
    return std::ranges::any_of(QStringList{"MAIN", "ARCH", "SCAN"}, [&](const QString& source) {
        const BorrowedTable documents("NEWMAIN", source);
        return documents->read("SELECT 1 FROM " + documents.quoted() + " WHERE [DRGNO] = ?", {name}).next();
    });
}

bool follows(const QString& legend, const QString& before) {
    if (legend.isEmpty() || before.isEmpty()) return false;
    if (const double number = values::number(legend); number > 0) return number == values::number(before) + 1;
    // B2 comes after A2, but the next available one would be B.
    return legend.size() == 1 && legend[0].unicode() == before[0].unicode() + 1;
}

struct Conflict {
    QString problem;
    QStringList offered;
};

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

bool keepsStatedRevision(const QString& solution) {
    return solution == solutions::statedRevision || solution == solutions::latestAtStated;
}

/// A change that is being signed, or was rejected, is still one: it has to be completed before another
/// revision.
Status stateOf(const DocRecord& document) {
    const Status status = statusOf(document);
    const bool hasOwnRow = isIssued(document) || isUnderChange(document) || status == Status::Archived;
    return !hasOwnRow && previousVersionOf(document) ? Status::ReleasedForChange : status;
}

/// Takes out the solutions that the person has no right to. `named` is the document that would get another
/// file, `latest` the revision that would give way. An earlier one than that takes nobody's place.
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
        forbid(QStringList(solutions::nextRevision) +
                   (earlier ? QStringList() : QStringList(solutions::latestAtStated)),
               operationFor(stateOf(latest) == Status::ReleasedForChange ? Predecessor::Fate::Relieved
                                                                         : Predecessor::Fate::Archived),
               latest);
    if (status.withheld.contains(solutions::nextRevision))
        status.status += "\r\nLeave the next revision to somebody who may: \"" + solutions::nextSheet +
                         "\" makes your file another sheet of " + fnSafeTrim(latest.DWGNO) + '.';
}

/// What all revisions of a drawing have in common.
constexpr QString DocRecord::*description[] = {
    &DocRecord::CUSTOMER, &DocRecord::DRGTYPE, &DocRecord::VMUSER1,         &DocRecord::VMUSER2,
    &DocRecord::VMUSER3,  &DocRecord::VMUSER4, &DocRecord::VMUSER5,         &DocRecord::VMUSER6,
    &DocRecord::VMUSER7,  &DocRecord::VMUSER8, &DocRecord::VMUSER9,         &DocRecord::VMUSER10,
    &DocRecord::NOTES,    &DocRecord::PARTNO,  &DocRecord::DRAWINGREGISTER, &DocRecord::SCALE,
    &DocRecord::TITLE,    &DocRecord::PROJECT};

void takeOver(DocRecord& incoming, const DocRecord& archived) {
    for (const auto member : description) incoming.*member = archived.*member;
    incoming.USE = "NO";
}

/// An issued revision still names its predecessor, but has replaced it already.
bool isToReplace(const DocRecord& next, const DocRecord& previous) {
    return isUnderChange(next) && values::same(fnSafeTrim(next.TMPOS), fnSafeTrim(previous.DWGNO));
}

/// "Programme.xlsx" comes anew each week, or as "Programme (1).xlsx" when it was downloaded. What got its
/// revision from us has none for its sender. "A-101-B.pdf" has, and keeps its name in the revisions that we
/// make of it. So has one whose side file tells it.
bool isNamedAlike(const DocRecord& one, const DocRecord& other) {
    const auto nameOf = [](const DocRecord& document) {
        static const QRegularExpression again(R"(\s*\(\d+\)$)");
        return RemoveExtension(GetFileNameOfPath(fnSafeTrim(document.SEEDFILE))).remove(again);
    };
    const QString name = nameOf(one);
    if (name.isEmpty() || !values::same(name, nameOf(other))) return false;
    static const QRegularExpression endsInA("[-_ ]A$", QRegularExpression::CaseInsensitiveOption);
    const QString legend = drawingNamed(GetFileNameOfPath(fnSafeTrim(one.SEEDFILE))).revision;
    const bool tellsNone = legend.isEmpty() || (legend == u"A" && !name.contains(endsInA));
    return tellsNone && values::same(fnSafeTrim(one.REVDESCRIPTION), legend.isEmpty() ? "1" : legend);
}

ImportStatus check(DocRecord& incoming) {
    QString number = fnSafeTrim(incoming.DWGNO), sheet = fnSafeTrim(incoming.SHEETNO);
    const QString legend = fnSafeTrim(incoming.REVDESCRIPTION);
    ImportStatus result{.description = described(incoming)};

    QString source = FindDocRegister(number, sheet);
    auto related = latestRevisionOf(incoming);
    if (const auto same = source.isEmpty() && related ? sameRevisionOf(incoming, *related) : std::nullopt) {
        number = fnSafeTrim(same->DWGNO);
        sheet = fnSafeTrim(same->SHEETNO);
        source = same->DBSOURCE;
    }
    if (related && values::same(fnSafeTrim(related->DWGNO), number) && related->DBSOURCE == source)
        related.reset();
    // Two revisions that were made together elsewhere come back together: one is to replace the other.
    if (related && (isToReplace(incoming, *related) || isToReplace(*related, incoming))) related.reset();
    const Status relatedState = related ? stateOf(*related) : Status::Unknown;
    const bool later = related && isEarlier(incoming, *related);
    const bool isOlder = later && !isNamedAlike(incoming, *related);
    result.nextRevision = related && follows(legend, fnSafeTrim(related->REVDESCRIPTION));
    const bool nameIsTaken = source.isEmpty() && isFileNameTaken(incoming);
    // A scan may share the number; the drawing's other revisions count all the same.
    const auto existing =
        source.isEmpty() || source == u"SCAN" ? std::nullopt : findDocument(number, sheet, source);
    const auto& ours = existing ? existing : related;
    const bool isList = ours && isPartsListFile(incoming.SEEDFILE) && !isPartsListFile(ours->DWGFILE);
    const auto AddResolveSettings = [&](Conflict conflict, const QString& details) {
        // They would make a revision beside the one that is under way, or a file of the other's name.
        if (relatedState == Status::ReleasedForChange) conflict.offered.removeAll(solutions::nextRevision);
        if (nameIsTaken) conflict.offered.removeIf(keepsStatedRevision);
        // Remarks and parts lists may come alone, and make no drawing. A list is for its own revision only.
        if (isList && related)
            conflict.offered.clear();
        else if (isList ||
                 (conflict.offered.contains(solutions::markUps) && drawing::isMarkupFile(incoming.SEEDFILE)))
            conflict.offered = {solutions::markUps};
        result.status = conflict.problem + "\r\n" + details;
        if (isList && related) result.status += "\r\nYours is a parts list, which needs its own drawing.";
        result.solutions = conflict.offered + QStringList(solutions::cancel);
    };

    if (existing) {
        const Status status = stateOf(*existing);
        const bool tellsRelated = status == Status::Archived && later;
        AddResolveSettings(withExisting(status, later),
                           tellsRelated ? describedForUser(*related) : result.description);
        if (tellsRelated)
            tellWhatItCameAs(result, *related, incoming);
        else
            tellWhatDiffers(result, *existing, incoming);
        withhold(result, *existing, related ? *related : *existing, later);
        tellWhatReplacingLeaves(result, *existing, incoming);
        tellThatItWasSent(result, *existing, incoming.SEEDFILE);
        tellWhatIsReplaced(result, *existing, incoming.SEEDFILE);
        tellWhatHasCome(result, later && !isOlder ? *related : *existing, incoming.SEEDFILE);
        if (!related && result.solutions.contains(solutions::markUps) && isOtherTypeOf(*existing, incoming))
            result.status += "\r\n\"" + solutions::markUps + "\" puts it beside that.";
    } else if (related && (related->DBSOURCE == u"MAIN" || later)) {
        AddResolveSettings(withRelated(relatedState, later, result.nextRevision), describedForUser(*related));
        tellWhatItCameAs(result, *related, incoming);
        withhold(result, *related, *related, later);
        if (relatedState == Status::ReleasedForChange && result.solutions.contains(solutions::latestAtStated))
            result.status += "\r\nAs the latest document it takes the place of " + sheetName(*related) +
                             ", which goes to Recycle.";
        tellWhatReplacingLeaves(result, *related, incoming);
        tellWhatIsReplaced(result, *related, incoming.SEEDFILE);
    } else if (source.isEmpty() && !nameIsTaken) {
        if (related && mayKnowOf(*related)) takeOver(incoming, *related);
        result.status = "Ok";
        if (const auto like = related ? std::nullopt : mayBeRevisionOf(incoming); like && mayKnowOf(*like))
            result.hint = "May be a revision of " + sheetName(*like) + ": then give it that number";
    }
    const auto& latest = related ? related : existing;
    if (latest && result.isConflict()) tellOtherProject(result, *latest, incoming);
    if (latest && !isOlder) tellOtherLegend(result, *latest, incoming);
    // Of one that is still in force here, the later one is our own draft.
    if (isOlder && !(existing && isInRegister(*existing, u"MAIN"))) tellThatItIsOlder(result, *related);
    return result;
}

}  // namespace

std::optional<ImportStatus> subCheckImportStatus(DocRecord& incoming) {
    std::optional<ImportStatus> status;
    attempt(
        "errsubCheckImportStatus:", [&] { status = check(incoming); }, ask::Icon::Exclamation);
    return status;
}

void describeByOurs(DocRecord& incoming) {
    const auto ours = latestRevisionOf(incoming);
    if (!ours || !mayKnowOf(*ours)) return;
    for (const auto member : description)
        if (fnSafeTrim(incoming.*member).isEmpty()) incoming.*member = (*ours).*member;
}

void forgetOurs(DocRecord& incoming, const DocRecord& underEarlierNumber, const DocRecord& sent) {
    const auto ours = latestRevisionOf(underEarlierNumber);
    if (!ours || !mayKnowOf(*ours)) return;
    for (const auto member : description)
        if (const QString value = fnSafeTrim((*ours).*member);
            !value.isEmpty() && fnSafeTrim(incoming.*member) == value)
            incoming.*member = sent.*member;
}
