#include "detail/parts_list/edits.h"

#include <QRegularExpression>

#include "docfiles/numbering.h"
#include "parts/lists.h"
#include "platform/ask/ask.h"
#include "platform/values/failure.h"
#include "platform/values/typed_number.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"

namespace {

const QString partsTitle = QStringLiteral("Vellumark Parts");
const QString byHand = QStringLiteral("ND");

void needRight(const DocRecord& sheet) {
    if (const QString against = objectionTo(Operation::EditPartsList, sheet); !against.isEmpty())
        throw Failure(against);
}

void needRow(bool found) {
    if (!found) throw Failure("This part has been changed or removed by somebody else");
}

/// In many countries a point stands between the thousands: "1.250" would become 1.
qint32 typedQuantity(const QString& typed) {
    static const QRegularExpression thousands(QStringLiteral("^[1-9][0-9]{0,2}\\.[0-9]{3}$"));
    const QString text = typed.trimmed();
    if (thousands.match(text).hasMatch())
        throw Failure('"' + text + "\" is not a whole number. Type " + QString(text).remove('.') + " or " +
                          text.section('.', 0, 0) + '.',
                      failures::typeMismatch);
    return values::typedWhole(typed);
}

void askQuantityAndAdd(const DocRecord& sheet, const QString& partNo, const QString& label,
                       const QString& title) {
    const QString answer = ask::input({"Number of parts to Add", title, "1"}).value_or(QString());
    const qint32 quantity = typedQuantity(answer);
    if (quantity == 0) return;
    needRight(sheet);  // trustees may have changed while he was asked
    requireStillThere(sheet);
    needRow(UpdatePartsListRow(GetDocKey(sheet), {partNo.trimmed(), label, quantity}, ListAction::New));
    tellOfNextList(sheet);
}

}  // namespace

void AddSelectedPartToList(const DocRecord& sheet, const std::function<QString()>& choose) {
    needRight(sheet);
    const QString partNo = choose();
    if (partNo.isEmpty()) return;
    const auto typed = ask::input({"How would you like this part labelled in the list", partsTitle, byHand});
    if (!typed) return;
    const QString label = typed->trimmed(),
                  tooLong = objectionToLength("label", label, u"Dwlabel", "PARTSLISTBL", "PARTSDB");
    if (!tooLong.isEmpty()) throw Failure(tooLong);
    askQuantityAndAdd(sheet, partNo, label.isEmpty() ? byHand : label, partsTitle);
}

void AddNewPartToList(const DocRecord& sheet, const std::function<QString()>& create) {
    needRight(sheet);
    if (const QString partNo = create(); !partNo.isEmpty())
        askQuantityAndAdd(sheet, partNo, byHand, "How many of these parts would you like");
}

void changeQuantity(const DocRecord& sheet, const NestedPartsList::Row& row, const QString& typed) {
    needRight(sheet);
    const qint32 quantity = typedQuantity(typed);
    if (quantity <= 0) return;
    needRow(setPartsListQuantity(GetDocKey(sheet), {row.partNo, row.label, row.quantity}, quantity));
    tellOfNextList(sheet);
}

void DeletePartFromList(const DocRecord& sheet, const NestedPartsList::Row& row) {
    needRight(sheet);
    if (row.level > 1) {
        ask::message("The item is from an expanded drawing and can't be removed", ask::Icon::Exclamation);
        return;
    }
    if (!ask::confirmed(" Are you sure you wish to delete\r\n" + row.partNo + " from the partslist",
                        ask::Icon::Question, "Confrim Deletion", 2))
        return;
    needRight(sheet);
    needRow(UpdatePartsListRow(GetDocKey(sheet), {row.partNo, row.label, row.quantity}, ListAction::Del));
    tellOfNextList(sheet);
}
