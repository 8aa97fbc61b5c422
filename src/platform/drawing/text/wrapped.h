#pragma once

#include <QStringList>

namespace drawing {

/// The lines of a text, none longer than so many columns: long ones go on below, at a blank where there is
/// one. Tabs become blanks, and signs that nobody sees are left out.
[[nodiscard]] QStringList wrapped(const QString& text, int columns);

}  // namespace drawing
