// What hangs off documents: who may see them, who was sent them, what they refer to, what stands on them.

#include "foundation/connections.h"
#include "foundation/rows_of.h"
#include "platform/values/values.h"
#include "program/life/checks.h"
#include "program/life/submissions.h"
#include "register/document_state.h"
#include "register/read.h"
#include "submissions/applications.h"

namespace life {

namespace {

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
    static QString keyOf(const QString& number, const QString& sheet) { return matchKey(number, sheet); }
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
                // Among several people a document may come and go in one round. Where nothing can be written
                // any more, what was copied for one that isn't made stays. Trustees lie in another file than
                // the archive, and are stored first: nobody else may see the document without them.
                const bool mayBeLeft = played.step.isOfSeveral || played.step.badLuckLasts ||
                                       (played.step.hasBadLuck && name == u"SECURITYTBL MAIN");
                // On the web site a document may have the number that it had before.
                const bool isWithdrawal = name == u"PUBLISHREQUEST MAIN" && values::boolean(row["UNPUB"]);
                if ((mayBeLeft || isWithdrawal) && !sheets.has(row.number, row.sheet)) continue;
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
                if (values::boolean(row["ACTIONED"])) ++sent[sendingOf(GetDocKey(*later), row["NAME"])];
    return sent;
}

/// What has reached whom, also under the number that an approval has given the document since.
QSet<QString> sentUntilNow(const Played& played) {
    QSet<QString> sent = played.step.sent;
    for (const DocRecord& document : played.before.documents) {
        const QString was = sendingOf(GetDocKey(document), {});
        const DocRecord* later = successorOf(document, played.after);
        for (const QString& sending : played.step.sent)
            if (later && sending.startsWith(was))
                sent += sendingOf(GetDocKey(*later), sending.mid(was.size()));
    }
    return sent;
}

QStringList sentIsWhatWasSent(const Played& played) {
    if (played.step.marksAsSent) return {};
    QStringList faults;
    const QSet<QString> sent = sentUntilNow(played);
    const auto before = sendings(
        played.before, [&](const DocRecord& document) { return successorOf(document, played.after); });
    const auto after = sendings(played.after, [](const DocRecord& document) { return &document; });
    // What has come in one round of several people may have been sent under another number.
    const auto isNew = [&](const QString& sending) {
        return std::ranges::none_of(played.before.documents, [&](const DocRecord& document) {
            return sending.startsWith(sendingOf(GetDocKey(document), {}));
        });
    };
    // What somebody was waiting for counts as sent with it.
    for (const auto& [document, count] : after.asKeyValueRange())
        if (count > before.value(document) && !sent.contains(document) &&
            !(played.step.isOfSeveral && isNew(document)))
            faults += "The list says that this was sent: " + document;
    const bool isTold = !played.step.answers.told.filter("updating the distribution").isEmpty();
    if (played.outcome != Outcome::Done || played.step.isOfSeveral || isTold) return faults;
    for (const QString& document : sent)
        if (after.value(document) <= before.value(document) &&
            std::ranges::any_of(played.after.documents, [&](const DocRecord& one) {
                return document.startsWith(sendingOf(GetDocKey(one), {}));
            }))
            faults += "The list doesn't say that this was sent: " + document;
    return faults;
}

QStringList nobodyGetsAnother(const Played& played) {
    QStringList faults;
    for (const auto& [sending, line] : played.step.mistaken.asKeyValueRange())
        if (!played.givenUp.contains(line))
            faults +=
                sending + " was another drawing than \"" + line + "\", which was put on the transmittal";
    return faults;
}

/// Whoever opens a message finds the drawing that he was sent, also under the number that it has got since.
QStringList messagesLeadToTheirDocuments(const Played& played) {
    QStringList faults;
    for (const auto& [message, documents] : played.before.messages.asKeyValueRange()) {
        const auto now = played.after.messages.find(message);
        if (now == played.after.messages.end()) continue;
        for (const DocKey& key : documents) {
            const DocRecord* was = played.before.find(key);
            const DocRecord* later = was ? successorOf(*was, played.after) : nullptr;
            if (later && later->DBSOURCE == was->DBSOURCE && !now->contains(GetDocKey(*later)))
                faults += "Message " + message + " doesn't lead to " + described(*later) + " any more";
        }
    }
    return faults;
}

QStringList linksOf(const DocRecord& document, const State& state, const Sheets& sheets) {
    const DocKey key = GetDocKey(document);
    const QString parts = isInRegister(document, u"ARCH") ? "ARCHDB" : "PARTSDB";
    QStringList links;
    // These don't say of which register a number is, and a scan may share it.
    if (!isInRegister(document, u"SCAN")) {
        for (const State::Row& row : state.rowsOf("SECURITYTBL", {key.DWGNO, key.SHEETNO, "MAIN"}))
            links +=
                "the trustee " + row["PERSON"] + (values::boolean(row["EDIT"]) ? " who edits" : " who looks");
        for (const State::Row& row : state.rowsOf("PARTSLISTBL", {key.DWGNO, key.SHEETNO, parts}))
            links += "the part " + row["PARTNO"];
    }
    for (const State::Row& row : state.rowsOf("REFERENCE", key))
        if (sheets.has(row["REFDWGNO"], row["REFSHEETNO"]))  // what has gone needn't be remembered
            links += "the reference to " + sheets.of(row["REFDWGNO"], row["REFSHEETNO"]);
    for (const State::Row& row : state.rowsOf("FOLDERTBL", key))
        links += "the folder entry " + sheets.of(row["CDWGNO"], row["CSHEETNO"]);
    for (const State::Row& row : state.rowsOf("DISTRIBUTION", key)) links += "the recipient " + row["NAME"];
    for (const char* table : {"PUBLISHTAG", "PUBLISHREQUEST"})
        for (const State::Row& row : state.rowsOf(table, {key.DWGNO, key.SHEETNO, "MAIN"}))
            // What is to be taken off the web site has the number there that it had before.
            if (isInRegister(document, row["DBSOURCE"]) &&
                (row["UNPUB"].isEmpty() || !values::boolean(row["UNPUB"])))
                links += QString("its row of %1").arg(table);
    for (const State::Row& row : state.rowsOf("HISTORY", key)) links += "the history of " + row["REVTO"];
    for (const State::Row& row : state.rowsOf("DEVHISTORY", key))
        links += "the development note " + row["REASON"];
    links += QStringList(state.rowsOf("TREEGROUP", key).size(), "its place in a register tree");
    return links;
}

/// A sender may have put another revision behind the one in a number: "X/2/3" comes after "X/2".
bool isKept(const QString& link, const QStringList& now, bool isReceived) {
    const QString number = link.section("- Sht. ", 0, 0), sheet = link.mid(number.size());
    return now.contains(link) ||
           (isReceived && !sheet.isEmpty() && std::ranges::any_of(now, [&](const QString& other) {
                return other.startsWith(number + '/') && other.endsWith(sheet);
            }));
}

QStringList linksStay(const Played& played) {
    if (played.step.changesLinks) return {};
    QStringList faults;
    const Sheets sheets(played);
    // A new file has to be allowed anew.
    const bool isPrevented = !played.step.answers.told.filter("isn't published until").isEmpty();
    for (const DocRecord& document : played.before.documents) {
        const DocRecord* later = successorOf(document, played.after);
        if (!later) continue;
        const QStringList now = linksOf(*later, played.after, sheets);
        for (const QString& link : linksOf(document, played.before, sheets))
            if (!(isPrevented && link.contains(" of PUBLISH")) && !isKept(link, now, played.step.receives))
                faults += described(*later) + " has lost " + link;
    }
    return faults;
}

/// In one of its revisions.
QStringList papersLieInTheirApplications(const Played& played) {
    // Whoever is cut off between the two files it there himself.
    if (played.step.isCutOff || played.step.hasBadLuck || played.step.makesSheets ||
        !played.step.answers.told.filter("lies in no folder").isEmpty())
        return {};
    QMap<QString, QSet<QString>> papers;  // by their applications
    const Sheets sheets(played);
    for (const QString source : {"MAIN", "ARCH"})
        for (const State::Row& row : played.after.tables["FOLDERTBL " + source])
            if (const DocRecord* folder = played.after.find({row.number, row.sheet, source}))
                papers[submissionIdOf(*folder)] += sheets.of(row["CDWGNO"], row["CSHEETNO"]);
    const auto drawingOf = [](const DocRecord& one) { return sheetOf(one).section(" Sht. ", 0, 0); };
    QSet<QString> known;
    for (const DocRecord& document : played.before.documents) known += drawingOf(document);
    QStringList faults;
    for (const DocRecord& document : played.after.documents)
        if (const QString id = submissionIdOf(document); !id.isEmpty() && !isForm(document) &&
                                                         !known.contains(drawingOf(document)) &&
                                                         !papers[id].contains(sheetOf(document)))
            faults += described(document) + " isn't in the folder of " + id;
    return faults;
}

/// The public sees what somebody has allowed, under the application that it belongs to.
QStringList onlyPublishableIsPublished(const Played& played) {
    QStringList faults;
    for (const DocRecord& document : played.after.documents)
        for (const State::Row& row :
             played.after.rowsOf("PUBLISHREQUEST", {document.DWGNO, document.SHEETNO, "MAIN"})) {
            if (values::boolean(row["UNPUB"]) || !isInRegister(document, row["DBSOURCE"])) continue;
            const auto tags = played.after.rowsOf("PUBLISHTAG", {document.DWGNO, document.SHEETNO, "MAIN"});
            if (std::ranges::none_of(
                    tags, [&](const State::Row& tag) { return tag["DBSOURCE"] == row["DBSOURCE"]; }))
                faults += described(document) + " is to be published, and nobody allows that now";
            if (const QString own = submissionIdOf(document);
                !own.isEmpty() && row["BOID"] != referenceOf(own))
                faults += described(document) + " is to be published under " + row["BOID"];
        }
    return faults;
}

/// Where all went without a question.
QStringList whatIsDrawnIsListed(const Played& played) {
    if (played.outcome != Outcome::Done || !played.step.answers.told.isEmpty()) return {};
    QStringList faults;
    for (const DocRecord& document : played.after.documents) {
        if (!isInRegister(document, u"MAIN") || !played.before.find(GetDocKey(document))) continue;
        QStringList listed;
        for (const State::Row& row :
             played.after.rowsOf("PARTSLISTBL", {document.DWGNO, document.SHEETNO, "PARTSDB"}))
            listed += row["PARTNO"];
        const QStringList drawn = played.step.drawnParts[sheetName(document)];
        if (std::ranges::all_of(
                drawn, [&](const QString& part) { return played.before.records.contains("part " + part); }))
            for (const QString& part : drawn)
                if (!listed.contains(part)) faults += described(document) + " doesn't list " + part;
    }
    return faults;
}

/// Also when another revision replaces the one that it stood on: nobody would look for it there.
QStringList equipmentStays(const Played& played) {
    if (played.step.changesLinks) return {};
    QStringList faults;
    const Sheets sheets(played);
    QSet<QString> inForce;
    for (const DocRecord& document : played.after.documents)
        if (isInForce(document)) inForce.insert(sheetOf(document));
    QMap<QString, State::Row> now;
    for (const State::Row& row : played.after.tables["EQUIPMENT PLINTHDB"]) now[row["ITEM"]] = row;
    const auto isInMain = [](const State& state, const State::Row& row) {
        return state.find({row.number, row.sheet, "MAIN"}) != nullptr;
    };
    for (const State::Row& row : played.before.tables["EQUIPMENT PLINTHDB"]) {
        const State::Row there = now.value(row["ITEM"]);
        const QString sheet = sheets.of(row.number, row.sheet);
        const bool isLeftBehind =
            inForce.contains(sheet) && isInMain(played.before, row) && !isInMain(played.after, there);
        if (isLeftBehind || sheets.of(there.number, there.sheet) != sheet)
            faults += row["ITEM"] + " stood on " + row.number + ", and now on \"" + there.number + '"';
    }
    return faults;
}

/// Whose document isn't there: the next one of that number would take them for its own. When a document goes
/// to the archive alone, they stay in the main register.
QStringList rowsLeftIn(const State& state) {
    static const QStringList ofAnyRegister = {"SECURITYTBL MAIN",    "PUBLISHTAG MAIN",
                                              "PUBLISHREQUEST MAIN", "EQUIPMENT PLINTHDB",
                                              "PARTSLISTBL PARTSDB", "PARTSLISTBL ARCHDB"};
    QSet<QString> documents;
    for (const DocRecord& document : state.documents) {
        const QString key = matchKey(document.DWGNO, document.SHEETNO);
        documents += {key, key + registerKey(document.DBSOURCE)};
        if (document.NOTES.contains("Moved to Archived")) documents += key + "MAIN";
    }
    QStringList left;
    for (const auto& [name, rows] : state.tables.asKeyValueRange()) {
        const QString source = ofAnyRegister.contains(name) ? QString() : name.section(' ', 1);
        const bool isOfSite = name == u"PUBLISHREQUEST MAIN";
        for (const State::Row& row : rows)
            if (const bool staysOnPurpose = isOfSite && values::boolean(row["UNPUB"]);  // until that is done
                !staysOnPurpose && !documents.contains(matchKey(row.number, row.sheet) + source))
                left += name + " about " + row.number + " Sht. " + row.sheet;
    }
    return left;
}

QStringList nothingStaysBehind(const Played& played) {
    if (played.step.hasBadLuck) return {};  // the person reads what couldn't be deleted
    QStringList faults;
    const QStringList before = rowsLeftIn(played.before);
    State after = played.after;
    // Somebody may add something to a document, or file something in its folder, which is replaced just then.
    // He may also file the document itself in the tree once more where it was, which finds archived ones
    // there, too.
    for (const QString& name : after.tables.keys()) {
        const bool isOfFolders = name.startsWith(u"FOLDERTBL"), isOfSeveral = played.step.isOfSeveral;
        if (isOfFolders || isOfSeveral)
            after.tables[name].removeIf([&](const State::Row& row) {
                return ((isOfFolders || name == u"TREEGROUP MAIN") && isOfSeveral) ||
                       !played.before.tables[name].contains(row);
            });
    }
    // A parts list goes once its document has gone, and so does what lies in another database: who is cut off
    // before that leaves them.
    const QRegularExpression goesLast(singleDatabase() ? "^PARTSLISTBL"
                                                       : "^(SECURITYTBL|PUBLISHTAG|PARTSLISTBL)");
    for (const QString& row : rowsLeftIn(after))
        if (!before.contains(row) && !(played.step.isCutOff && row.contains(goesLast)))
            faults += "There is a row of " + row + ", which isn't there";
    return faults;
}

/// People look up there what a client has, and since when.
QStringList recordsOfSendingStay(const Played& played) {
    QStringList faults = played.before.sent;
    for (const QString& row : played.after.sent) faults.removeOne(row);
    for (QString& row : faults) row = "A transmittal said what was sent, and doesn't now: " + row;
    return faults;
}

}  // namespace

QList<Check> checksOnLinks() {
    return {{"only the documents of a step change", onlyItsDocumentsHaveChanged},
            {"what the list calls sent was sent", sentIsWhatWasSent},
            {"what was sent stays on record", recordsOfSendingStay},
            {"a transmittal brings the drawings that were put on it", nobodyGetsAnother},
            {"messages lead to their documents", messagesLeadToTheirDocuments},
            {"what hangs off a document stays with it", linksStay},
            {"what is added to an application lies in its folder", papersLieInTheirApplications},
            {"only what may be published is", onlyPublishableIsPublished},
            {"what was drawn is on the parts list", whatIsDrawnIsListed},
            {"equipment stays on its drawing", equipmentStays},
            {"what hangs off a document goes with it", nothingStaysBehind}};
}

}  // namespace life
