// Applications, and the documents that people add to them.

#include "submissions/applications.h"
#include "foundation/user.h"
#include "platform/values/values.h"
#include "program/life/deliveries.h"
#include "register/folders.h"
#include "register/read.h"
#include "transmittals/services.h"

namespace life {

namespace {

struct Numbering : Applications {
    QString fnGetAppContactEmail(const DocKey&) override { return {}; }
    QString applicationReference(const DocRecord&) override { return {}; }
    QString subGetNewAttNo(const DocKey& application, const QString& suffix, int offset) override {
        return ::subGetNewAttNo(application, suffix, offset);
    }
};

std::optional<DocRecord> pickApplication(Step& step) {
    if (!glb_blnSecCreateDoc || step.before.documents.size() > 18) return {};
    const auto application =
        step.pick(Operation::Change, [](const DocRecord& one) { return isInRegister(one, u"MAIN"); });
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
    Numbering numbering;
    const Provided<Applications> provided(numbering);
    step.receives = step.goesInParts = step.changesLinks = true;
    step.say("adds several documents to the application " + named(*application));
    Delivery delivery;
    delivery.addToApplication(*application);
    if (!delivery.fnCreateInboundTransmittal(glb_strUserName)) return Outcome::Refused;
    delivery.SetTransInValue("PROJECT", application->PROJECT);
    delivery.SetTransInValue("REGISTER", application->DRAWINGREGISTER);
    delivery.SaveGridXmitIn();
    delivery.receive({step.office.fileFromOutside("Form.TXT"), step.office.fileFromOutside("Plan.TXT")});
    const Outcome outcome = importReceived(step, delivery);
    // Colleagues may have taken the numbers meanwhile.
    for (const InTransEntry& entry : LoadTransInEntries(delivery.header().TransID))
        if (const auto document = findDocument(entry.Dwgno, entry.Sheetno, "MAIN")) step.isAbout(*document);
    return outcome;
}

}  // namespace

QList<Deed> deedsOnApplications() {
    return {{"add to an application", 2, addDocument}, {"add several to an application", 2, addDocuments}};
}

}  // namespace life
