#include "startup/user_directory.h"

#include <optional>

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"

namespace {

std::optional<QString> ofUser(const QString& column, const QString& user) {
    const BorrowedTable names("NAMESTBL", "CRVDB");
    auto row = names->read("SELECT [" + column + "] FROM " + names.quoted() + " WHERE [NAME] = ?", {user});
    if (!row.next()) return std::nullopt;
    return row.text(0);
}

std::optional<EmailProps> propsOfUser(const QString& column, const QString& value) {
    const BorrowedTable names("NAMESTBL", "CRVDB");
    auto row = names->read("SELECT [NAME],[MAILTYPE],[EMAILADDRESS],[PREFERENCES] FROM " + names.quoted() +
                               " WHERE [" + column + "] = ?",
                           {value});
    if (!row.next()) return {};
    return EmailProps{row.text(0).trimmed(), row.text(1).trimmed(), row.text(2).trimmed(),
                      row.text(3).trimmed()};
}

}  // namespace

QString GetNameUserType(const QString& name) {
    return ofUser("USERTYPE", name).value_or(QString());
}

QString GetUserType(const QString& name) {
    return ofUser("USERTYPE", name).value_or("[FAILED]").trimmed();
}

EmailProps errGetEmailProps(const QString& name, const QString& address, const QString& profile,
                            const QString& password) {
    EmailProps props{name, {}, address, {}};
    attempt("errGetEmailProps:", [&] {
        if (const auto user =
                name.isEmpty() ? propsOfUser("EmailAddress", address) : propsOfUser("Name", name)) {
            props = *user;
            return;
        }
        // An address that no user has stands for itself.
        if (!address.isEmpty()) props.name.clear();
        if (auto* book = provided<AddressBook>())
            props.address = book->resolve(props.name, address, profile, password);
        if (!props.address.isEmpty()) props.mailType = "EMAIL";
    });
    return props;
}
