#pragma once

#include <QList>
#include <functional>

#include "platform/ask/ask.h"

namespace ask {

/// What the work only tells, the person reads when it has ended: for work under a lock, on whose end
/// colleagues may be waiting. Questions are asked at once. Gives the answer of the work.
[[nodiscard]] bool tellAfterwards(const std::function<bool()>& work);

/// For work on many files, of which each may fail: what the work on one only tells is kept, and told with the
/// rest. More than a few messages share one box, as nobody can close a thousand.
[[nodiscard]] QList<Message> toldBy(const std::function<void()>& work);
void tellTogether(const QList<Message>& messages);

}  // namespace ask
