#include "config/state.h"
#include "docfiles/numbering.h"
#include "foundation/provided.h"
#include "foundation/read_together.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/issue/release.h"
#include "platform/ask/ask.h"
#include "register/document_marks.h"
#include "register/revisions.h"
#include "startup/operations.h"

using ask::Icon;

namespace {

/// A proposal stays as it is: the drawing may have been registered with longer dashes.
std::optional<QString> answerTo(const QString& text, const QString& title, const QString& proposal) {
    const auto answer = ask::input({text, title, proposal});
    return answer && *answer != proposal ? std::optional(numberAsTyped(*answer)) : answer;
}

/// Imported documents and supervisors needn't follow the register's sequence.
bool maySetByHand(const DocRecord& document) {
    return values::same(fnSafeTrim(document.DRAWINGREGISTER), u"IMPORT") || glb_blnSecSuper;
}

/// Any question that is cancelled cancels the release.
std::optional<Release> setByHand(Release release, const QString& number, const QString& legend) {
    if (!maySetByHand(release.document)) return {};
    if (ask::message({"Really, cancel release", Icon::Question, ask::Buttons::YesNo,
                      "Vellumark - Modify Document"}) != ask::Answer::No)
        return {};

    const auto typed = answerTo("Please confirm new revision as : " + release.legend,
                                "Manual Revision Setting", release.legend);
    if (!typed || legend.size() >= number.size()) return {};
    if (!typed->isEmpty()) release.legend = *typed;

    const QString proposal = numberAt(number, legend, release.legend);
    release.number = answerTo("Please confirm new Dwgno as : " + proposal, "Manual Dwgno Setting", proposal)
                         .value_or(QString());
    if (release.number.size() <= legend.size()) return {};

    const QString next = QString::number(release.revision);
    const auto internal = answerTo(
        "Vellumark holds an internal revison number (Numeric)\r\n"
        "This determines in some cases the next revision. Confirm this number as " +
            next,
        "Vellumark - Internal Revision", next);
    if (!internal) return {};
    if (const double revision = values::number(*internal); revision > 0)
        release.revision = values::toInt16(revision);
    return release;
}

/// A change that was dropped may have gone out before. Whoever has it would take it for the new one.
QString aboutEarlierOne(const DocRecord& document, const QString& number) {
    const bool wasSent = rowsAreThere({{"TRANSENTRIES",
                                        "MAIN",
                                        {},
                                        "[DWGNO] = ? AND [SHEETNO] = ? AND [COMMITED] <> 0",
                                        {number, fnSafeTrim(document.SHEETNO)}}})
                             .first();
    if (!wasSent) return {};
    return "\r\n\r\nAnother " + number + " was sent to people before, who may take it for the new one." +
           (maySetByHand(document) ? " To choose another revision, answer No." : "");
}

}  // namespace

ChangeVerdict CheckChangeRequests(const DocRecord& document) {
    ChangeVerdict verdict;
    QStringList outstanding;
    if (auto* gates = provided<WorkflowGates>())
        for (const WorkflowGates::Note& note : gates->notesOf(document)) {
            if (values::same(note.Type, u"ECN") && note.Complete) verdict.approved.append(note);
            if (values::same(note.Type, u"ECR") && !note.Complete)
                outstanding.append(note.DocId +
                                   (note.waiting.isEmpty() ? " is open" : " waits for " + note.waiting));
        }

    const QString path = fnSafeTrim(glb_ServerSettings.ChangeRequestWorkPath);
    if (!verdict.approved.isEmpty()) {
        if (!outstanding.isEmpty())
            verdict.question =
                "This document does have an approved Change Note\r\nBut there are also outstanding Change "
                "Requests\r\n" +
                outstanding.join("\r\n") +
                "\r\nIt is advised you inspect these requests before\r\nContinuing....     Continue ?";
    } else if (!outstanding.isEmpty()) {
        verdict.refusal =
            "You are unable to make a change to this document as\r\nthere are outstanding change "
            "requests.\r\n\r\n" +
            outstanding.join("\r\n");
    } else if (!path.isEmpty() && !values::same(path, u"NONE")) {
        if (const QString workflow = fnGetDocWorkFlowName(document); !workflow.isEmpty())
            verdict.refusal =
                "A change is not allowed to this document because it\r\nit is subject to a workflow, and "
                "there are no Change\r\n"
                "Requests or Notes in place for it\r\n\r\nThe workflow is :" +
                workflow;
    }
    return verdict;
}

std::optional<Release> PrepareRevision(const DocRecord& document, const std::function<void()>& showUses) {
    ChangeVerdict verdict;
    verdict.refusal = objectionTo(Operation::Release, document);
    if (verdict.refusal.isEmpty() && glb_ServerSettings.WORKFLOW) verdict = CheckChangeRequests(document);
    if (!verdict.refusal.isEmpty()) {
        ask::message(verdict.refusal, Icon::Information);
        return {};
    }
    if (!verdict.question.isEmpty() && !ask::confirmed(verdict.question, Icon::Question, ask::productName, 2))
        return {};
    if (showUses) showUses();

    const NextRevision next = GetNextRevision(document);
    if (next.legend.isEmpty()) {
        ask::message("Warning. Unable to release \r\nA revision number could not be found !. Check register",
                     Icon::Critical);
        return {};
    }
    Release release{document, {}, next.legend, next.number, verdict.approved};
    const QString number = fnSafeTrim(document.DWGNO), legend = fnSafeTrim(document.REVDESCRIPTION);
    if (!ask::confirmed("Are you sure you wish to raise the issue level of \r\n\r\n" + number +
                        " Sht: " + fnSafeTrim(document.SHEETNO) + "\r\n\r\nFrom  :" + legend + "\r\nTo    :" +
                        next.legend + aboutEarlierOne(document, numberAt(number, legend, next.legend))))
        return setByHand(release, number, legend);

    if (number.size() > 3 && number.size() > legend.size())
        release.number = numberAt(number, legend, next.legend);
    release.citesNotes = glb_ServerSettings.WORKFLOW;
    return release;
}
