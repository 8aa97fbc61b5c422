#pragma once

#include <QString>

/// Makes the databases of the data set ready for the run: the desktop database and the main one (or the
/// server's) are opened, the others by whoever borrows them first. Runs again after every
/// CloseAllConnections(). A database that is missing or refuses ends the program, once the person knows.
void OpenDatabases();

/// The file that says how the data set's databases are reached and spoken to.
[[nodiscard]] QString providerFile();
bool fnSaveProvider(const QString& provider, const QString& wildcard, const QString& wildChar,
                    const QString& dateFormat);
