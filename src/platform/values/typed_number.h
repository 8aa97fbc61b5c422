#pragma once

#include <QStringView>
#include <optional>

namespace values {

/// The number that a text begins with, in the form in which the program writes numbers: "1250", "1,250.00",
/// "10 each". 0 when it begins with none, and nothing when the form is another: "1.250,00", "1,5".
[[nodiscard]] std::optional<double> amount(QStringView text);

/// A number as somebody has typed it, with nothing behind it; 0 for an empty text. What isn't a number, or
/// has more than the 15 digits that sums keep, is a Failure that says so.
double typedAmount(QStringView text);

/// The same for a whole number. 2.5 is none: rounded, it would be stored as something else than was typed.
[[nodiscard]] qint32 typedWhole(QStringView text);

}  // namespace values
