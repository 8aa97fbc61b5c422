// What drawings are made of: their parts lists, and the reports about them.

#include "docfiles/kept_reports.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "parts/lists.h"
#include "program/life/deeds.h"
#include "register/read.h"

namespace life {

namespace {

bool isInMain(const DocRecord& document) {
    return isInRegister(document, u"MAIN");
}

Outcome listPart(Step& step) {
    const auto document = step.pick(Operation::EditPartsList, isInMain);
    if (!document || refused(step.objection)) return Outcome::NotOffered;
    step.changesLinks = true;
    const QString part = QString("P-%1").arg(step.chance.below(5));
    step.say("puts " + part + " on the parts list of " + named(*document));
    return outcomeOf(UpdatePartsListRow(GetDocKey(*document), {part, part, 2}, ListAction::New));
}

Outcome changeQuantity(Step& step) {
    const auto document = step.pick(Operation::EditPartsList, isInMain);
    if (!document || refused(step.objection)) return Outcome::NotOffered;
    const QList<PartsListRow> rows = GetPartsListRows(GetDocKey(*document));
    const PartsListRow* row = step.chance.among(rows, [](const PartsListRow& one) { return one.partNo; });
    if (!row) return Outcome::NotOffered;
    step.say("needs one more " + row->partNo + " for " + named(*document));
    step.think();
    return outcomeOf(setPartsListQuantity(GetDocKey(*document), *row, row->quantity + 1));
}

/// A report becomes a sheet of the document that it is about.
Outcome keepReport(Step& step) {
    const auto document = step.pick(Operation::View, isInMain);
    if (!document || !glb_blnSecCreateDoc) return Outcome::NotOffered;
    static const QString sheet = "PL";
    report::Document report{"Parts List"};
    for (const PartsListRow& row : GetPartsListRows(GetDocKey(*document))) report.paragraph(row.partNo);
    step.changesLinks = step.makesSheets = true;
    step.say("registers the parts list of " + named(*document));
    if (const auto earlier = findDocument(document->DWGNO, sheet, "MAIN")) step.givesUpFilesOf(*earlier);
    RegisterPreview(report, {"Parts List", document->DWGNO, sheet, *document});
    return Outcome::Done;
}

}  // namespace

QList<Deed> deedsOnParts() {
    return {{"list a part", 3, listPart},
            {"change a quantity", 3, changeQuantity},
            {"keep a report", 4, keepReport}};
}

}  // namespace life
