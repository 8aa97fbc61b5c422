#pragma once

#include "lifecycle/import/solution.h"

/// Solutions that give a received file to a document which is registered already. They are carried out at
/// once; subApplyImportSolution says what they are told.

/// Takes the markups that came with the file, or are the file.
ImportPlan subImportMarkUpFiles(const DocRecord& incoming, const DocRecord& latest);

/// Takes the file in place of the document's own, which goes to Recycle if somebody may still need it.
ImportPlan subImportReplace(const DocRecord& incoming, const DocRecord& target, const QString& conflict,
                            const QStringList& typed, const QStringList& delivered);
