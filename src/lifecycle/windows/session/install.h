#pragma once

class Installer;

/// Edit sessions: their commands, their windows and what the start of the program needs of them.
void installSessions(Installer& installer);
