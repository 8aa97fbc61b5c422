#include "submissions/windows/commands.h"

#include "desktop/command_rules.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "docfiles/application_papers.h"
#include "docfiles/file_copies.h"
#include "docfiles/numbers.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "lifecycle/import/named_alike.h"
#include "lifecycle/windows/create/file_choice.h"
#include "lifecycle/windows/create/new_document.h"
#include "register/desk_list.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/operations.h"
#include "startup/state.h"
#include "submissions/applications.h"
#include "submissions/publishing.h"
#include "submissions/tasks.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/inbound/application_files.h"
#include "transmittals/windows/outbound_page.h"
#include "transmittals/windows/remote_page.h"

namespace {

using Needs = desk::Command::Needs;

bool hasSubmissions(desk::Facts) {
    return glb_blnTesser;
}

/// An application is a folder, too.
bool mayAddTo(const DocRecord& application) {
    return !refused(glb_blnSecCreateDoc ? objectionTo(Operation::Change, application)
                                        : "You do not have the security clearence to create documents");
}

bool mayEdit() {
    if (!glb_blnSecEditDoc)
        ask::message("You do not have the security clearence to do this", ask::Icon::Exclamation);
    return glb_blnSecEditDoc;
}

std::optional<ImportDetails> pickAddition(QWidget* desktop, ImportDetails given) {
    for (;;) {
        const auto picked = PickImportFile(desktop, given);
        if (picked && !picked->invalid) return picked;
        ask::message("Import of document cancelled", ask::Icon::Information);
        if (!picked) return {};
        given = *picked;
    }
}

/// An application's row shows a folder once something is filed under it.
void showAgain(const DocKey& application) {
    if (const auto now = ReadRdb(application.DWGNO, application.SHEETNO, application.DBSOURCE))
        RefreshDesktopRow(*now);
}

void addDocument(QWidget* desktop, const DocRecord& application) {
    if (!mayAddTo(application)) return;
    const DocKey folder = GetDocKey(application);
    const QString number = subGetNewAttNo(folder, "A");
    if (number.isEmpty()) {
        ask::message(
            "Unable to add a document to this application as\r\nit is not numbered as an application",
            ask::Icon::Exclamation);
        return;
    }
    const auto picked =
        pickAddition(desktop, {{}, number, folder.SHEETNO, "A", "Additional Information", "REGISTERED"});
    if (!picked) return;
    if (const auto ours = namedAlikeIn(folder, picked->file)) {
        const QString likeness = isCopyOf(picked->file, fnSafeTrim(ours->DWGFILE))
                                     ? sheetName(*ours) + " has this very file."
                                     : mayBeRevisionOf(*ours) +
                                           ". If so, answer No, and use Collect New "
                                           "Revision on that one.";
        if (!ask::confirmed(likeness + "\r\n\r\nAdd it as another document ?", ask::Icon::Question,
                            ask::productName, 2))
            return;
    }
    DocRecord added = additionTo(application, picked->file);
    added.DWGNO = picked->DWGNO;
    added.SHEETNO = picked->SHEETNO.isEmpty() ? folder.SHEETNO : picked->SHEETNO;
    added.REVDESCRIPTION = picked->REVDESCRIPTION;
    added.TITLE = picked->TITLE;
    added.ISSUE = picked->ISSUE;
    const auto link = [&](const DocRecord& registered) {
        const DocKey now = folderNow(folder);
        if (!now.DWGNO.isEmpty() && Addtofold(now, GetDocKey(registered))) showAgain(now);
    };
    NewDocumentOptions options{.original = {folder, true}, .follow = link};
    // A colleague may add to the same application just now.
    if (withoutLegend(added.DWGNO, added.REVDESCRIPTION) == withoutLegend(number, "A"))
        options.nextNumber = [folder, legend = added.REVDESCRIPTION, further = 0]() mutable {
            return subGetNewAttNo(folder, legend, further++);
        };
    CreateNewDoc(added, desktop, options);
}

void importTo(const DocRecord& application, const std::function<void()>& runCentre) {
    showStatus("Preparing to Bulk Import to Application");
    runCentre();
    showStatus({});
    showAgain(GetDocKey(application));
}

void addDocuments(const DocRecord& application) {
    if (!mayAddTo(application)) return;
    importTo(application, [&] { subBulkAddToApp(application); });
}

void copyIn(const DocRecord& document) {
    if (!fnCheckAppDoc(document)) return;
    const DocRecord application = formOf(document);
    if (!mayAddTo(application)) return;
    importTo(application, [&] {
        subCopyFromParley(application, submissionIdOf(application), backOfficeIdOf(application));
    });
}

void copyOut(const DocRecord& application) {
    if (fnCheckAppDoc(application) && mayEdit())
        ShowCommsCentre(CentrePage::Outbound, [](FrmTrans& centre) { centre.outbound().startCopyOut(); });
}

void copyToRemoteWorking(const DocRecord& document) {
    if (mayEdit()) subCreateRW(GetDocKey(document), true);
}

/// A paper may lie in another application's folder as an example, or since it was filed with the wrong one
/// first. Whoever works there hardly means the applicant whose submission it names.
bool isItsApplicantMeant(const DocRecord& document) {
    const auto folders = findDocuments(foldersAround(document));
    const auto other = std::ranges::find_if(
        folders, [&](const auto& folder) { return folder && isOfOtherSubmission(document, *folder); });
    return other == folders.end() ||
           ask::confirmed(sheetName(document) + " came with the submission " + submissionIdOf(document) +
                              ", and also lies in the folder of " + sheetName(**other) +
                              ".\r\n\r\nWrite to the applicant of " + submissionIdOf(document) + " ?",
                          ask::Icon::Question, ask::productName, 2);
}

void mailContact(const DocRecord& document) {
    if (!isItsApplicantMeant(document)) return;
    const QString address = fnGetAppContactEmail(GetDocKey(document));
    ShowCommsCentre(CentrePage::Outbound, [&](FrmTrans& centre) {
        centre.outbound().startMailTo(address);
        if (address.isEmpty()) centre.status().show("No address of the applicant is known");
    });
}

void addApplicationCommands(Folfound& desktop) {
    desk::Commands& commands = desktop.context().commands;
    const auto add = [&](const QString& name, const std::function<void(const DocRecord&)>& work,
                         bool reentrant = false) {
        const auto run = [name, work](const DocRecord& document) {
            attempt(
                name + ':', [&] { work(document); }, ask::Icon::Exclamation);
        };
        commands.add({name, {hasSubmissions, desk::selected}, run, Needs::Document, reentrant});
    };
    // Whoever has just added a letter, which is selected since, goes on with the application.
    const auto ofForm = [](const std::function<void(const DocRecord&)>& work) {
        return [work](const DocRecord& document) { work(formOf(document)); };
    };
    add("mnuDeskTopRegFLSystem", requestRegistration);
    // Others are added while one is worked on.
    add("mnuDocAddtoApp",
        ofForm([&desktop](const DocRecord& application) { addDocument(&desktop, application); }), true);
    add("mnuDocAddBulktoApp", ofForm(addDocuments));
    add("mnuDocSendToContact", mailContact);
    add("mnuDocCopyOutToParley", copyOut);
    add("mnuDocCopyInFromParley", copyIn);
    commands.add(
        {"mnuDocCopyToRemoteWorking", desk::rules::withDocument, copyToRemoteWorking, Needs::Document});
    commands.add({"mnuWorkFlowCheckForApps", {hasSubmissions, desk::always}, requestCheckForApplications});
}

void addPublishCommands(Folfound& desktop) {
    const DeskContext& desk = desktop.context();
    const auto add = [&](const QString& name, PublishScope scope, std::function<void()> run) {
        const bool ticks = scope == PublishScope::Selected;
        desk.commands.add({name,
                           {hasSubmissions, ticks ? desk::onDocumentDesk : desk::selected},
                           std::move(run),
                           ticks ? Needs::Nothing : Needs::Document});
    };
    const std::pair<QString, PublishScope> menus[] = {{"mnuDocPublishSingle", PublishScope::Single},
                                                      {"mnuDocPublishSelected", PublishScope::Selected},
                                                      {"mnuDocPublishFold", PublishScope::Folder}};
    for (const auto& entry : menus) {
        const QString& menu = entry.first;
        const PublishScope scope = entry.second;
        const auto refresh = [&desktop, scope] {
            if (scope == PublishScope::Single) return RefreshDesktopRow(DocRecord(glb_CurrentDoc));
            desktop.desk().RefreshDeskEntries();
            desktop.context().document.show(DocRecord(glb_CurrentDoc));
        };
        for (const bool unpublish : {false, true})
            add(menu + (unpublish ? "UnPublish" : "Publish"), scope, [refresh, scope, unpublish] {
                if (!subPublishDocs(scope, unpublish)) return;
                refresh();  // an earlier request may have failed
                showStatus("Finished Preparing Documents for Publishing");
            });
        if (scope == PublishScope::Single) continue;
        for (const bool allow : {true, false})
            add(menu + (allow ? "PrivateTag" : "PrivateTagPrevent"), scope, [refresh, scope, allow] {
                if (subSetPrivacy(scope, allow)) refresh();
            });
    }
    desk::Rule tick = desk::rules::allowPublish;
    tick.visible = hasSubmissions;
    // Whoever takes the tick off wants it off, also if a colleague has done that already. So what was shown
    // counts, and the document is read again only then.
    const auto flip = [&desk] {
        const bool allow = !desk.situation().publishable;
        if (desk.document.readAgain() && subSetPrivacy(PublishScope::Single, allow))
            RefreshDesktopRow(DocRecord(glb_CurrentDoc));
    };
    desk.commands.add({"mnuDocPublishPrivateTag", tick, flip});
}

}  // namespace

void addSubmissionCommands(Folfound& desktop) {
    addApplicationCommands(desktop);
    addPublishCommands(desktop);
}
