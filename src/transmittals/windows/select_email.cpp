#include "transmittals/windows/select_email.h"

#include <QRegularExpression>

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/windows/frm_select_list.h"

std::optional<PickedAddress> SelectEmail(QWidget* owner) {
    QHash<QString, QString> addresses;
    QStringList rows;
    const bool read = attempt("SelectEmail:", [&] {
        const BorrowedTable people("NAMESTBL", "CRVDB");
        auto row = people->read("SELECT [Name],[Full Name],[EmailAddress] FROM " + people.quoted() +
                                " ORDER BY [Name]");
        while (row.next()) {
            const QString name = row.text(0).trimmed(), address = row.text(2).trimmed();
            if (address.isEmpty()) continue;
            addresses.insert(name, address);
            rows.append(name + '\t' + row.text(1).simplified() + '\t' + address);
        }
    });
    if (!read) return std::nullopt;

    const auto name = SelectFromList(owner, "<Name|<Full Name|<Address", rows, {}, "Vellumark Email To");
    if (!name) return std::nullopt;
    static const QRegularExpression typed("^[A-Za-z0-9]+:");
    const QString address = addresses.value(*name);
    return PickedAddress{*name, address.contains(typed) ? address : "SMTP:" + address};
}
