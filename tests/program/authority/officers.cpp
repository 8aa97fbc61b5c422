// What officers do with an application's papers.

#include "docfiles/application_papers.h"
#include "foundation/user.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/import/plans.h"
#include "lifecycle/issue/approval.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "program/authority/office.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/trustees.h"
#include "startup/access_rights.h"
#include "startup/operations.h"
#include "submissions/applications.h"

namespace authority {

namespace {

/// Our own have no submission.
void writeLetter(Office& office) {
    const auto folder = office.pick([](const Document& one) {
        return !one.isArchived() && !one.isDraft() && (one.paper.isForm() || one.paper.isOverview());
    });
    if (!folder) return;
    const QString number = QString("OUR-%1-A").arg(100 + office.chance.below(900));
    const Paper paper{folder->paper.application, "Letter " + number};
    if (office.kept.contains(paper.text()) || !FindDocRegister(number, "01").isEmpty()) return;
    office.say("writes " + number + " for the folder " + sheetName(folder->record));
    if (const auto letter = registerFile(office, paper, {.DWGNO = number, .DRGTYPE = "Letter"}))
        (void)Addtofold(folder->key(), GetDocKey(*letter));
}

/// Another applicant's plan lies in an application's folder, too.
void showExample(Office& office) {
    const auto plan = office.pick([](const Document& one) {
        return !one.isArchived() && !one.isDraft() && !one.paper.application.endsWith("/0") &&
               !one.paper.isForm() && !submissionIdOf(one.record).isEmpty();
    });
    const auto form = plan ? office.pick([&](const Document& one) {
        return !one.isArchived() && !one.isDraft() && one.paper.isForm() &&
               !submissionIdOf(one.record).isEmpty() && one.paper.submission() != plan->paper.submission();
    })
                           : std::nullopt;
    if (!form) return;
    office.say("files " + sheetName(plan->record) + " with " + sheetName(form->record) + " as an example");
    if (Addtofold(form->key(), plan->key()))
        office.examples.insert(form->paper.application, plan->paper.drawing());
}

/// Somebody has begun an answer, and checks it in as far as it goes.
void writeOn(Office& office) {
    const auto letter = office.pick([](const Document& one) {
        return !one.isArchived() && isAddition(one.record) && statusOf(one.record) == Status::Registered;
    });
    if (!letter) return;
    office.say("writes on " + sheetName(letter->record));
    DocRecord edited = letter->record;
    edited.ISSUE = "60%-COMPLETE";
    if (objectionTo(Operation::Change, edited).isEmpty() && !subSaveDocProperties(letter->record, edited))
        office.blame("Not stored: " + sheetName(edited));
}

void issue(Office& office) {
    auto selected = office.pick([](const Document& one) {
        return !one.isArchived() && !one.paper.isOverview() && !isIssued(one.record);
    });
    if (!selected) return;
    office.say("issues " + sheetName(selected->record));
    (void)IssueDoc(selected->record, IssuedFrom::Desktop);
}

/// With another revision it has another number, too.
void approve(Office& office) {
    auto selected = office.pick([](const Document& one) {
        return !one.isArchived() && !one.paper.isOverview() && statusOf(one.record) == Status::Issued;
    });
    if (!selected) return;
    office.say("approves " + sheetName(selected->record));
    (void)approveDocument(selected->record);
}

void revise(Office& office) {
    // Mostly a letter that had to be taken off the web site.
    const bool isWithdrawn = !office.chance.oneIn(3);
    const auto selected = office.pick([&](const Document& one) {
        return !one.isArchived() && statusOf(one.record) == Status::Issued &&
               (!isWithdrawn || office.staysOff(one.paper));
    });
    if (!selected || !glb_blnSecRelease || office.isClosed(selected->paper.application)) return;
    office.say("begins the next revision of " + sheetName(selected->record));
    auto release = PrepareRevision(selected->record);
    if (!release) return;
    release->reason = "As agreed";
    const Paper next = office.nextOf(selected->paper);
    if (!Releasedb(*release)) return office.blame("Not released: " + sheetName(selected->record));
    auto draft = findDocument(release->number, selected->record.SHEETNO, "MAIN");
    if (!draft || !CollectFile(*draft, [&] { return office.fileOf(next); }))
        return office.blame("The next revision has no file: " + release->number);
    office.keep(next);
    draft = findDocument(release->number, selected->record.SHEETNO, "MAIN");
    if (!draft || selected->paper.isForm() || backOfficeIdOf(*draft).isEmpty() || office.chance.oneIn(2))
        return;
    office.say("takes the reference off it, which its folder has");
    DocRecord edited = *draft;
    edited.VMUSER10.clear();
    if (!subSaveDocProperties(*draft, edited)) return office.blame("Not stored: " + sheetName(edited));
    office.withoutReference[next.drawing()] = next.revision;
}

/// What was registered by mistake.
void recycle(Office& office) {
    const auto selected = office.pick([&](const Document& one) {
        // An application without any form is nobody's mistake.
        const auto isBefore = [&](const Document& other) {
            return other.paper.drawing() == one.paper.drawing() && other.isReplaced;
        };
        const bool mayGo = !one.paper.isForm() || (glb_blnSecRelease && !office.all(isBefore).isEmpty());
        return mayGo && !one.paper.isOverview() && !one.isDraft() && !one.isReplaced;
    });
    if (!selected) return;
    office.say("recycles " + sheetName(selected->record));
    if (!subRecycleDoc(selected->record)) return;
    office.kept.remove(selected->paper.text());
    office.restricted.remove(selected->paper.drawing());
    office.withoutReference.remove(selected->paper.drawing());
    office.unpublish(selected->paper);
    const auto before =
        selected->paper.isForm() ? office.holderOf(selected->paper.application) : std::nullopt;
    if (!before) return;
    office.say("gets the right one");
    if (receiveAs(office, office.fileOf(selected->paper), before->record, solutions::nextRevision))
        office.keep(selected->paper);
}

void dropRevision(Office& office) {
    const auto draft = office.pick([](const Document& one) { return one.isDraft(); });
    if (!draft) return;
    office.say("drops the next revision " + sheetName(draft->record));
    if (!subDeleteChangeDoc(draft->record.DWGNO, draft->record.SHEETNO)) return;
    office.kept.remove(draft->paper.text());
    office.withoutReference.remove(draft->paper.drawing());
}

/// Only the manager may know of it.
void restrict(Office& office) {
    const auto selected =
        office.pick([](const Document& one) { return !one.isArchived() && !one.isDraft(); });
    if (!selected || glb_strUserName != builtInManager) return;
    office.say("keeps " + sheetName(selected->record) + " from the others");
    restrictToUser(selected->key());
    const QString drawing = selected->paper.drawing();
    office.restricted[drawing] = office.restricted.value(drawing, selected->paper.revision);
}

/// One paper, or an application with all that belongs to it, in any order.
void archive(Office& office) {
    const auto selected =
        office.pick([](const Document& one) { return !one.isArchived() && !one.paper.isOverview(); });
    if (!selected || !glb_blnSecSuper) return;
    const bool closes = selected->paper.isForm(), isBatch = office.chance.oneIn(2);
    QList<Document> papers = {*selected};
    if (closes)
        papers = office.all([&](const Document& one) {
            return !one.isArchived() && one.paper.application == selected->paper.application;
        });
    // Nobody closes it before what is under way is issued.
    if (closes && std::ranges::any_of(papers, &Document::isDraft)) return;
    office.say((closes ? "closes the application " : "archives ") + sheetName(selected->record));
    if (office.chance.oneIn(2)) std::ranges::reverse(papers);
    for (Document& one : papers)
        (void)(isBatch ? archiveInBatch(one.record).done : archiveOnRequest(one.record));
}

}  // namespace

QList<Deed> deedsOnPapers() {
    return {{"write a letter", 4, writeLetter},
            {"write on", 4, writeOn},
            {"issue", 6, issue},
            {"approve", 4, approve},
            {"revise", 4, revise},
            {"recycle", 4, recycle},
            {"archive", 4, archive},
            {"show an example", 2, showExample},
            {"drop a revision", 2, dropRevision},
            {"restrict", 2, restrict}};
}

}  // namespace authority
