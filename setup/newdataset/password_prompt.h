#pragma once

#include <QString>

/// Asks at the terminal, without showing what is typed and twice against slips; otherwise takes a line of the
/// standard input. A Failure when nothing came.
[[nodiscard]] QString askPassword(const QString& question);
/// Only "yes" is one; where nobody answers, it is no.
[[nodiscard]] bool askYes(const QString& question);
