// What hangs off a document: who may see it, who was sent it, where it is filed, what it refers to.

#include "detail/distribution_list.h"
#include "detail/folder_list.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "maintenance/item_changes.h"
#include "platform/clock/clock.h"
#include "platform/files/lines.h"
#include "program/life/deeds.h"
#include "program/life/trouble.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/references.h"
#include "register/state.h"
#include "register/trustees.h"
#include "startup/state.h"

namespace life {

namespace {

bool isInMain(const DocRecord& document) {
    return isInRegister(document, u"MAIN");
}

Outcome changeTrustees(Step& step) {
    const auto document = step.pick(Operation::AlterTrustees, isInMain);
    if (!document || refused(step.objection)) return Outcome::NotOffered;
    step.changesLinks = step.showsOthers = true;
    const auto [number, sheet, source] = GetDocKey(*document);
    const bool isGroup = step.chance.oneIn(5);
    const QString person = isGroup ? "CHECKERS" : step.chance.among(Office::people());
    if (step.chance.oneIn(3)) {
        step.say("takes " + person + " off the trustees of " + named(*document));
        RemoveDocTrustees(person, number, sheet);
    } else {
        const bool edits = step.chance.oneIn(2), looks = edits || !step.chance.oneIn(3);
        step.say("makes " + person + " a trustee of " + named(*document) + " who may " +
                 (edits   ? "edit"
                  : looks ? "look"
                          : "know of it"));
        SetDocTrustee(person, isGroup ? "G" : "P", number, sheet, {true, looks, edits, edits, edits});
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
    step.think();
    return outcomeOf(addRecipients(*document, {name}));
}

/// Somebody who is to get a document.
std::optional<std::pair<DocRecord, DistributionItem>> pickRecipient(Step& step) {
    const auto document = step.pickAny([&](const DocRecord& one) {
        return isInMain(one) && !step.before.rowsOf("DISTRIBUTION", GetDocKey(one)).isEmpty();
    });
    if (!document || !glb_blnSecViewDist) return {};
    const QList<DistributionItem> entries = LoadDistributionList(GetDocKey(*document));
    const DistributionItem* entry =
        step.chance.among(entries, [](const DistributionItem& one) { return one.Name; });
    if (!entry) return {};
    return std::pair(*document, *entry);
}

Outcome markAsSent(Step& step) {
    const auto recipient = pickRecipient(step);
    if (!recipient) return Outcome::NotOffered;
    const auto& [document, entry] = *recipient;
    step.changesLinks = step.marksAsSent = true;
    step.say("notes that " + entry.Name + " was sent " + named(document));
    editDistributionEntry(GetDocKey(document), entry.ID, DistributionCell::Actioned);
    return Outcome::Done;
}

/// Who hasn't been sent it needn't get it after all.
Outcome removeRecipient(Step& step) {
    const auto recipient = pickRecipient(step);
    if (!recipient) return Outcome::NotOffered;
    const auto& [document, entry] = *recipient;
    const auto listed = [key = GetDocKey(document)] { return LoadDistributionList(key).size(); };
    const qsizetype before = listed();
    step.changesLinks = true;
    step.say("takes " + entry.Name + " off the distribution list of " + named(document));
    RemoveDistributionEntry(GetDocKey(document), entry.ID);
    return outcomeOf(listed() < before);
}

/// The program that he draws with has listed what lies under the drawing, which is read when it is opened.
Outcome refer(Step& step) {
    const auto document = step.pick(Operation::Change, isInMain), other = step.pickAny(isInMain);
    if (!document || !other || *document == *other || refused(step.objection)) return Outcome::NotOffered;
    if (isPrivate(document->FILEDESC)) return Outcome::NotOffered;  // nobody could have opened it
    step.changesLinks = true;
    step.say("lets " + named(*document) + " refer to " + named(*other));
    const QString number = '"' + QStringList{other->DWGNO, other->SHEETNO, "MAIN"}.join("\",\"") + '"';
    {
        const trouble::Calm calm;
        const bool isLed = QFileInfo(files::native(document->FILEDESC + ".RFA")).isSymLink();  // by a spy
        if (!isLed)
            files::writeLines(document->FILEDESC + ".RFA", {step.chance.oneIn(2) ? number : other->DWGFILE});
    }
    return outcomeOf(ImportRfaReferences(*document));
}

Outcome takeOutOfFolder(Step& step) {
    const auto folder = step.pick(Operation::Change, [](const DocRecord& one) {
        return isInMain(one) && fnIsFolder(one.DWGNO, one.SHEETNO, "MAIN");
    });
    if (!folder) return Outcome::NotOffered;
    const DocKey key = GetDocKey(*folder);
    QList<FolderRow> rows = Loadfolders(allProjects, "MAIN");
    rows.removeIf([&](const FolderRow& row) { return row.folder != key; });
    const FolderRow* row = step.chance.among(rows, [](const FolderRow& one) { return one.document.DWGNO; });
    if (!row) return Outcome::NotOffered;
    step.changesLinks = step.goesInParts = true;
    step.say(
        (row->isEntry ? "takes " + row->document.DWGNO + " out of the folder " : "dissolves the folder ") +
        named(*folder));
    removeFolderRow(*row);
    return outcomeOf(std::ranges::none_of(Loadfolders(allProjects, "MAIN"), [&](const FolderRow& one) {
        return one.folder == key && one.document == row->document;
    }));
}

/// Equipment stands on one drawing at most.
Outcome placeItem(Step& step) {
    const auto document = step.pickAny(isInMain);
    if (!document || !glb_blnPlinth || !glb_blnSecUser3) return Outcome::NotOffered;
    const QString number = step.chance.among(itemNumbers());
    const EquipmentRecord item = existingItem(number);
    for (const char* source : {"MAIN", "ARCH"})
        if (const DocRecord* old = step.before.find({item.DWGNO, item.SHEETNO, source})) step.isAbout(*old);
    step.changesLinks = true;
    step.say("places item " + number + " on " + named(*document));
    step.think();
    return outcomeOf(placeOnDrawing(number, GetDocKey(*document)));
}

/// It is taken down, or comes to the stores.
Outcome takeItemAway(Step& step) {
    const auto* placed = step.chance.among(step.before.tables["EQUIPMENT PLINTHDB"],
                                           [](const State::Row& row) { return row["ITEM"]; });
    const auto item = placed && glb_blnPlinth ? findItem((*placed)["ITEM"]) : std::nullopt;
    const DocRecord* document = item ? step.before.find({item->DWGNO, item->SHEETNO, "MAIN"}) : nullptr;
    if (!document || !glb_blnSecUser3) return Outcome::NotOffered;
    const DocKey drawing = GetDocKey(*document);
    step.isAbout(*document);
    step.changesLinks = true;
    const bool toStores = step.chance.oneIn(2);
    step.changedFields.insert("ITEM " + item->ITEM.toUpper() + " BLMA");
    step.say("takes item " + item->ITEM + " off " + named(*document) + (toStores ? " to the stores" : ""));
    if (toStores) return outcomeOf(moveToStores(item->ITEM, clocks::now().date()));
    RemoveItemFromDrawing(item->ITEM, drawing);
    return outcomeOf(existingItem(item->ITEM).DWGNO.isEmpty());
}

}  // namespace

QList<Deed> deedsOnLinks() {
    return {{"trustees", 3, changeTrustees},
            {"make a folder", 2, makeFolder},
            {"file", 4, file},
            {"add a recipient", 3, addRecipient},
            {"mark as sent", 3, markAsSent},
            {"remove a recipient", 5, removeRecipient},
            {"refer", 2, refer},
            {"take out of a folder", 2, takeOutOfFolder},
            {"place an item", 3, placeItem},
            {"take an item away", 5, takeItemAway}};
}

}  // namespace life
