// What officers do with an application's papers.

#include "foundation/text.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/actions.h"
#include "program/authority/office.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "startup/operations.h"
#include "submissions/applications.h"
#include "transmittals/inbound/delivery.h"

namespace authority {

namespace {

/// Also while another paper of the application is selected, or lies in the archive by now.
std::optional<Document> pickOfApplication(Office& office) {
    return office.pick(
        [&](const Document& one) { return !one.isArchived() && !one.paper.application.endsWith("/0"); });
}

/// A name that none of the application's papers has, but perhaps another applicant's.
std::optional<Paper> newPaper(Office& office, const QString& application) {
    QStringList names = {"Photos", "Drainage", "Calculation", "Reply", "Survey", "Objection"};
    for (const Document& one :
         office.all([&](const Document& each) { return each.paper.application == application; }))
        names.removeAll(one.paper.name);
    const QString name = office.chance.among(names);
    return name.isEmpty() ? std::nullopt : std::optional(Paper{application, name});
}

void addPaper(Office& office) {
    const auto selected = pickOfApplication(office);
    const auto paper = selected ? newPaper(office, selected->paper.application) : std::nullopt;
    if (!paper) return;
    const DocRecord application = formOf(selected->record);
    const DocKey folder = GetDocKey(application);
    office.say("adds " + paper->name + " to " + paper->application + ", with " + sheetName(selected->record) +
               " selected");
    if (refused(objectionTo(Operation::Change, application))) return;
    DocRecord added = additionTo(application, office.fileOf(*paper));
    added.DWGNO = subGetNewAttNo(folder, "A");
    added.REVDESCRIPTION = "A";
    added.TITLE = paper->name;
    added.ISSUE = "REGISTERED";
    if (!subRegisterDoc(added)) return office.blame("Not registered: " + added.DWGNO);
    office.kept += paper->text();
    if (const DocKey now = folderNow(folder); !now.DWGNO.isEmpty()) (void)Addtofold(now, GetDocKey(added));
}

void addSeveral(Office& office) {
    const auto selected = pickOfApplication(office);
    if (!selected) return;
    const DocRecord application = formOf(selected->record);
    if (refused(objectionTo(Operation::Change, application))) return;
    Delivery delivery;
    delivery.addToApplication(application);
    if (!delivery.fnCreateInboundTransmittal(glb_strUserName)) return office.blame("No transmittal");
    delivery.SetTransInValue("PROJECT", application.PROJECT);
    delivery.SetTransInValue("REGISTER", application.DRAWINGREGISTER);
    delivery.SaveGridXmitIn();
    QStringList paths;
    for (int more = 1 + office.chance.below(2); more > 0; --more)
        if (const auto paper = newPaper(office, selected->paper.application);
            paper && !office.kept.contains(paper->text())) {
            paths += office.fileOf(*paper);
            office.kept += paper->text();
            office.say("adds " + paper->name + " to " + paper->application + " with others, with " +
                       sheetName(selected->record) + " selected");
        }
    delivery.receive(paths);
    for (int row = 0; row < delivery.rows().size(); ++row) {
        if (!delivery.SelectInXmitDocRow(row)) return office.blame("A row can't be selected");
        office.say(delivery.rows()[row].DWGNO + ": " + delivery.rows()[row].COMMENTS.simplified());
    }
    (void)delivery.RunImport();
}

/// Our own have no submission.
void writeLetter(Office& office) {
    const auto folder = office.pick([](const Document& one) {
        return !one.isArchived() && !one.isDraft() && (one.paper.isForm() || one.paper.isOverview());
    });
    if (!folder) return;
    const QString number = QString("OUR-%1-A").arg(100 + office.chance.below(900));
    const Paper paper{folder->paper.application, "Letter " + number};
    if (office.kept.contains(paper.text()) || findDocument(number, "01", "MAIN")) return;
    office.say("writes " + number + " for the folder " + sheetName(folder->record));
    if (const auto letter = registerFile(office, paper, {.DWGNO = number, .DRGTYPE = "Letter"}))
        (void)Addtofold(folder->key(), GetDocKey(*letter));
}

void issue(Office& office) {
    auto selected = office.pick([](const Document& one) {
        return !one.isArchived() && !one.paper.isOverview() && !isIssued(one.record);
    });
    if (!selected) return;
    office.say("issues " + sheetName(selected->record));
    (void)IssueDoc(selected->record, IssuedFrom::Desktop);
}

void revise(Office& office) {
    const auto selected = office.pick(
        [](const Document& one) { return !one.isArchived() && statusOf(one.record) == Status::Issued; });
    if (!selected) return;
    office.say("begins the next revision of " + sheetName(selected->record));
    auto release = PrepareRevision(selected->record);
    if (!release) return;
    release->reason = "As agreed";
    Paper next = selected->paper;
    ++next.revision;
    if (!Releasedb(*release)) return office.blame("Not released: " + sheetName(selected->record));
    auto draft = findDocument(release->number, selected->record.SHEETNO, "MAIN");
    if (!draft || !CollectFile(*draft, [&] { return office.fileOf(next); }))
        return office.blame("The next revision has no file: " + release->number);
    office.kept += next.text();
}

/// What was registered by mistake.
void recycle(Office& office) {
    const auto selected = office.pick([&](const Document& one) {
        return !one.paper.isOverview() && !one.paper.isForm() && !one.isDraft() &&
               office.all([&](const Document& other) {
                         return other.paper.isSameDrawing(one.paper);
                     }).size() == 1;
    });
    if (!selected) return;
    office.say("recycles " + sheetName(selected->record));
    if (!subRecycleDoc(selected->record)) return;
    office.kept.remove(selected->paper.text());
    office.published.remove(selected->paper.text());
}

void archive(Office& office) {
    auto selected =
        office.pick([](const Document& one) { return !one.isArchived() && !one.paper.isOverview(); });
    if (!selected) return;
    const bool closes = selected->paper.isForm();
    const auto isUnderWay = [&](const Document& one) {
        return one.isDraft() && one.paper.application == selected->paper.application;
    };
    if (closes && !office.all(isUnderWay).isEmpty()) return;  // nobody closes it before that is issued
    office.say((closes ? "closes the application " : "archives ") + sheetName(selected->record));
    if (closes)
        for (Document& one : office.all([&](const Document& other) {
                 return !other.isArchived() && other.paper.application == selected->paper.application &&
                        !other.paper.isForm();
             }))
            (void)archiveOnRequest(one.record);
    (void)archiveOnRequest(selected->record);
}

}  // namespace

QList<Deed> deedsOnPapers() {
    return {{"add a paper", 5, addPaper}, {"add several", 4, addSeveral}, {"write a letter", 4, writeLetter},
            {"issue", 6, issue},          {"revise", 4, revise},          {"recycle", 2, recycle},
            {"archive", 3, archive}};
}

}  // namespace authority
