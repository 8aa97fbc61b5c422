// The sample's workflow notes: approved, waiting and rejected issue notes, change requests and a change note.

#include "newdataset/sample/share.h"
#include "platform/clock/clock.h"
#include "register/doc_key_list.h"
#include "workflow/transitions.h"

namespace {

using namespace workflow;

const QString project = "Town Baths", workflowName = "Drawing Approval", changePath = "Change Approval";
const QString author = "DRAUGHTS";

class Notes {
public:
    explicit Notes(Databases& databases) : m_databases(databases) {}

    /// An issue note whose first states have been signed.
    WorkflowNote issue(const DocRecord& document, const QDateTime& when, int signatures) {
        WorkflowNote note =
            begin(document, when, "IN" + QString::number(++m_issues), issueNote,
                  {{creatorState, author}, {"Checking", "REVIEWERS"}, {"Approval", "CHECKERS"}});
        note.doc.WorkPath = "Issue Approval";
        note.doc.ComApply = "For issue: " + document.TITLE;
        const std::pair<QString, QString> signers[] = {
            {author, "Ready for checking"}, {"ARCHITECT", "Agrees with the survey"}, {"CHECKER", ""}};
        for (int entry = 0; entry < signatures; ++entry)
            note = sign(note, entry, signers[entry].first, signers[entry].second).note;
        return note;
    }

    void change(const DocRecord& document, const QString& reason, bool agreed) {
        WorkflowNote note = begin(document, clocks::now().addDays(-6), "CR" + QString::number(++m_requests),
                                  changeRequest, {{creatorState, author}, {"Agreement", "REVIEWERS"}});
        note.doc.WorkPath = changePath;
        note.doc.ComApply = reason;
        Transition last = sign(note, 0, author, {});
        if (agreed) last = sign(last.note, 1, "ARCHITECT", "Agreed with the client");
        store(last.note);
        if (last.raised) store(*last.raised);
    }

    void store(const WorkflowNote& note) {
        const WorkflowDocRecord& doc = note.doc;
        m_databases.insert("CRVDB", "WORKFLOWDOCS",
                           {"DocId", "Workflow", "WorkPath", "Type", "Complete", "Rejected", "Waiting",
                            "WorkflowState", "ComApply", "ComReject", "Document", "LastAction", "SubMit",
                            "DateSubMit", "LinkDoc", "TesserEnabled"},
                           {doc.DocId, doc.Workflow, doc.WorkPath, doc.Type, doc.Complete, doc.Rejected,
                            QString(doc.Waiting + ' '), doc.WorkflowState, doc.ComApply, doc.ComReject,
                            doc.Document, doc.LastAction, doc.SubMit, doc.DateSubMit, doc.LinkDoc, false});
        for (const WorkflowEntryRecord& entry : note.entries)
            m_databases.insert("CRVDB", "WORKFLOWENTRIES",
                               {"DocId", "SignBy", "Position", "SignDate", "Comment", "Signed", "StateName"},
                               {entry.DocId, entry.SignBy, entry.Position, entry.SignDate, entry.Comment,
                                entry.Signed, entry.StateName});
    }

    void storeCounters() {
        update("COUNTERTBL", "[IssueCount] = ?, [ChangeReqCount] = ?, [ChangeCount] = ?",
               {m_issues, m_requests, m_changes});
    }

    void update(const QString& table, const QString& rest, const database::Values& values) {
        m_databases.connection("CRVDB").execute(
            "UPDATE " + m_databases.table("CRVDB", table) + " SET " + rest, values);
    }

private:
    static WorkflowNote begin(const DocRecord& document, const QDateTime& when, const QString& id,
                              const QString& type, const QList<std::pair<QString, QString>>& states) {
        WorkflowNote note{{.DocId = id,
                           .Workflow = workflowName,
                           .Type = type,
                           .WorkflowState = creatorState,
                           .Document = DocKeyList({{document.DWGNO, document.SHEETNO, "MAIN"}}).text(),
                           .LastAction = when,
                           .SubMit = author,
                           .DateSubMit = when}};
        for (const auto& [state, signer] : states)
            note.entries.append(
                {id, signer, int(note.entries.size()) + 1, values::unsetDate(), {}, pending, state});
        return note;
    }

    Transition sign(const WorkflowNote& note, int entry, const QString& user, const QString& comment) {
        return signedOff(note, entry, {user, comment, Acting::Own, note.doc.LastAction.addDays(1)}, {},
                         raisesChangeNote(note, entry) ? "CN" + QString::number(++m_changes) : QString());
    }

    Databases& m_databases;
    int m_issues = 0, m_requests = 0, m_changes = 0;
};

void fill(const Sample& sample) {
    Notes notes(sample.databases);
    notes.update("SERVERSETTINGS", "[WORKFLOW] = ?, [ChangeRequestWorkPath] = ?", {true, changePath});
    notes.update("PROJECTBL", "[WORKFLOW] = ? WHERE [PROJECT] = ?", {workflowName, project});

    QList<DocRecord> issued, unissued;
    for (const Planned& one : sample.documents) {
        const DocRecord& record = one.record;
        if (!one.current || record.PROJECT != project || record.DBSOURCE != "MAIN") continue;
        (record.ISSUE == "ISSUED" ? issued : unissued).append(record);
    }
    for (const DocRecord& document : std::as_const(issued))
        notes.store(notes.issue(document, document.ISSDATE.addDays(-3), 3));
    if (issued.size() >= 2) {
        notes.change(issued[0], "The client wants a wider door to the changing rooms", true);
        notes.change(issued[1], "Show the new position of the plant room", false);
    }

    const auto setStatus = [&](const DocRecord& document, const QString& status) {
        notes.update("NEWMAIN", "[ISSUE] = ? WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                     {status, document.DWGNO, document.SHEETNO});
    };
    for (int index = 0; index < std::min<qsizetype>(unissued.size(), 3); ++index) {
        const DocRecord& document = unissued[index];
        const WorkflowNote note = notes.issue(document, clocks::now().addDays(-3 - index), 1);
        if (index < 2) {
            notes.store(note);
            setStatus(document, "IN-WORKFLOW");
            continue;
        }
        const Signature refusal{"ARCHITECT", "The levels differ from the survey", Acting::Own,
                                clocks::now().addDays(-1)};
        notes.store(rejected(note, 1, refusal).note);
        setStatus(document, document.REV > 1 ? "RELEASED_FOR_CHANGE" : "REJECTED");
    }
    notes.storeCounters();
}

const SampleShare share("workflow", fill);

}  // namespace
