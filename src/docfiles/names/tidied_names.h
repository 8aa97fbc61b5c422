#pragma once

#include <QString>

/// The names of files without what programs and people have added to them.

/// Whoever names many photographs at once gets "Quay (1).jpg", "Quay (2).jpg" ...
[[nodiscard]] bool isPicture(const QString& fileName);

/// Without what browsers and file managers add to a name that is there already: "Programme (1).xlsx", "Copy
/// of Programme.xlsx". Those who take many photographs number them so.
[[nodiscard]] QString nameBeforeCopying(const QString& fileName);

/// The same of a path under which a document came.
[[nodiscard]] QString nameOnArrival(const QString& path);

/// Without its type, and what else somebody has added behind a dot, as in "A-101.v2.pdf". Numbers stay whole:
/// "1.1 Location plan" and "1.2 Site plan" are two documents. Commas, which no document's number can hold,
/// are blanks, and so is "%20", as web pages write them; long dashes are short ones.
[[nodiscard]] QString nameBeforeDots(const QString& fileName);

/// The longest words are cut first, and figures never: "Unit 1 ground floor plan" and "Unit 2 ground floor
/// plan" stay two drawings, and two photographs of one day two photographs.
[[nodiscard]] QString withShorterWords(QString text, qsizetype most);
