#pragma once

#include "docfiles/names/words.h"

/// The numbers that received drawings get in a register.

struct ParsedFileName {
    QString number;  ///< with the site's separator and the revision at its end
    QString sheet, revision;
};

/// That leaves a register room for any revision.
inline constexpr qsizetype longestNumber = 26;

[[nodiscard]] QString revisionSeparator();

/// As much of a number as leaves that room: the end of a code, which tells the drawings of one job apart, and
/// the beginning of what has a title behind it. "Unit_1_ground_floor_plan" is all title.
[[nodiscard]] QString fitting(const QString& number, const QString& legend);

/// "A-101-02" is sheet 02 of A-101, and E-02 a drawing, unless we have sheet 02 of E.
[[nodiscard]] ParsedFileName withSheet(const QList<Word>& drawing, const QString& legend);

/// Whether we have it as sheet 01.
[[nodiscard]] bool isOurs(const QList<Word>& drawing);
