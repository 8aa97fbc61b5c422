#pragma once

#include <optional>

#include "docfiles/names/words.h"

/// Where a name tells its revision.

struct RevisionPlace {
    qsizetype begin = 0, end = 0;  ///< its words
    QString legend;
};
/// Behind the number, which has that many words, stand the revision and a title, in either order. What looks
/// like a revision before that belongs to the number: "1234-C01-A-101".
[[nodiscard]] std::optional<RevisionPlace> revisionIn(const QList<Word>& words, qsizetype number);

/// What may stand behind a revision, and change with it. "1st floor plan" and "WC details" are titles, too.
[[nodiscard]] bool isAddition(const QList<Word>& behind);
