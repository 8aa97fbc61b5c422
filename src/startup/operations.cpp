#include "startup/operations.h"

#include "foundation/file_helpers.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "register/change.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/remote.h"
#include "startup/access_rights.h"
#include "startup/operation_table.h"

using namespace operations;

namespace {

using Kind = Objection::Kind;

const QString wrongRegister = QStringLiteral("A document in this database cant be modified");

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
    /// What the document's own row doesn't show when it is stored.
    QList<Objection> runAfterQuestion() {
        const bool found = person() || revisions();
        Q_UNUSED(found)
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
               object((needs(NotCopiedOut) && isCopiedOut(m_document)) ||
                          (needs(NotTakenAlong) && isTakenAlong()),
                      Kind::CopiedOut, whereItIsOut()) ||
               (needs(HasFile) && !away && !hasContent() && object(true, Kind::NoFile, whyNoFile()));
    }
    /// Also once it has been brought back: the copy may have stayed here. Earlier versions have left the
    /// copy's note on what they registered at home.
    [[nodiscard]] bool isTakenAlong() const {
        const QString note = fnSafeTrim(m_document.LOCATIONNOTE);
        return fnSafeTrim(m_document.LOCATION).startsWith(remoteLocation) ||
               (note.startsWith(broughtBack) &&
                !beganThere(note.mid(broughtBack.size()), BorrowedTable("REMOTEFILES")));
    }
    /// The copy that somebody works on is held, too, until it has come back.
    [[nodiscard]] QString whereItIsOut() const {
        if (!isTakenAlong())
            return name() + " is out on another computer (" + fnSafeTrim(m_document.LOCATION) + ')';
        return name() +
               " was taken along from another data set, or with a folder, and has to come back there first";
    }
    /// A full disk or another program may have emptied it.
    [[nodiscard]] bool hasContent() const {
        const QString file = fnSafeTrim(m_document.DWGFILE);
        return fnFileExists(file) && files::size(file) > 0;
    }
    /// The file of a document that was read some time ago may have moved along with it.
    [[nodiscard]] QString whyNoFile() const {
        const ChangeResult now = changeDocument(m_document, m_document, {"FILEDESC", "EXT"});
        const QString file = fnSafeTrim(m_document.DWGFILE);
        if (!now) return now.error;
        return "The file of " + name() + (fnFileExists(file) ? " is empty: " : " could not be found: ") +
               file;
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

QString objectionTo(Operation operation, const DocRecord& document, Objection::Kind kind) {
    const QList<Objection> found = objectionsTo(operation, document);
    const auto its = std::ranges::find(found, kind, &Objection::kind);
    return its == found.end() ? QString() : its->text;
}

QString objectionOfRevisions(Operation operation, const DocRecord& document) {
    const Row& row = rowOf(operation);
    return row.revisions ? row.revisions(document) : QString();
}

bool refused(const QString& objection) {
    if (!objection.isEmpty()) ask::message(objection, ask::Icon::Exclamation);
    return !objection.isEmpty();
}

bool permitted(Operation operation, const DocRecord& document, const std::function<bool()>& wanted) {
    const bool isOfFile = operation != Operation::Change && operation != Operation::ChoosePart;
    const QString seen = isOfFile ? markOfFile(document) : QString();
    if (refused(objectionTo(operation, document)) || !wanted()) return false;
    if (const QList<Objection> since = Check(operation, document, false).runAfterQuestion(); !since.isEmpty())
        return !refused(since.first().text);
    // A window may have shown it for hours. One that has gone is told by whoever stores it.
    const auto now = findDocument(document.DWGNO, document.SHEETNO, document.DBSOURCE);
    if (now && refused(objectionToAnother(document, *now))) return false;
    return !isOfFile || !refused(objectionToStoredSince(document, seen));
}

std::function<void()> rightKept(Operation operation, const DocRecord& document) {
    return [operation, document, before = ask::boxesShown()] {
        if (ask::boxesShown() == before) return;
        const QString lost = objectionTo(operation, document, Objection::Person);
        if (!lost.isEmpty()) throw Failure(lost);
    };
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
