#include "parts/cad_lists.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "parts/catalogue.h"
#include "parts/part_properties.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "startup/operations.h"

namespace {

const QString noLabel = "n/l";

bool isLabel(const QString& label) {
    return !label.isEmpty() && label != "n/d" && label != noLabel;
}

/// The row that a staged one meets: that of its label or, without a label, that of its part.
PartsListRow* FindPartsListEntry(QList<PartsListRow>& list, const PartsListRow& staged) {
    const auto by = isLabel(staged.label) ? &PartsListRow::label : &PartsListRow::partNo;
    const auto found = std::find_if(
        list.begin(), list.end(), [&](const PartsListRow& row) { return values::same(row.*by, staged.*by); });
    return found == list.end() ? nullptr : &*found;
}

bool inCatalogue(const QString& partNo) {
    if (partNo.isEmpty()) return false;
    return fnDoesPartExist(partNo) ||
           (ask::confirmed("Part " + partNo + " does not exist\r\nCreate a New One ?", ask::Icon::Question,
                           "Part Not Found") &&
            createPartNumbered(partNo));
}

bool mayReplace(const PartsListRow& held, const QString& partNo) {
    return ask::confirmed("Item labelled " + held.label + "\r\nAlready has a part number " + held.partNo +
                              "\r\nWould you like to change it to " + partNo,
                          ask::Icon::Question, "Part label Already exists");
}

struct Step {
    ListAction action;
    PartsListRow row;
};

/// Asks what must be asked, and follows on a copy of the list what each step will do to it.
QList<Step> planMerge(QList<PartsListRow> list, const StagedParts& staged) {
    QList<Step> steps;
    for (PartsListRow row : staged) {
        row.partNo = storedPartNo(row.partNo);
        if (!inCatalogue(row.partNo)) continue;
        PartsListRow* held = FindPartsListEntry(list, row);
        if (!held) {
            if (!isLabel(row.label)) row.label = noLabel;
            steps.append({ListAction::New, row});
            list.append(row);
        } else if (const bool same = values::same(held->partNo, row.partNo);
                   same || mayReplace(*held, row.partNo)) {
            row.label = held->label;
            steps.append({same ? ListAction::Inc : ListAction::Replace, row});
            *held = row;
        }
    }
    return steps;
}

}  // namespace

void SyncPartsList(const DocKey& sheet, const StagedParts& staged, Merge how) {
    QList<PartsListRow> list = GetPartsListRows(sheet);
    if (how == Merge::InPlaceOfList)
        list.removeIf([](const PartsListRow& row) { return !row.addedByHand(); });
    const QList<Step> steps = planMerge(list, staged);

    const BorrowedTable table("PARTSLISTBL", partsAlias(sheet.DBSOURCE));
    database::Transaction whole(*table);
    if (how == Merge::InPlaceOfList) ClearSheetPartsList(sheet);
    for (const Step& step : steps)
        if (!UpdatePartsListRow(sheet, step.row, step.action))
            throw Failure("Somebody else has changed the parts list meanwhile. Nothing was imported.");
    whole.commit();
}

bool takeOverPartsList(const DocRecord& document) {
    return attempt("SyncPartsList:", [&] {
        const bool drawing = values::same(fnSafeTrim(document.EXT), u".DWG");
        if (const auto staged = drawing ? ReadPloFile(document) : ImportSolidEdgeBom(document))
            SyncPartsList(GetDocKey(document), *staged, Merge::InPlaceOfList);
    });
}

bool ExtractPartsList(const DocRecord& document) {
    if (refused(objectionTo(Operation::EditPartsList, document))) return false;
    return attempt("ExtractPartsList:", [&] {
        auto staged = ExtractMpfPartsList(document);
        const bool components = !staged && isAssembly(document);
        if (!staged) staged = components ? ImportSolidEdgeBom(document) : ExtractPloPartsList(document);
        if (refused(staged ? "" : "No parts list file lies beside this document")) return;
        SyncPartsList(GetDocKey(document), *staged, components ? Merge::InPlaceOfList : Merge::IntoList);
    });
}
