#pragma once

#include <QString>

/// What the name of a file from outside tells of its document.

struct ParsedFileName {
    QString number;  ///< with the site's separator and the revision at its end
    QString sheet, revision;
};
/// Reads "NUMBER-SHEET-REVISION" or "NUMBER-REVISION", with dashes or underscores; all empty for a name
/// without either.
[[nodiscard]] ParsedFileName ParseDocFileName(const QString& name);
/// The same of a whole file name, in whatever way its sender numbers. No two drawings get one number: what is
/// too long for a sheet or a revision belongs to it.
[[nodiscard]] ParsedFileName drawingNamed(const QString& fileName);

/// Without what browsers and file managers add to a name that is there already: "Programme (1).xlsx", "Copy
/// of Programme.xlsx". Those who take many photographs number them so.
[[nodiscard]] QString nameBeforeCopying(const QString& fileName);

/// Without its type, and what else somebody has added behind a dot, as in "A-101.v2.pdf". Numbers stay whole:
/// "1.1 Location plan" and "1.2 Site plan" are two documents. Commas, which no document's number can hold,
/// are blanks, and so is "%20", as web pages write them; long dashes are short ones.
[[nodiscard]] QString nameBeforeDots(const QString& fileName);

/// The longest words are cut first, and figures never: "Unit 1 ground floor plan" and "Unit 2 ground floor
/// plan" stay two drawings, and two photographs of one day two photographs.
[[nodiscard]] QString withShorterWords(QString text, qsizetype most);

/// What stays the same when the next revision comes, and can be a title: "A-101 Rev B - Roof.pdf" gives
/// "A-101 - Roof.pdf".
[[nodiscard]] QString nameWithoutRevision(const QString& fileName);

/// What tells the drawing if its number doesn't, since that was made from a long title or code: it may fit
/// the next one, too. Empty for all others. The revision doesn't matter.
[[nodiscard]] QString nameBeyondNumber(const QString& fileName);
