#pragma once

#include <QEventLoop>

namespace waits {

/// How many loops of events are running inside one another: waits, boxes, pop-up menus and yields.
[[nodiscard]] int depth();

/// Lets pending events of these kinds run once, as one loop more: a window that is closed by them outlives
/// its command.
void letEventsRun(QEventLoop::ProcessEventsFlags kinds);

}  // namespace waits
