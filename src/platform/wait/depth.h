#pragma once

namespace waits {

/// How many loops of events are running inside one another: waits, boxes, pop-up menus and yields.
[[nodiscard]] int depth();

}  // namespace waits
