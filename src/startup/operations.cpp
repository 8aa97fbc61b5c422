#include "startup/operations.h"

#include "foundation/file_helpers.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/values/failure.h"
#include "register/change.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/access_rights.h"

namespace {

using Kind = Objection::Kind;

enum Register { Main = 1, Archive = 2, Scans = 4, All = 7 };

constexpr Statuses issued = Status::Issued | Status::IssuedUnderChange;

/// What the row of a document has to show, beyond its status.
enum Condition {
    Free = 0x01,
    FreeToOpen = 0x02,  ///< see isFreeToOpen
    NotOffline = 0x04,
    AtHand = 0x08,  ///< neither offline nor on a removable medium
    NotCopiedOut = 0x10,
    NoWorkflow = 0x20,  ///< of another program
    HasFile = 0x40
};

struct Row {
    Operation operation;
    QList<bool Rights::*> own;               ///< the rights that the person needs by himself, all of them
    bool TrusteeRights::*trustee = nullptr;  ///< the right that the document's trustees must give him
    int registers = All;
    Statuses exceptIn{};  ///< the statuses that don't allow it
    int conditions = 0;
    /// What depends on the person and the status together. Gives what stands against it.
    QString (*person)(const Rights& rights, const DocRecord& document) = nullptr;
    /// What its other revisions say. Reads the register.
    QString (*revisions)(const DocRecord& document) = nullptr;
    /// Objections in words of their own; "%1" is the document, "%2" its workflow.
    QList<std::pair<Kind, QString>> words{};
};

const QString wrongState = QStringLiteral("You can't do this to a document in this state");
const QString notCollected =
    QStringLiteral("The document must be in the main database and online\r\nto perform this task");
const QString wrongRegister = QStringLiteral("A document in this database cant be modified");

QString hiddenStatus(const Rights&, const DocRecord& document) {
    return maySeeStatus(document.ISSUE)
               ? QString()
               : "You may see issued documents only, and " + sheetName(document) + " isn't issued";
}

bool drewIt(const DocRecord& document) {
    return values::same(fnSafeTrim(document.DRAWNBY), fnSafeTrim(glb_strUserName));
}

QString onlyApproversAndTheAuthor(const Rights& rights, const DocRecord& document) {
    return rights.Approve || drewIt(document) ? QString()
                                              : "You do not have the security rights to Approve this drawing";
}

/// What is in force gives way to a release. A revision from outside is none the less one.
QString releasersOfIssued(const Rights& rights, const DocRecord& document) {
    return rights.Release || statusOf(document) != Status::Issued
               ? QString()
               : sheetName(document) + " is issued, and you do not have the rights to release it";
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
    if (const auto change = nextVersionOf(document); change && !isIssued(*change))
        return sheetName(document) + " has been released for change. Issue " + sheetName(*change) +
               " first, or delete that change";
    const bool replaces = isUnderChange(document) || !fnSafeTrim(document.TMPOS).isEmpty();
    const auto replaced = replaces && !isIssued(document) ? previousVersionOf(document) : std::nullopt;
    if (!replaced) return {};
    const QString text = sheetName(document) + " is a change to " + sheetName(*replaced) + ". ";
    return text + (status == Status::InWorkflow
                       ? "Let its workflow end, and then issue it or delete the change"
                       : "Either complete the change or Delete the change first");
}

/// What isn't a change to the revision in force takes its place all the same, unless that is the later one.
QString takesPlaceInForce(const DocRecord& document) {
    if (previousVersionOf(document)) return {};
    const auto inForce = otherInForce(document);
    if (!inForce) {
        const auto archived = laterInArchive(document);
        return archived ? sheetName(*archived) + " was in force and lies in the archive. It is later than " +
                              sheetName(document) + ", so register this file as a later revision"
                        : QString();
    }
    const bool isLater = RevisionOrder(document.DRAWINGREGISTER).revisions(*inForce, document) ==
                         std::partial_ordering::greater;
    return isLater ? sheetName(*inForce) + " is in force, which is later than " + sheetName(document)
                   : goesWithAnother(*inForce);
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
         .conditions = Free | AtHand | NotCopiedOut | NoWorkflow},
        {.operation = O::CollectFile,
         .own = {&R::EditDoc, &R::Del},
         .trustee = &T::Edit,
         .registers = Main,
         .exceptIn = issued | Status::InWorkflow | Status::Archived,
         .conditions = Free | AtHand | NotCopiedOut | NoWorkflow,
         .words = {{Kind::Register, notCollected}, {Kind::NotAtHand, notCollected}}},
        {.operation = O::Supersede,
         .trustee = &T::Edit,
         .exceptIn = Status::IssuedUnderChange | Status::InWorkflow,
         .conditions = Free | AtHand | NotCopiedOut | NoWorkflow,
         .person = releasersOfIssued},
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
        {.operation = O::AskToPublish, .own = {&R::Issue}, .trustee = &T::Issue},
    };
    return rows;
}

const Row& rowOf(Operation operation) {
    const auto row = std::ranges::find(table(), operation, &Row::operation);
    if (row == table().end()) throw Failure("An operation without a row in the table of operations");
    return *row;
}

bool holdsAll(const Row& row, const Rights& rights) {
    return std::ranges::all_of(row.own, [&](bool Rights::*right) { return rights.*right; });
}

bool isInRegisterOf(const Row& row, const DocRecord& document) {
    const QString source = registerKey(document.DBSOURCE);
    return row.registers & (source == u"ARCH" ? Archive : source == u"SCAN" ? Scans : Main);
}

bool trusteesAllow(const Row& row, const DocRecord& document) {
    if (!row.trustee) return true;
    // There is always somebody who can let people in again.
    if (row.trustee == &TrusteeRights::Supervise && fnSafeTrim(glb_strUserName) == builtInManager)
        return true;
    return GetDocRights(document, fnSafeTrim(glb_strUserName)).*row.trustee;
}

QString verbOf(const Row& row) {
    return row.trustee == &TrusteeRights::View    ? "view"
           : row.trustee == &TrusteeRights::Issue ? "issue"
                                                  : "change";
}

/// Goes through a row, from what costs nothing to what is read. Ends at the first objection when that is all
/// that is asked for.
class Check {
public:
    Check(Operation operation, const DocRecord& document, bool all)
        : m_row(rowOf(operation)), m_document(document), m_all(all) {}

    QList<Objection> run() {
        const bool found = person() || place() || state() || files() || revisions();
        Q_UNUSED(found)
        return m_found;
    }
    QList<Objection> runForPerson() {
        (void)person();
        return m_found;
    }

private:
    /// True when the check is over.
    bool object(bool against, Kind kind, const QString& text) {
        if (!against) return false;
        const auto own = std::ranges::find(m_row.words, kind, &std::pair<Kind, QString>::first);
        const auto filled = [&](QString words) {
            return words.replace("%2", fnSafeTrim(m_document.ACTIVEWFID)).replace("%1", name());
        };
        m_found.append({kind, own == m_row.words.end() ? text : filled(own->second)});
        return !m_all;
    }
    [[nodiscard]] bool needs(Condition condition) const { return m_row.conditions & condition; }
    [[nodiscard]] QString name() const { return sheetName(m_document); }

    bool person() {
        const Rights rights = Rights::ofUser();
        const QString together = m_row.person ? m_row.person(rights, m_document) : QString();
        if (!together.isEmpty()) {
            m_found.append({Kind::Person, together});
            return !m_all;
        }
        const QString general = "You do not have the rights to " + verbOf(m_row) + ' ' + name();
        const bool lacksRight = !holdsAll(m_row, rights);
        if (lacksRight || m_row.trustee == &TrusteeRights::Supervise)
            return object(lacksRight || !trusteesAllow(m_row, m_document), Kind::Person, general);
        // The row's own words would tell him that he lacks the right for every document.
        if (trusteesAllow(m_row, m_document)) return false;
        m_found.append({Kind::Person, general});
        return !m_all;
    }
    bool place() { return object(!isInRegisterOf(m_row, m_document), Kind::Register, wrongRegister); }
    bool state() {
        const Status status = statusOf(m_document);
        const bool waits = status == Status::InWorkflow && m_row.exceptIn.testFlag(status);
        return object(m_row.exceptIn.testFlag(status) && !waits, Kind::State,
                      status == Status::IssuedUnderChange ? name() + " has been released for change"
                                                          : wrongState) ||
               object(waits || (needs(NoWorkflow) && isInWorkflow(m_document)), Kind::Workflow,
                      name() + " is in a workflow");
    }
    bool files() {
        const bool inUse =
            (needs(Free) && isInUse(m_document)) || (needs(FreeToOpen) && !isFreeToOpen(m_document));
        const bool away = ((needs(NotOffline) || needs(AtHand)) && isOffline(m_document)) ||
                          (needs(AtHand) && isOnRemovableMedium(m_document));
        return object(inUse, Kind::InUse, inUseText(m_document)) ||
               object(away, Kind::NotAtHand, name() + " is not online") ||
               object(needs(NotCopiedOut) && isCopiedOut(m_document), Kind::CopiedOut,
                      name() + " is out on another computer (" + fnSafeTrim(m_document.LOCATION) + ')') ||
               (needs(HasFile) && !away && !fnFileExists(fnSafeTrim(m_document.DWGFILE)) &&
                object(true, Kind::NoFile, whyNoFile()));
    }
    /// The file of a document that was read some time ago may have moved along with it.
    [[nodiscard]] QString whyNoFile() const {
        const ChangeResult now = changeDocument(m_document, m_document, {"FILEDESC", "EXT"});
        return now ? "The file of " + name() + " could not be found" : now.error;
    }
    bool revisions() {
        const QString why = m_row.revisions ? m_row.revisions(m_document) : QString();
        return object(!why.isEmpty(), Kind::OtherRevision, why);
    }

    const Row& m_row;
    const DocRecord& m_document;
    const bool m_all;
    QList<Objection> m_found;
};

}  // namespace

Rights Rights::ofUser() {
    return {.ViewDoc = glb_blnSecViewDoc,
            .EditDoc = glb_blnSecEditDoc,
            .CreateDoc = glb_blnSecCreateDoc,
            .CreatePart = glb_blnSecCreatePart,
            .ViewPart = glb_blnSecViewPart,
            .Release = glb_blnSecRelease,
            .Issue = glb_blnSecIssue,
            .GenRep = glb_blnSecGenRep,
            .Del = glb_blnSecDel,
            .EditDB = glb_blnSecEditDB,
            .Super = glb_blnSecSuper,
            .ViewHist = glb_blnSecViewHist,
            .ViewPartL = glb_blnSecViewPartL,
            .EditPartL = glb_blnSecEditPartL,
            .ViewDist = glb_blnSecViewDist,
            .Timing = glb_blnSecTiming,
            .Approve = glb_blnSecApprove};
}

QList<Objection> objectionsTo(Operation operation, const DocRecord& document) {
    return Check(operation, document, true).run();
}

QString objectionTo(Operation operation, const DocRecord& document) {
    const QList<Objection> found = Check(operation, document, false).run();
    return found.isEmpty() ? QString() : found.first().text;
}

bool refused(const QString& objection) {
    if (!objection.isEmpty()) ask::message(objection, ask::Icon::Exclamation);
    return !objection.isEmpty();
}

bool permitted(Operation operation, const DocRecord& document, const std::function<bool()>& wanted) {
    if (refused(objectionTo(operation, document)) || !wanted()) return false;
    const QList<Objection> since = Check(operation, document, false).runForPerson();
    return since.isEmpty() || !refused(since.first().text);
}

bool isShown(Operation operation, const Rights& rights) {
    return holdsAll(rowOf(operation), rights);
}

bool isOffered(Operation operation, const Rights& rights, const DocRecord& document) {
    const Row& row = rowOf(operation);
    // An issued document is opened to be looked at, and what can't be edited here opens for that, too.
    if (operation == Operation::Edit)
        return rights.EditDoc ||
               (rights.ViewDoc && isIssued(document) && registerKey(document.DBSOURCE) == u"MAIN");
    // Who may approve depends on the document's register; the command says why not.
    if (operation == Operation::Approve)
        return registerKey(document.DBSOURCE) == u"MAIN" && statusOf(document) != Status::IssuedUnderChange;
    return holdsAll(row, rights) && isInRegisterOf(row, document) &&
           !row.exceptIn.testFlag(statusOf(document)) &&
           (!row.person || row.person(rights, document).isEmpty());
}
