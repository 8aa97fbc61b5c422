// Applications, the documents that people add to them, and the web site that shows some of these.

#include "submissions/applications.h"
#include "config/doc_value.h"
#include "config/state.h"
#include "foundation/user.h"
#include "platform/values/values.h"
#include "program/life/deliveries.h"
#include "program/life/submissions.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/state.h"
#include "submissions/publish_tables.h"
#include "submissions/publishing.h"

namespace life {

namespace {

bool hasApplications() {
    return !glb_strSubIDField.isEmpty();
}

/// The submission server registers the form that somebody has sent, and the back office gives it a reference.
Outcome takeForm(Step& step) {
    const QString id = QString("SUB%1").arg(1 + step.chance.below(3));
    if (!glb_blnSecCreateDoc || !hasApplications() || step.before.documents.size() > 14)
        return Outcome::NotOffered;
    DocRecord form{.DWGNO = id + "-1-1/A",
                   .TITLE = "Application",
                   .REVDESCRIPTION = "A",
                   .DRAWINGREGISTER = registers::letters,
                   .SHEETNO = "01",
                   .PROJECT = "BRIDGE"};
    SetDocValue(form, glb_strSubIDField, id);
    SetDocValue(form, glb_strBcIDField, referenceOf(id));
    if (findDocument(form.DWGNO, form.SHEETNO, "MAIN")) return Outcome::NotOffered;
    step.isAbout(form);
    step.say("gets the application " + form.DWGNO);
    return outcomeOf(registerPrepared(step, form, step.office.fileFromOutside(id + " Form.PDF"),
                                      {.asFolder = true, .numberFrom = NumberFrom::Proposal}));
}

/// An application, or any other document that is numbered like one.
std::optional<DocRecord> pickApplication(Step& step) {
    if (!glb_blnSecCreateDoc || step.before.documents.size() > 18) return {};
    const bool isAny = !hasApplications() || step.chance.oneIn(5);
    const auto application = step.pick(Operation::Change, [&](const DocRecord& one) {
        return isInRegister(one, u"MAIN") && (isAny || !submissionIdOf(one).isEmpty());
    });
    return application && !refused(step.objection) ? application : std::nullopt;
}

Outcome addDocument(Step& step) {
    const auto application = pickApplication(step);
    const DocKey folder = application ? GetDocKey(*application) : DocKey();
    const QString number = application ? subGetNewAttNo(folder, "A") : QString();
    if (number.isEmpty()) return Outcome::NotOffered;
    DocRecord added = additionTo(*application, step.office.fileFromOutside("Letter.TXT"));
    added.DWGNO = number;
    added.REVDESCRIPTION = "A";
    added.TITLE = "Letter";
    added.ISSUE = "REGISTERED";
    step.isAbout(added);
    step.changesLinks = step.goesInParts = true;
    step.say("adds " + number + " to the application " + named(*application));
    step.think();
    const auto nextNumber = [&, further = 0]() mutable { return subGetNewAttNo(folder, "A", further++); };
    if (!subRegisterDoc(added, {.nextNumber = nextNumber})) return Outcome::Refused;
    step.isAbout(added);
    return outcomeOf(Addtofold(folderNow(folder), GetDocKey(added)));
}

Outcome addDocuments(Step& step) {
    const auto application = pickApplication(step);
    if (!application) return Outcome::NotOffered;
    step.receives = step.goesInParts = step.changesLinks = true;
    step.say("adds several documents to the application " + named(*application));
    Delivery delivery;
    delivery.addToApplication(*application);
    if (!delivery.fnCreateInboundTransmittal(glb_strUserName)) return Outcome::Refused;
    delivery.SetTransInValue("PROJECT", application->PROJECT);
    delivery.SetTransInValue("REGISTER", application->DRAWINGREGISTER);
    delivery.SaveGridXmitIn();
    delivery.receive({step.office.fileFromOutside("Form.TXT"), step.office.fileFromOutside("Plan.TXT")});
    return importReceived(step, delivery);
}

Outcome allowPublishing(Step& step) {
    const auto document = step.pick(Operation::Change);
    if (!document || refused(step.objection)) return Outcome::NotOffered;
    const bool allow = !step.chance.oneIn(4);
    step.changesLinks = true;
    step.say((allow ? "lets " : "doesn't let ") + named(*document) + " be published");
    glb_CurrentDoc = *document;
    return outcomeOf(subSetPrivacy(PublishScope::Single, allow));
}

/// Alone or with what lies in its folder.
Outcome askToPublish(Step& step) {
    const auto document = step.pick(Operation::AskToPublish,
                                    [](const DocRecord& one) { return fnIsDocPublishable(GetDocKey(one)); });
    if (!document || refused(step.objection)) return Outcome::NotOffered;
    const DocKey key = GetDocKey(*document);
    const bool withdraws = step.chance.oneIn(4), isFolder = step.chance.oneIn(2);
    step.changesLinks = step.goesInParts = true;
    step.say((withdraws ? "asks to take " : "asks to publish ") + named(*document) +
             (isFolder ? " and its folder" : "") + (withdraws ? " off the web site" : ""));
    glb_CurrentDoc = *document;
    if (isFolder)
        for (const DocRecord& one : step.before.documents)
            if (withdraws || ReturnFolderSubEntries(key).contains(GetDocKey(one))) step.isAbout(one);
    subPublishDocs(isFolder ? PublishScope::Folder : PublishScope::Single, withdraws);
    return Outcome::Done;
}

}  // namespace

QList<Deed> deedsOnApplications() {
    return {{"get an application", 2, takeForm},
            {"add to an application", 2, addDocument},
            {"add several to an application", 2, addDocuments},
            {"allow publishing", 3, allowPublishing},
            {"ask to publish", 2, askToPublish}};
}

}  // namespace life
