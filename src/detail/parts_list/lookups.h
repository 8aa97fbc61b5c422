#pragma once

#include <QHash>

#include "foundation/text.h"

/// What lists and outlines need to know of many parts at once, in a few statements for all of them.

/// The key under which these lookups give a part.
[[nodiscard]] inline QString partKey(const QString& partNo) {
    return partNo.trimmed().toCaseFolded();
}

/// Some columns of the parts that a catalogue ("PARTSDB" or "ARCHDB") has, trimmed.
[[nodiscard]] QHash<QString, QStringList> partColumns(const QStringList& partNos, const QStringList& columns,
                                                      const QString& alias = "PARTSDB");
/// The document that details each part: of those in the main register with its number, the lowest sheet.
[[nodiscard]] QHash<QString, DocKey> documentsOfParts(const QStringList& partNos);
