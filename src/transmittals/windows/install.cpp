#include "transmittals/windows/install.h"

#include "desktop/windows/installer.h"

void installTransmittals(Installer&) {}
