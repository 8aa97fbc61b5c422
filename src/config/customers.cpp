#include "config/customers.h"

#include "foundation/db_access.h"

std::optional<CustomerRecord> ReadCustomer(const QString& customer) {
    const BorrowedTable customers("CUSTOMERTBL", "CRVDB");
    auto row = customers->read("SELECT * FROM " + customers.quoted() + " WHERE [CUSTOMER] = ?", {customer});
    if (!row.next()) return {};
    CustomerRecord found;
    found.CUSTOMER = customer;
    const std::pair<QStringView, QString&> texts[] = {
        {u"Register", found.Register}, {u"Code", found.Code},
        {u"FullName", found.FullName}, {u"Contact1", found.Contact1},
        {u"Contact2", found.Contact2}, {u"Address1", found.Address1},
        {u"Address2", found.Address2}, {u"Address3", found.Address3},
        {u"PostCode", found.PostCode}, {u"TelNo", found.TelNo},
        {u"Ext", found.Ext},           {u"TelFax", found.TelFax},
        {u"Account", found.Account},   {u"Notes", found.Notes},
        {u"Workflow", found.Workflow}, {u"Preferences", found.Preferences},
    };
    for (const auto& [column, text] : texts) text = row.text(column).trimmed();
    found.enabled = row.boolean(u"Enabled");
    return found;
}
