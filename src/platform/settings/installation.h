#pragma once

#include <QString>

/// What whoever installs the system decides, secrets among it: the file Installation.ini in the folder of
/// settings, readable only by its user. Nothing of it belongs in a log or a message.
namespace settings {

/// The password of the main database, and of the login at a database server.
[[nodiscard]] QString databasePassword();
[[nodiscard]] QString serverLogin();

/// Any other setting by its name, such as "Company"; the second text when nobody has set it.
[[nodiscard]] QString installed(const QString& name, const QString& otherwise = {});
void setInstalled(const QString& name, const QString& value);

}  // namespace settings
