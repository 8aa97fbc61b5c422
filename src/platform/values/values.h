#pragma once

#include <QDateTime>
#include <QString>
#include <QVariant>

/// The habits of language that the whole system relies on, each in one place.
namespace values {

/// The number at the start of a text, 0 when there is none. Blanks are passed over, the decimal sign is
/// always the point, "&H1F" is read as hexadecimal.
[[nodiscard]] double number(QStringView text);

/// Whole numbers in 16 and 32 bits: halves go to the even neighbour, and a value that does not fit is a
/// Failure (failures::overflow), never a wrapped number.
[[nodiscard]] qint16 toInt16(double value);
[[nodiscard]] qint32 toInt32(double value);
[[nodiscard]] double roundHalfEven(double value);

/// "True" and "False" as texts, -1 and 0 as numbers.
[[nodiscard]] QString text(bool value);
[[nodiscard]] inline int stored(bool value) {
    return value ? -1 : 0;
}
/// Reads "True", "False" (any case) or a number; anything else is a Failure (failures::typeMismatch).
[[nodiscard]] bool boolean(QStringView text);
/// The text form of any value: a Null gives an empty text, a Boolean "True" or "False", a number has a point.
[[nodiscard]] QString text(const QVariant& value);

/// A date and time by a pattern of d, dd, m, mm, mmm, yy, yyyy, h, hh, n, nn, s, ss; nn are minutes, and so
/// are m and mm right after hours. Month names are always English. Upper and lower case are alike.
[[nodiscard]] QString format(const QDateTime& when, QStringView pattern);
/// A number by a pattern such as "00", "0.00" or "#,##0".
[[nodiscard]] QString format(double value, QStringView pattern);

/// The date that stands for "no date" in every database, and the test for it: any date up to 01-01-1901,
/// and an invalid one.
[[nodiscard]] QDateTime unsetDate();
[[nodiscard]] bool isUnset(const QDateTime& when);
/// Reads day, month, year (dd-mm-yyyy, dd/mm/yyyy, dd-mmm-yyyy, with an optional time hh:nn[:ss]) strictly in
/// this order; an impossible date gives an invalid one.
[[nodiscard]] QDateTime date(QStringView text);

/// The text without blanks at both ends; empty when it holds a NUL, which marks a field never filled.
[[nodiscard]] QString trimmed(QStringView text);
/// Equal without regard to letter case.
[[nodiscard]] inline bool same(QStringView one, QStringView other) {
    return one.compare(other, Qt::CaseInsensitive) == 0;
}

}  // namespace values
