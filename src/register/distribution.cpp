#include "register/distribution.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/database/record_set.h"

using database::RecordSet;

void AddDistributionItem(const DocKey& document, const DistributionItem& item) {
    attempt(
        "An error occured updating the distribution\r\n",
        [&] {
            if (item.Name.trimmed() == allRecipients)
                throw Failure("The name \"" + allRecipients +
                              "\" stands for every recipient and can't be added");
            const BorrowedTable distribution("DISTRIBUTION", document.DBSOURCE);
            RecordSet rows(*distribution, distribution.name(),
                           "[DWGNO] = ? AND [SHEETNO] = ? AND [Name] = ? AND [ID] = ?",
                           {document.DWGNO, document.SHEETNO, item.Name, item.ID});
            if (rows.count() == 0) rows.add();
            rows.set(u"Dwgno", document.DWGNO.trimmed());
            rows.set(u"Sheetno", document.SHEETNO.trimmed());
            rows.set(u"Name", item.Name.trimmed());
            rows.set(u"Date", item.Date.trimmed());
            rows.set(u"Comment", item.Comment.trimmed());
            rows.set(u"Returned", item.Returned);
            rows.set(u"Actioned", item.Actioned);
            rows.set(u"TransID", item.TransID);
            rows.update();
        },
        ask::Icon::Exclamation, "Vellumark Error");
}

void DeleteDistributionItem(const DocKey& document, const QString& name) {
    const BorrowedTable distribution("DISTRIBUTION", document.DBSOURCE);
    QString condition = " WHERE [DWGNO] = ? AND [SHEETNO] = ?";
    QVariantList values = {document.DWGNO, document.SHEETNO};
    if (name != allRecipients) {
        condition += " AND [Name] = ?";
        values.append(name);
    }
    distribution->execute("DELETE FROM " + distribution.quoted() + condition, values);
}

void AddTreeGroup(const QString& number, const QString& sheet, const QString& container) {
    const BorrowedTable groups("TREEGROUP", "CRVDB");
    RecordSet rows(*groups, groups.name(), "[DWGNO] = ? AND [SHEETNO] = ? AND [CONTAINER] = ?",
                   {number, sheet, container});
    if (rows.count() > 0) return;
    rows.add();
    rows.set(u"Dwgno", number);
    rows.set(u"Sheetno", sheet);
    rows.set(u"Container", container);
    rows.update();
}

void SaveTransHeader(TransHeader& header) {
    if (!header.Date.isValid() || header.Date.date().year() == 1899) header.Date = clocks::now();
    if (header.By.isEmpty()) header.By = glb_strUserName;
    fnDoesFieldExist("MAIN", "TRANSTBL", {"FAO", database::Type::Text, 255}, true);

    const BorrowedTable transmittals("TRANSTBL", "CRVDB");
    RecordSet rows(*transmittals, transmittals.name(), "[TRANSID] = ?", {header.Transid});
    if (rows.count() == 0) {
        rows.add();
        rows.set(u"Transid", header.Transid.trimmed());
    }
    rows.set(u"Company", header.Company.trimmed());
    rows.set(u"FAO", header.FAO.trimmed());
    rows.set(u"By", header.By.trimmed());
    rows.set(u"Comments1", header.Comments1.trimmed());
    rows.set(u"Comments2", header.Comments2.trimmed());
    rows.set(u"Date", header.Date);
    rows.set(u"Commited", header.Commited);
    rows.update();
}
