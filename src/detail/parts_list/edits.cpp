#include "detail/parts_list/edits.h"

#include "foundation/user.h"
#include "parts/lists.h"
#include "platform/ask/ask.h"
#include "platform/values/failure.h"
#include "platform/values/typed_number.h"

namespace {

const QString partsTitle = QStringLiteral("Vellumark Parts");
const QString byHand = QStringLiteral("ND");

void needRight(const DocKey& sheet) {
    if (!mayEditPartsList(sheet)) throw Failure("You may not change this parts list");
}

void needRow(bool found) {
    if (!found) throw Failure("This part has been changed or removed by somebody else");
}

void askQuantityAndAdd(const DocKey& sheet, const QString& partNo, const QString& label,
                       const QString& title) {
    const QString answer = ask::input({"Number of parts to Add", title, "1"}).value_or(QString());
    if (const qint32 quantity = values::typedWhole(answer); quantity != 0)
        needRow(UpdatePartsListRow(sheet, {partNo.trimmed(), label, quantity}, ListAction::New));
}

}  // namespace

bool mayEditPartsList(const DocKey& sheet) {
    return glb_blnSecEditPartL && !sheet.DWGNO.isEmpty() && sheet.DBSOURCE != "ARCH";
}

void AddSelectedPartToList(const DocKey& sheet, const QString& partNo) {
    needRight(sheet);
    const auto typed = ask::input({"How would you like this part labelled in the list", partsTitle, byHand});
    if (!typed) return;
    const QString label = typed->trimmed();
    askQuantityAndAdd(sheet, partNo, label.isEmpty() ? byHand : label, partsTitle);
}

void AddNewPartToList(const DocKey& sheet, const QString& partNo) {
    needRight(sheet);
    askQuantityAndAdd(sheet, partNo, byHand, "How many of these parts would you like");
}

void changeQuantity(const DocKey& sheet, const NestedPartsList::Row& row, const QString& typed) {
    needRight(sheet);
    if (const qint32 quantity = values::typedWhole(typed); quantity > 0)
        needRow(setPartsListQuantity(sheet, {row.partNo, row.label, row.quantity}, quantity));
}

void DeletePartFromList(const DocKey& sheet, const NestedPartsList::Row& row) {
    needRight(sheet);
    if (row.level > 1) {
        ask::message("The item is from an expanded drawing and can't be removed", ask::Icon::Exclamation);
        return;
    }
    if (ask::confirmed(" Are you sure you wish to delete\r\n" + row.partNo + " from the partslist",
                       ask::Icon::Question, "Confrim Deletion", 2))
        needRow(UpdatePartsListRow(sheet, {row.partNo, row.label, row.quantity}, ListAction::Del));
}
