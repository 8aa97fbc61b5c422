#include "startup/operation_table.h"

#include "foundation/file_helpers.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/values/failure.h"
#include "register/history.h"
#include "register/read.h"
#include "register/receipts.h"
#include "register/revisions.h"
#include "startup/access_rights.h"

using namespace operations;

namespace {

using Kind = Objection::Kind;

const QString notCollected =
    QStringLiteral("The document must be in the main database and online\r\nto perform this task");

QString hiddenStatus(const Rights&, const DocRecord& document) {
    return maySeeStatus(document.ISSUE)
               ? QString()
               : "You may see issued documents only, and " + sheetName(document) + " isn't issued";
}

bool drewIt(const DocRecord& document) {
    return values::same(fnSafeTrim(document.DRAWNBY), fnSafeTrim(glb_strUserName));
}

/// Remarks that somebody has sent, and what was drawn on a laptop of ours, leave the same step.
bool wasReceived(const DocRecord& document) {
    const DocKey key = GetDocKey(document);
    return std::ranges::any_of(historyOf(key),
                               [&](const HistoryItem& step) {
                                   return step.Revto == fnSafeTrim(document.REVDESCRIPTION) &&
                                          step.reason.startsWith(receivedWith);
                               }) &&
           rowsAreThere({receiptsOf(key)}).first();
}

/// Who drew a received revision elsewhere may be called like somebody here.
QString onlyApproversAndTheAuthor(const Rights& rights, const DocRecord& document) {
    return rights.Approve || (drewIt(document) && !wasReceived(document))
               ? QString()
               : "You do not have the security rights to Approve this drawing";
}

/// What is in force gives way to a release. A revision from outside is none the less one.
QString releasersOfIssued(const Rights& rights, const DocRecord& document) {
    return rights.Release || statusOf(document) != Status::Issued
               ? QString()
               : sheetName(document) + " is issued, and you do not have the rights to release it";
}

/// Others only look at a document that somebody owns, so they don't put another file in its place either.
QString onlyTheOwner(const Rights&, const DocRecord& document) {
    const QString owner = fnSafeTrim(document.CHECKED);
    const bool isFree = owner.isEmpty() || values::same(owner, u"NO");
    return isFree || isOwner(owner, glb_strUserName) ? QString()
                                                     : sheetName(document) + " is checked out to " + owner;
}

bool mayRecycle(const Rights& rights, const DocRecord& document) {
    const Status status = statusOf(document);
    const QString word = fnSafeTrim(document.ISSUE).toUpper();
    if (status == Status::Issued) return rights.Del && rights.Super;
    if (status == Status::Registered) return rights.Del;
    if (status == Status::Unknown || status == Status::Archived || word == u"SCANNED") return rights.Super;
    // While a document is being worked on, only the one who draws it may drop it.
    static const QStringList inWork = {"20%-COMPLETE", "40%-COMPLETE",  "60%-COMPLETE",
                                       "80%-COMPLETE", "100%-COMPLETE", "READY_FOR_CHECKING"};
    return inWork.contains(word) && rights.Del && drewIt(document);
}

QString recyclersByStatus(const Rights& rights, const DocRecord& document) {
    if (mayRecycle(rights, document)) return {};
    QString text =
        wrongState + " or with your security rights\r\nTo delete a document you need the rights to do so.";
    if ((Status::IssuedUnderChange | Status::InWorkflow | Status::ReleasedForChange)
            .testFlag(statusOf(document)))
        text +=
            " A document that is in a change state\r\nCan't be deleted. Either complete the change or Delete "
            "the change first";
    return text;
}

/// Of two revisions that belong together neither goes alone: the one in force would wait for good, and the
/// other would have nothing to replace.
QString goesWithAnother(const DocRecord& document) {
    const Status status = statusOf(document);
    if (!isInRegister(document, u"MAIN") || status == Status::Issued) return {};
    if (QString change = objectionOfItsChange(document); !change.isEmpty()) return change;
    const bool replaces = isUnderChange(document) || !fnSafeTrim(document.TMPOS).isEmpty();
    const auto replaced = replaces && !isIssued(document) ? previousVersionOf(document) : std::nullopt;
    if (!replaced) return {};
    const QString text = sheetName(document) + " is a change to " + sheetName(*replaced) + ". ";
    return text + (status == Status::InWorkflow
                       ? "Let its workflow end, and then issue it or delete the change"
                       : "Either complete the change or Delete the change first");
}

/// What isn't a change to the revision in force takes its place all the same, unless that is the later one.
/// Nor does it come after a later one that somebody has archived.
QString takesPlaceInForce(const DocRecord& document) {
    if (const auto previous = previousVersionOf(document); previous && isIssued(*previous)) return {};
    const QList<DocRecord> others = othersEverInForce(document);
    if (others.isEmpty()) return {};
    const RevisionOrder order(document.DRAWINGREGISTER);
    for (const DocRecord& other : others) {
        if (order.revisions(other, document) != std::partial_ordering::greater) continue;
        return isInRegister(other, u"MAIN")
                   ? sheetName(other) + " is in force, which is later than " + sheetName(document)
                   : sheetName(other) + " was in force and lies in the archive. It is later than " +
                         sheetName(document) + ", so register this file as a later revision";
    }
    const auto inForce = otherInForce(document);
    return inForce ? goesWithAnother(*inForce) : QString();
}

const QList<Row>& table() {
    using R = Rights;
    using T = TrusteeRights;
    using O = Operation;
    static const QList<Row> rows = {
        {.operation = O::View, .own = {&R::ViewDoc}, .trustee = &T::View, .person = hiddenStatus},
        {.operation = O::Edit,
         .own = {&R::EditDoc},
         .trustee = &T::Edit,
         .registers = Main | Archive,
         .exceptIn = issued | Status::InWorkflow | Status::Archived,
         .conditions = FreeToOpen | NotOffline},
        {.operation = O::Change, .own = {&R::EditDoc}, .trustee = &T::Edit},
        {.operation = O::MoveFiles, .own = {&R::EditDoc}, .trustee = &T::Edit, .conditions = Free},
        {.operation = O::TakeOffline,
         .own = {&R::EditDoc},
         .trustee = &T::Edit,
         .conditions = Free | NotCopiedOut},
        {.operation = O::CopyOut,
         .own = {&R::EditDoc},
         .trustee = &T::View,
         .conditions = AtHand | Free,
         .person = hiddenStatus},
        {.operation = O::BringToMain,
         .own = {&R::EditDoc},
         .trustee = &T::Edit,
         .registers = Scans,
         .conditions = Free | NotCopiedOut,
         .words = {{Kind::Register, "Only files from the scan database can be imported"}}},
        {.operation = O::ReplaceFile,
         .own = {&R::EditDoc},
         .trustee = &T::Edit,
         .registers = Main,
         .exceptIn = issued | Status::InWorkflow | Status::Archived,
         .conditions = Free | AtHand | NotCopiedOut | NoWorkflow,
         .person = onlyTheOwner},
        {.operation = O::CollectFile,
         .own = {&R::EditDoc, &R::Del},
         .trustee = &T::Edit,
         .registers = Main,
         .exceptIn = issued | Status::InWorkflow | Status::Archived,
         .conditions = Free | AtHand | NotCopiedOut | NoWorkflow,
         .person = onlyTheOwner,
         .words = {{Kind::Register, notCollected}, {Kind::NotAtHand, notCollected}}},
        {.operation = O::Supersede,
         .trustee = &T::Edit,
         .exceptIn = Status::IssuedUnderChange | Status::InWorkflow,
         .conditions = Free | AtHand | NotCopiedOut | NoWorkflow,
         .person = releasersOfIssued,
         .revisions = goesWithAnother},
        {.operation = O::RenewReport,
         .trustee = &T::Edit,
         .registers = Main,
         .exceptIn = issued | Status::InWorkflow | Status::Archived,
         .conditions = Free | AtHand | NotCopiedOut | NoWorkflow},
        {.operation = O::Archive,
         .own = {&R::Super},
         .trustee = &T::Edit,
         .registers = Main,
         .conditions = Free | NoWorkflow,
         .revisions = goesWithAnother,
         .words = {{Kind::Person, wrongState},
                   {Kind::Workflow,
                    "Unable to archive because the document appears to be in a workflow\r\nID:%2"}}},
        {.operation = O::ArchiveInBatch,
         .own = {&R::Issue},
         .trustee = &T::Edit,
         .registers = Main,
         .exceptIn = Status::InWorkflow,
         .conditions = Free | NoWorkflow,
         .revisions = goesWithAnother,
         .words = {{Kind::Person, "You do not have the rights to archive documents"}}},
        {.operation = O::Recycle,
         .trustee = &T::Edit,
         .conditions = Free | NotCopiedOut | NoWorkflow,
         .person = recyclersByStatus,
         .revisions = goesWithAnother,
         .words = {{Kind::Workflow,
                    "Unable to delete because the document appears to be in a workflow\r\nID:%2"}}},
        {.operation = O::Approve,
         .trustee = &T::Edit,
         .registers = Main,
         .exceptIn = ~Statuses(Status::Issued),
         .conditions = Free,
         .person = onlyApproversAndTheAuthor,
         .words = {{Kind::State, "The selected document is not issued so it can't be approved"}}},
        {.operation = O::Sign, .conditions = Free},
        {.operation = O::AttachToIssueNote, .trustee = &T::Edit, .registers = Main | Archive},
        {.operation = O::Issue,
         .own = {&R::Issue},
         .trustee = &T::Issue,
         .registers = Main,
         .exceptIn = issued,
         .conditions = Free | NotOffline | HasFile,
         .revisions = takesPlaceInForce,
         .words = {{Kind::Person, "You do not have the rights to issue documents"},
                   {Kind::InUse, "Vellumark is unable to issue the document because it is in use"},
                   {Kind::NotAtHand, "Unable to Issue Drawing as it in currently marked as offline"}}},
        {.operation = O::TakeIssued,
         .own = {&R::Release},
         .trustee = &T::Edit,
         .registers = Main,
         .exceptIn = issued | Status::InWorkflow | Status::Archived,
         .conditions = Free | AtHand | NotCopiedOut | NoWorkflow,
         .revisions = takesPlaceInForce},
        {.operation = O::Release,
         .own = {&R::Release},
         .trustee = &T::Edit,
         .registers = Main,
         .exceptIn = ~Statuses(Status::Issued),
         .conditions = Free | NotOffline | HasFile,
         .words = {{Kind::Person, "You do not have the rights to release documents"},
                   {Kind::State, "%1 is not the issued revision"},
                   {Kind::NotAtHand, "Unable to Release Drawing as it in currently marked as offline"}}},
        {.operation = O::DeleteChange,
         .own = {&R::Del},
         .trustee = &T::Edit,
         .registers = Main,
         .exceptIn = ~Statuses(Status::ReleasedForChange),
         .conditions = Free | NotCopiedOut | NoWorkflow,
         .words = {{Kind::Person, "You do not have the rights to delete documents"},
                   {Kind::InUse, "Unable to delete change file as it is in use"}}},
        {.operation = O::EditPartsList,
         .own = {&R::EditPartL},
         .trustee = &T::Edit,
         .registers = Main | Scans,
         .words = {{Kind::Person, "You may not change this parts list"},
                   {Kind::Register, "You may not change this parts list"}}},
        {.operation = O::ChoosePart, .own = {&R::EditDoc}, .trustee = &T::Edit, .registers = Main | Scans},
        {.operation = O::AlterTrustees,
         .own = {&R::EditDoc},
         .trustee = &T::Supervise,
         .words = {{Kind::Person, "Insufficient rights to alter trustees"}}},
        {.operation = O::AskToRegister,
         .own = {&R::EditDoc},
         .trustee = &T::Edit,
         .conditions = NotTakenAlong,
         .words = {{Kind::CopiedOut,
                    "%1 was taken along from another data set. Only there it can be registered"}}},
        {.operation = O::AskToPublish,
         .own = {&R::Issue},
         .trustee = &T::Issue,
         .conditions = NotTakenAlong,
         .words = {{Kind::CopiedOut,
                    "%1 was taken along from another data set. Only there it can be published or taken off "
                    "the web site"}}},
    };
    return rows;
}

}  // namespace

QString objectionOfItsChange(const DocRecord& document) {
    const auto change = nextVersionOf(document);
    return !change || isIssued(*change) ? QString()
                                        : sheetName(document) + " has been released for change. Issue " +
                                              sheetName(*change) + " first, or delete that change";
}

const operations::Row& operations::rowOf(Operation operation) {
    const auto row = std::ranges::find(table(), operation, &Row::operation);
    if (row == table().end()) throw Failure("An operation without a row in the table of operations");
    return *row;
}
