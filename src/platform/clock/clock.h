#pragma once

#include <QDateTime>

/// The time of day. Everything that asks "now" asks here, so that a test can set it.
namespace clocks {

[[nodiscard]] QDateTime now();
/// Holds the clock at a moment; an invalid one lets it run again.
void hold(const QDateTime& moment);

/// Called first in a program that reads many dates: without it, the system looks the time zone up again for
/// each of them.
void settleTimeZone();

}  // namespace clocks
