#pragma once

#include <functional>

#include "lifecycle/import/solution.h"

/// What becomes of a file from outside, from the first look at the registers to the plan for its
/// registration. Each asks how a conflict is to be resolved, and again if that has changed by the answer; no
/// answer cancels it.
using ChooseSolution = std::function<QString(const ImportStatus&)>;

/// The record says what is known of the file, which is its SEEDFILE, and `typed` which members of it somebody
/// has filled in.
ImportPlan planImport(DocRecord record, const ChooseSolution& choose, const QStringList& typed = {});

/// The file is the next revision of a document. The usual conflicts, which are with that very document, are
/// resolved without a question.
ImportPlan planNextRevision(const DocRecord& document, const QString& file, const ChooseSolution& choose);
