#include "startup/people.h"

#include "foundation/db_access.h"
#include "foundation/text.h"

namespace {

QList<KnownName> names(const QString& condition, const database::Values& values) {
    const BorrowedTable people("NAMESTBL");
    auto rows = people->read(
        "SELECT [NAME], [FULL NAME] FROM " + people.quoted() + " WHERE " + condition + " ORDER BY [NAME]",
        values);
    QList<KnownName> found;
    while (rows.next()) found.append({fnSafeTrim(rows.text(0)), fnSafeTrim(rows.text(1))});
    return found;
}

}  // namespace

QList<KnownName> peopleOf(const QString& customer) {
    const QString people = "[USERTYPE] IN ('VMUSER', 'USER')";
    return customer.isEmpty() ? names(people, {}) : names(people + " AND [CUSTOMER] = ?", {customer});
}

QList<KnownName> groups() {
    return names("[USERTYPE] = 'GROUP'", {});
}
