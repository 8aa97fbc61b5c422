#pragma once

#include <QString>

/// Puts the subsystems together and runs them, from the log-on until the user has left. To be called from
/// inside the event loop, so that ending the session ends every wait.
void runDesktopProgram(const QString& commandLine);
