#pragma once

#include <QString>
#include <QStringList>

#include "platform/database/driver.h"

/// Named ranges ("In the last 7 Days") in place of typed dates.

/// The words that a list offers, in order.
[[nodiscard]] QStringList LoadDateDefaults();
enum class DateDirection { Back, Forward };
[[nodiscard]] QStringList LoadDateRangeChoices(DateDirection direction);

/// What follows a date column's name in a statement. Empty when the word sets no limit ("Do Not include", or
/// none at all): then the column's name must stay out of the statement too. A Failure that names the
/// criterion when the word isn't understood.
///     if (range) { statement += " AND [ISSDATE] " + range.condition; values += range.values; }
struct DateRange {
    QString condition;
    database::Values values;
    explicit operator bool() const { return !condition.isEmpty(); }
};
[[nodiscard]] DateRange BuildDateRangeSQL(const QString& word, const QString& criterion);
