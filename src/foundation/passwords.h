#pragma once

#include <QString>

/// The form in which the users table keeps a password. It can be turned back, because other programs of the
/// system read that table too. The plain form is for comparing only: never show, log or keep it.

[[nodiscard]] QString fnScramblePassword(const QString& plain);
[[nodiscard]] QString fnUnscramblePassword(const QString& stored);
