#pragma once

class Installer;

/// The desktop's ways into the communications centre, and its mail sign.
void installCentre(Installer& installer);
