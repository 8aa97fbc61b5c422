#include "program/life/checks.h"

#include <QScopedValueRollback>

#include "config/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/files/files.h"
#include "register/change.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/user_profile.h"
#include "workflow/lists.h"

namespace life {

namespace {

bool isOf(const DocRecord& document, QStringView source) {
    return isInRegister(document, source);
}

bool somebodyCanGoOn(const DocRecord& document) {
    if (isInUse(document) || isOffline(document) || isCopiedOut(document) ||
        statusOf(document) == Status::IssuedUnderChange)
        return true;
    const auto isAllowed = [&](Operation operation) { return objectionTo(operation, document).isEmpty(); };
    if (statusOf(document) == Status::InWorkflow)
        return std::ranges::any_of(
            GetDocWorkFlowDocs(GetDocKey(document)), [&](const WorkflowDocRecord& note) {
                return !note.Complete || (!note.Rejected && isAllowed(Operation::Issue));
            });
    return std::ranges::any_of(
        QList{Operation::Edit, Operation::Issue, Operation::Release, Operation::DeleteChange}, isAllowed);
}

QStringList nothingIsStuck(const Played& played) {
    QStringList faults;
    for (const QString& text : played.step.answers.told)
        if (text.contains("supervisor", Qt::CaseInsensitive))
            faults += "Somebody is sent to his supervisor: " + text;
    // The manager can always make himself a trustee of a project.
    const QScopedValueRollback anyProject(glb_ServerSettings.ProjectSecurity, false);
    bool asManager = false;
    for (const DocRecord& document : played.after.documents) {
        const DocRecord* before = played.before.find(GetDocKey(document));
        if (!isOf(document, u"MAIN") || (before && *before == document)) continue;
        if (!std::exchange(asManager, true)) {
            glb_strUserName = "MANAGER";
            LoadUserProfile(glb_strUserName);
        }
        if (!somebodyCanGoOn(document))
            faults +=
                "Nobody can go on with " + described(document) + ": " +
                objectionTo(isIssued(document) ? Operation::Release : Operation::Edit, document).simplified();
    }
    return faults;
}

/// Whoever types too much is told before it is stored.
QStringList textsHaveRoom(const Played& played) {
    QStringList faults = played.step.answers.told;
    faults.removeIf([](const QString& text) { return !text.contains("too long for", Qt::CaseInsensitive); });
    return faults;
}

/// What a step that was refused has added.
QStringList leftBehind(const Played& played) {
    QStringList faults;
    if (played.after.documents.size() > played.before.documents.size())
        faults += "There is a new document, though the step was refused";
    // Files of databases are committed one after the other. Doing it again makes use of the copies.
    const auto hasOnlyCopies = [&](const QString& name) {
        const QList<State::Row>&before = *played.before.tables.find(name), now = played.after.tables[name];
        return played.step.hasBadLuck && (name == u"PARTSLISTBL PARTSDB" || name == u"SECURITYTBL MAIN") &&
               std::includes(now.begin(), now.end(), before.begin(), before.end());
    };
    for (const auto& [name, rows] : played.before.tables.asKeyValueRange())
        if (rows != played.after.tables[name] && !hasOnlyCopies(name))
            faults += name + " has changed, though the step was refused";
    return faults;
}

QStringList whatIsRefusedChangesNothing(const Played& played) {
    const bool done = played.outcome == Outcome::Done;
    if (done && !played.step.objection.isEmpty())
        return {"It was done although this stands against it: " + played.step.objection.simplified()};
    if (done || (played.step.goesInParts && played.step.objection.isEmpty())) return {};
    QStringList faults;
    for (const DocRecord& document : played.before.documents)
        if (!isSame(document, played.after.find(GetDocKey(document)), !played.step.badLuckLasts))
            faults += described(document) + " has changed or gone, though the step was refused";
    return faults + leftBehind(played);
}

QStringList onlyWhoMayReleaseReplaces(const Played& played) {
    if (!played.step.receives || glb_blnSecRelease) return {};
    QStringList faults;
    for (const DocRecord& document : played.before.documents)
        if (const DocRecord* now = played.after.find(GetDocKey(document));
            isInForce(document) && (!now || !isInForce(*now)))
            faults += described(document) + " was replaced by somebody who may not release";
    return faults;
}

QStringList hiddenStays(const Played& played) {
    QStringList faults;
    for (const DocKey& key : played.step.hidden)
        if (const DocRecord* document = played.before.find(key);
            document && !isSame(*document, played.after.find(key)))
            faults += described(*document) + " was changed by somebody who may not know of it";
    return faults;
}

QStringList nobodyWaitsForABox(const Played& played) {
    return played.step.answers.locks;
}

QStringList nobodyIsMisled(const Played& played) {
    return played.step.misled;
}

QStringList endsSoon(const Played& played) {
    constexpr int most = 10;
    const qint64 seconds = played.step.took / 1000;
    return seconds > most ? QStringList(QString("It took %1 seconds").arg(seconds)) : QStringList();
}

}  // namespace

QString described(const DocRecord& document) {
    return sheetName(document) + " (" + document.ISSUE + ", \"" + document.REVDESCRIPTION + "\", " +
           document.DBSOURCE + ')';
}

bool isSame(DocRecord one, const DocRecord* other, bool marksCount) {
    if (!other) return false;
    if (!marksCount || (!isInUse(one) && !isInUse(*other))) one.USE = other->USE;
    return one == *other;
}

const DocRecord* successorOf(const DocRecord& document, const State& after) {
    const DocKey key = GetDocKey(document);
    const auto renumbered = std::ranges::find_if(after.documents, [&](const DocRecord& one) {
        return isOf(one, u"MAIN") && one.DRGNO == document.DRGNO && one.SHEETNO == document.SHEETNO;
    });
    if (isOf(document, u"MAIN") && renumbered != after.documents.end()) return &*renumbered;
    for (const QString& source : {key.DBSOURCE, QString("ARCH"), QString("MAIN")})
        if (const DocRecord* one = after.find({key.DWGNO, key.SHEETNO, source})) return one;
    return nullptr;
}

const QList<Check>& allChecks() {
    static const QList<Check> checks =
        QList<Check>{{"only who may release replaces what is issued", onlyWhoMayReleaseReplaces},
                     {"nobody changes what he may not know of", hiddenStays},
                     {"what is refused changes nothing", whatIsRefusedChangesNothing}} +
        checksOnSecrets() + checksOnLinks() + checksOnRevisions() + checksOnFiles() + checksOnContents() +
        QList<Check>{{"nobody waits until a colleague has answered a box", nobodyWaitsForABox},
                     {"searches and deliveries find the right documents", nobodyIsMisled},
                     {"a step comes to its end soon", endsSoon},
                     {"each text has room where it is stored", textsHaveRoom},
                     {"somebody can go on with each document",
                      nothingIsStuck}};  // logs somebody else on, so it comes last
    return checks;
}

const QList<Check>& checksAmong(Among others, bool isTheirDeed) {
    static const QList<Check> soon = {{"a step comes to its end soon", endsSoon}},
                              ofSpies = checksOnSpies() + soon, always = checksOnCareless() + soon,
                              ofOthers = always + checksOnContents();
    if (others == Among::Spies) return ofSpies;
    if (others != Among::Careless) return allChecks();
    return isTheirDeed ? always : ofOthers;
}

}  // namespace life
