#pragma once

#include <QString>

namespace database {
class Connection;
}

/// Makes the databases of the data set ready for the run: the desktop database and the main one (or the
/// server's) are opened, the others by whoever borrows them first. Runs again after every
/// CloseAllConnections(). A database that is missing or refuses ends the program, once the person knows.
void OpenDatabases();

/// Makes the desktop database private when one of its data sets is reached with a password. False when it
/// holds one and can't be made so.
[[nodiscard]] bool protectStoredPasswords(database::Connection& desktop);

/// The file that says how the data set's databases are reached and spoken to.
[[nodiscard]] QString providerFile();
bool fnSaveProvider(const QString& provider, const QString& wildcard, const QString& wildChar,
                    const QString& dateFormat);
