#pragma once

#include <QHash>

#include "foundation/doc_key.h"

/// What desks, lists and outlines need to know of many parts at once, in a few statements for all of them.
/// Parts are given by the matchKey() of their numbers.

/// Some columns of the parts that ReadPartRec() would find, trimmed.
[[nodiscard]] QHash<QString, QStringList> partColumns(const QStringList& partNos, const QStringList& columns);

struct PartDocument {
    DocKey document;
    QString status;
};
enum class Among { AllDocuments, KnownToUser };
/// The document that details each part: of those in the main register with its number, the lowest sheet.
[[nodiscard]] QHash<QString, PartDocument> documentsOfParts(const QStringList& partNos, Among among);
