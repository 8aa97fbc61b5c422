#pragma once

namespace waits {

/// Lets windows be painted in the midst of a command. Clicks and keys wait for its end: they are meant for
/// what it leaves. waits::yield() is for work that people may stop, or go on beside.
void paint();

}  // namespace waits
