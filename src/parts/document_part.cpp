#include "parts/document_part.h"

#include "config/state.h"
#include "foundation/provided.h"
#include "foundation/read_together.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "parts/catalogue.h"
#include "parts/rights.h"
#include "parts/services.h"
#include "register/change.h"
#include "register/desk_list.h"
#include "startup/operations.h"

PartRec partOrPlaceholder(const QString& partNo, const DocRecord& document) {
    if (const auto part = ReadPartRec(partNo)) return *part;
    PartRec part{.PartNo = fnSafeTrim(partNo)};
    SetPartFieldValue(part, "DESC", fnSafeTrim(document.TITLE));
    part.SupplierID = part.Material = part.Colour = part.Unitcode = part.Group = notSpecified;
    return part;
}

bool attachPart(const DocRecord& document, const std::function<QString()>& choose) {
    QString partNo;
    const auto chosen = [&] { return !(partNo = choose()).isEmpty(); };
    if (!permitted(Operation::ChoosePart, document, chosen)) return false;
    DocRecord wanted = document;
    wanted.PARTNO = partNo;
    const ChangeResult result = changeDocument(document, wanted);
    if (result)
        RefreshDesktopRow(result.document);
    else
        ask::message(result.error, ask::Icon::Exclamation);
    return bool(result);
}

void CreatePartDetail(const PartRec& part) {
    if (!heldOrTold(glb_blnSecEditDoc)) return;
    DocRecord detail;
    detail.PARTNO = fnSafeTrim(part.PartNo);
    detail.TITLE = fnSafeTrim(part.DESC);
    if (glb_ServerSettings.MapDwgToPartno) detail.DWGNO = detail.PARTNO;
    if (auto* registration = provided<PartDetailRegistration>()) registration->registerDetail(detail);
}

bool isPartOfOtherSheets(const DocKey& sheet) {
    return rowsAreThere({{"NEWMAIN",
                          "MAIN",
                          {},
                          "[DWGNO] = ? AND [SHEETNO] <> ? AND [PARTNO] = ?",
                          {sheet.DWGNO, sheet.SHEETNO, sheet.DWGNO}}})
        .first();
}
