#pragma once

#include "lifecycle/import/check.h"

/// Whether a received file with a number of ours is another drawing, sheet or paper all the same.

/// Whether "Door 12-R" or "Section_B" has come, and ours is "Door 12-L" or "Section_A".
[[nodiscard]] bool isOtherPart(const DocRecord& existing, const DocRecord& incoming);
/// As a revision it would take the place of ours. False if it is none. Sheets are those that came by its
/// name.
bool tellOtherPart(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming,
                   const QList<DocRecord>& sheets);

/// A person may have given "A-101 Sheet 2" the number A-101, and left it the sheet 01.
void tellOtherSheet(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming);

/// Both may only have the same short number, have been sent together, or be a drawing and its calculation.
/// That is said if there is nothing worse.
void tellThatItMayBeAnother(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming,
                            const QString& delivery);

/// A weld map or a bolt list of a drawing has its number, too. The title tells them apart, if there is
/// nothing else to say.
void tellOtherTitle(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming);
