#include "parts/windows/install.h"

#include "desktop/windows/installer.h"

void installParts(Installer&) {}
