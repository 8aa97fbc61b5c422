// What officers do with an application's papers.

#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/create/import_check.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/prepared_records.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "platform/files/files.h"
#include "program/authority/office.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/trustees.h"
#include "startup/access_rights.h"
#include "startup/operations.h"
#include "submissions/applications.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/outbound/copy_out.h"

namespace authority {

namespace {

/// What somebody has selected while he does something for an application: any of its papers, also one in the
/// archive, or what belongs to the whole submission, if that has one form.
struct Selected {
    Document document;
    QString application;
};

std::optional<Selected> selectForApplication(Office& office) {
    const auto document = office.pick([](const Document& one) { return !one.isReplaced; });
    if (!document) return {};
    const QString application = document->paper.application, submission = document->paper.submission();
    if (!application.endsWith("/0")) return Selected{*document, application};
    if (office.holderOf(submission + "/2")) return {};
    return Selected{*document, submission + "/1"};
}

/// A name that none of the application's papers has, but perhaps another applicant's.
std::optional<Paper> newPaper(Office& office, const QString& application) {
    QStringList names = {"Photos", "Drainage", "Calculation", "Reply", "Survey", "Objection"};
    names.removeIf([&](const QString& one) {
        return office.everKept.contains(Paper{application, one}.text());
    });
    const QString name = office.chance.among(names);
    return name.isEmpty() ? std::nullopt : std::optional(Paper{application, name});
}

/// What is added to a private application is as private.
void add(Office& office, const Paper& paper) {
    office.keep(paper);
    if (office.restricted.contains(Paper{paper.application, "Application form"}.drawing()))
        office.restricted[paper.drawing()] = 0;
}

void addPaper(Office& office) {
    const auto selected = selectForApplication(office);
    const auto paper = selected ? newPaper(office, selected->application) : std::nullopt;
    if (!paper) return;
    const DocRecord application = formOf(selected->document.record);
    const DocKey folder = GetDocKey(application);
    office.say("adds " + paper->name + " to " + paper->application + ", with " +
               sheetName(selected->document.record) + " selected");
    if (refused(objectionTo(Operation::Change, application))) return;
    DocRecord added = additionTo(application, office.fileOf(*paper));
    added.DWGNO = subGetNewAttNo(folder, "A");
    added.REVDESCRIPTION = "A";
    added.TITLE = paper->name;
    added.ISSUE = "REGISTERED";
    if (!subRegisterDoc(added, {.original = {folder, true}}))
        return office.blame("Not registered: " + added.DWGNO);
    add(office, *paper);
    if (const DocKey now = folderNow(folder); !now.DWGNO.isEmpty()) (void)Addtofold(now, GetDocKey(added));
}

/// An applicant calls his corrected plan as he called it before. Only a person can tell.
std::optional<Document> planToCorrect(Office& office, const QString& application) {
    return office.pick([&](const Document& one) {
        return !one.isArchived() && !one.isDraft() && one.paper.application == application &&
               !one.paper.isForm() && one.record.ISSUE != u"ISSUED_" && one.record.SHEETNO == u"01" &&
               !submissionIdOf(one.record).isEmpty();
    });
}

void addSeveral(Office& office) {
    const auto selected = selectForApplication(office);
    if (!selected) return;
    const DocRecord application = formOf(selected->document.record);
    if (refused(objectionTo(Operation::Change, application))) return;
    Delivery delivery;
    delivery.addToApplication(application);
    if (!delivery.fnCreateInboundTransmittal(glb_strUserName)) return office.blame("No transmittal");
    delivery.SetTransInValue("PROJECT", application.PROJECT);
    delivery.SetTransInValue("REGISTER", application.DRAWINGREGISTER);
    delivery.SaveGridXmitIn();
    office.say("adds to " + selected->application + ", with " + sheetName(selected->document.record) +
               " selected:");
    QStringList paths;
    for (int more = 1 + office.chance.below(2); more > 0; --more)
        if (const auto paper = newPaper(office, selected->application)) {
            paths += office.fileOf(*paper);
            add(office, *paper);
        }
    const bool mayCorrect = glb_blnSecRelease && !office.isClosed(selected->application);
    const auto plan =
        mayCorrect && office.chance.oneIn(2) ? planToCorrect(office, selected->application) : std::nullopt;
    if (plan) {
        Paper corrected = plan->paper;
        ++corrected.revision;
        paths += office.fileOf(corrected);
        office.keep(corrected);
    }
    delivery.receive(paths);
    for (int row = 0; row < delivery.rows().size(); ++row) {
        if (!delivery.SelectInXmitDocRow(row)) return office.blame("A row can't be selected");
        const ImportFileRecord listed = delivery.rows()[row];
        office.say(listed.SHORTFILE + " as " + listed.DWGNO + ": " + listed.COMMENTS.simplified());
        for (const Document& other : office.all([&](const Document& one) {
                 return one.paper.submission() != selected->document.paper.submission();
             }))
            if (listed.COMMENTS.contains("revision of " + sheetName(other.record)))
                office.blame("Taken for another applicant's: " + listed.SHORTFILE);
        if (!plan || Paper::read(files::read(listed.file())).drawing() != plan->paper.drawing()) continue;
        if (!listed.COMMENTS.contains("May be a revision of " + sheetName(plan->record)))
            return office.blame("Nobody is told that it may be a revision: " + listed.SHORTFILE);
        delivery.editSelected("SHORTDWGNO", withoutLegend(plan->record.DWGNO, plan->record.REVDESCRIPTION));
        const QStringList solutions = delivery.selected()->solutions;
        office.say("It is one: " + delivery.rows()[row].COMMENTS.simplified());
        delivery.chooseSolution(solutions.contains(solutions::nextRevision) ? solutions::nextRevision
                                                                            : solutions::latestAtStated);
    }
    (void)delivery.RunImport();
    for (const ImportFileRecord& left : delivery.rows())
        office.blame("Left in the list: " + left.SHORTFILE + ", " + left.COMMENTS.simplified());
}

/// The second page of a plan or a form comes later, or is drawn here.
void addSheet(Office& office) {
    const auto first = office.pick([](const Document& one) {
        return !one.isArchived() && !one.isDraft() && !submissionIdOf(one.record).isEmpty() &&
               !one.paper.isOverview();
    });
    if (!first) return;
    DocRecord sheet = nextSheetOf(first->record);
    const Paper paper{first->paper.application, first->paper.name + " p" + sheet.SHEETNO};
    if (office.everKept.contains(paper.text())) return;
    const QString file = office.fileOf(paper);
    if (office.chance.oneIn(2)) {
        office.say("makes " + sheetName(sheet));
        sheet.SEEDFILE = file;
        takeFileType(sheet, file);
        sheet.DSIZE = importedBase;
        if (!subRegisterDoc(sheet, {.original = {first->key(), true}, .numberFrom = NumberFrom::NextSheet}))
            return office.blame("Not registered: " + sheetName(sheet));
    } else {
        office.say("receives " + sheetName(sheet));
        if (!receiveAs(office, file, first->record, solutions::nextSheet)) return;
    }
    office.keep(paper);
    if (office.restricted.contains(first->paper.drawing())) office.restricted[paper.drawing()] = 0;
}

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
               one.paper.submission() != plan->paper.submission();
    })
                           : std::nullopt;
    if (!form) return;
    office.say("files " + sheetName(plan->record) + " with " + sheetName(form->record) + " as an example");
    if (Addtofold(form->key(), plan->key()))
        office.examples.insert(form->paper.application, plan->paper.drawing());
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
    if (!selected || !glb_blnSecRelease || office.isClosed(selected->paper.application)) return;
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
        // Of our own letters, nobody wants the archived revision back in a folder.
        const bool mayGo = one.paper.revision == 0 || !submissionIdOf(one.record).isEmpty();
        return mayGo && !one.paper.isOverview() && !one.paper.isForm() && !one.isDraft() && !one.isReplaced;
    });
    if (!selected) return;
    office.say("recycles " + sheetName(selected->record));
    if (!subRecycleDoc(selected->record)) return;
    office.kept.remove(selected->paper.text());
    office.restricted.remove(selected->paper.drawing());
    office.withoutReference.remove(selected->paper.drawing());
    office.published.remove(selected->paper.text());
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

/// The consultation service shows an application's papers to others.
void consult(Office& office) {
    const auto form = office.pick(
        [](const Document& one) { return !one.isArchived() && !one.isDraft() && one.paper.isForm(); });
    if (!form || office.consulted.contains(form->paper.application)) return;
    const QString application = form->paper.application;
    const QString folder = "C:\\Parley\\" + files::cleanName(application) + '\\';
    office.say("asks others about " + application);
    QList<DocRecord> papers;
    for (const Document& one : office.all([&](const Document& each) {
             return !each.isArchived() && !each.isDraft() && each.paper.application == application;
         }))
        papers += one.record;
    OutboundTransmittal transmittal;
    transmittal.subCreateNewTransmittal();
    transmittal.addDocuments(papers);
    transmittal.setTo("[PARLEY_FOLDER=" + folder + ']');
    struct : StatusLine {
        void show(const QString&) override {}
        void progress(int, const QString&) override {}
    } line;
    subCopyFilesToFolder(transmittal, line);
    office.consulted[application] = folder;
}

/// They have written a paper of their own. The others come back as they went.
void endConsultation(Office& office) {
    const auto selected = selectForApplication(office);
    const QString folder = selected ? office.consulted.value(selected->application) : QString();
    const auto answer = folder.isEmpty() ? std::nullopt : newPaper(office, selected->application);
    if (!answer) return;
    const DocRecord application = formOf(selected->document.record);
    if (refused(objectionTo(Operation::Change, application))) return;
    office.say("gets " + answer->name + " back about " + answer->application + ", with " +
               sheetName(selected->document.record) + " selected");
    office.consulted.remove(selected->application);
    files::copy(office.fileOf(*answer), folder + answer->name + ".PDF");
    Delivery delivery;
    delivery.addToApplication(application);
    delivery.receiveConsultation(folder.chopped(1));
    for (int at = 0; at < delivery.rows().size(); ++at) {
        const ImportFileRecord row = delivery.rows()[at];
        office.say(row.SHORTFILE + ": " + row.ACTION + ' ' + row.COMMENTS.simplified());
        // He knows what was recycled, or taken from there before.
        if (row.ACTION.isEmpty() && Paper::read(files::read(row.file())).text() != answer->text())
            delivery.toggleTick(at);
    }
    (void)delivery.RunImport();
    add(office, *answer);
}

}  // namespace

QList<Deed> deedsOnPapers() {
    return {{"add a paper", 5, addPaper},
            {"add several", 4, addSeveral},
            {"add a sheet", 3, addSheet},
            {"write a letter", 4, writeLetter},
            {"issue", 6, issue},
            {"revise", 4, revise},
            {"recycle", 2, recycle},
            {"archive", 4, archive},
            {"show an example", 2, showExample},
            {"drop a revision", 2, dropRevision},
            {"restrict", 2, restrict},
            {"ask others", 3, consult},
            {"get answers", 5, endConsultation}};
}

}  // namespace authority
