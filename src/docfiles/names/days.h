#pragma once

#include <QString>

/// Days in the names of files, as people and programs write them.

/// 28.03.2026, 28-03-26 or 28 March 2026, in a pattern. "1.03.26" is a chapter, "ARC-01-02-26" a
/// drawing, and so is "DRG 01-02-26 Rev A".
[[nodiscard]] const QString& dayMonthYear();

/// 260328 and 280326, in a pattern. Without a revision before it, that would be a number.
[[nodiscard]] const QString& sixFigures();

/// As English and this computer's language call them, for patterns.
[[nodiscard]] const QString& monthNames();

/// With "2026-12-15" for "2026_12_15", "2026 12 15" and, behind a revision, "2026-12-15T0930".
/// "HQ-2026_12_15" is revision 15.
[[nodiscard]] QString withUsualDays(QString name);
