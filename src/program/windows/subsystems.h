#pragma once

class Installer;

/// Installs every subsystem, the lowest first: the one list, for the program and for the tests of its
/// windows.
void installSubsystems(Installer& installer);
