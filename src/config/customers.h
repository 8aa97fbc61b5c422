#pragma once

#include <QString>
#include <optional>

/// A customer of the office: a row of CUSTOMERTBL.
struct CustomerRecord {
    QString CUSTOMER, Register, Code, FullName, Contact1, Contact2, Address1, Address2, Address3, PostCode;
    QString TelNo, Ext, TelFax, Account, Notes, Workflow, Preferences;
    bool enabled = false;
};
[[nodiscard]] std::optional<CustomerRecord> ReadCustomer(const QString& customer);
