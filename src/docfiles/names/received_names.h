#pragma once

#include "docfiles/names/registered_numbers.h"

/// What the name of a file from outside tells of its document.

/// Reads "NUMBER-SHEET-REVISION" or "NUMBER-REVISION", with dashes or underscores; all empty for a name
/// without either.
[[nodiscard]] ParsedFileName ParseDocFileName(const QString& name);
/// The same of a whole file name, in whatever way its sender numbers. No two drawings get one number: what is
/// too long for a sheet or a revision belongs to it.
[[nodiscard]] ParsedFileName drawingNamed(const QString& fileName);

/// What stays the same when the next revision comes, and can be a title: "A-101 Rev B - Roof.pdf" gives
/// "A-101 - Roof.pdf".
[[nodiscard]] QString nameWithoutRevision(const QString& fileName);

/// What tells the drawing if its number doesn't, since that was made from a long title or code: it may fit
/// the next one, too. Empty for all others. The revision doesn't matter.
[[nodiscard]] QString nameBeyondNumber(const QString& fileName);
