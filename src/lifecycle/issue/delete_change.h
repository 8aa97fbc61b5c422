#pragma once

#include <QString>

/// Recycles a revision that was released for change, and puts its predecessor back in force. Asks first. True
/// when it has gone.
[[nodiscard]] bool subDeleteChangeDoc(const QString& number, const QString& sheet);
