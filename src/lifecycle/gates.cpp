#include "lifecycle/gates.h"

#include "config/state.h"
#include "docfiles/application_papers.h"
#include "foundation/attempt_rest.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "register/document_files.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "startup/operations.h"
#include "startup/state.h"

QString objectionToNewWorkflow(const DocRecord& document, const DocRecord& wanted) {
    auto* gates = provided<WorkflowGates>();
    if (!gates || !glb_ServerSettings.WORKFLOW) return {};
    for (const auto member :
         {&DocRecord::PROJECT, &DocRecord::DRAWINGREGISTER, &DocRecord::DRGTYPE, &DocRecord::CUSTOMER})
        if (!values::same(fnSafeTrim(document.*member), fnSafeTrim(wanted.*member)))
            return gates->objectionToNewPath(document, wanted);
    return {};
}

bool subCreatePublishRequest(const DocRecord& document, bool unpublish, const QString& application) {
    auto* publishing = provided<Publishing>();
    if (!publishing) return false;
    bool isAsked = false;
    const auto refuse = [key = GetDocKey(document)](const QString& reason) {
        ask::message("The document " + key.DWGNO + " Sht." + key.SHEETNO +
                         "\r\nCould not be published as it " + reason,
                     ask::Icon::Information);
    };
    attempt("subCreatePublishRequest:", [&] {
        const QString seen = unpublish ? QString() : markOfFile(document);
        const auto isAllowed = [&] { return unpublish || publishing->isPublishable({GetDocKey(document)}); };
        if (!isAllowed()) return refuse("is not marked as publishable");
        const auto reference = publishing->referenceFor(document, unpublish, application);
        if (!reference) return;
        if (reference->isEmpty()) return refuse("doesnt have a Back Office ID");
        // A question may have waited for hours.
        if (application.isEmpty() && !isAllowed()) return refuse("is not marked as publishable");
        isAsked = publishing->AddPublishRequest(document, *reference, unpublish);
        // So may the one about an earlier request.
        if (isAsked && !unpublish && markOfFile(document) != seen) {
            isAsked = false;
            return (void)refused(takeBackPublishing(document));
        }
        if (!isAsked || !unpublish || !application.isEmpty()) return;
        if (const QString note = noteOnOtherReferences(document, *reference); !note.isEmpty())
            ask::message(note + ". To take it off there, choose UnPublish again once this has been done",
                         ask::Icon::Exclamation);
    });
    return isAsked;
}

void requestsFollow(const DocKey& before, const DocKey& now) {
    auto* submissions = provided<Publishing>();
    if (!submissions || !glb_blnTesser) return;
    attemptRest("The submission server may still have to register " + before.DWGNO + ", which is " +
                    now.DWGNO + " now\r\n",
                [&] { submissions->requestsFollow(before, now); });
}

void offerToWithdraw(const QList<DocKey>& replaced) {
    auto* publishing = provided<Publishing>();
    if (!publishing || !glb_blnTesser) return;
    QList<DocRecord> onSite;
    QStringList names;
    for (const DocKey& key : replaced) {
        const auto document = findDocument(key.DWGNO, key.SHEETNO, "ARCH");
        if (!document || !publishing->mayBePublic({GetDocKey(*document)}) ||
            publishing->backOfficeId(*document, true, {}).isEmpty())
            continue;
        onSite += *document;
        names += sheetName(*document);
    }
    if (!names.isEmpty() &&
        ask::confirmed("Later revisions have replaced these, which may still be on the web site:\r\n" +
                           firstOf(names).join("\r\n") + "\r\n\r\nTake them off the web site ?",
                       ask::Icon::Question, ask::productName, 2))
        for (const DocRecord& document : std::as_const(onSite)) subCreatePublishRequest(document, true);
}

QString preventPublishing(const DocRecord& document) {
    auto* publishing = provided<Publishing>();
    if (!publishing || !publishing->isPublishable({GetDocKey(document)})) return {};
    publishing->prevent(document);
    return "The new file of " + sheetName(document) +
           " isn't published until you choose Allow Publish for it again";
}

QString takeBackPublishing(const DocRecord& document) {
    auto* publishing = provided<Publishing>();
    return publishing && glb_blnTesser && publishing->takeBackRequest(document)
               ? sheetName(document) +
                     " was to be published, and has been changed before that was done. Choose Publish again "
                     "once it is finished"
               : QString();
}

bool holdsPublicPapers(const DocRecord& application) {
    auto* publishing = provided<Publishing>();
    if (!publishing || backOfficeIdOf(application).isEmpty()) return false;
    bool mayBePublic = false;
    quietly([&] {
        QList<DocKey> papers;
        for (const auto& paper : findDocuments(ReturnFolderSubEntries(GetDocKey(application))))
            if (paper && backOfficeIdOf(*paper).isEmpty() && !isOfOtherSubmission(*paper, application))
                papers += GetDocKey(*paper);
        mayBePublic = !papers.isEmpty() && publishing->mayBePublic(papers);
    });
    return mayBePublic;
}

QString noteOnPapersLeftPublic(const DocRecord& application) {
    return holdsPublicPapers(application)
               ? "Documents in the folder of " + sheetName(application) + " may be on the web site under " +
                     backOfficeIdOf(application) +
                     ", and can't be taken off afterwards.\r\nTo take them off first, answer No and choose "
                     "Publisher > Folder > UnPublish."
               : QString();
}
