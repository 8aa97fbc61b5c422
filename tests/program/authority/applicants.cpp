// What applicants send through the submission server, and the references that the back office gives.

#include "detail/folder_list.h"
#include "docfiles/application_papers.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/plans.h"
#include "lifecycle/properties/properties.h"
#include "program/authority/office.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "startup/operations.h"
#include "submissions/applications.h"
#include "submissions/tasks.h"
#include "transmittals/inbound/delivery.h"

namespace authority {

std::optional<DocRecord> registerFile(Office& office, const Paper& paper, DocRecord record) {
    record.SEEDFILE = office.fileOf(paper);
    takeFileType(record, record.SEEDFILE);
    record.SHEETNO = "01";
    record.REV = 1;
    record.REVDESCRIPTION = "A";
    record.TITLE = paper.name;
    record.ISSUE = "REGISTERED";
    record.PROJECT = "BRIDGE";
    record.DRAWINGREGISTER = "PAPERS";
    record.DSIZE = importedBase;
    if (!subRegisterDoc(record)) {
        office.blame("Not registered: " + record.DWGNO);
        return {};
    }
    office.keep(paper);
    return record;
}

bool receiveAs(Office& office, const QString& file, const DocRecord& document, const QString& solution) {
    Delivery delivery;
    if (!delivery.fnCreateInboundTransmittal("Applicant")) office.blame("No transmittal");
    delivery.SetTransInValue("PROJECT", document.PROJECT);
    delivery.receive({file});
    if (!delivery.SelectInXmitDocRow(0)) office.blame("A row can't be selected");
    delivery.editSelected("SHORTDWGNO", withoutLegend(document.DWGNO, document.REVDESCRIPTION));
    office.say(delivery.rows()[0].COMMENTS.simplified());
    const QStringList offered = delivery.selected()->solutions;
    // What comes after an archived revision by its own legend needs no solution.
    const bool goesOnByItself = offered.isEmpty() && solution == solutions::nextRevision;
    if (!goesOnByItself && !offered.contains(solution)) return false;
    if (!goesOnByItself) delivery.chooseSolution(solution);
    if (delivery.RunImport().imported == 0) office.blame("Not received: " + sheetName(document));
    return true;
}

namespace {

/// The overview holds the forms, and each of these its plans.
void submit(Office& office) {
    const QString id = office.chance.among(QStringList{"SUB1", "SUB2", "SUB10", "SUB11"});
    if (office.holderOf(id + "/0")) return;
    int place = 0;
    const auto add = [&](const Paper& paper, const QString& kind) {
        DocRecord record{
            .DWGNO = paper.isOverview() ? id + "/PP-A" : QString("%1-%2-1/A").arg(id).arg(++place),
            .DRGTYPE = kind};
        record.VMUSER9 = id;
        return registerFile(office, paper, record);
    };
    const int forms = office.chance.oneIn(3) ? 2 : 1;
    office.say(QString("%1 comes with %2 forms").arg(id).arg(forms));
    const auto overview = add({id + "/0", "Overview"}, "Application Overview");
    if (!overview || !Createfold(overview->DWGNO, "01", "BRIDGE", "MAIN")) return;
    for (int number = 1; number <= forms; ++number) {
        const QString application = id + '/' + QString::number(number);
        // The server can't tell the forms of one submission apart where it has only that submission's ID.
        const auto form = add({application, "Application form"},
                              forms == 1 && office.chance.oneIn(2) ? "Full Plans" : "Householder");
        if (!form || !Createfold(form->DWGNO, "01", "BRIDGE", "MAIN") ||
            !Addtofold(GetDocKey(*overview), GetDocKey(*form)))
            return office.blame("No folder for " + application);
        for (const QString name : {"Site plan", "Section", "Elevation"})
            if (office.chance.oneIn(2))
                if (const auto plan = add({application, name}, "Plan"))
                    (void)Addtofold(GetDocKey(*form), GetDocKey(*plan));
    }
}

QString referenceFor(const QString& application) {
    return "26/" + application.mid(3);
}

/// Somebody registers it under its reference, and adds what comes with it. There is no submission.
void submitOnPaper(Office& office) {
    const QString id = office.chance.among(QStringList{"AP1", "AP2"}), application = id + "/1";
    if (office.holderOf(application)) return;
    office.say(application + " comes on paper");
    DocRecord record{.DWGNO = id + "-1001-1/A", .DRGTYPE = "Householder"};
    record.VMUSER10 = office.references[application] = referenceFor(application);
    const auto form = registerFile(office, {application, "Application form"}, record);
    if (form && !Createfold(form->DWGNO, "01", "BRIDGE", "MAIN")) office.blame("No folder: " + application);
}

/// Amended plans come as a submission of their own. Somebody files them with their application, which gives
/// them its reference.
void submitAmendment(Office& office) {
    const auto form = office.pick([&](const Document& one) {
        return !one.isArchived() && !one.isDraft() && one.paper.isForm() &&
               !backOfficeIdOf(one.record).isEmpty() && !office.restricted.contains(one.paper.drawing()) &&
               objectionTo(Operation::Change, one.record).isEmpty();
    });
    const QString id = office.chance.among(QStringList{"SUB3", "SUB4"});
    if (!form || !FindDocRegister(id + "-1-1/A", "01").isEmpty()) return;
    const QString application = form->paper.application;
    const Paper papers[] = {{application, amended + " form " + id}, {application, amended + " plan " + id}};
    if (office.everKept.contains(papers[0].text())) return;
    office.say(id + " brings amended plans for " + application);
    DocRecord record{.DWGNO = id + "-1-1/A", .DRGTYPE = "Householder"};
    record.VMUSER9 = id;
    record.VMUSER10 = backOfficeIdOf(form->record);
    const auto ownForm = registerFile(office, papers[0], record);
    record.VMUSER10.clear();
    record.DWGNO = id + "-2-1/A";
    record.DRGTYPE = "Plan";
    const auto plan = registerFile(office, papers[1], record);
    if (!ownForm || !plan || !Createfold(ownForm->DWGNO, "01", "BRIDGE", "MAIN") ||
        !Addtofold(GetDocKey(*ownForm), GetDocKey(*plan)) ||
        !addToFolder(form->key(), {GetDocKey(*ownForm), GetDocKey(*plan)}))
        office.blame("Not filed: " + id);
}

/// Somebody asks for it, with the form or one of the letters selected, and the back office answers.
void registerApplication(Office& office) {
    const auto selected = office.pick([&](const Document& one) {
        return !one.isArchived() && !one.isDraft() && !one.paper.application.endsWith("/0") &&
               !office.references.contains(one.paper.application) &&
               (one.paper.isForm() || isAddition(one.record));
    });
    if (!selected) return;
    office.say("asks for a reference, with " + sheetName(selected->record) + " selected");
    requestRegistration(selected->record);
    const BorrowedTable tasks("TASKLIST", "TESSERDB"), named("TASKDOC", "TESSERDB");
    const QString submission = tasks->value("SELECT [SUBID] FROM " + tasks.quoted()).toString();
    if (submission.isEmpty()) return;
    DocKey registered = office.holderOf(submission + "/1").value_or(*selected).key();
    if (auto row = named->read("SELECT [DWGNO],[SHEETNO],[DBSOURCE] FROM " + named.quoted()); row.next())
        registered = {row.text(0), row.text(1), row.text(2)};
    const QString reference = referenceFor(selected->paper.application);
    const BorrowedTable documents("NEWMAIN", registered.DBSOURCE);
    documents->execute("UPDATE " + documents.quoted() + " SET [VMUSER10] = ? WHERE [DWGNO] = ?",
                       {reference, registered.DWGNO});
    for (const BorrowedTable* done : {&tasks, &named}) (*done)->execute("DELETE FROM " + done->quoted());
    office.references[selected->paper.application] = reference;
}

/// An officer knows which plan or form it corrects. A closed application goes on with another form.
void amend(Office& office) {
    const bool goesOn = office.chance.oneIn(3);
    const auto plan = office.pick([&](const Document& one) {
        if (goesOn && !(one.isArchived() && one.paper.isForm())) return false;
        return !one.isReplaced && !one.isDraft() && one.record.ISSUE != u"ISSUED_" && !one.paper.isOverview();
    });
    if (!plan || !glb_blnSecRelease || (plan->isArchived() && plan->record.SHEETNO != u"01")) return;
    if (!plan->paper.isForm() && office.isClosed(plan->paper.application)) return;
    const Paper next = office.nextOf(plan->paper);
    office.say("gets " + sheetName(plan->record) + " corrected");
    if (plan->isArchived()) {
        if (receiveAs(office, office.fileOf(next), plan->record, solutions::nextRevision)) office.keep(next);
        return;
    }
    const ImportPlan import =
        planNextRevision(plan->record, office.fileOf(next), [&](const ImportStatus& status) {
            office.say(status.status.simplified());
            return status.solutions.value(0);
        });
    if (import.next != ImportPlan::Next::Register) return;
    DocRecord record = import.record;
    record.DSIZE = importedBase;
    if (!subRegisterDoc(record, {.predecessor = import.predecessor, .original = import.original}))
        return office.blame("Not registered: " + sheetName(record));
    office.keep(next);
}

/// Somebody types it, or finds a mistake in it. What is public under the old one has been withdrawn before.
void typeReference(Office& office) {
    const auto form = office.pick(
        [](const Document& one) { return !one.isArchived() && !one.isDraft() && one.paper.isForm(); });
    if (!form) return;
    const QString application = form->paper.application, before = office.references.value(application);
    const QString reference =
        referenceFor(application) + (before.endsWith('x') || before.isEmpty() ? "" : "x");
    const auto isOfThat = [&](const QString& text) { return text.startsWith(application + '|'); };
    const QSet<QString> shown = office.site.shownTomorrow();
    QList<Document> papers = office.all([&](const Document& one) {
        return one.paper.application == application &&
               (one.key() == form->key() || !backOfficeIdOf(one.record).isEmpty());
    });
    const auto isLocked = [](const Document& one) {
        return !lockOnField(one.record, "VMUSER10").isEmpty() ||
               !objectionTo(Operation::Change, one.record).isEmpty();
    };
    if (std::ranges::any_of(shown, isOfThat) || std::ranges::any_of(papers, isLocked)) return;
    office.say("gives " + application + " the reference " + reference);
    for (const Document& one : std::as_const(papers)) {
        DocRecord edited = one.record;
        edited.VMUSER10 = reference;
        if (!subSaveDocProperties(one.record, edited)) office.blame("Not stored: " + sheetName(one.record));
    }
    office.references[application] = reference;
}

}  // namespace

QList<Deed> deedsOfApplicants() {
    return {{"submit", 6, submit},
            {"submit on paper", 2, submitOnPaper},
            {"submit an amendment", 8, submitAmendment},
            {"register", 12, registerApplication},
            {"type a reference", 2, typeReference},
            {"amend", 4, amend}};
}

}  // namespace authority
