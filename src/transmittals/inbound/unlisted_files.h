#pragma once

#include <QHash>

#include "transmittals/inbound/staging.h"

/// Whether a file that nobody has chosen comes with one of its name: a drawing with its plot and its remarks.
/// The person's own Letter.odt is no part of the Letter.pdf that somebody has sent. What the program has
/// unpacked itself belongs together.
[[nodiscard]] bool comesUnchosen(const QString& chosen, const QString& beside);

/// What lies beside a file of the list under the same name, and is imported with it, though it isn't listed
/// itself; by the row's key. Whoever chooses "A-101.dwg" may not think of "A-101.pdf".
[[nodiscard]] QHash<QString, QStringList> unlistedFiles(const QList<ImportFileRecord>& rows);
