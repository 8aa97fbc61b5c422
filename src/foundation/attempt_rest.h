#pragma once

#include <functional>

#include "platform/ask/ask.h"

/// Runs what belongs to a step that is already done. When it fails, the warning says what is left to be put
/// right. The person reads it in any case; attempt() tells only once that the database can't be reached.
bool attemptRest(const QString& warning, const std::function<void()>& step);
