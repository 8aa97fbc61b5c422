#pragma once

#include <QString>

/// Files from outside may still be on their way, or have been cut off there.

/// Why one can't take the place of a document. Empty otherwise.
[[nodiscard]] QString whyNotArrived(const QString& path);
/// Whether that is so of a drawing's .PDF, which people would be shown in the drawing's place.
[[nodiscard]] bool isMissingPlot(const QString& path);
/// Whether only a part is left of a document that was whole before: a program, or a computer, may have gone
/// off in the middle of a save.
[[nodiscard]] bool isSavedInPart(const QString& file, const QString& before);
/// Whether it is a PDF in which people have written or drawn with a reader of such files. A stamp alone tells
/// nothing: its sender may have issued it so. A list asks this, and doesn't wait for what takes long to read:
/// who must be sure asks hasRemarks().
[[nodiscard]] bool isWrittenInto(const QString& path);
