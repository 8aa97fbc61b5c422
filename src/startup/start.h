#pragma once

#include "startup/services.h"

/// The program's run, from its first step to the end of its desktop: reads the workstation's file, logs the
/// user on (again after a change of data set) and does what the command line asks for: a switch such as
/// "/OPEN", or groups such as "[SELECT_BC_ID=12/345][USERNAME=SMITH]".
void Main(const Subsystems& subsystems, const QString& commandLine);
