#include "startup/user_directory.h"

#include "foundation/db_access.h"
#include "platform/values/values.h"

std::optional<QString> fnGetUserCustomer(const QString& user) {
    const BorrowedTable names("NAMESTBL", "CRVDB");
    auto rows = names->read("SELECT [CUSTOMER] FROM " + names.quoted() + " WHERE [NAME] = ?", {user});
    if (!rows.next()) return std::nullopt;
    return values::trimmed(rows.text(0));
}
