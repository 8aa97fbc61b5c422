#pragma once

#include <functional>

namespace ask {

/// What the work only tells, the person reads when it has ended: for work under a lock, on whose end
/// colleagues may be waiting. Questions are asked at once. Gives the answer of the work.
[[nodiscard]] bool tellAfterwards(const std::function<bool()>& work);

}  // namespace ask
