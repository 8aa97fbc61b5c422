// What drawings are made of: their parts lists, and the reports about them.

#include "detail/parts_list/edits.h"
#include "detail/parts_list/nested_list.h"
#include "docfiles/kept_reports.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "parts/cad_lists.h"
#include "parts/catalogue.h"
#include "parts/draft_sheet.h"
#include "parts/lists.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "program/life/deeds.h"
#include "program/life/trouble.h"
#include "register/document_state.h"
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
    AddSelectedPartToList(*document, [&] {
        step.think();
        return part;
    });
    return Outcome::Done;
}

/// One that isn't in the catalogue yet. He types how many he needs.
Outcome listNewPart(Step& step) {
    const auto document = step.pick(Operation::EditPartsList, isInMain);
    if (!document || refused(step.objection) || !glb_blnSecCreatePart) return Outcome::NotOffered;
    step.changesLinks = true;
    const QString part = QString("N-%1").arg(step.chance.below(1000));
    const int quantity = 1 + step.chance.below(2000);
    if (fnDoesPartExist(part)) return Outcome::NotOffered;
    step.say(QString("puts %1 of the new part %2 on the parts list of ").arg(quantity).arg(part) +
             named(*document));
    step.answers.typed = QString::number(quantity);
    AddNewPartToList(*document, [&] {
        (void)addNewPart({.PartNo = part, .DESC = "Bolt"});
        return part;
    });
    const trouble::Calm calm;
    const QList<PartsListRow> rows = GetPartsListRows(GetDocKey(*document));
    if (!step.hasBadLuck && std::ranges::none_of(rows, [&](const PartsListRow& row) {
            return row.partNo == part && row.quantity == quantity;
        }))
        step.misled += QString("The list doesn't have the %1 of %2").arg(quantity).arg(part);
    return Outcome::Done;
}

/// Of a parts list that the person may change.
std::optional<std::pair<DocRecord, PartsListRow>> pickListed(Step& step) {
    const auto document = step.pick(Operation::EditPartsList, [&](const DocRecord& one) {
        return isInMain(one) &&
               !step.before.rowsOf("PARTSLISTBL", {one.DWGNO, one.SHEETNO, "PARTSDB"}).isEmpty();
    });
    if (!document || refused(step.objection)) return {};
    const QList<PartsListRow> rows = GetPartsListRows(GetDocKey(*document));
    const PartsListRow* row = step.chance.among(rows, [](const PartsListRow& one) { return one.partNo; });
    if (!row) return {};
    return std::pair(*document, *row);
}

Outcome changeQuantity(Step& step) {
    const auto listed = pickListed(step);
    if (!listed) return Outcome::NotOffered;
    const auto& [document, row] = *listed;
    step.say("needs one more " + row.partNo + " for " + named(document));
    step.think();
    ::changeQuantity(document, {.partNo = row.partNo, .label = row.label, .quantity = row.quantity},
                     QString::number(row.quantity + 1));
    return Outcome::Done;
}

Outcome takeOffList(Step& step) {
    const auto listed = pickListed(step);
    if (!listed) return Outcome::NotOffered;
    const auto& [document, row] = *listed;
    step.changesLinks = true;
    step.say("takes " + row.partNo + " off the parts list of " + named(document));
    // A part may stand there twice with one label.
    const auto count = [&] {
        return std::ranges::count_if(GetPartsListRows(GetDocKey(document)), [&](const PartsListRow& one) {
            return one.partNo == row.partNo && one.label == row.label;
        });
    };
    const auto before = count();
    DeletePartFromList(document, {.partNo = row.partNo, .label = row.label, .quantity = row.quantity});
    return outcomeOf(count() < before);
}

Outcome extractParts(Step& step) {
    const auto document = step.pick(Operation::EditPartsList,
                                    [](const DocRecord& one) { return isInMain(one) && !isOffline(one); });
    if (!document || refused(step.objection)) return Outcome::NotOffered;
    if (values::same(document->EXT, u".PLO")) step.stores(*document);  // somebody has registered the list
    const QStringList lines = leavePartsList(step, document->FILEDESC);
    step.say("extracts the parts of " + named(*document) + ": " + lines.join("; "));
    return outcomeOf(ExtractPartsList(*document));
}

/// Its last row says how many parts there are in all, whatever is nested in it.
Outcome readPartsList(Step& step) {
    const auto document = step.pickAny([&](const DocRecord& one) {
        return isInMain(one) &&
               !step.before.rowsOf("PARTSLISTBL", {one.DWGNO, one.SHEETNO, "PARTSDB"}).isEmpty();
    });
    if (!document) return Outcome::NotOffered;
    const trouble::Calm calm;
    const int levels = 1 + step.chance.below(3);
    step.say("reads the parts list of " + named(*document));
    PartsListLayout layout;
    layout[0] = {.Field = "PARTNO", .Width = 50};
    layout[1] = {.Field = "NOFF", .Width = 50, .Total = true};
    const NestedPartsList list = loadNestedPartsList(GetDocKey(*document), layout, levels);
    QStringList stored, shown;
    int pieces = 0;
    for (const State::Row& row :
         step.before.rowsOf("PARTSLISTBL", {document->DWGNO, document->SHEETNO, "PARTSDB"})) {
        stored += row["PARTNO"].toUpper() + ' ' + row["QUANTITY"];
        pieces += row["QUANTITY"].toInt();
    }
    stored += ' ' + QString::number(pieces);
    for (const NestedPartsList::Row& row : list.rows)
        if (row.level < 2) shown += row.cells[0].toUpper() + ' ' + row.cells[1];
    stored.sort();
    shown.sort();
    if (shown != stored)
        step.misled += "The parts list of " + named(*document) + " shows " + shown.join("; ") +
                       ", and holds " + stored.join("; ");
    return Outcome::Done;
}

/// The drawing of a modelled part.
Outcome draftPart(Step& step) {
    const auto document = step.pickAny(isInMain);
    if (!document || !fnDoesPartExist(document->PARTNO)) return Outcome::NotOffered;
    step.changesLinks = step.makesSheets = true;
    step.say("opens the draft of " + named(*document));
    DocRecord draft = *document;
    const bool isThere = CreateDraftSheet(draft, [&](const QStringList& sizes) {
        step.think();
        return step.chance.among(sizes);
    });
    if (isThere) step.stores(draft);  // each begins on a blank sheet
    return outcomeOf(isThere);
}

/// A report becomes a sheet of the document that it is about, which the person has looked at before.
Outcome keepReport(Step& step) {
    const auto document = step.pickAny(isInMain);
    if (!document || !glb_blnSecCreateDoc || !objectionTo(Operation::View, *document).isEmpty())
        return Outcome::NotOffered;
    static const QString sheet = "PL";
    report::Document report{"Parts List"};
    for (const PartsListRow& row : GetPartsListRows(GetDocKey(*document))) report.paragraph(row.partNo);
    step.changesLinks = step.makesSheets = true;
    step.say("registers the parts list of " + named(*document));
    if (const auto earlier = findDocument(document->DWGNO, sheet, "MAIN")) {
        step.overwritesFilesOf(*earlier);
        step.stores(*earlier);
        step.types(*earlier);
    }
    RegisterPreview(report, {"Parts List", document->DWGNO, sheet, *document});
    return Outcome::Done;
}

}  // namespace

QStringList leavePartsList(Step& step, const QString& base) {
    QStringList lines;
    for (int parts = 1 + step.chance.below(3); parts > 0; --parts)
        lines += QString("%1,P-%2,%3").arg(parts).arg(step.chance.below(5)).arg(1 + step.chance.below(9));
    step.givesUp(base + ".PLO");
    const trouble::Calm calm;
    const bool isLed = QFileInfo(files::native(base + ".PLO")).isSymLink();  // by a spy
    if (!isPrivate(base + ".PLO") && !isLed) files::writeLines(base + ".PLO", lines);
    step.changesLinks = true;
    return lines;
}

QList<Deed> deedsOnParts() {
    return {{"list a part", 6, listPart},
            {"list a new part", 3, listNewPart},
            {"change a quantity", 6, changeQuantity},
            {"take a part off the list", 6, takeOffList},
            {"read a parts list", 3, readPartsList},
            {"extract parts", 3, extractParts},
            {"draft a part", 3, draftPart},
            {"keep a report", 4, keepReport}};
}

}  // namespace life
