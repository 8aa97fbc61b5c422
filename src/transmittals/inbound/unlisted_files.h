#pragma once

#include <QHash>

#include "transmittals/inbound/staging.h"

/// What lies beside a file of the list under the same name, and is imported with it, though it isn't listed
/// itself; by the row's key. Whoever chooses "Statement.pdf" among his own files may not think of
/// "Statement.xlsx".
[[nodiscard]] QHash<QString, QStringList> unlistedFiles(const QList<ImportFileRecord>& rows);
