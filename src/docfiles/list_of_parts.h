#pragma once

#include <QString>

/// Drawings (.DWG), scans (.TIF) and the documents that older Office programs and some CAD programs store say
/// at their beginning where the list of their parts lies, mostly near their end. No program opens one without
/// it.

/// Whether a file names such a place and has nothing there: it was cut off on its way, or the rest is zeros.
[[nodiscard]] bool lacksListOfParts(const QString& path);
