#include "program/life/checks.h"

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
    bool asManager = false;
    for (const DocRecord& document : played.after.documents) {
        const DocRecord* before = played.before.find(GetDocKey(document));
        if (!isOf(document, u"MAIN") || (before && *before == document)) continue;
        if (!std::exchange(asManager, true)) {
            glb_strUserName = "MANAGER";
            LoadUserProfile(glb_strUserName);
        }
        if (!somebodyCanGoOn(document)) faults += "Nobody can go on with " + described(document);
    }
    return faults;
}

/// Which sheet a row belongs to, whatever revision it names.
class Sheets {
public:
    explicit Sheets(const Played& played) {
        for (const State* state : {&played.before, &played.after})
            for (const DocRecord& document : state->documents)
                m_sheets[keyOf(document.DWGNO, document.SHEETNO)] = sheetOf(document);
    }
    [[nodiscard]] QString of(const QString& number, const QString& sheet) const {
        return m_sheets.value(keyOf(number, sheet), number);
    }
    [[nodiscard]] bool has(const QString& number, const QString& sheet) const {
        return m_sheets.contains(keyOf(number, sheet));
    }

private:
    static QString keyOf(const QString& number, const QString& sheet) {
        return number.trimmed().toUpper() + '\n' + sheet.trimmed();
    }
    QMap<QString, QString> m_sheets;
};

QStringList onlyItsDocumentsHaveChanged(const Played& played) {
    QStringList faults;
    const Sheets sheets(played);
    const auto withoutSheet = [&](const QString& sheet) {
        return played.step.makesSheets ? sheet.section(" Sht. ", 0, 0) : sheet;
    };
    QSet<QString> mine;
    for (const QString& sheet : played.step.sheets) mine.insert(withoutSheet(sheet));
    const auto isMine = [&](const QString& sheet) { return mine.contains(withoutSheet(sheet)); };
    const auto compare = [&](const State& one, const State& other, const QString& what) {
        for (const DocRecord& document : one.documents)
            if (!isMine(sheetOf(document)) && !isSame(document, other.find(GetDocKey(document))))
                faults += described(document) + what;
        for (const auto& [name, rows] : one.tables.asKeyValueRange()) {
            QList<State::Row> different;
            const QList<State::Row> others = other.tables[name];
            std::set_difference(rows.begin(), rows.end(), others.begin(), others.end(),
                                std::back_inserter(different));
            for (const State::Row& row : different) {
                // Among several people a document may come and go in one round.
                if (played.step.isOfSeveral && !sheets.has(row.number, row.sheet)) continue;
                if (!isMine(sheets.of(row.number, row.sheet)) &&
                    !isMine(sheets.of(row["CDWGNO"], row["CSHEETNO"])) &&
                    !isMine(sheets.of(row["REFDWGNO"], row["REFSHEETNO"])))
                    faults += "A row of " + name + " about " + row.number + " Sht. " + row.sheet + what;
            }
        }
    };
    compare(played.before, played.after, " has changed or gone, and the step wasn't about it");
    if (faults.isEmpty())
        compare(played.after, played.before, " is new or changed, and the step wasn't about it");
    return faults;
}

/// How often the list of each document says that it was sent to somebody.
QMap<QString, int> sendings(const State& state,
                            const std::function<const DocRecord*(const DocRecord&)>& now) {
    QMap<QString, int> sent;
    for (const DocRecord& document : state.documents)
        if (const DocRecord* later = now(document))
            for (const State::Row& row : state.rowsOf("DISTRIBUTION", GetDocKey(document)))
                if (values::boolean(row["ACTIONED"])) ++sent[described(*later) + " to " + row["NAME"]];
    return sent;
}

QStringList sentIsWhatWasSent(const Played& played) {
    if (played.step.marksAsSent) return {};
    QStringList faults;
    const auto before = sendings(
        played.before, [&](const DocRecord& document) { return successorOf(document, played.after); });
    const auto after = sendings(played.after, [](const DocRecord& document) { return &document; });
    for (const auto& [document, count] : after.asKeyValueRange())
        if (count > before.value(document)) faults += "The list says that this was sent: " + document;
    return faults;
}

QStringList linksOf(const DocRecord& document, const State& state, const Sheets& sheets) {
    const DocKey key = GetDocKey(document);
    const QString parts = isOf(document, u"ARCH") ? "ARCHDB" : "PARTSDB";
    QStringList links;
    // These don't say of which register a number is, and a scan may share it.
    if (!isOf(document, u"SCAN")) {
        for (const State::Row& row : state.rowsOf("SECURITYTBL", {key.DWGNO, key.SHEETNO, "MAIN"}))
            links +=
                "the trustee " + row["PERSON"] + (values::boolean(row["EDIT"]) ? " who edits" : " who looks");
        for (const State::Row& row : state.rowsOf("PARTSLISTBL", {key.DWGNO, key.SHEETNO, parts}))
            links += "the part " + row["PARTNO"];
    }
    for (const State::Row& row : state.rowsOf("REFERENCE", key))
        links += "the reference to " + sheets.of(row["REFDWGNO"], row["REFSHEETNO"]);
    for (const State::Row& row : state.rowsOf("FOLDERTBL", key))
        links += "the folder entry " + sheets.of(row["CDWGNO"], row["CSHEETNO"]);
    for (const State::Row& row : state.rowsOf("DISTRIBUTION", key)) links += "the recipient " + row["NAME"];
    for (const State::Row& row : state.rowsOf("HISTORY", key)) links += "the history of " + row["REVTO"];
    return links;
}

QStringList linksStay(const Played& played) {
    if (played.step.changesLinks) return {};
    QStringList faults;
    const Sheets sheets(played);
    for (const DocRecord& document : played.before.documents) {
        const DocRecord* later = successorOf(document, played.after);
        if (!later) continue;
        const QStringList now = linksOf(*later, played.after, sheets);
        for (const QString& link : linksOf(document, played.before, sheets))
            if (!now.contains(link)) faults += described(*later) + " has lost " + link;
    }
    return faults;
}

/// What a step that was refused has added.
QStringList leftBehind(const Played& played) {
    QStringList faults;
    if (played.after.documents.size() > played.before.documents.size())
        faults += "There is a new document, though the step was refused";
    for (const auto& [name, rows] : played.before.tables.asKeyValueRange())
        if (rows != played.after.tables[name]) faults += name + " has changed, though the step was refused";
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
                     {"what is refused changes nothing", whatIsRefusedChangesNothing},
                     {"only the documents of a step change", onlyItsDocumentsHaveChanged}} +
        checksOnRevisions() + checksOnFiles() +
        QList<Check>{{"what the list calls sent was sent", sentIsWhatWasSent},
                     {"what hangs off a document stays with it", linksStay},
                     {"nobody waits until a colleague has answered a box", nobodyWaitsForABox},
                     {"a step comes to its end soon", endsSoon},
                     {"somebody can go on with each document",
                      nothingIsStuck}};  // logs somebody else on, so it comes last
    return checks;
}

const QList<Check>& checksAmongCareless() {
    static const QList<Check> checks =
        checksOnCareless() + QList<Check>{{"a step comes to its end soon", endsSoon}};
    return checks;
}

}  // namespace life
