// Which revisions are in force.

#include "config/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "program/life/checks.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"
#include "workflow/lists.h"
#include "workflow/store.h"

namespace life {

namespace {

/// Names a revision in `everInForce`.
QString revisionOf(const DocRecord& document) {
    return document.DWGNO.toUpper() + " Sht. " + document.SHEETNO;
}

/// Whether nobody outside has given a revision of this sheet a number or a legend from which only people can
/// tell what it belongs to.
bool isClear(const QString& sheet, const State& state) {
    static const QRegularExpression usual("^[A-Z]?[0-9A-Z]{1,2}$"), separator("[-/]$");
    const QString drawing = sheet.section(" Sht. ", 0, 0).remove(separator);
    return !drawing.isEmpty() && std::ranges::none_of(state.documents, [&](const DocRecord& document) {
        const QString number = document.DWGNO.toLower();
        return (number.startsWith(drawing) || drawing.startsWith(number)) &&
               (legendAtEnd(document.DWGNO, document.REVDESCRIPTION) == 0 ||
                !document.REVDESCRIPTION.contains(usual));
    });
}

QMap<QString, QList<const DocRecord*>> inForce(const State& state) {
    QMap<QString, QList<const DocRecord*>> found;
    for (const DocRecord& document : state.documents)
        if (isInForce(document)) found[sheetOf(document)].append(&document);
    found.removeIf([&](const auto& sheet) { return !isClear(sheet.key(), state); });
    return found;
}

QStringList onlyOneIsInForce(const Played& played) {
    QStringList faults;
    for (const auto& [sheet, revisions] : inForce(played.after).asKeyValueRange())
        if (revisions.size() > 1)
            faults += described(*revisions[0]) + " and " + described(*revisions[1]) + " are both in force";
    return faults;
}

QStringList oneStaysInForce(const Played& played) {
    QStringList faults;
    const auto now = inForce(played.after);
    for (const auto& [sheet, revisions] : inForce(played.before).asKeyValueRange())
        if (!now.contains(sheet) && !played.step.endsForce && isClear(sheet, played.after))
            faults += described(*revisions[0]) + " was in force, and no revision is any more";
    return faults;
}

QStringList theLatestIsInForce(const Played& played) {
    QStringList faults;
    for (const auto& [sheet, revisions] : inForce(played.after).asKeyValueRange()) {
        const DocRecord& current = *revisions.first();
        const RevisionOrder order(current.DRAWINGREGISTER);
        for (const DocRecord& old : played.after.documents)
            if (isInRegister(old, u"ARCH") && sheetOf(old) == sheet &&
                played.everInForce.contains(revisionOf(old)) &&
                order.revisions(old, current) == std::partial_ordering::greater)
                faults +=
                    described(current) + " is in force, and the later " + described(old) + " was before";
    }
    return faults;
}

QStringList somebodyIssuedIt(const Played& played) {
    QStringList faults;
    for (const DocRecord& document : played.after.documents) {
        if (!isInForce(document)) continue;
        if (fnSafeTrim(document.ISSUEBY).isEmpty() || values::same(document.ISSUEBY, u"NOT ISSUED") ||
            values::isUnset(document.ISSDATE))
            faults += described(document) + " is in force, and nobody has issued it";
        const QList<State::Row> history = played.after.rowsOf("HISTORY", GetDocKey(document));
        if (std::ranges::none_of(history, [&](const State::Row& row) {
                return values::same(row["REVTO"], document.REVDESCRIPTION);
            }))
            faults += described(document) + " is in force, and its history doesn't say so";
    }
    return faults;
}

/// By everybody whom its path names, after its author, and as it is now.
bool isSigned(const DocRecord& document, const Played& played) {
    const QString sign = signOf(played.after.files.value(files::native(document.DWGFILE)));
    return std::ranges::any_of(GetDocWorkFlowDocs(GetDocKey(document)), [&](const WorkflowDocRecord& note) {
        const QList<WorkflowEntryRecord> entries = vmReadWorkFlowEntries(note.DocId);
        return note.is(workflow::issueNote) && note.Complete && !note.Rejected && entries.size() > 2 &&
               std::all_of(entries.begin() + 1, entries.end(), [&](const WorkflowEntryRecord& entry) {
                   return entry.isSigned() && entry.Comment.contains(sign);
               });
    });
}

QStringList whatIsIssuedIsSigned(const Played& played) {
    if (!glb_ServerSettings.WORKFLOW || played.step.receives || played.step.isOfSeveral) return {};
    QStringList faults;
    for (const DocRecord& now : played.after.documents) {
        const DocRecord* was = played.before.find(GetDocKey(now));
        if (was && !isInForce(*was) && isInForce(now) && !fnGetDocWorkFlowName(*was).isEmpty() &&
            !isSigned(now, played))
            faults += described(now) + " was issued, and not all have signed it as it is";
    }
    return faults;
}

/// What replaces its predecessor when it is issued, whatever happens to it until then.
bool isChange(const DocRecord& document) {
    return isInRegister(document, u"MAIN") && !isIssued(document) && !fnSafeTrim(document.TMPOS).isEmpty();
}

QStringList changesHaveTheirPredecessors(const Played& played) {
    QStringList faults;
    for (const DocRecord& document : played.after.documents) {
        const auto isMadeFromIt = [&](const DocRecord& other) {
            return isChange(other) && values::same(other.TMPOS, document.DWGNO) &&
                   other.SHEETNO == document.SHEETNO;
        };
        if (isInRegister(document, u"MAIN") && statusOf(document) == Status::IssuedUnderChange &&
            std::ranges::none_of(played.after.documents, isMadeFromIt))
            faults += described(document) + " waits for a change that isn't there";
        if (isInRegister(document, u"MAIN") && isUnderChange(document) &&
            !played.after.find({fnSafeTrim(document.TMPOS), document.SHEETNO, "MAIN"}))
            faults += described(document) + " is to replace " + document.TMPOS + ", which isn't there";
    }
    return faults;
}

/// Whoever receives a drawing with a new parts list takes the parts over from that.
bool bringsList(const DocRecord& next, const DocRecord& old, const Played& played) {
    const auto listBeside = [](const DocRecord& document, const State& state) {
        return state.files.value(files::native(document.FILEDESC + ".PLO"));
    };
    const QByteArray list = listBeside(next, played.after);
    return played.step.receives && !list.isEmpty() && list != listBeside(old, played.before);
}

/// What is ordered for a drawing is looked up in the list of the revision in force.
QStringList partsListsGoOn(const Played& played) {
    // A colleague may have archived the earlier one before the next revision came, which then follows
    // nothing.
    if (played.step.isOfSeveral && played.step.endsForce) return {};
    // Or taken the last part off the next one before somebody issued that.
    if (played.step.isOfSeveral && !played.step.answers.told.filter("Removed from Partslist").isEmpty())
        return {};
    QStringList faults;
    const auto hasList = [](const DocRecord& document, const State& state) {
        return !state.rowsOf("PARTSLISTBL", {document.DWGNO, document.SHEETNO, "PARTSDB"}).isEmpty();
    };
    const auto now = inForce(played.after);
    for (const auto& [sheet, revisions] : inForce(played.before).asKeyValueRange()) {
        const DocRecord &old = *revisions.first(), *next = now.value(sheet, {&old}).first();
        if (!values::same(next->DWGNO, old.DWGNO) && !played.before.find(GetDocKey(*next)) &&
            hasList(old, played.before) && !hasList(*next, played.after) && !bringsList(*next, old, played))
            faults += described(*next) + " has no parts list, and " + described(old) + " had one";
    }
    return faults;
}

}  // namespace

void noteInForce(QSet<QString>& everInForce, const State& state) {
    for (const DocRecord& document : state.documents)
        if (isInForce(document)) everInForce.insert(revisionOf(document));
}

QList<Check> checksOnRevisions() {
    return {{"of one sheet one revision is in force", onlyOneIsInForce},
            {"a sheet keeps a revision in force", oneStaysInForce},
            {"the latest revision is in force", theLatestIsInForce},
            {"the next revision has the parts list", partsListsGoOn},
            {"a change and its predecessor belong together", changesHaveTheirPredecessors},
            {"what is issued has been signed", whatIsIssuedIsSigned},
            {"somebody has issued what is in force", somebodyIssuedIt}};
}

}  // namespace life
