#pragma once

#include <QDateTime>

/// The time of day. Everything that asks "now" asks here, so that a test can set it.
namespace clocks {

[[nodiscard]] QDateTime now();
/// Holds the clock at a moment; an invalid one lets it run again.
void hold(const QDateTime& moment);

}  // namespace clocks
