#include "workflow/follow_up.h"

#include "desktop/desk_documents.h"
#include "docfiles/numbers.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "lifecycle/gates.h"
#include "lifecycle/issue/issue.h"
#include "platform/clock/clock.h"
#include "register/desk_list.h"
#include "register/messages.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"
#include "workflow/attachments.h"
#include "workflow/result_tasks.h"
#include "workflow/signed_by.h"

namespace workflow {

namespace {

void step(const std::function<void()>& work) {
    attempt("SignOff:", work, ask::Icon::Exclamation);
}

/// Each is read when its turn comes: work on one may have changed the next.
void forEachAttached(const WorkflowDocRecord& doc, const std::function<void(DocRecord&)>& work) {
    for (const DocKey& key : ParseDocList(doc.Document))
        if (auto document = readAttached(key)) step([&] { work(*document); });
}

void notifySubmitter(const WorkflowDocRecord& doc) {
    VmMail notice{
        .TO = doc.SubMit,
        .From = "System",
        .urgency = "Normal Priority",
        .TimeSent = clocks::now(),
        .Subject = "Workflow Notice",
        .Message = "The workflow document " + doc.DocId + "\r\n\r\nhas moved to status " + doc.WorkflowState,
        .Attachment = doc.Document};
    if (!doc.Document.isEmpty()) notice.Message += "\r\n\r\nIt relates to documents :" + doc.Document;
    if (!quietly([&] { notice.ID = GetNumber("MAILREF"); }) || !SendVmMail(notice))
        ask::message("An attempt to inform " + doc.SubMit + " of the workflow state failed ",
                     ask::Icon::Exclamation, "Vellumark Workflow");
}

/// Others may have been attached to an issue note, or have changed since.
bool speaksFor(const WorkflowDocRecord& note, const DocRecord& document) {
    return !note.is(issueNote) || isBeyondIssue(document) || objectionToResult(note, document).isEmpty();
}

QString listed(const QString& about, const QStringList& documents) {
    return about + "\r\n\r\n" + documents.join("\r\n");
}

void issueDocuments(const WorkflowDocRecord& doc, const Progress& progress) {
    int issued = 0;
    QStringList withoutRight, leftOut, waiting, marked;
    QList<DocKey> replaced;
    forEachAttached(doc, [&](DocRecord& document) {
        if (isBeyondIssue(document)) return;
        const QString name = sheetName(document);
        if (const QString why = objectionToResult(doc, document); !why.isEmpty())
            return leftOut.append(name + ": " + why);
        const QList<Objection> against = objectionsTo(Operation::Issue, document);
        if (!against.isEmpty() && against.first().kind == Objection::Person) return withoutRight.append(name);
        const auto previous = replacedByIssue(document);
        if (!IssueDoc(document, IssuedFrom::Workflow, progress)) return waiting.append(name);
        ++issued;
        if (holdsRemarks(document)) marked += name;
        if (previous) replaced += GetDocKey(*previous);
    });
    step([&] { offerToWithdraw(replaced); });
    if (!leftOut.isEmpty())
        ask::message(listed(doc.DocId + " doesn't sign these documents, and they are not issued:", leftOut),
                     ask::Icon::Exclamation);
    if (!withoutRight.isEmpty())
        ask::message(listed("User rights insufficient to issue document\r\n\r\nAll signatures are there. "
                            "Somebody with the right to issue can issue now:",
                            withoutRight),
                     ask::Icon::Exclamation);
    if (!waiting.isEmpty())
        ask::message(
            listed("All signatures are there, but these documents are not issued yet. Issue Control > "
                   "Issue Document does it once nothing stands against it:",
                   waiting),
            ask::Icon::Exclamation);
    if (!marked.isEmpty())
        ask::message(
            listed("People have written remarks into these .PDFs. Whoever gets them will see those:", marked),
            ask::Icon::Exclamation);
    if (issued == 0 && !(withoutRight.isEmpty() && leftOut.isEmpty())) return;
    ask::message(QString("Documents Issued as part of Workflow Approval (%1) of ( %2)")
                     .arg(issued)
                     .arg(ParseDocList(doc.Document).size()),
                 ask::Icon::Information);
}

/// A submission is the first attached document's.
std::optional<DocRecord> submitted(const WorkflowDocRecord& doc) {
    const DocKeyList attached = ParseDocList(doc.Document);
    return attached.isEmpty() ? std::nullopt : readAttached(attached.keys().first());
}

void reportResult(const WorkflowDocRecord& doc, const QString& result) {
    auto* tasks = provided<ResultTasks>();
    if (!tasks) return;
    if (const auto document = submitted(doc)) step([&] { tasks->addResult(*document, result); });
}

/// A decision that somebody still has to issue isn't one for the public.
void publish(const Transition& stored) {
    const WorkflowDocRecord& doc = stored.note.doc;
    QStringList waiting;
    forEachAttached(doc, [&](const DocRecord& document) {
        if (!speaksFor(doc, document)) return;
        if (stored.has(Effect::IssueDocuments) && !isBeyondIssue(document))
            return waiting.append(sheetName(document));
        subCreatePublishRequest(document, false);
    });
    if (!waiting.isEmpty())
        ask::message(listed("These aren't published before they are issued. Choose Publish then:", waiting),
                     ask::Icon::Exclamation);
}

}  // namespace

void refreshDesk(const WorkflowDocRecord& doc) {
    const DeskTicks onDesk(GetDeskDocs(DeskDocs::All));
    forEachAttached(doc, [&](const DocRecord& document) {
        if (onDesk.has({document.DWGNO, document.SHEETNO, document.DBSOURCE})) RefreshDesktopRow(document);
    });
}

void announce(const Transition& stored) {
    const WorkflowDocRecord& doc = stored.note.doc;
    if (stored.has(Effect::MarkInWorkflow) || stored.has(Effect::MarkRejected))
        step([&] { refreshDesk(doc); });
    if (stored.has(Effect::NotifySubmitter)) notifySubmitter(doc);
    if (stored.has(Effect::Publish) && !stored.has(Effect::IssueDocuments)) publish(stored);
}

void conclude(const Transition& stored, const Progress& progress) {
    const WorkflowDocRecord& doc = stored.note.doc;
    bool isApproved = false;  // as it was before the issue
    if (stored.has(Effect::ReportApproved))
        step([&] {
            const auto document = submitted(doc);
            isApproved = document && speaksFor(doc, *document);
        });
    if (stored.has(Effect::IssueDocuments)) {
        issueDocuments(doc, progress);
        if (stored.has(Effect::Publish)) publish(stored);
    }
    if (isApproved) reportResult(doc, "APPROVED");
    if (stored.has(Effect::ReportRejected)) reportResult(doc, "REJECTED");
}

}  // namespace workflow
