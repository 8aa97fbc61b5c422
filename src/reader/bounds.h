#pragma once

/// What a file may cost before this process ends over it.
namespace bounds {

void limitMemory();
/// From now on, in seconds of work of the processor: waiting for a slow network doesn't count.
void limitWork(int seconds);

}  // namespace bounds
