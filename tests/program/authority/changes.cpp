// What becomes of papers after they were filed: their files are replaced, officers take them home, and find
// that they were filed with the wrong application.

#include "detail/folder_list.h"
#include "docfiles/local_files.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/check_out.h"
#include "lifecycle/session/open_mode.h"
#include "platform/files/files.h"
#include "program/authority/office.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/interrupted_session.h"
#include "startup/operations.h"
#include "submissions/applications.h"
#include "submissions/publishing.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/remote/run.h"

namespace authority {

namespace {

/// A paper that somebody goes on with, and what it is then.
struct Continued {
    Document document;
    Paper now;
};
std::optional<Continued> pickToGoOn(Office& office, Operation operation) {
    const auto selected = office.pick([&](const Document& one) {
        return !one.isArchived() && !one.isDraft() && !one.isReplaced && !isIssued(one.record) &&
               !one.paper.isOverview() && objectionTo(operation, one.record).isEmpty();
    });
    return selected ? std::optional(Continued{*selected, office.nextOf(selected->paper)}) : std::nullopt;
}

void edit(Office& office) {
    auto picked = pickToGoOn(office, Operation::Edit);
    if (!picked) return;
    auto& [document, now] = *picked;
    office.say("edits " + sheetName(document.record));
    if (DecideOpenMode(document.record) != OpenMode::Edit) return;
    if (checkOut(document.record, {.sourceBase = document.record.FILEDESC, .edits = true}) !=
        CheckedOut::Done)
        return office.blame("Not opened: " + sheetName(document.record));
    now.write(workingBase() + document.record.EXT);
    const auto session = ReadSessionRecord();
    if (!session || CheckInDoc(*session, {}) != CheckedIn::Done)
        return office.blame("Not checked in: " + sheetName(document.record));
    office.goesOn(document.paper, now);
}

void collect(Office& office) {
    auto picked = pickToGoOn(office, Operation::CollectFile);
    if (!picked) return;
    auto& [document, now] = *picked;
    office.say("collects another file for " + sheetName(document.record));
    if (!CollectFile(document.record, [&] { return office.fileOf(now); }))
        return office.blame("Not collected: " + sheetName(document.record));
    office.goesOn(document.paper, now);
}

struct Silent : StatusLine {
    void show(const QString&) override {}
    void progress(int, const QString&) override {}
};

/// Some of an application's papers, with its form or without.
void takeHome(Office& office) {
    if (!office.takenHome.isEmpty()) return;
    const auto form = office.pick(
        [](const Document& one) { return !one.isArchived() && !one.isDraft() && one.paper.isForm(); });
    if (!form) return;
    QList<TransferRow> rows;
    QList<Document> taken;
    for (const Document& one : office.all([&](const Document& each) {
             return !each.isArchived() && each.paper.application == form->paper.application &&
                    objectionTo(Operation::CopyOut, each.record).isEmpty();
         }))
        if (office.chance.oneIn(2)) {
            rows.append({one.key()});
            taken += one;
            office.say("takes home " + sheetName(one.record));
        }
    if (rows.isEmpty()) return;
    Silent line;
    Portable laptop(office.laptop(), line);
    const QString session = newSessionName();
    (void)subRW_CopyOut(rows, laptop, session, line);
    if (std::ranges::none_of(rows, &TransferRow::actioned)) return;
    office.takenHome = session;
    for (const Document& one : std::as_const(taken)) {
        const auto copy = laptop.read(one.key());
        const Paper now = office.nextOf(one.paper);
        if (!copy || isIssued(one.record) || one.isDraft() || office.chance.oneIn(2)) continue;
        office.say("goes on with it there: " + sheetName(one.record));
        now.write(copy->DWGFILE);
        office.everKept += now.text();
        office.writtenAtHome += {one.paper, now};
    }
}

void comeBack(Office& office) {
    if (office.takenHome.isEmpty()) return;
    Silent line;
    Portable laptop(office.laptop(), line);
    QList<TransferRow> rows;
    for (const DocRecord& copy : laptop.documentsOf(office.takenHome)) rows.append({GetDocKey(copy)});
    office.say("brings back what he took home");
    Delivery delivery;
    subRW_CopyIn(rows, laptop, {.session = std::exchange(office.takenHome, {}), .deleteRemote = true},
                 delivery, line);
    QSet<QString> there;
    for (const Document& one : registered()) there += one.paper.text();
    for (const auto& [before, now] : std::exchange(office.writtenAtHome, {}))
        if (there.contains(now.text())) office.goesOn(before, now);
}

void publishForNow(Office& office, const DocRecord& document, const Paper& paper) {
    office.say("publishes it there, and takes it off again");
    glb_CurrentDoc = *findDocument(document.DWGNO, document.SHEETNO, "MAIN");
    (void)subSetPrivacy(PublishScope::Single, true);
    subPublishDocs(PublishScope::Single, false);
    if (office.chance.oneIn(2)) office.passNight();
    subPublishDocs(PublishScope::Single, true);
    office.passNight();
    office.setOff(paper, true);
}

/// An applicant's paper is added to another application first. Somebody notices that, and puts it right.
void correctPlace(Office& office) {
    const auto isOpen = [&](const Document& one) {
        return !one.isArchived() && !one.isDraft() && one.paper.isForm() &&
               !office.restricted.contains(one.paper.drawing()) &&
               objectionTo(Operation::Change, one.record).isEmpty();
    };
    const auto wrong = office.pick(isOpen);
    const auto right = wrong ? office.pick([&](const Document& one) {
        return isOpen(one) && one.paper.application != wrong->paper.application;
    })
                             : std::nullopt;
    if (!right || !glb_blnSecCreateDoc) return;
    const Paper paper{right->paper.application, QString("Misfiled %1").arg(office.chance.below(3))};
    if (office.everKept.contains(paper.text())) return;
    DocRecord added = additionTo(wrong->record, office.fileOf(paper));
    added.DWGNO = subGetNewAttNo(wrong->key(), "A");
    added.REVDESCRIPTION = "A";
    added.TITLE = paper.name;
    added.ISSUE = "REGISTERED";
    office.say("adds " + added.DWGNO + " to " + wrong->paper.application + ", which belongs to " +
               paper.application);
    if (!subRegisterDoc(added, {.original = {wrong->key(), true}}))
        return office.blame("Not registered: " + added.DWGNO);
    office.keep(paper);
    (void)Addtofold(wrong->key(), GetDocKey(added));
    if (office.chance.oneIn(2) && !office.references.value(wrong->paper.application).isEmpty())
        publishForNow(office, added, paper);
    const auto folders = ReturnParentFolders(GetDocKey(added));
    for (const DocKey& folder : folders) removeFolderRow({folder, GetDocKey(added), true, {}});
    if (!addToFolder(right->key(), {GetDocKey(added)})) return office.blame("Not filed: " + added.DWGNO);
    const DocRecord read = *findDocument(added.DWGNO, added.SHEETNO, "MAIN");
    DocRecord corrected = read;
    corrected.VMUSER9 = right->record.VMUSER9;
    corrected.VMUSER10 = right->record.VMUSER10;
    if (!subSaveDocProperties(read, corrected)) return office.blame("Not corrected: " + added.DWGNO);
}

}  // namespace

QList<Deed> deedsOfChanging() {
    return {{"edit", 5, edit},
            {"collect", 4, collect},
            {"take home", 4, takeHome},
            {"come back", 9, comeBack},
            {"correct the place", 4, correctPlace}};
}

}  // namespace authority
