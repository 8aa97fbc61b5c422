#pragma once

#include "lifecycle/batch/operations.h"

class InUseMark;

/// Documents that go to a stick or a disc, and come back from there.

/// What their files are called there, and in the archive.
[[nodiscard]] QString fileNameOf(const DocRecord& document, const RelocationOrder& order);

BatchOutcome takeOffline(const DocRecord& document, const RelocationOrder& order, InUseMark& mark);
BatchOutcome bringOnline(const DocRecord& document, InUseMark& mark);
/// For files that people have gone on with where they were.
BatchOutcome recommission(const DocRecord& document, InUseMark& mark);
