#include "workflow/lists.h"

#include <algorithm>

#include "foundation/date_ranges.h"
#include "foundation/db_access.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "foundation/wrong_entry.h"
#include "register/doc_key_list.h"
#include "register/read.h"
#include "workflow/store.h"

namespace {

const QString byLastAction = "[LastAction]";

Condition mayHold(const QString& number, const QString& sheet) {
    return {"[Document] LIKE ?", {DocKeyList::likePattern(number, sheet)}};
}

QStringList withGroups(const QString& user) {
    QStringList parties;
    for (const QString& name : QStringList{user} + glb_UserGroups)
        if (const QString party = fnSafeTrim(name);
            !party.isEmpty() && !parties.contains(party, Qt::CaseInsensitive))
            parties.append(party);
    return parties;
}

QList<WorkflowDocRecord> notesOfSheet(const DocRecord& document, const QString& type) {
    auto notes = readWorkFlowDocs(mayHold(document.DWGNO, document.SHEETNO), byLastAction);
    notes.removeIf([&](const WorkflowDocRecord& note) {
        return (!type.isEmpty() && !note.is(type)) ||
               !ParseDocList(note.Document).containsSheet(document.DWGNO, document.SHEETNO);
    });
    return notes;
}

Condition within(const QString& column, const QString& words, const QString& criterion) {
    const DateRange range = BuildDateRangeSQL(words.trimmed(), criterion);
    return range ? Condition{column + ' ' + range.condition, range.values} : Condition{};
}

}  // namespace

QList<WorkflowDocRecord> GetDocWorkFlowDocs(const DocKey& key) {
    if (key.DWGNO.isEmpty()) return {};
    // Sorted here: asked to, the database would walk the whole table by its index of numbers.
    auto notes = readWorkFlowDocs(mayHold(key.DWGNO, key.SHEETNO), {});
    // A note goes on naming the main register, where the document was signed.
    const bool isArchived = registerKey(key.DBSOURCE) == u"ARCH";
    notes.removeIf([&](const auto& note) {
        const DocKeyList attached = ParseDocList(note.Document);
        return !attached.contains(key) &&
               !(isArchived && attached.contains({key.DWGNO, key.SHEETNO, "MAIN"}));
    });
    std::sort(notes.begin(), notes.end(), [](const auto& one, const auto& other) {
        return one.DocId.compare(other.DocId, Qt::CaseInsensitive) < 0;
    });
    return notes;
}

bool submittedBefore(const WorkflowDocRecord& one, const WorkflowDocRecord& other) {
    if (one.DateSubMit != other.DateSubMit) return one.DateSubMit < other.DateSubMit;
    return std::pair(one.DocId.size(), one.DocId) < std::pair(other.DocId.size(), other.DocId);
}

bool CheckWorkflowWaiting(const QString& user) {
    Condition waits;
    for (const QString& party : withGroups(user))
        waits =
            waits.isEmpty() ? columnIsPadded("Waiting", party) : waits || columnIsPadded("Waiting", party);
    if (waits.isEmpty()) return false;
    const BorrowedTable notes("WORKFLOWDOCS", "CRVDB");
    return notes->read("SELECT [Waiting] FROM " + notes.quoted() + " WHERE " + waits.text, waits.values)
        .next();
}

ListedNotes subLoadWfDocList(const DocRecord& document, NoteList list) {
    const QString user = fnSafeTrim(glb_strUserName);
    const auto ofDocument = [&](const QString& title, const QString& type) {
        return ListedNotes{
            title + document.DWGNO + ',' + document.SHEETNO + ',', type, {}, notesOfSheet(document, type)};
    };
    switch (list) {
        case NoteList::None:
            break;
        case NoteList::ChangeRequests:
            return ofDocument("Change req. for ", workflow::changeRequest);
        case NoteList::ChangeNotes:
            return ofDocument("Change Notes for ", workflow::changeNote);
        case NoteList::IssueNotes:
            return ofDocument("Issue Note for ", workflow::issueNote);
        case NoteList::All:
            return ofDocument("All Workflow docs for ", {});
        case NoteList::MySubmissions:
            // Other programs of the system write a colon and more behind the name.
            return {.title = "My Workflow Submissions " + user,
                    .notes = readWorkFlowDocs(
                        columnIs("SubMit", user) || columnBeginsWith("SubMit", user + ':'), byLastAction)};
        case NoteList::WaitingForMe: {
            ListedNotes listed{.title = "Workflow documents waiting for " + user, .waiting = user};
            for (const QString& party : withGroups(user))
                listed.notes += readWorkFlowDocs(columnIsPadded("Waiting", party), byLastAction);
            return listed;
        }
    }
    return {};
}

QList<WorkflowDocRecord> subSearchWfDocs(const NoteCriteria& criteria) {
    Condition wanted;
    const auto add = [&](const QString& typed, const Condition& condition) {
        if (!typed.trimmed().isEmpty()) wanted = wanted && condition;
    };
    add(criteria.type, columnIs("Type", criteria.type.trimmed()));
    add(criteria.waiting, columnIsPadded("Waiting", criteria.waiting));
    const QString complete = criteria.complete.trimmed();
    if (!complete.isEmpty() && !QStringList{"Yes", "No"}.contains(complete, Qt::CaseInsensitive))
        throw WrongEntry('"' + complete + "\" is no choice for \"Workflow Complete\".\r\nChoose Yes or No");
    add(complete, columnHolds("Complete", values::same(complete, u"Yes")));
    add(criteria.submittedBy, columnIs("SubMit", criteria.submittedBy.trimmed()));
    add(criteria.submitDate, within("[DateSubMit]", criteria.submitDate, "Submit Date"));
    add(criteria.lastAction, within("[LastAction]", criteria.lastAction, "Last Action Date"));
    const auto& key = criteria.containing;
    if (key) wanted = wanted && mayHold(key->DWGNO, key->SHEETNO);

    auto notes = readWorkFlowDocs(wanted, byLastAction + " DESC");
    if (key) notes.removeIf([&](const auto& note) { return !ParseDocList(note.Document).contains(*key); });
    return notes;
}

QStringList subLoadSearchCombo(const QString& column) {
    const BorrowedTable notes("WORKFLOWDOCS", "CRVDB");
    const QString name = database::Connection::quoted(column);
    auto row = notes->read("SELECT DISTINCT " + name + " FROM " + notes.quoted() + " ORDER BY " + name);
    QStringList found;
    while (row.next()) found.append(fnSafeTrim(row.text(0)));
    found.removeDuplicates();
    return found;
}
