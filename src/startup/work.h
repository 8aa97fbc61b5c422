#pragma once

#include "startup/services.h"

/// Does what the program was started for, once the user is logged on: by the switch (glb_strSwitch) one job,
/// and without one the desktop, which shows the documents of a building-control reference when one was given.
/// Returns when that is over. While another copy runs, an open edit session is not offered for recovery.
void doWork(const Subsystems& subsystems, const QString& reference, bool anotherCopyRuns = false);
