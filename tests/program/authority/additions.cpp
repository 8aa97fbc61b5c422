// What is added to applications: papers, further pages, and what others write about them.

#include "docfiles/numbers.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/prepared_records.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/check.h"
#include "platform/files/files.h"
#include "program/authority/office.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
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
               !one.paper.isForm() && one.record.ISSUE != u"ISSUED_" && !isCopiedOut(one.record) &&
               one.record.SHEETNO == u"01" && !submissionIdOf(one.record).isEmpty();
    });
}

/// A delivery for an application of which one of the papers is selected. False where he may not add to it.
bool begin(Delivery& delivery, Office& office, const Selected& selected, const QString& what) {
    const DocRecord application = formOf(selected.document.record);
    if (refused(objectionTo(Operation::Change, application))) return false;
    delivery.addToApplication(application);
    if (!delivery.fnCreateInboundTransmittal(glb_strUserName)) {
        office.blame("No transmittal");
        return false;
    }
    delivery.SetTransInValue("PROJECT", application.PROJECT);
    delivery.SetTransInValue("REGISTER", application.DRAWINGREGISTER);
    delivery.SaveGridXmitIn();
    office.say(what + selected.application + ", with " + sheetName(selected.document.record) + " selected:");
    return true;
}

void addSeveral(Office& office) {
    const auto selected = selectForApplication(office);
    if (!selected) return;
    Delivery delivery;
    if (!begin(delivery, office, *selected, "adds to ")) return;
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
        const Paper corrected = office.nextOf(plan->paper);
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

/// What has come is listed today, and registered when somebody has the time.
void listSeveral(Office& office) {
    const auto selected = office.listed.isEmpty() ? selectForApplication(office) : std::nullopt;
    if (!selected) return;
    Delivery delivery;
    if (!begin(delivery, office, *selected, "lists papers for ")) return;
    QStringList paths;
    for (int more = 1 + office.chance.below(3); more > 0; --more)
        if (const auto paper = newPaper(office, selected->application)) {
            paths += office.fileOf(*paper);
            office.everKept += paper->text();
            office.listed += *paper;
        }
    delivery.receive(paths);
    office.listedIn = delivery.header().TransID;
    for (const ImportFileRecord& row : delivery.rows())
        office.say(row.SHORTFILE + " as " + row.DWGNO + ": " + row.COMMENTS.simplified());
}

void registerListed(Office& office) {
    const auto transmittal = office.listed.isEmpty() ? std::nullopt : ReadTransmittalInRec(office.listedIn);
    const auto form = transmittal ? office.holderOf(office.listed[0].application) : std::nullopt;
    // Into a closed application they don't come any more, and whoever registers them is told.
    if (!form || form->isArchived() || !mayKnowOf(form->record) || transmittal->ImportedBy != glb_strUserName)
        return;
    office.say("registers the papers that were listed");
    Delivery delivery;
    delivery.LoadGridXmitIn(*transmittal);
    (void)delivery.RunImport();
    for (const ImportFileRecord& left : delivery.rows())
        office.say("Left in the list: " + left.SHORTFILE + ", " + left.COMMENTS.simplified());
    const bool isLeftToHim = office.officer.wasTold("lies in no folder");  // the form has another number now
    const QList<Document> documents = registered();
    for (const Paper& paper : std::exchange(office.listed, {}))
        for (const Document& one : documents)
            if (one.paper.text() == paper.text()) {
                add(office, paper);
                if (isLeftToHim) (void)Addtofold(form->key(), one.key());
            }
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
    // One that is received takes its trustees from the first sheet, whatever further ones have.
    if (office.chance.oneIn(2) || first->record.SHEETNO != u"01") {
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

/// Their remarks on an application's papers, by which everybody here would see whose they are.
void leaveRemarks(const QString& folder, const QString& application) {
    for (const QString& name : files::list(folder, "*.PDF"))
        files::write(folder + name.chopped(4) + remarks, application.toUtf8());
}

/// On those that are here as they went out. Of a plan that is being changed, the change gets them.
void checkRemarks(Office& office, const QString& folder, const QString& application) {
    for (const Document& one : office.all([&](const Document& each) {
             return !each.isArchived() && each.record.ISSUE != u"ISSUED_" &&
                    each.paper.application == application;
         })) {
        const QString sent = folder + one.record.DRGNO + one.record.EXT;
        if (objectionTo(Operation::View, one.record).isEmpty() && files::exists(sent) &&
            files::read(sent) == files::read(one.record.DWGFILE) &&
            !files::exists(one.record.FILEDESC + remarks))
            office.blame("Without the remarks on it: " + sheetName(one.record));
    }
}

/// They have written a paper of their own. The others come back as they went, with remarks beside them.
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
    leaveRemarks(folder, answer->application);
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
    checkRemarks(office, folder, answer->application);
    add(office, *answer);
}

}  // namespace

QList<Deed> deedsOfAdding() {
    return {{"add a paper", 5, addPaper},       {"add several", 4, addSeveral},
            {"list several", 4, listSeveral},   {"register what is listed", 6, registerListed},
            {"add a sheet", 3, addSheet},       {"ask others", 5, consult},
            {"get answers", 5, endConsultation}};
}

}  // namespace authority
