#pragma once

#include <QHash>

#include "transmittals/inbound/staging.h"

/// What lies beside a file of the list under the same name, and is imported with it, though it isn't listed
/// itself; by the row's key. Whoever chooses "A-101.dwg" may not think of "A-101.pdf".
[[nodiscard]] QHash<QString, QStringList> unlistedFiles(const QList<ImportFileRecord>& rows);
