#pragma once

#include <functional>

namespace waits {

/// Does long work in another thread, while the windows go on painting. Clicks wait for its end, so no other
/// command may start on what it works with. A Failure goes to the caller. Inside a transaction nothing else
/// may run, and the windows wait, too.
void inBackground(const std::function<void()>& work);

}  // namespace waits
