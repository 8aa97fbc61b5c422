// What hangs off a document: who may see it, who was sent it, where it is filed, what it refers to.

#include "detail/distribution_list.h"
#include "detail/folder_list.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "program/life/deeds.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/references.h"
#include "register/trustees.h"

namespace life {

namespace {

bool isInMain(const DocRecord& document) {
    return isInRegister(document, u"MAIN");
}

Outcome changeTrustees(Step& step) {
    const auto document = step.pick(Operation::AlterTrustees, isInMain);
    if (!document || refused(step.objection)) return Outcome::NotOffered;
    step.changesLinks = true;
    const auto [number, sheet, source] = GetDocKey(*document);
    const QString person = step.chance.among(Office::people());
    if (step.chance.oneIn(3)) {
        step.say("takes " + person + " off the trustees of " + named(*document));
        RemoveDocTrustees(person, number, sheet);
    } else {
        const bool edits = step.chance.oneIn(2);
        step.say("makes " + person + " a trustee of " + named(*document) + " who may " +
                 (edits ? "edit" : "look"));
        SetDocTrustee(person, "P", number, sheet, {true, true, edits, edits, edits});
    }
    return Outcome::Done;
}

Outcome makeFolder(Step& step) {
    const auto document = step.pick(Operation::Change, isInMain);
    if (!document || refused(step.objection)) return Outcome::NotOffered;
    step.changesLinks = true;
    step.say("makes " + named(*document) + " a folder");
    return outcomeOf(Createfold(document->DWGNO, document->SHEETNO, document->PROJECT, "MAIN"));
}

Outcome file(Step& step) {
    const auto folder = step.pick(Operation::Change, [](const DocRecord& one) {
        return isInMain(one) && fnIsFolder(one.DWGNO, one.SHEETNO, "MAIN");
    });
    const auto document = folder ? step.pickAny(isInMain) : std::nullopt;
    if (!document || *document == *folder) return Outcome::NotOffered;
    step.changesLinks = true;
    step.say("files " + named(*document) + " in " + named(*folder));
    return outcomeOf(addToFolder(GetDocKey(*folder), {GetDocKey(*document)}));
}

Outcome addRecipient(Step& step) {
    const auto document = step.pickAny(isInMain);
    if (!document || !glb_blnSecViewDist) return Outcome::NotOffered;
    step.changesLinks = true;
    const QString name = step.chance.among(QStringList{"CLIENT", "READER", "ENGINEER"});
    step.say("puts " + name + " on the distribution list of " + named(*document));
    return outcomeOf(addRecipients(GetDocKey(*document), {name}));
}

Outcome markAsSent(Step& step) {
    const auto document = step.pickAny(isInMain);
    if (!document || !glb_blnSecViewDist) return Outcome::NotOffered;
    const QList<DistributionItem> entries = LoadDistributionList(GetDocKey(*document));
    const DistributionItem* entry =
        step.chance.among(entries, [](const DistributionItem& one) { return one.Name; });
    if (!entry) return Outcome::NotOffered;
    step.changesLinks = step.marksAsSent = true;
    step.say("notes that " + entry->Name + " was sent " + named(*document));
    editDistributionEntry(GetDocKey(*document), entry->ID, DistributionCell::Actioned);
    return Outcome::Done;
}

Outcome refer(Step& step) {
    const auto document = step.pick(Operation::Change, isInMain), other = step.pickAny(isInMain);
    if (!document || !other || *document == *other || refused(step.objection)) return Outcome::NotOffered;
    step.changesLinks = true;
    step.say("lets " + named(*document) + " refer to " + named(*other));
    AddReference(GetDocKey(*document), GetDocKey(*other));
    return Outcome::Done;
}

}  // namespace

QList<Deed> deedsOnLinks() {
    return {{"trustees", 3, changeTrustees},      {"make a folder", 2, makeFolder}, {"file", 4, file},
            {"add a recipient", 3, addRecipient}, {"mark as sent", 3, markAsSent},  {"refer", 2, refer}};
}

}  // namespace life
